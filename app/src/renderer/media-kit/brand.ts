/*
 * Builds a new brand element at each call: an icon and the name beside it.
 */
import '../look/studio-kit.css';
import { el, icon } from '../base/el.ts';

export const mediaBrand = (): HTMLElement =>
  el('span', 'studio-brand', icon('varnolt', 'mark-agent'), el('span', '', 'VARNOLT'));
