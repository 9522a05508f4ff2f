// A text keeps its place when it goes from its drawing to its source and back.
import type { StudioFile } from './studio-state.ts';

/** A shorter one, such as a table's cell, may stand in the source twice. */
const WORDS_MIN = 12;
const ROOM_ABOVE_PX = 60;

/** The drawn texts, each with its place in the source. */
function* textsOf(drawing: HTMLElement, source: string) {
  const texts = drawing.ownerDocument.createTreeWalker(drawing, NodeFilter.SHOW_TEXT);
  let from = 0;
  while (texts.nextNode()) {
    const words = texts.currentNode.textContent?.trim() ?? '';
    const at = words.length < WORDS_MIN ? -1 : source.indexOf(words, from);
    const element = texts.currentNode.parentElement;
    if (at < 0 || !element) continue;
    from = at + words.length;
    yield { at, element };
  }
}

/** The beginning of the line that stands at the top of the drawing. */
function placeAtTop(drawing: HTMLElement, source: string): number {
  const { top } = drawing.getBoundingClientRect();
  for (const { at, element } of textsOf(drawing, source))
    if (element.getBoundingClientRect().bottom > top) return source.lastIndexOf('\n', at) + 1;
  return 0;
}

function scrollDrawing(drawing: HTMLElement, source: string, place: number): void {
  let shown = drawing;
  for (const { at, element } of textsOf(drawing, source)) {
    if (at > place) break;
    shown = element;
  }
  const below = shown.getBoundingClientRect().top - drawing.getBoundingClientRect().top;
  drawing.scrollTop += below - ROOM_ABOVE_PX;
}

/** The caret comes along: what is typed next must not land out of sight. */
function scrollEditor(area: HTMLTextAreaElement, place: number, top?: number): void {
  const text = area.value;
  // Only the lines themselves tell how high they are.
  area.value = text.slice(0, place);
  const height = area.scrollHeight > area.clientHeight ? area.scrollHeight : 0;
  area.value = text;
  area.setSelectionRange(place, place);
  area.scrollTop = top ?? height - ROOM_ABOVE_PX;
}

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
