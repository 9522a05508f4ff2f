// A text keeps its place when it goes from its drawing to its source and back.
import { appZoom } from './elements.ts';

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
export function placeAtTop(drawing: HTMLElement, source: string): number {
  const { top } = drawing.getBoundingClientRect();
  for (const { at, element } of textsOf(drawing, source))
    if (element.getBoundingClientRect().bottom > top) return source.lastIndexOf('\n', at) + 1;
  return 0;
}

export function scrollDrawing(drawing: HTMLElement, source: string, place: number): void {
  let shown = drawing;
  for (const { at, element } of textsOf(drawing, source)) {
    if (at > place) break;
    shown = element;
  }
  const below = shown.getBoundingClientRect().top - drawing.getBoundingClientRect().top;
  drawing.scrollTop += below / appZoom(drawing.ownerDocument) - ROOM_ABOVE_PX;
}

/** The caret comes along: what is typed next must not land out of sight. */
export function scrollEditor(area: HTMLTextAreaElement, place: number, top?: number): void {
  area.setSelectionRange(place, place);
  area.scrollTop = top ?? heightUpTo(area, place) - ROOM_ABOVE_PX;
}

/** Only the lines themselves tell how high they are. Not in the field itself, which would forget what Ctrl+Z brings back. */
export function heightUpTo(area: HTMLTextAreaElement, place: number): number {
  const lines = area.cloneNode() as HTMLTextAreaElement;
  lines.value = area.value.slice(0, place);
  lines.style.cssText = 'flex: none; height: 0; min-height: 0';
  area.after(lines);
  const height = lines.scrollHeight;
  lines.remove();
  return height;
}
