// The timeline keeps its elements between paints and changes only what differs. So a drag stays cheap,
// and the focus and an open menu's button outlive an edit.
import { firstPress } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { svgIcon } from '../base/icons.ts';

type Styled = HTMLElement | SVGElement;

/** An element is made anew only when its `look` changes; `update` runs at every paint. */
export interface Drawn<E extends Styled = Styled> {
  key: string;
  look?: string;
  make(): E;
  update?(element: E): void;
}

export const drawn = <E extends Styled>(part: Drawn<E>): Drawn => part;

const children = new WeakMap<Element, Map<string, { look: string | undefined; element: Styled }>>();

/** Makes these the parent's first children, in order. Children that others put there stay behind them. */
export function sync(parent: Element, wanted: readonly (Drawn | false | undefined)[]): void {
  const old = children.get(parent);
  const now: NonNullable<typeof old> = new Map();
  for (const part of wanted) {
    if (!part) continue;
    const was = old?.get(part.key);
    const entry = was && was.look === part.look ? was : { look: part.look, element: part.make() };
    now.set(part.key, entry);
    part.update?.(entry.element);
  }
  for (const [key, entry] of old ?? []) if (now.get(key) !== entry) entry.element.remove();
  let next = parent.firstChild;
  for (const { element } of now.values()) {
    if (element === next) next = next.nextSibling;
    else parent.insertBefore(element, next);
  }
  children.set(parent, now);
}

export function setVars(element: Styled, values: Readonly<Record<string, string | number>>): void {
  for (const [name, value] of Object.entries(values))
    if (element.style.getPropertyValue(`--${name}`) !== String(value))
      element.style.setProperty(`--${name}`, String(value));
}

export function setAttributes(
  element: Element,
  values: Readonly<Record<string, string | boolean | undefined>>,
): void {
  for (const [name, value] of Object.entries(values)) {
    if (value === undefined) element.removeAttribute(name);
    else if (element.getAttribute(name) !== String(value)) element.setAttribute(name, String(value));
  }
}

export const classes = (base: string, marks: Readonly<Record<string, unknown>>): string =>
  [base, ...Object.keys(marks).filter((mark) => marks[mark])].join(' ');

/** An element without a life of its own: a text, a spacer, a handle. */
export const plain = (key: string, className: string, text = '', title?: string): Drawn =>
  drawn({
    key,
    look: text,
    make: () => el('span', className, text),
    update: (element) => setAttributes(element, { title, 'data-part': key }),
  });

export interface Control {
  key: string;
  className: string;
  /** A text, or the paths of an icon. */
  face: string | readonly string[];
  title?: string;
  pressed?: boolean;
  expanded?: boolean;
  disabled?: boolean;
  /** The second of the timeline at which it stands. */
  at?: number;
  /** Quick presses count one by one, as those of Undo do. Of a double click elsewhere only the first counts. */
  repeats?: boolean;
  press(button: HTMLButtonElement): unknown;
}

const faces = new WeakMap<Element, Control['face']>();

export const control = ({
  key,
  className,
  face,
  title,
  pressed,
  expanded,
  disabled,
  at,
  repeats,
  press,
}: Control): Drawn =>
  drawn({
    key,
    make: () => Object.assign(el('button', ''), { type: 'button' }),
    update(button) {
      const worded = typeof face === 'string';
      if (faces.get(button) !== face) button.replaceChildren(worded ? face : svgIcon(face));
      faces.set(button, face);
      setAttributes(button, {
        class: className,
        title,
        'data-act': key,
        'aria-label': worded && face ? undefined : title,
        'aria-pressed': pressed,
        ...(expanded !== undefined && { 'aria-expanded': expanded }),
        disabled: disabled ? '' : undefined,
      });
      if (at !== undefined) setVars(button, { at });
      const once = () => void press(button);
      button.onclick = repeats ? once : firstPress(once);
    },
  });

/** A picture of one path, in a box of `width` by `height` units that is stretched over the element. */
export function pathPicture(className: string, width: number, height: number, d: string): SVGSVGElement {
  const picture = svgIcon([d]);
  for (const { name } of [...picture.attributes]) picture.removeAttribute(name);
  setAttributes(picture, {
    class: className,
    viewBox: `0 0 ${width} ${height}`,
    preserveAspectRatio: 'none',
    'aria-hidden': true,
  });
  return picture;
}
