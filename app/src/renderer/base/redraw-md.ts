/**
 * A new drawing of a text is as high as the one before at once, so that it can be scrolled to the same place:
 * the pictures go over to it, and each part whose text stayed is as high as it was.
 */
export function keepMdHeight(before: ParentNode, drawing: ParentNode): void {
  const shown = [...before.querySelectorAll<HTMLElement>('.md-img-shown')];
  for (const slot of drawing.querySelectorAll<HTMLElement>('.md-img')) {
    const at = shown.findIndex(({ title }) => title === slot.title);
    if (at < 0) continue;
    slot.replaceChildren(...(shown.splice(at, 1)[0]?.childNodes ?? []));
    slot.classList.add('md-img-shown');
  }
  const heights = new Map(partsOf(before).map((part) => [part.textContent, heightOf(part)]));
  for (const part of partsOf(drawing)) setHeight(part, heights.get(part.textContent));
}

/**
 * Lays the other parts out once, also those out of sight. With a guessed height they would move what the person
 * has just scrolled or jumped to, as soon as they come into view above it.
 */
export function measureMdParts(drawing: ParentNode): void {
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
