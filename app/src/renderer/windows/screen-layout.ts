import { t } from '../base/i18n.ts';
import { flashStatus } from '../base/toast.ts';
import { allGroups, groupOf, openWindowsOf, winsInGroup } from './lookups.ts';
import { MAX_WINDOWS_PER_AGENT, openAgentWindow, shakeToggle } from './open-window.ts';
import { addGroup, MAX_GROUPS, mergeGroupsInto, moveToGroup } from './screens.ts';
import { byTabOrder } from './tab-order.ts';
import { frontOf } from './tabs.ts';

/** One, two or three screens beside each other. Tabs that are open already fill a new one first. */
export function setLayout(wanted: number): void {
  const count = Math.max(1, Math.min(wanted, MAX_GROUPS));
  if (count < allGroups().length) mergeGroupsInto(count - 1);
  while (allGroups().length < count) {
    const before = allGroups().length;
    const spare = spareTab();
    if (spare) moveToGroup(spare.dataset.instanceId ?? '', addGroup());
    else splitBeside(frontOf(allGroups()[0]));
    // The agent has no further window to give.
    if (allGroups().length === before) return;
  }
}

/** Opens the agent of a window once more, on a new screen beside the others. */
function splitBeside(source: HTMLElement | null): void {
  const { agent } = source?.dataset ?? {};
  if (!source || !agent) return;
  const hidden = findHiddenWindowToReuse(agent, source);
  if (allGroups().length >= MAX_GROUPS) flashStatus(t('tabs.maxScreens'));
  else if (hidden) moveToGroup(hidden.dataset.instanceId ?? '', addGroup());
  else if (openWindowsOf(agent).length >= MAX_WINDOWS_PER_AGENT) shakeToggle(agent);
  else openAgentWindow(agent, addGroup(), true);
}

/** A window of the agent that nobody sees now, nearest first. */
function findHiddenWindowToReuse(agent: string, source: HTMLElement): HTMLElement | undefined {
  const hidden = openWindowsOf(agent).filter((col) => col !== source && isBehind(col));
  return hidden.find((col) => groupOf(col) === groupOf(source)) ?? hidden[0];
}

/** From the fullest screen the window that was opened first; never the one in front. */
function spareTab(): HTMLElement | undefined {
  const screens = allGroups().map(winsInGroup);
  const fullest = screens.sort((a, b) => b.length - a.length);
  return fullest.flatMap((cols) => cols.filter(isBehind).sort(byTabOrder))[0];
}

const isBehind = (col: HTMLElement): boolean => col.classList.contains('is-bg');
