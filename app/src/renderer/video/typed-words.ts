// On the timeline a letter is a key, and a typed word would cut the film. After a press in the left panel, or after a
// caption was typed in place, letters go into the panel's text, also when a repaint or a button took the focus from it.
import { docOf } from '../base/size-watch.ts';
import type { MediaParts } from '../media/media-state.ts';
import { vtlKeyTyping } from '../timeline/index.ts';

/** The panel whose text the person means. */
let panel: HTMLElement | null = null;

/** A separate window passes its keys on to the main one, before it takes the letter itself. */
function onKey({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): void {
  if (!panel?.isConnected || key.length > 1 || key === ' ' || ctrlKey || metaKey || altKey) return;
  const page = docOf(panel);
  const focused = page.activeElement;
  if (vtlKeyTyping(focused) || (focused !== page.body && !panel.contains(focused))) return;
  const text = panel.querySelector('textarea');
  text?.focus();
  text?.setSelectionRange(text.value.length, text.value.length);
}

export function catchWords({ body, lib }: Pick<MediaParts, 'body' | 'lib'>): void {
  const onPress = ({ target }: Event) => {
    panel = lib.contains(target as Node) ? lib : null;
  };
  const onInput = ({ target }: Event) => {
    if ((target as Element).matches('.vtl-text-edit')) panel = lib;
  };
  for (const type of ['pointerdown', 'click']) body.addEventListener(type, onPress, true);
  body.addEventListener('input', onInput, true);
  document.addEventListener('keydown', onKey, true);
}
