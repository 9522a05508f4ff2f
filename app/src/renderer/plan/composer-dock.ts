// An agent window has one real composer. It never leaves that window's element: it is only laid over its place in
// the plan window. The other side shows a copy, the ghost.
import { el } from '../base/el.ts';
import { appZoom } from '../base/elements.ts';
import { clickThroughCopy } from '../base/popup.ts';
import { sizeWatch } from '../base/size-watch.ts';
import { liveCopy, PLAN_MIRROR_MS, passOnInput, pressable, sourceOf, TEXT_FIELDS } from './live-copy.ts';

export const END_PX = 40;
/** The chat's head and one line of its feed stay in sight above a tall card. On a small screen the card needs the rest. */
const KEPT_PX = 84;
export const distanceFromEnd = (feed: Element): number =>
  feed.scrollHeight - feed.scrollTop - feed.clientHeight;

export interface ComposerDock {
  /** Lays the composer over its place again. */
  place(): void;
  /** The composer's stacking order while it stands in the plan window. */
  layer(order: number): void;
  put(toPlan: boolean): void;
  /** In a separate window the composer can't follow: there the ghost takes what is typed. */
  remote(on: boolean): void;
  stop(): void;
}

/** The sound wave of dictation paints these elements too, in every frame. */
type Wave = HTMLElement & { _mirrors?: Set<Element> };

/** Gives an action that puts the feed back at its distance from the end. */
export function planScrollKeep(history: Element | null): () => void {
  const distance = history ? distanceFromEnd(history) : 0;
  return () => {
    if (!history?.clientHeight) return;
    history.scrollTop = history.scrollHeight - (distance < END_PX ? 0 : history.clientHeight + distance);
  };
}

export function planMirrorDock(col: HTMLElement, dock: HTMLElement): ComposerDock {
  const row = [...col.children].find((child) => child.matches('.composer-row')) as HTMLElement | undefined;
  if (!row) return { place() {}, layer() {}, put() {}, remote() {}, stop() {} };
  const ghost = el('div', 'composer-row composer-ghost');
  const listeners = new AbortController();
  let inPlan = false;
  let isRemote = false;
  let order = '';

  const refresh = () => {
    copy.update();
    ghost.ariaHidden = String(!isRemote);
    for (const control of ghost.querySelectorAll<HTMLElement>('textarea, input, button'))
      control.tabIndex = isRemote ? 0 : -1;
    const wave = ghost.querySelector<Wave>('.mic-wave');
    if (wave && isRemote) sourceOf(wave)?._mirrors?.add(wave);
  };
  const copy = liveCopy(row, ghost, refresh);
  row.addEventListener('input', refresh, { signal: listeners.signal });
  // A send or a dictation changes the field's text without any event.
  const poll = window.setInterval(refresh, PLAN_MIRROR_MS);
  passOnInput(ghost, refresh);

  const place = () => {
    if (!inPlan) return;
    const zoom = appZoom();
    row.style.width = `${dock.getBoundingClientRect().width / zoom}px`;
    row.style.maxHeight = `${(dock.parentElement?.clientHeight ?? 0) - KEPT_PX}px`;
    dock.style.height = `${row.offsetHeight}px`;
    const { left, top } = dock.getBoundingClientRect();
    row.style.left = `${left / zoom}px`;
    row.style.top = `${top / zoom}px`;
  };
  const stand = (toPlan: boolean) => {
    inPlan = toPlan;
    col.classList.toggle('plan-composer-out', toPlan);
    Object.assign(row.style, { left: '', top: '', width: '', maxHeight: '', zIndex: toPlan ? order : '' });
    dock.style.height = '';
  };
  const keepingFeed = (change: () => void) => {
    const restore = planScrollKeep(col.querySelector('.agent-history'));
    change();
    restore();
  };
  const move = (toPlan: boolean) =>
    keepingFeed(() => {
      stand(toPlan && !dock.closest('.plan-stage.studio-wide'));
      // After the real row, so that a search in the agent window finds that one first.
      if (inPlan) row.after(ghost);
      else dock.replaceChildren(ghost);
      refresh();
      place();
    });

  ghost.addEventListener('pointerdown', (event) => {
    if (isRemote || event.button !== 0) return;
    event.preventDefault();
    event.stopPropagation();
    const pressed = sourceOf(pressable(event.target as Element));
    move(!inPlan);
    if (pressed?.matches('button')) clickThroughCopy(pressed, pressed);
    else (pressed?.matches(TEXT_FIELDS) ? pressed : row.querySelector<HTMLElement>('.input'))?.focus();
  });
  ghost.addEventListener('mousedown', (event) => {
    if ((event.target as Element).closest(`button, label, ${TEXT_FIELDS}`)) return;
    event.preventDefault();
    ghost.querySelector<HTMLElement>('.input')?.focus();
  });
  // The press has done its work already where the composer could come.
  const onlyRemote = (event: Event) => void (isRemote || event.stopImmediatePropagation());
  ghost.addEventListener('click', onlyRemote, true);

  const size = sizeWatch(place);
  size.observe(row);
  size.observe(dock);
  if (dock.parentElement) size.observe(dock.parentElement);
  move(true);

  return {
    place,
    layer(next) {
      order = String(next);
      if (inPlan) row.style.zIndex = order;
    },
    put(toPlan) {
      if (!isRemote && toPlan !== inPlan) move(toPlan);
    },
    remote(on) {
      if (on === isRemote) return;
      isRemote = on;
      move(!on);
    },
    stop() {
      listeners.abort();
      window.clearInterval(poll);
      copy.stop();
      size.disconnect();
      keepingFeed(() => {
        ghost.remove();
        stand(false);
      });
    },
  };
}
