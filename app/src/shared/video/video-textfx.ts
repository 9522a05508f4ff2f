// How a caption enters and leaves: its look at a moment for the monitor, and the same as ffmpeg filters.
import { oneOf, type Printer, printed } from './numbers.ts';

export const TEXT_ANIMS = ['', 'fade', 'up', 'left', 'pop'] as const;
export type TextAnim = (typeof TEXT_ANIMS)[number];
const TEXT_ANIM_SEC = 0.4;
const TEXT_POP = 0.15;

type Shifts = Readonly<Record<string, readonly [x: number, y: number]>>;
/** Where an entry starts and where an exit ends, in shares of the frame. */
const TEXT_SHIFT: Shifts = { up: [0, 0.06], left: [-0.08, 0] };
const TEXT_SHIFT_OUT: Shifts = { up: [0, -0.06], left: [-0.08, 0] };

interface AnimatedText {
  readonly dur: number;
  readonly anim?: string;
  readonly out?: string;
}
interface PlacedText extends AnimatedText {
  readonly at: number;
  /** The middle of the caption's box, in shares of the frame. */
  readonly cx: number;
  readonly cy: number;
}

export const textAnim = (value: unknown): TextAnim => oneOf(TEXT_ANIMS, value, '');

const animSeconds = (text: AnimatedText) => Math.min(TEXT_ANIM_SEC, text.dur / 3);

/** Alpha, shift in shares of the frame and scale, `rel` seconds after the caption's start. */
export function textFxAt(text: AnimatedText, rel: number): { a: number; dx: number; dy: number; s: number } {
  const look = { a: 1, dx: 0, dy: 0, s: 1 };
  const apply = (word: string | undefined, seconds: number, shifts: Shifts) => {
    const p = seconds / animSeconds(text);
    if (!word || !(p < 1)) return;
    const shown = Math.max(0, p);
    const weight = (1 - shown) ** 2;
    look.a *= shown;
    look.dx += (shifts[word]?.[0] ?? 0) * weight;
    look.dy += (shifts[word]?.[1] ?? 0) * weight;
    if (word === 'pop') look.s *= 1 - TEXT_POP * weight;
  };
  apply(text.anim, rel, TEXT_SHIFT);
  apply(text.out, text.dur - rel, TEXT_SHIFT_OUT);
  return look;
}

/** The filters for the caption's full-frame picture, and its place for `overlay`. */
export function textFxFilters(
  text: PlacedText,
  n: Printer = (value) => printed(value, 3),
): { pre: string[]; x: string; y: string } {
  const d = animSeconds(text);
  const end = text.at + text.dur;
  const weight = (seconds: string) => `pow(1-min(1,max(0,(${seconds})/${n(d)})),2)`;
  const ends = [
    { word: text.anim ?? '', shifts: TEXT_SHIFT, weight: weight(`t-${n(text.at)}`) },
    { word: text.out ?? '', shifts: TEXT_SHIFT_OUT, weight: weight(`${n(end)}-t`) },
  ];
  const shift = (axis: 0 | 1) =>
    ends.reduce((sum, { word, shifts, weight }) => {
      const by = shifts[word]?.[axis];
      return by ? `${sum}+${n(by)}*${weight}` : sum;
    }, '0');
  const shrink = ends
    .map(({ word, weight }) => (word === 'pop' ? `*(1-${TEXT_POP}*${weight})` : ''))
    .join('');

  const pre = ['format=rgba'];
  if (text.anim) pre.push(`fade=t=in:st=${n(text.at)}:d=${n(d)}:alpha=1`);
  if (text.out) pre.push(`fade=t=out:st=${n(end - d)}:d=${n(d)}:alpha=1`);
  if (shrink) pre.push(`scale=w='iw*1${shrink}':h='ih*1${shrink}':eval=frame`);
  return {
    pre,
    x: `W*(${shift(0)})${shrink && `+${n(text.cx)}*(W-w)`}`,
    y: `H*(${shift(1)})${shrink && `+${n(text.cy)}*(H-h)`}`,
  };
}
