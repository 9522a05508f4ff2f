// The conventional sign of each kind of item, in the item's own axes: the centre is the origin, the back is up.
import { archKindOf, bushesIn } from '../furniture.ts';
import { times } from '../geometry.ts';
import type { Item } from '../model.ts';
import { circle, type Figure, figure, group, lines, rect, through } from './figure.ts';

/** The sizes, and the left, right, back and front edge. */
interface Frame {
  readonly w: number;
  readonly d: number;
  /**
   * The edges lie evenly around the origin, so `x0` is `-x1` and `y0` is `-y1`; some signs use
   * `x1` alone as half the width.
   */
  readonly x0: number;
  readonly x1: number;
  readonly y0: number;
  readonly y1: number;
}

/**
 * One joined line through x, y, x, y and so on: the six numbers of `switch` make two segments.
 */
const line = (...numbers: number[]) => lines([through(...numbers)]);
/** Lines over the full width, at these distances from the back. */
const across = ({ x0, x1, y0 }: Frame, ...depths: number[]) =>
  lines(depths.map((depth) => through(x0, y0 + depth, x1, y0 + depth)));
/** Lines from back to front that part the width equally. */
const parted = ({ w, x0, y0, y1 }: Frame, parts: number) =>
  lines(times(parts - 1, (i) => through(x0 + ((i + 1) * w) / parts, y0, x0 + ((i + 1) * w) / parts, y1)));
/**
 * Takes a corner and a size, not two corners. Sizes stop at 0, because signs subtract fixed
 * margins: a kitchen 200 deep would ask for a block of -20.
 */
const block = (x0: number, y0: number, width: number, depth: number, rx?: number) =>
  rect({ x0, y0, x1: x0 + Math.max(0, width), y1: y0 + Math.max(0, depth) }, undefined, rx);
/**
 * Centred across the item, so only `cy` is given. The radii stop at 0 like the sizes of a block.
 */
const oval = (cy: number, rx: number, ry: number) =>
  figure('ellipse', { cy, rx: Math.max(0, rx), ry: Math.max(0, ry) });
const rings = (...radii: number[]) => radii.map((radius) => circle([0, 0], radius));
const falling = ({ x0, y0, x1, y1 }: Frame) => line(x0, y0, x1, y1);
const rising = ({ x0, y0, x1, y1 }: Frame) => line(x0, y1, x1, y0);
const least = ({ w, d }: Frame) => Math.min(w, d);

/**
 * By the item's kind. Margins given as plain numbers keep their size when the item grows, while
 * shares of `w` and `d` stretch with it.
 */
const STROKES: Readonly<Record<string, (f: Frame) => Figure[]>> = {
  // With a width of 1600 the pillows run from -700 to -50 and from 50 to 700: 100 free at either
  // side and 100 between them.
  bed: (f) => [
    ...[f.x0 + 100, 50].map((x) => block(x, f.y0 + 80, (f.w - 300) / 2, 350, 60)),
    across(f, 0.3 * f.d),
  ],
  sofa: ({ w, d, x0, x1, y0 }) => [
    block(x0, y0, w, d / 4),
    block(x0, y0, 200, d),
    block(x1 - 200, y0, 200, d),
  ],
  chair: (f) => [across(f, 80)],
  wardrobe: (f) => [falling(f), parted(f, 2)],
  kitchen: (f) => [across(f, f.d - 50), block(f.x0 + 0.6 * f.w, f.y0 + 100, 500, f.d - 220, 40)],
  stove: (f) =>
    [-1, 1].flatMap((i) => [-1, 1].map((j) => circle([(i * f.w) / 4, (j * f.d) / 4], least(f) / 7))),
  fridge: (f) => [across(f, 0.8 * f.d)],
  // The oval is centred at 90, half of the block's 180, so that it fills the depth left in front.
  // With a depth of 700 it runs from -160 to 340, 10 clear of the block and of the front edge.
  toilet: ({ w, d, x0, y0 }) => [
    block(x0 + 30, y0, w - 60, 180, 30),
    oval(90, w / 2 - 20, (d - 180) / 2 - 10),
  ],
  sink: ({ w, d }) => [oval(30, w / 2 - 90, d / 2 - 90)],
  bath: ({ w, d, x0, y0 }) => [block(x0 + 70, y0 + 70, w - 140, d - 140, 220), circle([x0 + 220, 0], 35)],
  shower: (f) => [falling(f), rising(f), ...rings(50)],
  washer: (f) => [circle([0, 30], least(f) / 2 - 80)],
  socket: ({ x1, y0 }) => [...rings(x1 - 30), line(30 - x1, 0, x1 - 30, 0), line(0, 0, 0, y0 + 30)],
  switch: ({ w, x1, y0 }) => [...rings(w / 4), line(0, 0, x1 - 20, y0 + 20, x1 - 20, y0 + 70)],
  // 0.7 is just under the cosine of 45°, so the cross ends just inside the ring.
  light({ x1 }) {
    const arm = 0.7 * (x1 - 30);
    return [...rings(x1 - 30), line(-arm, -arm, arm, arm), line(arm, -arm, -arm, arm)];
  },
  panel: (f) => [rising(f), parted(f, 2)],
  hood: (f) => [...rings(least(f) / 4), across(f, 80)],
  grille: (f) => [across(f, f.d / 4, f.d / 2, (3 * f.d) / 4)],
  radiator: (f) => [parted(f, Math.max(2, Math.round(f.w / 100)))],
  boiler: (f) => [...rings(least(f) / 2 - 50), across(f, 60)],
  tree: ({ w }) => rings(w / 2 - 20, w / 5, 60),
  bush: (f) =>
    bushesIn(f).flatMap((centre) => [circle(centre, least(f) / 2 - 20), circle(centre, least(f) / 4)]),
  flowerbed: ({ w, d }) => [
    oval(0, w / 2 - 40, d / 2 - 40),
    ...[-1, 0, 1].map((i) => circle([(i * w) / 4, 0], 80)),
  ],
  // Slabs of about 500: a depth of 1700 gives three, parted by lines at 567 and 1133. A path under
  // 750 is one slab without lines.
  path(f) {
    const slabs = Math.max(1, Math.round(f.d / 500));
    return [across(f, ...times(slabs - 1, (i) => ((i + 1) * f.d) / slabs))];
  },
  parking: ({ w, d, x0, y0 }) => [
    block(x0 + 0.15 * w, y0 + 0.12 * d, 0.7 * w, 0.76 * d, 250),
    ...[0.3, 0.72].map((part) => line(-0.35 * w, y0 + part * d, 0.35 * w, y0 + part * d)),
  ],
  terrace: (f) => [parted(f, Math.max(2, Math.round(f.w / 400)))],
  // The open leaves start at the front corners and reach 0.3 of the width beyond the frame, at
  // 45°.
  gate: (f) => [
    parted(f, 2),
    ...[-1, 1].map((side) => line(side * f.x1, f.y1, side * 0.2 * f.w, f.y1 + 0.3 * f.w)),
  ],
  wicket: ({ w, x0, y1 }) => [line(x0, y1, x0 + 0.7 * w, y1 + 0.7 * w)],
  gazebo: (f) => [falling(f), rising(f), block(-f.w / 6, -f.d / 6, f.w / 3, f.d / 3)],
  shed: (f) => [falling(f), lines([through(-0.2 * f.w, f.y1, 0.2 * f.w, f.y1)], 'heavy')],
  pond: ({ w, d }) => [oval(0, w / 2 - 40, d / 2 - 40), oval(0, w / 3, d / 3)],
  bbq: (f) => [circle([-f.w / 4, 0], f.d / 3), parted(f, 2)],
  bench: (f) => [across(f, 100)],
};

/** The first shape is the frame, which the pointer grabs. */
export function archSymbol({ kind, x, y, w, d, rot }: Item): Figure {
  const frame = { w, d, x0: -w / 2, x1: w / 2, y0: -d / 2, y1: d / 2 };
  const outline = rect(frame, 'frame', kind === 'bath' || kind === 'sink' ? 80 : undefined);
  return group('fp-item', [outline, ...(STROKES[kind]?.(frame) ?? [])], {
    transform: `translate(${x} ${y}) rotate(${rot})`,
    'data-group': archKindOf(kind)?.group,
    'data-kind': kind,
  });
}
