// What facades, the section and unfoldings are drawn with: `u` runs along the sheet, `z` up from the first floor.
import { isGarageDoor, times } from '../geometry.ts';
import { archLength } from '../lengths.ts';
import type { Box, Opening, Pt } from '../model.ts';
import { archMark } from '../site.ts';
import { type Attrs, type Figure, group, label, lines, polygon, rect, through } from './figure.ts';

const MARGIN = 1600;
const MARK_LENGTH = 4.5;
const FRAME_BAR = 60;
/** A wall of a kilometre would otherwise be thousands of lines. */
const MOST_ROWS = 400;

export interface Lettering {
  readonly locale: string;
  /** Else heights and lengths are in metres. */
  readonly inFeet?: boolean;
  /** The height of texts in millimetres of the house; by the drawing's size when absent. */
  readonly size?: number;
}

interface Extent {
  readonly u0: number;
  readonly u1: number;
  readonly z0: number;
  readonly z1: number;
}

const flipped = (numbers: number[]): Pt[] => through(...numbers).map(([u, z]) => [u, -z]);

/** Through u, z, u, z and so on. */
export const shape = (look: string, ...numbers: number[]): Figure => polygon(flipped(numbers), look);
export const strokes = (look: string, ...each: number[][]): Figure => lines(each.map(flipped), look);
export const panel = (look: string, u0: number, u1: number, z0: number, z1: number): Figure =>
  rect({ x0: u0, x1: u1, y0: -z0, y1: -z1 }, look);
export const words = (text: string, u: number, z: number, size: number, look?: string): Figure =>
  label(text, [u, -z], size, look);

/** The extent with its margins, which grow where large texts would be cut off. */
export const archElevWindow = ({ u0, u1, z0, z1 }: Extent, size: number): Box => ({
  x0: u0 - MARGIN,
  x1: u1 + Math.max(1.6 * MARGIN, 900 + MARK_LENGTH * size),
  y0: -z1 - Math.max(MARGIN, 1.5 * size),
  y1: -z0 + Math.max(MARGIN, 2.8 * size),
});

export function archElevMarks(
  u: number,
  heights: number[],
  size: number,
  { locale, inFeet }: Lettering,
): Figure {
  const levels = [...new Set(heights.map(Math.round))];
  const marks = levels.flatMap((z) => {
    // A mark close under another one hangs below its line, arrow and all.
    const hangs = levels.some((other) => other > z && other - z < 1.5 * size);
    const back = z + (hangs ? -0.6 : 0.6) * size;
    return [
      shape('el-mark', u, z, u - size / 2, back, u + size / 2, back),
      strokes('el-mark-line', [u - size, z, u + MARK_LENGTH * size, z]),
      words(archMark(z, locale, inFeet), u + 0.8 * size, z + (hangs ? -1.1 : 0.3) * size, size, 'from-left'),
    ];
  });
  return group('el-marks', marks);
}

export function archElevDim(
  u0: number,
  u1: number,
  z: number,
  size: number,
  { locale, inFeet }: Lettering,
  length = u1 - u0,
): Figure {
  const tick = (u: number) => [u, z - size / 2, u, z + size / 2];
  const slash = (u: number) => [u - size / 4, z - size / 4, u + size / 4, z + size / 4];
  const text = inFeet
    ? archLength('ft', length)
    : (length / 1000).toLocaleString(locale, { minimumFractionDigits: 2, maximumFractionDigits: 2 });
  return group('el-dim', [
    strokes('', [u0, z, u1, z], tick(u0), tick(u1)),
    strokes('heavy', slash(u0), slash(u1)),
    words(text, (u0 + u1) / 2, z + 0.4 * size, size),
  ]);
}

/** Lines of a finish at these spacings across and up; 0 draws none. */
export function finishRows({ u0, u1, z0, z1 }: Extent, across: number, up: number): Figure[] {
  const places = (from: number, to: number, step: number) =>
    times(
      step ? Math.min(MOST_ROWS, Math.ceil((to - from - 1) / step) - 1) : 0,
      (i) => from + (i + 1) * step,
    );
  const rows = [
    ...places(u0, u1, across).map((u) => [u, z0, u, z1]),
    ...places(z0, z1, up).map((z) => [u0, z, u1, z]),
  ];
  return rows.length > 0 ? [strokes('el-rows', ...rows)] : [];
}

/** A door or a window with its frame, around the sheet position `u`; `k` narrows one that is seen at a slant. */
export function openingFigure(
  { kind, w, h, sill }: Opening,
  u: number,
  floor: number,
  k = 1,
  attrs?: Attrs,
): Figure {
  const half = (w * k) / 2;
  const bar = FRAME_BAR * k;
  const z0 = floor + sill;
  const z1 = floor + sill + h;
  const [left, right] = [u - half + bar, u + half - bar];
  const pane = (from: number, to: number) => panel('glass', from, to, z0 + FRAME_BAR, z1 - FRAME_BAR);
  const panes = w > 1000 ? [pane(left, u - bar / 2), pane(u + bar / 2, right)] : [pane(left, right)];
  const handle = z0 + Math.min(1000, h / 2);
  const leaf = [
    panel('leaf', left, right, z0, z1 - FRAME_BAR),
    ...(isGarageDoor({ kind, w })
      ? finishRows({ u0: left, u1: right, z0, z1: z1 - FRAME_BAR }, 0, 500)
      : [strokes('heavy', [right - 3 * bar, handle, right - bar, handle])]),
  ];
  return group(
    `el-${kind}`,
    [panel('', u - half, u + half, z0, z1), ...(kind === 'door' ? leaf : panes)],
    attrs,
  );
}
