// An agent changes a text while the person reads it: what they read stays where it is.
import { appZoom } from './elements.ts';
import { markShown } from './md-images.ts';

/** A shorter one, such as a table's cell, may stand in the text twice. */
const WORDS_MIN = 12;

/** Shows a new drawing of the text that `before` shows. `show` puts it into the page and gives what scrolls it. */
export function redrawMd(
  before: HTMLElement | undefined,
  drawing: HTMLElement,
  show: () => HTMLElement,
): void {
  const top = before?.scrollTop ?? 0;
  // Who looks at the beginning goes on seeing the beginning.
  const read = before && top > 0 ? lineAtTop(before) : undefined;
  if (before) keepMdHeight(before, drawing);
  const after = show();
  measureMdParts(drawing);
  after.scrollTop = top;
  if (!read) return;
  const lines = [...linesOf(after)];
  if (lines[read.at]?.words === read.words) return;
  // Something was written or taken out above it.
  const moved = lines
    .filter(({ words }) => words === read.words)
    .map(({ element }) => belowTop(after, element) - read.below)
    .sort((a, b) => Math.abs(a) - Math.abs(b));
  after.scrollTop += (moved[0] ?? 0) / appZoom(after.ownerDocument);
}

const belowTop = (scroll: HTMLElement, element: HTMLElement): number =>
  element.getBoundingClientRect().top - scroll.getBoundingClientRect().top;

function* linesOf(scroll: HTMLElement) {
  const texts = scroll.ownerDocument.createTreeWalker(scroll, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const words = texts.currentNode.textContent?.trim() ?? '';
    const element = texts.currentNode.parentElement;
    if (words.length >= WORDS_MIN && element) yield { words, element };
  }
}

function lineAtTop(scroll: HTMLElement) {
  const { top } = scroll.getBoundingClientRect();
  const lines = [...linesOf(scroll)];
  const at = lines.findIndex(({ element }) => element.getBoundingClientRect().bottom > top);
  const line = lines[at];
  return line && { at, words: line.words, below: belowTop(scroll, line.element) };
}

/**
 * A new drawing of a text is as high as the one before at once, so that it can be scrolled to the same place:
 * the pictures go over to it, and each part whose text stayed is as high as it was.
 */
function keepMdHeight(before: ParentNode, drawing: ParentNode): void {
  const shown = [...before.querySelectorAll<HTMLElement>('.md-img-shown')];
  for (const slot of drawing.querySelectorAll<HTMLElement>('.md-img')) {
    const at = shown.findIndex(({ title }) => title === slot.title);
    if (at < 0) continue;
    slot.replaceChildren(...(shown.splice(at, 1)[0]?.childNodes ?? []));
    markShown(slot);
  }
  const heights = new Map(partsOf(before).map((part) => [part.textContent, heightOf(part)]));
  for (const part of partsOf(drawing)) setHeight(part, heights.get(part.textContent));
}

/**
 * Lays the other parts out once, also those out of sight. With a guessed height they would move what the person
 * has just scrolled or jumped to, as soon as they come into view above it.
 */
function measureMdParts(drawing: ParentNode): void {
  const fresh = partsOf(drawing).filter(({ dataset }) => !dataset.measured);
  for (const { style } of fresh) style.contentVisibility = 'visible';
  const heights = fresh.map(heightOf);
  for (const [at, part] of fresh.entries()) {
    part.style.contentVisibility = '';
    setHeight(part, heights[at]);
  }
}

const partsOf = (text: ParentNode) => [...text.querySelectorAll<HTMLElement>('.md-part')];

const heightOf = (part: HTMLElement): number =>
  part.clientHeight - Number.parseFloat(getComputedStyle(part).paddingBottom || '0');

function setHeight(part: HTMLElement, height = 0): void {
  if (height <= 0) return;
  part.style.containIntrinsicBlockSize = `auto ${height}px`;
  part.dataset.measured = '1';
}
