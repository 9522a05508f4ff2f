// A text of the studio keeps its place when it goes from its drawing to its source and back.
import { placeAtTop, scrollDrawing, scrollEditor } from '../base/reading-place.ts';
import type { StudioFile } from './studio-state.ts';

/** Call it before a document is drawn anew, and what it gives after that. */
export function keepMdPlace(sheet: HTMLElement, { path, text }: StudioFile, willEdit: boolean): () => void {
  const before = sheet.querySelector<HTMLElement>('.studio-scroll');
  const edited = before?.querySelector<HTMLTextAreaElement>('.studio-edit');
  // From drawing to drawing it stays by itself.
  if (before?.dataset.path !== path || !(edited || willEdit)) return () => undefined;
  const source = text.replaceAll('\r\n', '\n');
  const place = edited?.selectionStart ?? placeAtTop(before, source);
  const top = edited?.scrollTop;
  return () => {
    const area = sheet.querySelector<HTMLTextAreaElement>('.studio-edit');
    const drawing = sheet.querySelector<HTMLElement>('.studio-scroll');
    if (area) scrollEditor(area, place, top);
    else if (drawing) scrollDrawing(drawing, source, place);
  };
}
