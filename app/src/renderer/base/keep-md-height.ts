/**
 * A new drawing of a text is as high as the one before at once, so that it can be scrolled to the same place:
 * the pictures go over to it, and its parts are as high as theirs were until they are laid out.
 */
export function keepMdHeight(before: ParentNode, drawing: ParentNode): void {
  const shown = [...before.querySelectorAll<HTMLElement>('.md-img-shown')];
  for (const slot of drawing.querySelectorAll<HTMLElement>('.md-img')) {
    const at = shown.findIndex(({ title }) => title === slot.title);
    if (at < 0) continue;
    slot.replaceChildren(...(shown.splice(at, 1)[0]?.childNodes ?? []));
    slot.classList.add('md-img-shown');
  }
  const heights = [...before.querySelectorAll<HTMLElement>('.md-part')].map(
    (part) => part.clientHeight - Number.parseFloat(getComputedStyle(part).paddingBottom || '0'),
  );
  for (const [at, part] of drawing.querySelectorAll<HTMLElement>('.md-part').entries())
    if (heights[at]) part.style.containIntrinsicBlockSize = `auto ${heights[at]}px`;
}
