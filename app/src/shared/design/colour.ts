// Reading and printing colours.
import { rgb } from 'culori/css';
import { contrastRatio, type Rgb } from './luminance.ts';

export interface Rgba extends Rgb {
  readonly a: number;
}

/** The hue in degrees, the others from 0 to 1. */
interface Hsv {
  readonly h: number;
  readonly s: number;
  readonly v: number;
}

/** What a new system is offered as its brand colour. */
export const DS_BRAND_PRESETS = [
  '#3e63dd',
  '#6d4aff',
  '#d6409f',
  '#e5484d',
  '#f76b15',
  '#ffc53d',
  '#30a46c',
  '#12a594',
  '#0090ff',
  '#1c2024',
] as const;

export const clampShare = (share: number): number => Math.min(1, Math.max(0, share || 0));

/** Any CSS colour. One outside sRGB is clipped, as a browser draws it. */
export function dsParseRgba(text: string): Rgba | undefined {
  try {
    const read = rgb(text.trim().toLowerCase());
    if (!read) return undefined;
    const byte = (share: number) => clampShare(share) * 255;
    return { r: byte(read.r), g: byte(read.g), b: byte(read.b), a: clampShare(read.alpha ?? 1) };
  } catch {
    // The reader throws at some half-typed functions.
    return undefined;
  }
}

export function dsRgbaText({ r, g, b, a }: Rgba): string {
  const bytes = [r, g, b].map(Math.round);
  if (a >= 1) return `#${bytes.map((byte) => byte.toString(16).padStart(2, '0')).join('')}`;
  return `rgba(${bytes.join(', ')}, ${Math.round(a * 1000) / 1000})`;
}

/** "#rrggbb", without the transparency. */
export function dsRgbaHex(text: string): string | undefined {
  const colour = dsParseRgba(text);
  return colour && dsRgbaText({ ...colour, a: 1 });
}

export function dsRgbToHsv({ r, g, b }: Rgb): Hsv {
  const max = Math.max(r, g, b);
  const d = max - Math.min(r, g, b);
  const sixth = d === 0 ? 0 : max === r ? (g - b) / d : max === g ? (b - r) / d + 2 : (r - g) / d + 4;
  return { h: (sixth * 60 + 360) % 360, s: max === 0 ? 0 : d / max, v: max / 255 };
}

export function dsHsvToRgb({ h, s, v }: Hsv): Rgb {
  const channel = (n: number) => {
    const k = (n + h / 60) % 6;
    return (v - v * s * Math.max(0, Math.min(k, 4 - k, 1))) * 255;
  };
  return { r: channel(5), g: channel(3), b: channel(1) };
}

function dsOver(colour: Rgba, under: Rgb): Rgb {
  const mix = (key: keyof Rgb) => colour[key] * colour.a + under[key] * (1 - colour.a);
  return { r: mix('r'), g: mix('g'), b: mix('b') };
}

/** Of a text on its background on the page; nothing when the text or the background is no colour. */
export function dsContrast(text: string, background: string, page: string): number | undefined {
  const [ink, ground] = [dsParseRgba(text), dsParseRgba(background)];
  if (!ink || !ground) return undefined;
  const behind = dsOver(ground, dsParseRgba(page) ?? { r: 0, g: 0, b: 0 });
  return contrastRatio(dsOver(ink, behind), behind);
}
