// Where a level is indoors: wherever its outer walls keep the outside out. So a garage's walls may end in the house's own.
import {
  archAlong,
  archCentroid,
  archInPoly,
  archNearWall,
  archNormal,
  boxAround,
  grown,
  minus,
  moved,
} from './geometry.ts';
import type { Pt, Wall } from './model.ts';

type Side = Pick<Wall, 'a' | 'b'>;
/** Its left and right corner above, then the right and left one below. */
type Cell = [Pt, Pt, Pt, Pt];

/** More are no house, and would take seconds. */
const MOST_WALLS = 120;

/** The height at which two sides cross, unless they run alike. */
function crossing(one: Side, other: Side): number[] {
  const [[ux, uy], [vx, vy], [wx, wy]] = [
    minus(one.b, one.a),
    minus(other.b, other.a),
    minus(other.a, one.a),
  ];
  const share = (wx * vy - wy * vx) / (ux * vy - uy * vx);
  return share > 0 && share < 1 ? [one.a[1] + share * uy] : [];
}

/** Whether the side can be as near to the point as that: of most, their ends tell at once that it can't. */
const mayReach = ({ a, b }: Side, [x, y]: Pt, near: number): boolean =>
  x >= Math.min(a[0], b[0]) - near &&
  x <= Math.max(a[0], b[0]) + near &&
  y >= Math.min(a[1], b[1]) - near &&
  y <= Math.max(a[1], b[1]) + near;

const meets = (side: Side, p: Pt): boolean => mayReach(side, p, 2) && archNearWall(side, p).d < 1;

const isMet = (sides: readonly Side[], own: Side, end: Pt): boolean =>
  sides.some((side) => side !== own && meets(side, end));

/** Walls by their axes. One that ends anywhere in the thickness of another one looks closed, and is. */
function sidesOf(outer: readonly Wall[]): Side[] {
  if (outer.length > MOST_WALLS) return [];
  const onAxis = (wall: Wall, end: Pt): Pt => {
    if (isMet(outer, wall, end)) return end;
    const [near] = outer
      .filter((other) => other !== wall && mayReach(other, end, other.t))
      .map((other) => ({ other, ...archNearWall(other, end) }))
      .filter(({ other, d }) => d <= other.t / 2)
      .sort((one, other) => one.d - other.d);
    return near ? archAlong(near.other, near.s) : end;
  };
  return outer.map((wall) => ({ a: onAxis(wall, wall.a), b: onAxis(wall, wall.b) }));
}

/** What lies between neighbouring sides, in strips from one corner's height to the next. */
function stripsOf(sides: readonly Side[], crossings: readonly number[] = []): Cell[][] {
  const corners = sides.flatMap(({ a, b }) => [a[1], b[1]]);
  const heights = [...new Set([...corners, ...crossings])].sort((one, other) => one - other);
  return heights.slice(1).map((y1, index) => {
    const y0 = heights[index] as number;
    const across = ({ a, b }: Side, y: number) => a[0] + ((b[0] - a[0]) * (y - a[1])) / (b[1] - a[1]);
    const middle = (y0 + y1) / 2;
    const met = sides
      .filter(({ a, b }) => a[1] > middle !== b[1] > middle)
      .sort((one, other) => across(one, middle) - across(other, middle));
    return met.slice(1).flatMap((next, at): Cell[] => {
      const side = met[at] as Side;
      if (across(next, middle) - across(side, middle) < 1) return [];
      return [
        [
          [across(side, y0), y0],
          [across(next, y0), y0],
          [across(next, y1), y1],
          [across(side, y1), y1],
        ],
      ];
    });
  });
}

/** How many walls stand between a cell and one below it: none where the level ones leave a part of their common edge free. */
function wallsBetween([, , right, left]: Cell, [belowLeft, belowRight]: Cell, levelWalls: readonly Side[]) {
  const [from, to] = [Math.max(left[0], belowLeft[0]), Math.min(right[0], belowRight[0])];
  if (to - from < 1) return undefined;
  const spans = levelWalls
    .filter(({ a }) => a[1] === left[1])
    .map(({ a, b }) => [Math.min(a[0], b[0]), Math.max(a[0], b[0])] as Pt)
    .sort((one, other) => one[0] - other[0]);
  const closed = spans.reduce((end, span) => (span[0] - end < 1 ? Math.max(end, span[1]) : end), from);
  return to - closed >= 1 ? 0 : 1;
}

/** Without walls that lead nowhere: a garden wall, or what is left of a garage that was taken away. Nothing is left of an open house. */
function closedOf(sides: readonly Side[]): readonly Side[] {
  const closed = sides.filter((side) => [side.a, side.b].every((end) => isMet(sides, side, end)));
  return closed.length < sides.length ? closedOf(closed) : closed;
}

/** What the walls enclose: the house, and apart from it its garage, each in pieces. */
function enclosedParts(sides: readonly Side[]): Cell[][] {
  const outer = closedOf(sides);
  if (outer.length === 0) return [];
  const { x0, y0, x1, y1 } = grown(boxAround(outer.flatMap(({ a, b }) => [a, b])), 1000);
  const edges = [x0, x1].map((x): Side => ({ a: [x, y0], b: [x, y1] }));
  const levelWalls = outer.filter(({ a, b }) => a[1] === b[1]);
  const strips = stripsOf([...outer, ...edges]);
  const ways = strips.flatMap((strip, index) =>
    strip.flatMap((cell, at) => [
      ...strip.slice(at + 1, at + 2).map((next) => ({ cells: [cell, next], walls: 1 })),
      ...(strips[index + 1] ?? []).flatMap((below) => {
        const walls = wallsBetween(cell, below, levelWalls);
        return walls === undefined ? [] : [{ cells: [cell, below], walls }];
      }),
    ]),
  );
  // Who comes from outside passes one wall into the house or its garage, and a second one into a yard in its middle. The
  // first strip lies above all walls.
  const passed = new Map(strips[0]?.map((cell) => [cell, 0]));
  const passedTo = (cell: Cell) => passed.get(cell) ?? Infinity;
  for (let isSettled = false; !isSettled; ) {
    isSettled = true;
    for (const { cells, walls } of ways) {
      const least = Math.min(...cells.map(passedTo)) + walls;
      for (const cell of cells.filter((each) => passedTo(each) > least)) {
        passed.set(cell, least);
        isSettled = false;
      }
    }
  }
  const parts: Set<Cell>[] = [];
  for (const cell of strips.flat().filter((each) => passedTo(each) % 2 === 1)) {
    if (parts.some((part) => part.has(cell))) continue;
    const part = new Set([cell]);
    for (const own of part)
      for (const { cells, walls } of ways)
        if (walls === 0 && cells.includes(own)) for (const each of cells) part.add(each);
    parts.push(part);
  }
  return parts.map((part) => [...part]);
}

const enclosedBy = (outer: readonly Side[]): Pt[][] => enclosedParts(outer).flat();

/** The house and what is built on to it, each in pieces; none where the outer walls don't close yet. */
export const archParts = (walls: readonly Wall[]): Pt[][][] => enclosedParts(sidesOf(walls));

/** The ground that the outer walls enclose, in pieces; none where they don't close yet. */
export const archIndoors = (walls: readonly Wall[]): Pt[][] => enclosedBy(sidesOf(walls));

export const archIsIn = (pieces: readonly Pt[][], p: Pt): boolean =>
  pieces.some((piece) => archInPoly(piece, p));

/** The stretches of the outer walls that part indoors from outdoors: not those between a house and its garage. */
export function archOutline(walls: readonly Wall[]): Side[] {
  const outer = sidesOf(walls);
  const pieces = enclosedBy(outer);
  if (pieces.length === 0) return [];
  const ends = outer.flatMap(({ a, b }) => [a, b]);
  return outer.flatMap((wall) => {
    const joints = ends.filter((end) => meets(wall, end)).map((end) => archNearWall(wall, end).s);
    const stops = [...new Set(joints)].sort((one, other) => one - other);
    return stops
      .slice(1)
      .map((to, at): Side => ({ a: archAlong(wall, stops[at] as number), b: archAlong(wall, to) }))
      .filter((side) => {
        const [ahead, behind] = [5, -5].map((by) =>
          archIsIn(pieces, moved(archCentroid([side.a, side.b]), archNormal(side), by)),
        );
        return ahead !== behind;
      });
  });
}

/** What the upper outline leaves free of the lower one. */
export function archUncovered(lowerWalls: readonly Wall[], upperWalls: readonly Wall[]): Pt[][] {
  const [lower, upper] = [sidesOf(lowerWalls), sidesOf(upperWalls)];
  const [below, above] = [enclosedBy(lower), enclosedBy(upper)];
  const crossings = lower.flatMap((one) => upper.flatMap((other) => crossing(one, other)));
  return stripsOf([...lower, ...upper], crossings)
    .flat()
    .filter((cell) => archIsIn(below, archCentroid(cell)) && !archIsIn(above, archCentroid(cell)));
}
