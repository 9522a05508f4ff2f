// Where a room's outline may turn: at the corners of the walls' faces.
import {
  archAlong,
  archBand,
  archDir,
  archLen,
  archNearWall,
  archNormal,
  archSame,
  archSides,
  archSpan,
  crossing,
  distance,
  dot,
  type Line,
  leftOf,
  minus,
  moved,
} from './geometry.ts';
import type { Pt, Wall } from './model.ts';

/** A wall as it goes on from a joint, in the direction `out`. */
interface Arm {
  readonly wall: Wall;
  readonly out: Pt;
}

/** The face that looks to the next wall around the joint, or to the one before. */
const faceOf = ({ wall, out }: Arm, to: 'next' | 'before'): Line => [
  moved(wall.a, leftOf(out), to === 'next' ? wall.t / 2 : -wall.t / 2),
  out,
];

/** How far from each other two walls may end and still meet. */
const reachOf = (one: Wall, other: Wall): number => (one.t + other.t) / 2;

/** Where the axes of two walls meet. Either may end anywhere in the thickness of the other one. */
function jointOf(one: Wall, other: Wall): Pt | undefined {
  const shared = [one.a, one.b].find((end) => [other.a, other.b].some((p) => archSame(p, end)));
  const joint = shared ?? crossing([one.a, archDir(one)], [other.a, archDir(other)]);
  const isMet = (wall: Wall) => joint && archNearWall(wall, joint).d <= reachOf(one, other);
  return [one, other].every(isMet) ? joint : undefined;
}

/** The walls that go on from a joint, in their order around it. */
function armsAt(walls: readonly Wall[], joint: Pt, reach: number): Arm[] {
  const angle = ({ out: [x, y] }: Arm) => Math.atan2(y, x);
  return walls
    .filter((wall) => archNearWall(wall, joint).d <= reach)
    .filter((wall) => Math.abs(dot(minus(joint, wall.a), archNormal(wall))) <= wall.t / 2)
    .flatMap((wall) => [
      { wall, out: archDir(wall), end: wall.b },
      { wall, out: archDir({ a: wall.b, b: wall.a }), end: wall.a },
    ])
    .filter(({ out, end }) => dot(out, minus(end, joint)) > reach)
    .sort((one, other) => angle(one) - angle(other));
}

/** The line in which a wall ends at a joint. */
function endOf(walls: readonly Wall[], { wall, out }: Arm): Line {
  const [from, to] = archSpan(walls, wall);
  return [archAlong(wall, dot(out, archDir(wall)) > 0 ? from : to), archNormal(wall)];
}

/**
 * The corner of a room between one wall and the next around a joint. Where they go on in one line, and one is thicker, the
 * room has a step: along the third wall there, or else at the thicker one's end.
 */
function cornersBetween(walls: readonly Wall[], joint: Pt, [before, one, next, after]: readonly Arm[]): Pt[] {
  if (!before || !one || !next || !after || one.wall === next.wall) return [];
  const faces = [faceOf(one, 'next'), faceOf(next, 'before')] as const;
  const corner = crossing(...faces);
  const isSharp = dot(one.out, next.out) > 0;
  if (corner && (isSharp || distance(corner, joint) <= reachOf(one.wall, next.wall))) return [corner];
  if (one.wall.t === next.wall.t) return [];
  const [thicker, third] =
    one.wall.t > next.wall.t ? [one, faceOf(before, 'before')] : [next, faceOf(after, 'next')];
  const step = before === next ? endOf(walls, thicker) : third;
  return faces.map((face) => crossing(face, step)).filter((p) => p !== undefined);
}

/** A corner of the walls' faces each, or the two of a step. */
function turnsOf(walls: readonly Wall[]): Pt[][] {
  const joints = walls.flatMap((one, at) =>
    walls.slice(at + 1).flatMap((other) => {
      const joint = jointOf(one, other);
      return joint ? [{ joint, arms: armsAt(walls, joint, reachOf(one, other)) }] : [];
    }),
  );
  return joints.flatMap(({ joint, arms }) =>
    arms.map((_, index) => {
      const around = [-1, 0, 1, 2].map((by) => arms.at((index + by) % arms.length) as Arm);
      return cornersBetween(walls, joint, around).map((p) => p.map(Math.round) as Pt);
    }),
  );
}

/** The corners of the walls' faces, where they meet. */
export const archFaceCorners = (walls: readonly Wall[]): Pt[] => [
  // Three walls at one joint meet in three pairs.
  ...new Map(turnsOf(walls).flatMap((turn) => turn.map((p) => [String(p), p]))).values(),
];

/**
 * A step is as deep as one wall is thicker than the next, and easily left out. The outline would lean all along the two
 * walls, so it gets the corners that it lacks.
 */
export function archWithSteps(walls: readonly Wall[], outline: readonly Pt[]): Pt[] {
  const steps = turnsOf(walls)
    .filter(([from, to]) => from && to && !archSame(from, to))
    .flatMap((turn) => [turn, turn.toReversed()]) as [Pt, Pt][];
  const isLeftOut = ([from, to]: [Pt, Pt], a: Pt, b: Pt) => {
    const across = archDir({ a: from, b: to });
    const isInLine = [minus(from, a), minus(b, to)].every((way) => Math.abs(dot(way, across)) < 1);
    return isInLine && dot(minus(from, a), minus(b, to)) >= 0;
  };
  return archSides(outline).flatMap(({ a, b }) => {
    const step = steps.find((each) => isLeftOut(each, a, b)) ?? [];
    return [a, ...step.filter((p) => !archSame(p, a) && !archSame(p, b))];
  });
}

/** The ends of the walls that meet no other. */
function freeEnds(walls: readonly Wall[]) {
  const isFree = (end: Pt, own: Wall) =>
    walls.every((wall) => wall === own || archNearWall(wall, end).d > reachOf(wall, own));
  return walls.flatMap((wall) =>
    [wall.a, wall.b].filter((end) => isFree(end, wall)).map((end) => ({ wall, end })),
  );
}

/** Where a room's outline may turn: at a corner of the walls' faces, or at the end of a wall that meets no other. */
export const archRoomCorners = (walls: readonly Wall[]): Pt[] => [
  ...archFaceCorners(walls),
  ...freeEnds(walls).map(({ end }) => end),
];

/** What a tape measure holds to: one measures what fits between the walls, not from axis to axis. */
export const archTapeCorners = (walls: readonly Wall[]): Pt[] => [
  ...archFaceCorners(walls),
  ...freeEnds(walls).flatMap(({ wall, end }) => {
    const at = end === wall.a ? -wall.t / 2 : archLen(wall) + wall.t / 2;
    return archBand(wall, at, at, wall.t).slice(1, 3);
  }),
];
