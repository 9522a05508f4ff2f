import { allGroups, feedOf } from './lookups.ts';
import { frontOf, setActiveTab } from './tabs.ts';

/** Opens something on the first screen, while the person keeps their tab, their place in its feed and the keyboard. */
export function behindThePerson<Opened>(open: (screen: HTMLElement | undefined) => Opened): Opened {
  const [screen] = allGroups();
  const front = frontOf(screen);
  const feed = feedOf(front);
  const focused = document.activeElement;
  const scrollTop = feed?.scrollTop ?? 0;
  const opened = open(screen);
  if (screen && front?.isConnected) setActiveTab(screen, front.dataset.instanceId ?? '');
  if (feed) feed.scrollTop = scrollTop;
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  return opened;
}
