// Text that is cut off, lies outside the window or on other text; controls that something covers.
import { CONTROL, isSeen, lineOf, nameOf, textNodes } from './seen.ts';

/**
 * Pixels forgiven for rounding and for glyph boxes taller than their line; heights get twice as
 * much.
 */
const SLACK = 2;
type Box = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>;

/**
 * Boxes that don't meet give a right less than the left, or a bottom less than the top, which
 * hasRoom() then refuses.
 */
const common = (a: Box, b: Box): Box => ({
  left: Math.max(a.left, b.left),
  right: Math.min(a.right, b.right),
  top: Math.max(a.top, b.top),
  bottom: Math.min(a.bottom, b.bottom),
});
const hasRoom = (box: Box, least: number) => box.right - box.left > least && box.bottom - box.top > least;
const atMiddle = (box: Box) =>
  document.elementFromPoint((box.left + box.right) / 2, (box.top + box.bottom) / 2);

/** What is left of a box after all that clips it, and who cut it with no "…" and no way to scroll there. */
function visiblePart(element: Element, whole: Box): { box: Box; cutBy?: string } {
  let box = whole;
  let cutBy: string | undefined;
  const reachable = { x: false, y: false };
  // Narrows the box by one edge and blames the first, innermost one that cuts it. A text that ends
  // at 105 in a holder that ends at 100 is cut; one that ends at 101 is within the slack. A box
  // with nothing left is blamed on nobody further out.
  const clip = (edge: Box, name: string) => {
    const cutX = box.left < edge.left - SLACK || box.right > edge.right + SLACK;
    const cutY = box.top < edge.top - 2 * SLACK || box.bottom > edge.bottom + 2 * SLACK;
    if (hasRoom(box, 0) && ((cutX && !reachable.x) || (cutY && !reachable.y))) cutBy ??= name;
    box = common(box, edge);
  };
  // Goes outward from the element itself. Once a holder can scroll along an axis, it stays
  // reachable for all holders beyond it, since the person can bring the text into view.
  for (const holder of lineOf(element)) {
    const style = getComputedStyle(holder);
    if (style.overflow !== 'visible' && style.display !== 'inline') {
      const edge = holder.getBoundingClientRect();
      // A holder with next to no size is folded up, and a line clamp or a mask cuts on purpose.
      const isMeant = !hasRoom(edge, SLACK) || style.webkitLineClamp !== 'none' || style.maskImage !== 'none';
      reachable.x ||= isMeant || /auto|scroll/.test(style.overflowX) || style.textOverflow === 'ellipsis';
      reachable.y ||= isMeant || /auto|scroll/.test(style.overflowY);
      clip(edge, nameOf(holder));
    }
    // A fixed box is normally placed against the window, so the holders above it don't clip it.
    if (style.position === 'fixed') break;
  }
  clip({ left: 0, top: 0, right: innerWidth, bottom: innerHeight }, 'the window');
  return cutBy ? { box, cutBy } : { box };
}

/**
 * Gives one box for each drawn line, so a wrapped text isn't taken for one large block that covers
 * its neighbours.
 */
function linesOf(element: Element): DOMRect[] {
  const range = document.createRange();
  return textNodes(element).flatMap((node) => {
    range.selectNodeContents(node);
    return [...range.getClientRects()];
  });
}

const isPainted = (element: Element) => getComputedStyle(element).backgroundColor !== 'rgba(0, 0, 0, 0)';
const groundOf = (element: Element) => [...lineOf(element)].find(isPainted);

export function* layoutFaults(elements: readonly Element[]): Generator<string> {
  const texts: { element: Element; box: Box }[] = [];
  for (const element of elements.filter(isSeen)) {
    const style = getComputedStyle(element);
    const isSign =
      style.color === 'rgba(0, 0, 0, 0)' || style.fontSize === '0px' || style.maskImage !== 'none';
    // Transparent, zero-sized or masked text is there for a drawing or for a reader of the screen,
    // so its lines are not measured.
    for (const line of isSign ? [] : linesOf(element)) {
      const { box, cutBy } = visiblePart(element, line);
      if (cutBy) yield `text of ${nameOf(element)} is cut by ${cutBy}`;
      if (!hasRoom(box, SLACK)) continue;
      texts.push({ element, box });
      const button = element.closest('button')?.getBoundingClientRect();
      if (button && (box.right > button.right + SLACK || box.bottom > button.bottom + 2 * SLACK))
        yield `text of ${nameOf(element)} leaves its button`;
    }
    if (element.scrollWidth > element.clientWidth + SLACK && style.overflowY === 'auto')
      if (element.scrollHeight > element.clientHeight && !element.matches('pre, textarea'))
        yield `${nameOf(element)} scrolls sideways`;
    if (!element.matches(CONTROL) || style.pointerEvents === 'none') continue;
    if (style.getPropertyValue('interactivity') === 'inert') continue;
    const { box, cutBy } = visiblePart(element, element.getBoundingClientRect());
    if (cutBy) yield `${nameOf(element)} is cut by ${cutBy}`;
    // The hit test looks at the middle of the visible part only, and needs more than 12 pixels
    // each way to say anything.
    const top = hasRoom(box, 12) ? atMiddle(box) : null;
    // What has scrolled under a head that stays comes out again.
    if (top && [...lineOf(top)].some((each) => getComputedStyle(each).position === 'sticky')) continue;
    // A hit on the control's own content, on something that holds it or on its label is no cover.
    // Otherwise the nearest painted box is named, since the thing hit may be just a word inside
    // it.
    if (top && !element.contains(top) && !top.contains(element) && !top.closest('label')?.contains(element))
      yield `${nameOf(element)} is covered by ${nameOf(groundOf(top) ?? top)}`;
  }
  // Each pair of lines is compared once. They must share more than 6 pixels in both directions and
  // stand on the same painted ground; a menu with a ground of its own may lie over text.
  for (const [at, one] of texts.entries())
    for (const other of texts.slice(at + 1))
      if (one.element !== other.element && hasRoom(common(one.box, other.box), 3 * SLACK))
        if (groundOf(one.element) === groundOf(other.element))
          yield `text of ${nameOf(one.element)} lies on ${nameOf(other.element)}`;
}
