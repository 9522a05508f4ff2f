// On the timeline a letter is a key, and a typed word would cut the film. After a press in the left panel, or after a
// caption was typed in place, letters go into the panel's text, also when a repaint or a button took the focus from it.
import { docOf } from '../base/size-watch.ts';
import { vtlKeyTyping } from '../timeline/index.ts';

const PANEL = '.media-lib';

/** The panel whose text the person means. */
let panel: Element | null = null;

function onPress({ target }: Event): void {
  const pressed = target as Element;
  // The choices of a panel's row open beside it.
  if (!pressed.closest('[role="menu"]')) panel = pressed.closest(PANEL);
}

function onInput({ target }: Event): void {
  const field = target as Element;
  if (field.matches('.vtl-text-edit')) panel = field.closest('.media-body')?.querySelector(PANEL) ?? null;
}

function onKey({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): void {
  if (!panel?.isConnected || key.length > 1 || key === ' ' || ctrlKey || metaKey || altKey) return;
  const page = docOf(panel);
  const focused = page.activeElement;
  if (vtlKeyTyping(focused) || (focused !== page.body && !panel.contains(focused))) return;
  const text = panel.querySelector('textarea');
  text?.focus();
  text?.setSelectionRange(text.value.length, text.value.length);
}

/** A panel may have moved into a window of its own. */
export function catchWords({ ownerDocument: page }: HTMLElement): void {
  for (const type of ['pointerdown', 'click']) page.addEventListener(type, onPress, true);
  page.addEventListener('input', onInput, true);
  page.addEventListener('keydown', onKey, true);
}
