// Glass is a material, not a shape: what a token of it becomes in CSS, on the page and in an export alike.
import { type DesignSystemDoc, dsPropCss, type Fields, type Named } from './document.ts';
import { leadingNumber } from './form.ts';

const WHITE = '#ffffff';

/**
 * The order in a row is the order in which `dsGlassPresets` takes it apart. Tint and shadow are
 * token names without braces, and an empty shadow means none.
 */
const PRESETS = [
  ['thin', 8, 'surface', 0.35, 1.4, 0.14, 0.2, ''],
  ['regular', 16, 'surface', 0.55, 1.6, 0.18, 0.25, 'shadow-2'],
  ['thick', 28, 'surface', 0.78, 1.8, 0.22, 0.3, 'shadow-3'],
  ['tinted', 20, 'accent', 0.35, 1.8, 0.24, 0.3, ''],
  ['dark', 20, 'black', 0.55, 1.2, 0.1, 0.12, 'shadow-2'],
] as const;

/**
 * The first row gives `glass-thin` with blur `8px` and tint `{surface}`. Its empty shadow spreads
 * to nothing, so that preset has no `shadow` key at all.
 */
export const dsGlassPresets = (): Named[] =>
  PRESETS.map(([name, blur, tint, opacity, saturate, borderOpacity, highlight, shadow]) => ({
    ...{ name: `glass-${name}`, blur: `${blur}px`, tint: `{${tint}}`, opacity, saturate },
    ...{ border: '{white}', borderOpacity, highlight, ...(shadow && { shadow: `{${shadow}}` }) },
    fallback: `{${tint}}`,
  }));

/**
 * Only a value without a number takes the fallback; others are clamped. With a maximum of 120, 200
 * gives 120 and -3 gives 0.
 */
function dsGlassNum(value: unknown, max: number, fallback: number): number {
  const number = leadingNumber(value);
  return Number.isNaN(number) ? fallback : Math.min(max, Math.max(0, number));
}

/**
 * A share of 0.35 is written as 35%. White stands in for an empty colour, without which
 * `color-mix` would be invalid.
 */
const dsGlassMix = (colour: string, share: number) =>
  `color-mix(in srgb, ${colour || WHITE} ${Math.round(share * 100)}%, transparent)`;

/** `css` turns a colour field into CSS. Without highlight and shadow `boxShadow` is empty. */
export function glassStyle(glass: Fields, css: (colour: unknown) => string, shadow: string) {
  const highlight = dsGlassNum(glass.highlight, 1, 0);
  const topLight = highlight > 0 ? `inset 0 1px 0 ${dsGlassMix(WHITE, highlight)}` : '';
  return {
    background: dsGlassMix(css(glass.tint), dsGlassNum(glass.opacity, 1, 0.5)),
    backdropFilter: `blur(${dsGlassNum(glass.blur, 120, 16)}px) saturate(${dsGlassNum(glass.saturate, 4, 1)})`,
    border: `1px solid ${dsGlassMix(css(glass.border), dsGlassNum(glass.borderOpacity, 1, 0.15))}`,
    boxShadow: [topLight, shadow].filter(Boolean).join(', '),
  };
}

export function dsGlassCss(ds: DesignSystemDoc, glass: Fields, themeId: string) {
  const css = (value: unknown) => dsPropCss(ds, value, themeId);
  const style = glassStyle(glass, css, css(glass.shadow));
  // CSS needs a word where `glassStyle` found neither highlight nor shadow.
  return { ...style, boxShadow: style.boxShadow || 'none' };
}
