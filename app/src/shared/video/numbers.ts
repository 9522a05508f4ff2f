// How the numbers of a montage are read from outside, and how they are written for ffmpeg.

export const clamp = (value: number, min: number, max: number): number => Math.min(max, Math.max(min, value));

/** A number or a text that holds one; the empty text, null and false read as 0, true as 1. Else NaN. */
export const toNumber = (value: unknown): number =>
  value === null || ['number', 'string', 'boolean'].includes(typeof value) ? Number(value) : Number.NaN;

/** The value as a number within the range; `fallback` when it gives no finite number. */
export function readNumber(value: unknown, min: number, max: number, fallback: number): number {
  const number = toNumber(value);
  return Number.isFinite(number) ? clamp(number, min, max) : fallback;
}

/** The value when it is one of the list, else `fallback`. */
export const oneOf = <T>(list: readonly T[], value: unknown, fallback: T): T =>
  list.includes(value as T) ? (value as T) : fallback;

export type Printer = (value: number) => string;

/** Rounded to so many decimals (at least one), without trailing zeros and never with an exponent. */
export function printed(value: number, decimals: number): string {
  const text = value.toFixed(decimals).replace(/\.?0+$/, '');
  return text === '-0' ? '0' : text;
}

/** The nearest even size of at least 2: H.264 takes no other. */
export const even = (pixels: number): number => Math.max(2, 2 * Math.round(pixels / 2));
