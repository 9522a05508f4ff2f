// A drawing as plain values; the window turns it into SVG.
import { roundTo } from '../geometry.ts';
import type { Box, Pt } from '../model.ts';

export type Attrs = Readonly<Record<string, string | number | undefined>>;

export interface Figure {
  readonly tag: string;
  readonly attrs: Attrs;
  /** A text is only ever text. */
  readonly kids: readonly (Figure | string)[];
}

export const figure = (tag: string, attrs: Attrs, kids: Figure['kids'] = []): Figure => ({
  tag,
  attrs,
  kids,
});

export const group = (look: string, kids: readonly Figure[], attrs: Attrs = {}): Figure =>
  figure('g', { class: look, ...attrs }, kids);

export const archPolyPts = (points: readonly Pt[]): string =>
  points.map(([x, y]) => `${roundTo(x, 1)},${roundTo(y, 1)}`).join(' ');

export const polygon = (points: readonly Pt[], look?: string): Figure =>
  figure('polygon', { class: look, points: archPolyPts(points) });

/** Any number of open lines as one shape. */
export const lines = (strokes: readonly (readonly Pt[])[], look?: string): Figure =>
  figure('path', {
    class: look,
    fill: 'none',
    d: strokes.map((points) => `M${archPolyPts(points)}`).join(''),
  });

/** From one point through the others, as x, y, x, y and so on. */
export const through = (...numbers: number[]): Pt[] =>
  numbers.flatMap((x, index) => (index % 2 ? [] : [[x, numbers[index + 1] ?? 0] as Pt]));

export const rect = ({ x0, y0, x1, y1 }: Box, look?: string, rx?: number): Figure =>
  figure('rect', {
    class: look,
    x: Math.min(x0, x1),
    y: Math.min(y0, y1),
    width: Math.abs(x1 - x0),
    height: Math.abs(y1 - y0),
    rx,
  });

export const circle = ([cx, cy]: Pt, r: number, look?: string): Figure =>
  figure('circle', { class: look, cx, cy, r: Math.max(0, r) });

export const label = (text: string, [x, y]: Pt, size: number, look?: string, attrs: Attrs = {}): Figure =>
  figure('text', { class: look, x, y, 'font-size': size, ...attrs }, [text]);

/** A drawing, and the part of its plane that is to be seen. */
export interface Drawing {
  readonly window: Box;
  readonly figures: readonly Figure[];
}
