// Eleven steps from one colour, in OKLCH: a step changes the lightness, the hue stays, and the chroma fits into sRGB.
import type { ScaleEntry } from '../../../shared/channels/design.ts';
import { contrastRatio, linearChannel } from '../../../shared/design/luminance.ts';
import { hexToRgb } from '../../../shared/utils-text.ts';

/**
 * Derives a scale of hex colours from one colour, and a grey one from none. hexToOklch splits the
 * colour into lightness, chroma and hue; colorScale finds the step nearest in lightness and works
 * out from it how much chroma the others get. fit brings each of those back to hex through
 * oklchToRgb, lowering the chroma until the colour can be shown. grayScale sends the same steps
 * through fit without chroma. A Triple carries either red, green and blue or lightness, chroma and
 * hue, so the order of its numbers depends on where it comes from.
 */
type Triple = readonly [number, number, number];

/** The chroma is a share of the family's peak. */
const STEPS = [
  { step: 50, light: 0.975, chroma: 0.12 },
  { step: 100, light: 0.935, chroma: 0.25 },
  { step: 200, light: 0.87, chroma: 0.45 },
  { step: 300, light: 0.785, chroma: 0.7 },
  { step: 400, light: 0.69, chroma: 0.9 },
  { step: 500, light: 0.6, chroma: 1 },
  { step: 600, light: 0.515, chroma: 0.95 },
  { step: 700, light: 0.435, chroma: 0.85 },
  { step: 800, light: 0.355, chroma: 0.72 },
  { step: 900, light: 0.275, chroma: 0.58 },
  { step: 950, light: 0.21, chroma: 0.45 },
];

/**
 * Takes a hash and exactly six hex digits in either case. The short form #abc, a form with alpha
 * and a text without the hash are refused.
 */
export const validBrand = (value: unknown): value is string =>
  typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value);

function hexToOklch(hex: string): Triple {
  // The matrix below holds for linear light, so the sRGB curve has to be undone first.
  const [r, g, b] = hexToRgb(hex).map(linearChannel) as unknown as Triple;
  // The weights of each row add up to 1, so a grey gives three equal values, and x and y below
  // come out at about 0.
  const l = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b);
  const m = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b);
  const s = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b);
  const x = 1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s;
  const y = 0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s;
  // x and y are the two colour axes of OKLab. Their length is the chroma and their angle the hue,
  // in radians, as oklchToRgb expects it. For a grey the angle means nothing, but the chroma is
  // then close to 0.
  return [0.2104542553 * l + 0.793617785 * m - 0.0040720468 * s, Math.hypot(x, y), Math.atan2(y, x)];
}

/** Channels from 0 to 1, and beyond for a colour outside sRGB. */
function oklchToRgb(light: number, chroma: number, hue: number): number[] {
  const [x, y] = [chroma * Math.cos(hue), chroma * Math.sin(hue)];
  // The cube undoes the cube root of hexToOklch.
  const l = (light + 0.3963377774 * x + 0.2158037573 * y) ** 3;
  const m = (light - 0.1055613458 * x - 0.0638541728 * y) ** 3;
  const s = (light - 0.0894841775 * x - 1.291485548 * y) ** 3;
  // The matrix gives linear light, and the map puts the sRGB curve back on. A negative channel
  // takes the straight part of the curve: a fractional power of it would be NaN, which passes both
  // comparisons in fit as if the colour were in range.
  return [
    4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s,
    -1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s,
    -0.0041960863 * l - 0.7034186147 * m + 1.707614701 * s,
  ].map((c) => (c <= 0.0031308 ? 12.92 * c : 1.055 * c ** (1 / 2.4) - 0.055));
}

/**
 * Lightness and hue stay as given, and only the chroma gives way. If 0.25 is wanted and 0.2 is the
 * most that fits, the loop takes about 25 rounds of 0.002.
 */
function fit(light: number, wanted: number, hue: number): string {
  let chroma = wanted;
  // The margin of 0.0005 is about an eighth of one byte step, so rounding errors at the edge of
  // sRGB don't cost any chroma.
  while (chroma > 0 && oklchToRgb(light, chroma, hue).some((c) => c < -0.0005 || c > 1.0005)) chroma -= 0.002;
  // The last subtraction can take the chroma just below 0, which would turn the hue to its
  // opposite, hence the inner maximum. The channels are clamped as well, because Buffer.from keeps
  // only the low eight bits: 256 would become 0.
  const bytes = oklchToRgb(light, Math.max(0, chroma), hue).map((c) =>
    Math.round(Math.min(1, Math.max(0, c)) * 255),
  );
  // The hex text of a buffer has two lower-case digits for each byte, so a channel of 5 stays 05.
  return `#${Buffer.from(bytes).toString('hex')}`;
}

/** The person's own colour stands unchanged in it, at the step whose lightness it has. */
export function colorScale(hex: string): ScaleEntry[] {
  const [light, chroma, hue] = hexToOklch(hex);
  // A lightness of 0.63 is 0.03 away from step 500 and 0.06 from step 400, so it belongs to 500.
  // On a tie the earlier, lighter step stays, since only a smaller distance replaces it.
  const own = STEPS.reduce((best, each) =>
    Math.abs(each.light - light) < Math.abs(best.light - light) ? each : best,
  );
  // Dividing by the share of its own step gives the family's peak: a colour at step 600 with a
  // chroma of 0.19 has a peak of 0.2, so step 100 asks for 0.05. The comparison with own is by
  // identity, which works because own is itself an entry of STEPS. The lower case matches what fit
  // returns.
  return STEPS.map((each) => ({
    step: each.step,
    value: each === own ? hex.toLowerCase() : fit(each.light, (chroma / own.chroma) * each.chroma, hue),
  }));
}

/**
 * With a chroma of 0 the hue has no effect, and the loop in fit doesn't run.
 */
export const grayScale = (): ScaleEntry[] =>
  STEPS.map(({ step, light }) => ({ step, value: fit(light, 0, 0) }));

export function contrast(one: string, other: string): number {
  // contrastRatio takes its channels by name, while hexToRgb gives them by position.
  const channels = ([r, g, b]: Triple) => ({ r, g, b });
  return contrastRatio(channels(hexToRgb(one)), channels(hexToRgb(other)));
}
