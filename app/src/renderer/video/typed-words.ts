// On the timeline a letter is a key, and a typed word would cut the film. After a press in the left panel or on a
// caption, letters go into the panel's text, also when a repaint or a button took the focus from it.
import { docOf } from '../base/size-watch.ts';
import type { MediaParts } from '../media/media-state.ts';
import { vtlKeyTyping } from '../timeline/index.ts';

/** A caption on the monitor's frame, and one that is typed on the timeline. */
const CAPTIONS = '.vid-caption-hit, .vtl-text-edit';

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
  const note = ({ target, type }: Event) => {
    const isText = lib.contains(target as Node) || (target as Element).closest(CAPTIONS);
    if (isText) panel = lib;
    else if (type === 'pointerdown') panel = null;
  };
  for (const type of ['pointerdown', 'click', 'input']) body.addEventListener(type, note, true);
  document.addEventListener('keydown', onKey, true);
}
