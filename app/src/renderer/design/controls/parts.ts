// The smallest pieces of the page. Nothing of a file ever becomes markup: only text, or one style property.
import { button, firstPress, named } from '../../base/buttons.ts';
import { el, icon } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { svgIcon } from '../../base/icons.ts';

export function styled<Made extends HTMLElement | SVGElement>(element: Made, style: object): Made {
  Object.assign(element.style, style);
  return element;
}

export const note = (text: string): HTMLElement => el('span', 'side-note', text);

/** Switched off without an action. */
export function actionButton(
  className: string,
  action: ((event: MouseEvent) => void) | undefined,
  ...content: (Node | string)[]
) {
  const made = button(className, (event) => action?.(event), ...content);
  made.disabled = !action;
  return made;
}

export const plusButton = (key: string, action: () => void): HTMLButtonElement =>
  button('btn small quiet ds-add', firstPress(action), icon('plus'), t(key));

export const crossButton = (key: string, action: (() => void) | undefined): HTMLButtonElement =>
  named(actionButton('row-btn', action && firstPress(action), icon('close')), t(key));

/** The next row comes up under the pointer: the rest of a double click isn't meant for it. */
export const binButton = (action: () => void): HTMLButtonElement =>
  named(
    button('row-btn ds-delete', firstPress(action), svgIcon(['M4.5 7h15M9.5 7V4.5h5V7M6.5 7l1 13h9l1-13'])),
    t('ds.delete'),
  );

export function pressed<Made extends HTMLElement>(control: Made, isOn: boolean): Made {
  control.setAttribute('aria-pressed', String(isOn));
  return control;
}

export function paintSwatch<Made extends HTMLElement>(swatch: Made, colour: string): Made {
  swatch.style.setProperty('--colour', colour || 'transparent');
  return swatch;
}

/** A name and its control. A field without a name of its own takes this one. */
export function labelled(label: string, ...controls: HTMLElement[]): HTMLElement {
  const row = el('div', 'prop', el('span', '', label), ...controls);
  for (const field of row.querySelectorAll('input, select, textarea')) field.ariaLabel ||= label;
  return row;
}

export function slider(max: number, name: string, onInput: (value: number) => void): HTMLInputElement {
  const made = Object.assign(el('input', 'slider'), {
    type: 'range',
    min: '0',
    max: String(max),
    ariaLabel: name,
  });
  made.addEventListener('input', () => onInput(Number(made.value)));
  return made;
}
