// A value of a scale as a shape.
import type { Scale } from '../../../shared/design/document.ts';
import { dsPx, isDecimal, isDuration, isSafeCss, leadingNumber } from '../../../shared/design/form.ts';
import { el } from '../../base/el.ts';
import { styled } from '../controls/parts.ts';

/**
 * Bounds the number of elements that one value can create.
 */
const MAX_COLUMNS = 24;

/** The widest screen, which takes the sample's whole width. */
const SCREEN_PX = 1440;

/**
 * Turns a value into the style that makes it visible. Motion has no still form; it plays when the
 * pointer enters.
 */
const SHAPES: Readonly<Record<Scale, (value: string) => object>> = {
  spacing: (value) => ({ width: dsPx(value) }),
  radius: (value) => ({ borderRadius: dsPx(value) }),
  border: (value) => ({ borderTopWidth: dsPx(value) }),
  size: (value) => ({ width: dsPx(value), height: dsPx(value) }),
  shadow: (value) => ({ boxShadow: value }),
  opacity: (value) => ({ opacity: value }),
  motion: () => ({}),
  // The root keeps far-apart layers comparable: 0 gives 2px, 100 gives 12px, and 1000 reaches the
  // limit of 32px. Negative or unreadable values count as 0.
  layer: (value) => ({ height: `${Math.min(32, 2 + Math.sqrt(Math.max(0, leadingNumber(value) || 0)))}px` }),
  // The share of the widest screen: 720px gives 50%, and so does 45rem, as em and rem both count
  // as 16px.
  layout: (value) => ({
    width: `${(100 * leadingNumber(value) * (value.endsWith('em') ? 16 : 1)) / SCREEN_PX}%`,
  }),
};

/** The value is the run's duration, or else its curve. */
function dsMotionPlay(dot: HTMLElement, value: string): void {
  // "150ms" gives 150 and "0.2s" gives 200. A curve runs for 600 ms.
  const duration = isDuration(value) ? leadingNumber(value) * (value.endsWith('ms') ? 1 : 1000) : 600;
  const easing = isDuration(value) ? 'ease' : value;
  // animate throws on an easing it cannot parse, hence the check. CSS.supports also accepts var()
  // and the CSS-wide keywords, which are no easing there, so they are ruled out separately.
  if (CSS.supports('animation-timing-function', easing) && !/var\(|inherit|initial|unset|revert/.test(easing))
    dot.animate({ translate: ['0', '52px'] }, { duration, easing, fill: 'forwards' });
}

export function dsScaleSample(scale: Scale, value: string): HTMLElement {
  // A bare number is a count of columns, so "12" draws twelve bars, while a length goes on to the
  // width below.
  if (scale === 'layout' && isDecimal(value)) {
    const columns = Array.from({ length: Math.min(MAX_COLUMNS, Number(value)) }, () => el('i', ''));
    return el('div', 'ds-shape is-columns', ...columns);
  }
  // A value that fails the check is never put into a style; its shape is drawn without one.
  const shape = styled(el('i', ''), isSafeCss(value) ? SHAPES[scale](value) : {});
  const box = el('div', `ds-shape is-${scale}`, shape);
  if (scale === 'motion') box.addEventListener('pointerenter', () => dsMotionPlay(shape, value));
  return box;
}
