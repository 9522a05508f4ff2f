// Controls that the browser draws its own way, that Tab can't reach, or that don't show the focus.
import { CONTROL, isSeen, lineOf, nameOf } from './seen.ts';

/**
 * Colours are compared as strings, so they are written just as getComputedStyle() gives them.
 */
const BROWSER_GREYS = ['rgb(239, 239, 239)', 'rgb(107, 107, 107)', 'rgb(59, 59, 59)'];
const BROWSER_LINKS = ['rgb(0, 0, 238)', 'rgb(158, 158, 255)'];
/** Their members are reached by arrows from the one that Tab reaches. */
const GROUP =
  '[role="tree"], [role="menu"], [role="listbox"], [role="tablist"], [role="radiogroup"], [role="grid"]';

/**
 * Ticks, dots and sliders count as unstyled while the browser draws them and no accent colour is
 * set. Any other control is told by an inset or outset border, a grey ground or a link colour from
 * the lists above.
 */
export function* unstyledControls(elements: readonly Element[]): Generator<string> {
  for (const element of elements.filter((each) => each.matches(CONTROL) && isSeen(each))) {
    const style = getComputedStyle(element);
    const isBare = element.matches('[type="checkbox"], [type="radio"], [type="range"]')
      ? style.appearance !== 'none' && style.accentColor === 'auto'
      : /inset|outset/.test(style.borderTopStyle) ||
        BROWSER_GREYS.includes(style.backgroundColor) ||
        BROWSER_LINKS.includes(style.color);
    if (isBare) yield `unstyled ${nameOf(element)}`;
  }
}

/**
 * A fingerprint of all that could show the focus: outline, shadow, border and ground of the
 * element and its three nearest ancestors, each with its ::after, and of the next sibling. Focus
 * is often drawn on a wrapper or a neighbour, not on the field itself.
 */
const ringOf = (element: Element): string =>
  [...lineOf(element)]
    .slice(0, 4)
    .flatMap((each) => [getComputedStyle(each), getComputedStyle(each, '::after')])
    .concat(element.nextElementSibling ? getComputedStyle(element.nextElementSibling) : [])
    .map((style) => [style.outlineStyle, style.boxShadow, style.borderColor, style.backgroundColor])
    .join();

const points = (element: Element | null) => !!element && getComputedStyle(element).cursor === 'pointer';

/**
 * An element needs no tab stop of its own if it is a member of a group, holds a control that Tab
 * reaches, or lies inside a button, link, summary or label.
 */
function isReached(element: HTMLElement): boolean {
  if (element.tabIndex >= 0 || element.closest(GROUP) || element.matches('label, :disabled')) return true;
  const reached = `:is(${CONTROL}):not([tabindex="-1"])`;
  return !!(element.querySelector(reached) ?? element.closest(`button, a[href], summary, label`));
}

export function* keyboardFaults(elements: readonly Element[]): Generator<string> {
  // The focus is about to travel through the view, so its place is kept and given back at the end.
  const before = document.activeElement as HTMLElement | null;
  const tried = new Set<string>();
  for (const element of elements) {
    const name = nameOf(element);
    if (!(element instanceof HTMLElement) || tried.has(name) || element.matches(':disabled')) continue;
    tried.add(name);
    // The cursor is inherited, so a pointer counts only where it begins; otherwise each icon and
    // word inside a clickable row would be named too.
    if (points(element) && !points(element.parentElement) && !isReached(element))
      yield `Tab can't reach ${name}`;
    // A field of text shows its caret.
    if (element.tabIndex < 0 || element === document.activeElement || element.matches(':read-write, iframe'))
      continue;
    // Must be taken before focus(), as the look to compare with.
    const plain = ringOf(element);
    element.focus({ preventScroll: true });
    if (element !== document.activeElement) continue;
    if (ringOf(element) === plain) yield `no focus shows on ${name}`;
    else if (!isSeen(element) && !element.matches('input')) yield `${name} stays unseen with the focus`;
  }
  // The body normally takes no focus, so going back to it means taking the focus off whatever has
  // it.
  if (before === document.body) (document.activeElement as HTMLElement | null)?.blur();
  else before?.focus({ preventScroll: true });
}
