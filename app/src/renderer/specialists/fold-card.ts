import { el } from '../base/el.ts';
import { specSvg } from './icons.ts';
import '../look/studio-kit.css';
import './specialists.css';

type Child = Node | string;

export const specLine = (icon: Child, name: string, about = '', ...end: Child[]): Child[] => [
  el('span', 'spec-icon', icon),
  el('span', 'set-info', el('span', 'set-name', name), about && el('span', 'set-sub', about)),
  ...end,
];

export const countOf = (text: string): HTMLElement => el('span', 'spec-count', text);

/** A block that folds at its head. The head is one control and may hold no other. */
export function foldCard(className: string, head: Child[], body: Child[], open = false): HTMLDetailsElement {
  const summary = el('summary', 'spec-line', ...head, el('span', 'spec-chevron', specSvg('chevron')));
  return Object.assign(el('details', `spec-fold ${className}`, summary, ...body), { open });
}
