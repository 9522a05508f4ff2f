// The mark that a person gave a project or a chat. A stored value that isn't known is simply not drawn.
import { el } from '../base/el.ts';
import { type Shape, svgShapes } from '../base/icons.ts';
import { ICON_COLOR_OLD, ICON_COLORS, ICON_EMOJI, ICON_SET, ICON_UI } from './icon-set.ts';

export interface Marked {
  icon?: string;
  color?: string;
}

export function iconSvg(key: string): SVGSVGElement | null {
  const outline = [ICON_SET, ICON_UI].find((set) => Object.hasOwn(set, key))?.[key];
  if (!outline) return null;
  const [d, ...circles] = outline;
  const shapes = circles.map(([cx, cy, r]): Shape => ['circle', { cx, cy, r }]);
  return svgShapes([['path', { d }], ...shapes], { style: 'stroke-width: 1.7' });
}

export const iconColor = (key = ''): string => ICON_COLORS.get(ICON_COLOR_OLD.get(key) ?? key) ?? '';

const iconValid = (value = ''): boolean =>
  value.startsWith('i:') ? Object.hasOwn(ICON_SET, value.slice(2)) : ICON_EMOJI.includes(value);

/** Nothing when neither icon nor colour is chosen and there is no fallback; a colour alone is a dot. */
export function iconMark(record: Readonly<Marked>, fallback: string): HTMLElement;
export function iconMark(record: Readonly<Marked>): HTMLElement | null;
export function iconMark(record: Readonly<Marked>, fallback?: string): HTMLElement | null {
  const value = iconValid(record.icon) ? record.icon : fallback ? `i:${fallback}` : undefined;
  const color = iconColor(record.color);
  if (!value && !color) return null;
  const picture = value?.startsWith('i:') ? iconSvg(value.slice(2)) : value;
  const mark = el('i', 'icon-mark', picture ?? el('i', 'icon-dot'));
  mark.setAttribute('aria-hidden', 'true');
  if (color) mark.style.setProperty('--mark', color);
  return mark;
}
