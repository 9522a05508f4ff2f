// The grid, the snap and the rulers at a scale of `k` millimetres to a screen point.
import { distance, minus, moved, radians } from './geometry.ts';
import { ARCH_FOOT, ARCH_INCH } from './lengths.ts';
import { ARCH_THIN, type Pt, type Wall } from './model.ts';

export const ARCH_SNAP_PX = 12;
const ARCH_GRID_MIN_PX = 3;
const ARCH_TICK_MIN_PX = 6;
const ARCH_LABEL_PX = 56;
const ANGLE_STEP = radians(15);

export interface Scale {
  readonly k: number;
  readonly feet: boolean;
}

/** A step, and how many of them lie between mid-weight lines and between major ones. */
type GridSpec = readonly [step: number, mid: number, major: number];

const ARCH_GRID_STEPS: readonly GridSpec[] = [
  [10, 5, 10],
  [50, 2, 10],
  [100, 5, 10],
  [500, 2, 10],
  [1000, 5, 10],
  [5000, 2, 10],
];
const ARCH_GRID_FT: readonly GridSpec[] = [
  [ARCH_INCH, 6, 12],
  [152.4, 2, 10],
  [ARCH_FOOT, 5, 10],
  [1524, 2, 10],
  [3048, 5, 10],
];

export function archGridSpec({ k, feet }: Scale): GridSpec {
  const steps = feet ? ARCH_GRID_FT : ARCH_GRID_STEPS;
  return steps.find(([step]) => step / k >= ARCH_GRID_MIN_PX) ?? (steps.at(-1) as GridSpec);
}

export const archSnapBase = ({ feet }: Pick<Scale, 'feet'>): number => (feet ? 152.4 : 100);

export const archSnapStep = (scale: Scale): number => Math.min(archSnapBase(scale), archGridSpec(scale)[0]);

export const archToGrid = (value: number, step: number): number =>
  Math.round(Math.round(value / step) * step * 10) / 10 + 0;

/** Moves by the pointer's travel in whole steps, so the element keeps its own offset from the grid. */
export function archDragTo(
  element: { x: number; y: number },
  drag: { start: Pt; from: Pt },
  p: Pt,
  step: number,
): void {
  element.x = archToGrid(drag.from[0] + archToGrid(p[0] - drag.start[0], step), 0.1);
  element.y = archToGrid(drag.from[1] + archToGrid(p[1] - drag.start[1], step), 0.1);
}

/** The rulers' tick step, the ticks between two labels, and a metric label's decimals. */
export function archRulerSpec(scale: Scale): { tick: number; every: number; decimals: number } {
  const [step, mid] = archGridSpec(scale);
  const tick = step / scale.k >= ARCH_TICK_MIN_PX ? step : step * mid;
  const isWide = (ticks: number) => (ticks * tick) / scale.k >= ARCH_LABEL_PX;
  if (scale.feet) {
    const counts = [1, 2, 5, 10, 20, 50, 100, 200, 500].map((feet) => (feet * ARCH_FOOT) / tick);
    const count = counts.find((ticks) => isWide(ticks) && Math.abs(ticks - Math.round(ticks)) < 1e-6);
    return { tick, every: Math.round(count ?? (1000 * ARCH_FOOT) / tick), decimals: 0 };
  }
  const every = [2, 5, 10].find(isWide) ?? 10;
  const decimals = [1000, 100].findIndex((unit) => (every * tick) % unit === 0);
  return { tick, every, decimals: decimals < 0 ? 2 : decimals };
}

/** A snapped point, and on which axes it lines up with a wall's end. */
export interface Snapped {
  readonly p: Pt;
  readonly align: { readonly x: boolean; readonly y: boolean };
}

/** Within reach, the one that is the least away; of two alike the first. */
const nearest = <T>(all: readonly T[], reach: number, away: (one: T) => number): T | undefined =>
  all.filter((one) => away(one) < reach).sort((one, other) => away(one) - away(other))[0];

/**
 * From a start point only the segment's length may change, so that it keeps its angle. The pointer tells the two faces
 * of a thin wall apart, where the grid lies between them.
 */
function archAlign(ends: readonly Pt[], q: Pt, reach: number, pointer: Pt, from?: Pt): Snapped {
  const isFixed = (axis: 0 | 1) => from && Math.abs(from[axis] - q[axis]) < 1;
  if (from && !isFixed(0) && !isFixed(1)) return alongSlant(ends, q, reach, from);
  const near = (axis: 0 | 1) =>
    from && !isFixed(axis ? 0 : 1)
      ? undefined
      : nearest(ends, reach, (end) => Math.abs(end[axis] - pointer[axis]))?.[axis];
  const [x, y] = [near(0), near(1)];
  return { p: [x ?? q[0], y ?? q[1]], align: { x: x !== undefined, y: y !== undefined } };
}

/** Otherwise the wall that closes an outline after a slanted one would lean by a few millimetres. */
function alongSlant(ends: readonly Pt[], q: Pt, reach: number, from: Pt): Snapped {
  const way = minus(q, from);
  const inLine = ([0, 1] as const).flatMap((axis) =>
    ends.map((end) => ({
      p: moved(from, way, (end[axis] - from[axis]) / way[axis]).map(Math.round) as Pt,
      align: { x: axis === 0, y: axis === 1 },
    })),
  );
  return nearest(inLine, reach, ({ p }) => distance(p, q)) ?? { p: q, align: { x: false, y: false } };
}

export const archEnds = (walls: readonly Wall[]): Pt[] => walls.flatMap(({ a, b }) => [a, b]);

/** To the nearest of these points across and along, each by itself; else to the grid. */
export function archSnapAcross(points: readonly Pt[], scale: Scale, p: Pt): Snapped {
  const step = archSnapStep(scale);
  return archAlign(points, [archToGrid(p[0], step), archToGrid(p[1], step)], ARCH_SNAP_PX * scale.k, p);
}

/** To a wall's end; else, from a start point, to steps of 15°; else to the grid. */
export function archSnap(ends: readonly Pt[], scale: Scale, p: Pt, from?: Pt): Snapped {
  const reach = ARCH_SNAP_PX * scale.k;
  const step = archSnapStep(scale);
  const away = (end: Pt) => distance(end, p);
  const closest = nearest(ends, reach, away);
  // From afar nobody hits one face of a partition and not the other, so the one that keeps the segment straight is meant.
  const isStraight = (end: Pt) =>
    from &&
    closest &&
    distance(end, closest) < ARCH_THIN &&
    distance(end, from) >= 1 &&
    minus(end, from).some((way) => Math.abs(way) < 1);
  const straight = nearest(ends.filter(isStraight), reach, away);
  const end = straight ?? closest;
  if (end) return { p: [...end], align: { x: false, y: false } };
  if (!from) return archSnapAcross(ends, scale, p);
  const angle = Math.round(Math.atan2(p[1] - from[1], p[0] - from[0]) / ANGLE_STEP) * ANGLE_STEP;
  const length = Math.round(distance(from, p) / step) * step;
  // A coordinate that doesn't move stays exact: the grid of feet has tenths of a millimetre.
  const go = (start: number, by: number) => (Math.abs(by) < 0.5 ? start : Math.round(start + by));
  const q: Pt = [go(from[0], Math.cos(angle) * length), go(from[1], Math.sin(angle) * length)];
  return archAlign(ends, q, reach, p, from);
}

/** The angle at the last corner of an outline, in whole degrees; the first segment's is against the x axis. */
export function archDraftAngle(points: readonly Pt[], to: Pt): number {
  const corner = points.at(-1) ?? to;
  const before = points.at(-2);
  const heading = (p: Pt) => Math.atan2(p[1] - corner[1], p[0] - corner[0]);
  const degrees = Math.abs(((heading(to) - (before ? heading(before) : 0)) * 180) / Math.PI) % 360;
  return Math.round(degrees > 180 ? 360 - degrees : degrees);
}
