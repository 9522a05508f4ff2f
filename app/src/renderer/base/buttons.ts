import { el, icon } from './el.ts';

type OnClick = (event: MouseEvent) => void;

/** For a press that may lose something or that the next one takes back: the rest of a double click is not meant for it. */
export const firstPress =
  (onClick: OnClick): OnClick =>
  (event) => {
    if (event.detail < 2) onClick(event);
  };

/** The first press may have put the focus into a field that it opened: the rest of a double click leaves it there. */
const leaveFocus = (control: HTMLElement): void =>
  control.addEventListener('mousedown', (event) => event.detail > 1 && event.preventDefault());

/**
 * A button with its look and what it shows. Of a double click on one that switches or opens something only the first
 * press counts: the second would take it back.
 */
export function button(
  className: string,
  onClick: OnClick,
  ...content: (Node | string)[]
): HTMLButtonElement {
  const made = el('button', className, ...content);
  made.type = 'button';
  const once = firstPress(onClick);
  leaveFocus(made);
  made.addEventListener('click', (event) => (made.ariaPressed || made.ariaExpanded ? once : onClick)(event));
  return made;
}

/** Gives a control without words its hint and its name for screen readers. */
export function named<T extends HTMLElement>(control: T, name: string): T {
  control.title = name;
  control.setAttribute('aria-label', name);
  return control;
}

/** A button that shows one of the page's signs. */
export const iconButton = (sign: string, name: string, onClick: OnClick, className = 'iconbtn') =>
  named(button(className, onClick, icon(sign)), name);
