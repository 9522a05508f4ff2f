// The chat half of a plan window: a copy of the agent window's feed, and the place for its composer.
import { el } from '../base/el.ts';
import { sizeWatch } from '../base/size-watch.ts';
import { feedOf } from '../windows/lookups.ts';
import {
  type ComposerDock,
  distanceFromEnd,
  END_PX,
  planMirrorDock,
  planScrollKeep,
} from './composer-dock.ts';
import { liveCopy, PLAN_MIRROR_MS, passOnInput, sourceOf } from './live-copy.ts';

export interface PlanMirror extends ComposerDock {
  /** Gives an action that puts the chat back at its place, or at its end where it stood there or was about to. */
  keepPlace(): () => void;
}

export function planMirrorOpen(col: HTMLElement, slot: HTMLElement, head?: HTMLElement): PlanMirror {
  const history = feedOf(col);
  const feed = history && planMirrorFeed(history);
  const place = el('div', 'plan-mirror-dock');
  slot.replaceChildren(el('div', 'plan-mirror', head ?? '', feed?.el ?? '', place));
  const dock = planMirrorDock(col, place);
  return {
    ...dock,
    keepPlace: () => feed?.keepPlace() ?? (() => undefined),
    stop() {
      dock.stop();
      feed?.stop();
    },
  };
}

export function planMirrorFeed(history: HTMLElement) {
  const root = el('div', 'agent-history plan-mirror-feed');
  let timer: number | undefined;
  let sticks = true;
  let followedTo: number | undefined;
  const follow = () => {
    if (!sticks) return;
    root.scrollTop = root.scrollHeight;
    followedTo = root.scrollTop;
  };
  const lastSent = () => [...history.querySelectorAll('.bubble-row.user')].at(-1);
  let sent = lastSent();
  const schedule = () => {
    timer ??= window.setTimeout(() => {
      timer = undefined;
      if (root.closest('.plan-stage.is-dragging')) return schedule();
      copy.update();
      // Who has scrolled up and writes wants to see the message and its answer, as in the window itself.
      const newest = lastSent();
      sticks ||= newest !== sent;
      sent = newest;
      follow();
    }, PLAN_MIRROR_MS);
  };
  const copy = liveCopy(history, root, schedule);
  passOnInput(root, copy.update);
  // A message builds its bar of actions when it is first wanted.
  for (const type of ['pointerover', 'focusin'])
    root.addEventListener(type, ({ target }) => {
      sourceOf((target as Element).closest('.bubble'))?.dispatchEvent(new Event(type));
    });
  root.addEventListener('scroll', () => {
    // A move downwards comes from a part of a long text that has got its real height.
    if (sticks && root.scrollTop > (followedTo ?? Infinity)) follow();
    else if (root.scrollTop !== followedTo) sticks = distanceFromEnd(root) < END_PX;
    // A chat is drawn from its end: older pages come when the real feed nears its top.
    if (!sticks && root.scrollTop < END_PX) history.scrollTop = 0;
  });
  root.addEventListener('load', follow, true);
  const size = sizeWatch(follow);
  size.observe(root);
  return {
    el: root,
    keepPlace() {
      const isAtEnd = sticks;
      const restore = planScrollKeep(root);
      return () => {
        sticks ||= isAtEnd;
        if (isAtEnd) follow();
        else restore();
      };
    },
    stop() {
      copy.stop();
      size.disconnect();
      window.clearTimeout(timer);
    },
  };
}
