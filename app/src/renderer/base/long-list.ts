import { el } from './el.ts';

const PORTION = 60;

interface ListState {
  count: number;
  readonly end: HTMLElement;
  redraw(): void;
}

const lists = new WeakMap<HTMLElement, ListState>();

/** Makes these the box's children, and touches only those that change their place. */
export function syncChildren(box: HTMLElement, wanted: readonly Element[]): void {
  const kept = new Set(wanted);
  for (const child of [...box.children]) if (!kept.has(child)) child.remove();
  let next = box.firstElementChild;
  for (const child of wanted) {
    if (child === next) next = next.nextElementSibling;
    else box.insertBefore(child, next);
  }
}

/** Draws the first rows of a list, and more whenever its end comes into sight. A box remembers how far it got. */
export function drawLongList<Item>(
  box: HTMLElement,
  items: readonly Item[],
  rowOf: (item: Item) => Element,
  after: readonly Element[] = [],
): void {
  const state = lists.get(box) ?? (items.length > PORTION ? watchEnd(box) : undefined);
  const count = state?.count ?? PORTION;
  const rows = items.slice(0, count).map((item) => rowOf(item));
  if (state) state.redraw = () => drawLongList(box, items, rowOf, after);
  if (state && items.length > count) rows.push(state.end);
  else if (items.length <= PORTION && state) state.count = PORTION;
  syncChildren(box, [...rows, ...after]);
}

function watchEnd(box: HTMLElement): ListState {
  const state: ListState = { count: PORTION, end: el('div', 'list-end'), redraw() {} };
  const watcher = new IntersectionObserver((entries) => {
    if (!entries.at(-1)?.isIntersecting) return;
    state.count += PORTION;
    state.redraw();
    // Looked at anew: the end may be in sight still.
    watcher.unobserve(state.end);
    watcher.observe(state.end);
  });
  watcher.observe(state.end);
  lists.set(box, state);
  return state;
}
