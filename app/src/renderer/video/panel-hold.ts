// A panel is not rebuilt under the hand: a pressed button would never get its click, and a number that is being
// typed would be taken half-done, while the keys that follow went to the timeline.
import { PRESSED } from '../base/press-over.ts';
import { docOf } from '../base/size-watch.ts';

const LOOK_MS = 50;

const watched = new WeakSet<Element>();
/** After a tile was dropped the browser counts it as pressed until the pointer moves. */
const dropped = new WeakSet<Element>();
/** The fields whose text waits for Enter, or for the focus to leave. */
const typed = new WeakSet<Element>();
const waits = new WeakMap<Element, number>();

function watch(panel: HTMLElement): void {
  watched.add(panel);
  panel.addEventListener('input', ({ target }) => {
    if ((target as Element).matches('input:not([type="range"])')) typed.add(target as Element);
  });
  // Before the field's own handler, whose edit rebuilds the panel.
  for (const type of ['change', 'focusout'])
    panel.addEventListener(type, ({ target }) => void typed.delete(target as Element), true);
  panel.addEventListener('pointerdown', () => void dropped.delete(panel), true);
  panel.addEventListener('dragend', () => void dropped.add(panel));
}

/** When the hand is in the panel, `repaint` is called again as soon as it is out. */
export function isHeld(panel: HTMLElement, repaint: () => void): boolean {
  if (!watched.has(panel)) watch(panel);
  window.clearTimeout(waits.get(panel));
  const focused = docOf(panel).activeElement;
  const isPressed = panel.matches(PRESSED) && !dropped.has(panel);
  const held = isPressed || (!!focused && panel.contains(focused) && typed.has(focused));
  if (held) waits.set(panel, window.setTimeout(repaint, LOOK_MS));
  return held;
}
