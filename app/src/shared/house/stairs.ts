// One geometry serves the stair on the plan, the opening in the floor above and the stair in 3D.
import {
  archCentroid,
  archDir,
  boxAround,
  clamp,
  cornersOf,
  moved,
  sizeOf,
  times,
  turned,
} from './geometry.ts';
import { archToGrid } from './grid.ts';
import type { Box, Level, Pt, Stair, StairKind } from './model.ts';

const ARCH_RISE = 175;
const ARCH_STAIR_GAP = 100;
export const ARCH_STAIR_KINDS: readonly StairKind[] = ['straight', 'l', 'u', 'spiral'];
const TREAD = 280;
const SPIRAL_SWEEP = 1.75 * Math.PI;

/** The number of risers; the last one leads onto the upper floor. */
export const archStairSteps = (level: Pick<Level, 'height'>): number =>
  Math.max(2, Math.ceil(level.height / ARCH_RISE));

const step = (x0: number, y0: number, x1: number, y1: number) => cornersOf({ x0, y0, x1, y1 });

const flight = (count: number, from: number, to: number, tread: (near: number, far: number) => Pt[]) =>
  times(count, (i) => tread(from + ((to - from) * i) / count, from + ((to - from) * (i + 1)) / count));

/** In the stair's own axes: it climbs towards +x first. */
function ownSteps({ kind, w, l, l2 }: Stair, treads: number): Pt[][] {
  if (kind === 'spiral') {
    const at = (radius: number, angle: number): Pt => [
      w + radius * Math.cos(angle),
      w + radius * Math.sin(angle),
    ];
    return flight(treads, 0, SPIRAL_SWEEP, (a, b) => [at(0.12 * w, a), at(w, a), at(w, b), at(0.12 * w, b)]);
  }
  const alongX = (near: number, far: number) => step(near, 0, far, w);
  if (kind === 'straight') return flight(treads, 0, l, alongX);
  const lower = Math.max(1, Math.floor((treads - 1) / 2));
  const upper = Math.max(1, treads - 1 - lower);
  const across = kind === 'u' ? 2 * w + ARCH_STAIR_GAP : w;
  const second =
    kind === 'u'
      ? flight(upper, l - w, 0, (near, far) => step(near, w + ARCH_STAIR_GAP, far, across))
      : flight(upper, w, l2, (near, far) => step(l - w, near, l, far));
  return [...flight(lower, 0, l - w, alongX), step(l - w, 0, l, across), ...second];
}

/** The steps in climbing order (a landing is one big step), and the frame around them. */
export function archStairParts(stair: Stair, risers: number): { steps: Pt[][]; box: Box } {
  const own = ownSteps(stair, Math.max(1, risers - 1)).map((points) =>
    points.map((p) => turned(p, stair.rot)),
  );
  const { x0, y0 } = boxAround(own.flat());
  const steps = own.map((points) => points.map(([x, y]): Pt => [x - x0 + stair.x, y - y0 + stair.y]));
  return { steps, box: boxAround(steps.flat()) };
}

/** The line of travel through the middles of the steps, ending in an arrowhead. */
export function archStairArrow(stair: Stair, steps: readonly Pt[][]): Pt[] {
  const middles = steps.map(archCentroid);
  const [before, tip] = middles.slice(-2);
  if (!before || !tip) return [];
  const u = archDir({ a: before, b: tip });
  const size = 0.15 * stair.w;
  const barb = (side: number) => moved(moved(tip, u, -size), [u[1], -u[0]], side * size);
  return [...middles, barb(1), tip, barb(-1)];
}

/** With these each tread is as deep as it should be. */
function lengthsOf(kind: StairKind, level: Pick<Level, 'height'>, w: number): Pick<Stair, 'l' | 'l2'> {
  const treads = archStairSteps(level) - 1;
  const half = clamp(Math.ceil(treads / 2) * TREAD + w, 2000, 8000);
  return { l: kind === 'straight' ? clamp(treads * TREAD, 2500, 8000) : half, l2: half };
}

export const archChangeStair = (stair: Stair, kind: StairKind, level: Pick<Level, 'height'>): Stair =>
  Object.assign(stair, { kind, ...lengthsOf(kind, level, stair.w) });

/**
 * A stair of the usual length gets the usual one again once it is wider or its floor has another height: its treads stay as
 * deep. A length that was typed stays.
 */
export function archHoldTreads(stair: Stair, level: Pick<Level, 'height'>): () => void {
  const usual = lengthsOf(stair.kind, level, stair.w);
  const isUsual = stair.l === usual.l && (stair.kind !== 'l' || stair.l2 === usual.l2);
  return () => isUsual && Object.assign(stair, lengthsOf(stair.kind, level, stair.w));
}

/** A stair that suits the level's height, with its middle at the point. */
export function archNewStair(id: string, kind: StairKind, level: Level, [x, y]: Pt, snap: number): Stair {
  const w = kind === 'spiral' ? 900 : 1000;
  const stair: Stair = { id, kind, x: 0, y: 0, w, ...lengthsOf(kind, level, w), rot: 0 };
  const [width, depth] = sizeOf(archStairParts(stair, archStairSteps(level)).box);
  return { ...stair, x: archToGrid(x - width / 2, snap), y: archToGrid(y - depth / 2, snap) };
}
