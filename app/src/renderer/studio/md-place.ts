// A text of the studio keeps its place when it goes from its drawing to its source and back.
import { mergeText } from '../../shared/merge-text.ts';
import { heightUpTo, placeAtTop, scrollDrawing, scrollEditor } from '../base/reading-place.ts';
import type { StudioFile } from './studio-state.ts';

/** Where the person was typing, by the field whose text is too short for that. Undo may bring the longer one back. */
const beyond = new WeakMap<HTMLTextAreaElement, number>();

function caretOf(area: HTMLTextAreaElement): number {
  const caret = area.selectionStart;
  return caret < area.textLength ? caret : (beyond.get(area) ?? caret);
}

/**
 * Puts what another program has written meanwhile into the text that is being typed in. The caret stays where it was, in its
 * words and on the screen. Tells whether there was anything.
 */
export function takeWritten(area: HTMLTextAreaElement, { text }: StudioFile): boolean {
  const written = text.replace(/\r\n?/g, '\n');
  if (area.value === written || area.selectionStart !== area.selectionEnd) return false;
  const { value, selectionStart: caret, scrollTop } = area;
  const marked = mergeText(value, `${value.slice(0, caret)}\0${value.slice(caret)}`, written);
  if (marked === undefined) return false;
  const height = heightUpTo(area, caret);
  area.value = written;
  area.selectionStart = area.selectionEnd = marked.indexOf('\0');
  area.scrollTop = scrollTop + heightUpTo(area, area.selectionStart) - height;
  return true;
}

/** Call it before a document is drawn anew, and what it gives after that. */
export function keepMdPlace(sheet: HTMLElement, { path, text }: StudioFile, willEdit: boolean): () => void {
  const before = sheet.querySelector<HTMLElement>('.studio-scroll');
  const edited = before?.querySelector<HTMLTextAreaElement>('.studio-edit');
  // From drawing to drawing it stays by itself.
  if (before?.dataset.path !== path || !(edited || willEdit)) return () => undefined;
  const source = text.replaceAll('\r\n', '\n');
  const place = edited ? caretOf(edited) : placeAtTop(before, source);
  const top = edited?.selectionStart === place ? edited.scrollTop : undefined;
  return () => {
    const area = sheet.querySelector<HTMLTextAreaElement>('.studio-edit');
    const drawing = sheet.querySelector<HTMLElement>('.studio-scroll');
    if (area) {
      scrollEditor(area, place, top);
      if (place <= area.textLength) return;
      beyond.set(area, place);
      area.addEventListener('input', () => beyond.delete(area), { once: true });
    } else if (drawing) scrollDrawing(drawing, source, place);
  };
}
