// Contrast after WCAG 2.

/** Channels from 0 to 255, unrounded. */
export interface Rgb {
  readonly r: number;
  readonly g: number;
  readonly b: number;
}

/**
 * Dark channels take the straight part: 10 / 255 is about 0.0392, while 11 already takes the
 * power.
 */
export const linearChannel = (byte: number): number =>
  byte / 255 <= 0.03928 ? byte / 255 / 12.92 : ((byte / 255 + 0.055) / 1.055) ** 2.4;

export const dsLum = ({ r, g, b }: Rgb): number =>
  0.2126 * linearChannel(r) + 0.7152 * linearChannel(g) + 0.0722 * linearChannel(b);

export function contrastRatio(one: Rgb, other: Rgb): number {
  const both = [dsLum(one), dsLum(other)];
  // The order of the colours doesn't matter; white on black gives 1.05 / 0.05 = 21.
  return (Math.max(...both) + 0.05) / (Math.min(...both) + 0.05);
}
