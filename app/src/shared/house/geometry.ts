import type { Box, Level, Opening, Pt, Turn, Wall } from './model.ts';

type Segment = Pick<Wall, 'a' | 'b'>;

export const clamp = (value: number, lo: number, hi: number): number => Math.min(hi, Math.max(lo, value));
export const roundTo = (value: number, decimals: number): number =>
  Math.round(value * 10 ** decimals) / 10 ** decimals;
export const sum = <T>(list: readonly T[], of: (entry: T) => number): number =>
  list.reduce((total, entry) => total + of(entry), 0);
export const times = <T>(count: number, make: (index: number) => T): T[] =>
  Array.from({ length: count }, (_, index) => make(index));
export const radians = (degrees: number): number => (degrees * Math.PI) / 180;

export const dot = (p: Pt, q: Pt): number => p[0] * q[0] + p[1] * q[1];
export const minus = (p: Pt, q: Pt): Pt => [p[0] - q[0], p[1] - q[1]];
/** `Math.hypot` would be several times slower, and a plan asks for thousands of distances at each move. */
export function distance(p: Pt, q: Pt): number {
  const [dx, dy] = [p[0] - q[0], p[1] - q[1]];
  return Math.sqrt(dx * dx + dy * dy);
}
export const archSame = (p: Pt, q: Pt): boolean => Math.abs(p[0] - q[0]) < 1 && Math.abs(p[1] - q[1]) < 1;
/** The point `by` away from `p` in the direction `u`. */
export const moved = (p: Pt, u: Pt, by: number): Pt => [p[0] + u[0] * by, p[1] + u[1] * by];

/** The direction a quarter turn on: from that of a wall to its normal. */
export const leftOf = ([x, y]: Pt): Pt => [-y, x];

/** The straight line through `p` in the direction `u`. */
export type Line = readonly [p: Pt, u: Pt];

/** Where two lines cross, unless they run alike. */
export function crossing([p, u]: Line, [q, v]: Line): Pt | undefined {
  const rise = dot(u, leftOf(v));
  return Math.abs(rise) < 0.02 ? undefined : moved(p, u, dot(minus(q, p), leftOf(v)) / rise);
}

/** A quarter turn, clockwise on the plan, without the dust of a sine. */
export function turned([x, y]: Pt, rot: Turn): Pt {
  const [cos, sin] = [Math.round(Math.cos(radians(rot))), Math.round(Math.sin(radians(rot)))];
  return [x * cos - y * sin, x * sin + y * cos];
}

/** The rotation at which an item's front looks in this direction. */
export function facing([x, y]: Pt): Turn {
  if (Math.abs(y) >= Math.abs(x)) return y > 0 ? 0 : 180;
  return x > 0 ? 270 : 90;
}

export const archLen = (wall: Segment): number => distance(wall.a, wall.b);

export function archDir(wall: Segment): Pt {
  const length = archLen(wall) || 1;
  return [(wall.b[0] - wall.a[0]) / length, (wall.b[1] - wall.a[1]) / length];
}

export const archNormal = (wall: Segment): Pt => leftOf(archDir(wall));

/** Whether two walls run the same way, or opposite ways. */
export const archIsParallel = (wall: Segment, other: Segment): boolean =>
  Math.abs(dot(archDir(other), archNormal(wall))) < 0.02;

export const archAlong = (wall: Segment, s: number): Pt => moved(wall.a, archDir(wall), s);

/** The rectangle on the wall's axis from `s0` to `s1`, `width` across. */
export function archBand(wall: Segment, s0: number, s1: number, width: number): [Pt, Pt, Pt, Pt] {
  const n = archNormal(wall);
  const p = archAlong(wall, s0);
  const q = archAlong(wall, s1);
  const half = width / 2;
  return [moved(p, n, half), moved(q, n, half), moved(q, n, -half), moved(p, n, -half)];
}

/**
 * From where to where a wall is built, on its axis: beyond its ends, so that its faces meet those of the next wall.
 * Around a right angle that is half its thickness, and around a wider one less.
 */
export function archSpan(walls: readonly Wall[], wall: Wall): [number, number] {
  const u = archDir(wall);
  const beyond = (end: Pt, out: Pt) => {
    const reaches = walls.flatMap((other) => {
      const isStart = distance(other.a, end) < 1;
      if (other === wall || other.ext !== wall.ext || isStart === distance(other.b, end) < 1) return [];
      const [x, y] = archDir(isStart ? other : { a: other.b, b: other.a });
      return [Math.abs(out[0] * y - out[1] * x) / Math.max(0.001, 1 + dot(out, [x, y]))];
    });
    return (wall.t / 2) * (reaches.length > 0 ? Math.min(1, Math.max(...reaches)) : 1);
  };
  return [-beyond(wall.a, [-u[0], -u[1]]), archLen(wall) + beyond(wall.b, u)];
}

/** An outline's sides, the last one back to the first corner. */
export const archSides = (points: readonly Pt[]): Segment[] =>
  points.map((a, index) => ({ a, b: points[(index + 1) % points.length] ?? a }));

export const archSignedArea = (points: readonly Pt[]): number =>
  sum(archSides(points), ({ a, b }) => a[0] * b[1] - b[0] * a[1]) / 2;

export const archArea = (points: readonly Pt[]): number => Math.abs(archSignedArea(points));

/** The average of the corners, where a label stands. */
export const archCentroid = (points: readonly Pt[]): Pt => [
  sum(points, (p) => p[0]) / points.length,
  sum(points, (p) => p[1]) / points.length,
];

/** How far the point is from the wall's axis, and where along the wall it comes nearest. */
export function archNearWall(wall: Segment, p: Pt): { d: number; s: number } {
  const axis = minus(wall.b, wall.a);
  const square = dot(axis, axis) || 1;
  const k = clamp(dot(minus(p, wall.a), axis) / square, 0, 1);
  return { d: distance(p, moved(wall.a, axis, k)), s: k * Math.sqrt(square) };
}

export function archInPoly(points: readonly Pt[], [x, y]: Pt): boolean {
  let isInside = false;
  let a = points.at(-1) as Pt;
  for (const b of points) {
    if (a[1] > y !== b[1] > y && x < a[0] + ((b[0] - a[0]) * (y - a[1])) / (b[1] - a[1]))
      isInside = !isInside;
    a = b;
  }
  return isInside;
}

export function boxAround(points: readonly Pt[]): Box {
  const box = { x0: Infinity, y0: Infinity, x1: -Infinity, y1: -Infinity };
  for (const [x, y] of points) {
    box.x0 = Math.min(box.x0, x);
    box.y0 = Math.min(box.y0, y);
    box.x1 = Math.max(box.x1, x);
    box.y1 = Math.max(box.y1, y);
  }
  return box;
}

/** The rectangle around the axes of a level's walls. */
export const archBox = (level: Pick<Level, 'walls'> | undefined): Box | undefined =>
  level?.walls.length ? boxAround(level.walls.flatMap(({ a, b }) => [a, b])) : undefined;

export const grown = ({ x0, y0, x1, y1 }: Box, by: number): Box => ({
  x0: x0 - by,
  y0: y0 - by,
  x1: x1 + by,
  y1: y1 + by,
});
export const overlaps = (one: Box, other: Box): boolean =>
  one.x0 < other.x1 && one.x1 > other.x0 && one.y0 < other.y1 && one.y1 > other.y0;
export const middleOf = ({ x0, y0, x1, y1 }: Box): Pt => [(x0 + x1) / 2, (y0 + y1) / 2];
export const sizeOf = ({ x0, y0, x1, y1 }: Box): Pt => [x1 - x0, y1 - y0];
export const cornersOf = ({ x0, y0, x1, y1 }: Box): Pt[] => [
  [x0, y0],
  [x1, y0],
  [x1, y1],
  [x0, y1],
];

export const wallOf = (level: Level, opening: Opening): Wall | undefined =>
  level.walls.find(({ id }) => id === opening.wall);

export const openingsOf = (level: Level, wall: Wall): Opening[] =>
  level.openings.filter((opening) => opening.wall === wall.id);

export const ARCH_GARAGE_DOOR = 2300;

/** No leaf of this width swings: it slides up under the ceiling, and one drives in. */
export const isGarageDoor = ({ kind, w }: Pick<Opening, 'kind' | 'w'>): boolean =>
  kind === 'door' && w >= ARCH_GARAGE_DOOR;

/** Under most windows stands a radiator, but none in the way of a glass door: a window without a sill. */
export const isOverRadiator = ({ kind, sill }: Opening): boolean => kind === 'window' && sill > 0;

/** The walls that this one meets at its end. */
export const archMetAt = (walls: readonly Wall[], wall: Wall, end: Pt): Wall[] =>
  walls.filter((other) => other !== wall && archNearWall(other, end).d <= (wall.t + other.t) / 2);

/** Where along an outer wall those of a garage or a wing end in it, other than at its corners and in its openings. */
export function archJoints(level: Level, wall: Wall): number[] {
  const isSolid = (s: number) => openingsOf(level, wall).every(({ at, w }) => Math.abs(at - s) > w / 2);
  return level.walls
    .filter((other) => other.ext && other !== wall)
    .flatMap(({ a, b }) => [a, b])
    .map((end) => archNearWall(wall, end))
    .filter(({ d, s }) => d <= wall.t / 2 && s > wall.t / 2 && s < archLen(wall) - wall.t / 2 && isSolid(s))
    .map(({ s }) => s);
}

/** Every opening with its wall, unless that has no length. */
export const placedOpenings = (level: Level): { opening: Opening; wall: Wall }[] =>
  level.openings.flatMap((opening) => {
    const wall = wallOf(level, opening);
    return wall && archLen(wall) > 0 ? [{ opening, wall }] : [];
  });

/** The height of a level's floor above the first one. */
export const archFloorOf = (levels: readonly Level[], lv: number): number =>
  sum(levels.slice(0, lv), (level) => level.height);

const INTO_THE_ROOM = 150;
const BESIDE_A_PARTITION = 300;

/** Whether who walks straight on from `p` meets the wall. */
function isAheadOf(p: Pt, way: Pt, { a, b }: Wall): boolean {
  const [from, to] = [minus(a, p), minus(b, p)];
  const [left, right] = [from, to].map((end) => way[0] * end[1] - way[1] * end[0]) as Pt;
  if (left > 0 === right > 0) return false;
  return dot(way, from) + (dot(way, to) - dot(way, from)) * (left / (left - right)) > 0;
}

/**
 * The wall's normal at `s` that points indoors: to the side that has a room. Where both sides or neither have one, as on a
 * new floor or at a terrace, it is the side with outer walls all around. Where that doesn't tell either, as between a house
 * and its garage, it points to the middle of `frame`.
 */
export function archInward(level: Level, wall: Wall, s: number, frame: Box): Pt {
  const p = archAlong(wall, s);
  const n = archNormal(wall);
  // A partition may end in the wall right there.
  const places = [0, -BESIDE_A_PARTITION, BESIDE_A_PARTITION].map((by) =>
    archAlong(wall, clamp(s + by, 0, archLen(wall))),
  );
  const beside = (place: Pt, side: number) => moved(place, n, side * (wall.t / 2 + INTO_THE_ROOM));
  const hasRoom = (side: number) =>
    places
      .map((place) => beside(place, side))
      .some((place) => level.rooms.some(({ pts }) => archInPoly(pts, place)));
  const outer = level.walls.filter(({ ext }) => ext);
  const isWalledIn = (side: number) =>
    ([0, 90, 180, 270] as const).every((rot) =>
      outer.some((other) => isAheadOf(beside(p, side), turned(n, rot), other)),
    );
  const tells = [hasRoom, isWalledIn].find((isIndoors) => isIndoors(1) !== isIndoors(-1));
  const isAhead = tells ? tells(1) : dot(minus(middleOf(frame), p), n) >= 0;
  return isAhead ? n : [-n[0], -n[1]];
}
