// Where the sizes of the outer walls stand. Outdoors there is room for them, except in a corner that points inwards, at
// a bay window or a wing: there two walls share the ground, and the shorter one's sizes give way.
import { archBuildings } from '../../../shared/house/buildings.ts';
import {
  archAlong,
  archBand,
  archDir,
  archInward,
  archIsParallel,
  archLen,
  archNearWall,
  archNormal,
  archSides,
  boxAround,
  cornersOf,
  dot,
  moved,
  overlaps,
} from '../../../shared/house/geometry.ts';
import type { Box, Level, Pt, Wall } from '../../../shared/house/model.ts';

export interface OuterPlace {
  /** On which side along the wall's normal the sizes stand: mostly outdoors. */
  readonly side: number;
  /** How much farther than usual from the wall's face, in sizes of a label. */
  readonly off: number;
  /** What they take up indoors. */
  readonly indoors?: Box;
}

/** From a wall's face to the middle of its length: beside the wall, and beyond the row of its openings. */
export const LENGTH_OFF = 1.2;
export const BEYOND_ROW = 2.8;
/** What the texts take up, all in sizes of a label. */
const NEAR = 0.4;
const HALF_LINE = 0.5;
const HALF_TEXT = 1.5;
const PUSHES = [1.5, 3, 4.5, 6, 7.5];
/** Beyond a whole room that was built on, such as a conservatory. */
const FAR_PUSHES = [9, 10.5, 12, 13.5, 15, 16.5, 18];
/** The length of the wall behind a porch no deeper than this stands before the porch. */
const PORCH = 3500;

/** A rectangle, and the box around it. */
interface Shape {
  readonly points: readonly Pt[];
  readonly box: Box;
}

const shapeOf = (points: readonly Pt[]): Shape => ({ points, box: boxAround(points) });
const shapesOf = (boxes: readonly Box[]): Shape[] => boxes.map((box) => shapeOf(cornersOf(box)));

/** The side across the wall tells: it always has a length. */
const fillsBox = ({ points: [, p, next] }: Shape) => p?.[0] === next?.[0] || p?.[1] === next?.[1];

/** Slanted ones are apart when all of one lies beyond a side of the other. */
function areApart(one: Shape, other: Shape): boolean {
  if (!overlaps(one.box, other.box)) return true;
  if (fillsBox(one) && fillsBox(other)) return false;
  return [one, other].some((shape) =>
    archSides(shape.points).some((side) => {
      const n = archNormal(side);
      const [[from, to], [least, most]] = [one, other].map(({ points }) => {
        const along = points.map((p) => dot(p, n));
        return [Math.min(...along), Math.max(...along)];
      }) as [Pt, Pt];
      return to <= least || most <= from;
    }),
  );
}

const isClearOf = (spot: Shape, shapes: readonly Shape[]) => shapes.every((shape) => areApart(shape, spot));

interface Spot {
  /** All that is drawn, and the part of it that holds texts. */
  readonly whole: Shape;
  readonly words: Shape;
  /** What must keep off other walls. */
  readonly inner: Shape;
}

/**
 * The longest walls choose first. Sizes that can't stand outdoors stand indoors, clear of `things` and of the `words` of
 * rooms, or else farther out; those of a step in the outline, which is shorter than its size, stand on it. Only where there
 * is no room at all they lie on furniture, or on each other. `hasRow` tells whether the sizes of a wall's openings stand
 * along it.
 */
export function outerPlaces(
  level: Level,
  frame: Box,
  fs: number,
  {
    things,
    words,
    halves,
  }: {
    readonly things: readonly Box[];
    readonly words: readonly Box[];
    /** These walls lie partly indoors, and their lengths stand there, as those of partitions do. */
    readonly halves?: { has(wall: Wall): boolean };
  },
  hasRow: (wall: Wall) => boolean,
): Map<Wall, OuterPlace> {
  const places = new Map<Wall, OuterPlace>();
  const taken: Spot[] = [];
  const usualOf = (wall: Wall) =>
    dot(archInward(level, wall, archLen(wall) / 2, frame), archNormal(wall)) > 0 ? -1 : 1;
  const spotOf = (wall: Wall, side: number, off: number): Spot => {
    const middle = archLen(wall) / 2;
    const n = archNormal(wall);
    const depth = HALF_LINE + (hasRow(wall) ? BEYOND_ROW : LENGTH_OFF);
    const strip = (half: number): Shape => {
      const [a, b] = [archAlong(wall, middle - half), archAlong(wall, middle + half)];
      const [near, far] = [off + NEAR, off + depth].map((by) => side * (wall.t / 2 + by * fs)) as Pt;
      return shapeOf([moved(a, n, near), moved(b, n, near), moved(b, n, far), moved(a, n, far)]);
    };
    const [whole, text] = [strip(middle), strip(HALF_TEXT * fs)];
    // The walls that it ends in reach half their thickness into it.
    const inner = strip(Math.max(middle - wall.t, hasRow(wall) ? 0 : HALF_TEXT * fs));
    return { whole, words: hasRow(wall) ? whole : text, inner };
  };
  const bodies = level.walls
    .filter((wall) => archLen(wall) > 0)
    .map((wall) => ({ wall, ...shapeOf(archBand(wall, 0, archLen(wall), wall.t)) }));
  const buildings = archBuildings(level.walls);
  const [onThings, onWords] = [shapesOf(things), shapesOf(words)];
  const outer = level.walls
    .filter((wall) => wall.ext && archLen(wall) > 0 && !halves?.has(wall))
    .sort((one, other) => archLen(other) - archLen(one))
    .map((wall) => {
      const usual = usualOf(wall);
      return { wall, usual, ground: spotOf(wall, usual, 0).whole };
    });
  for (const [index, { wall, usual }] of outer.entries()) {
    const middle = archLen(wall) / 2;
    const others = bodies.filter((other) => other.wall !== wall);
    const spotAt = (side: number, off: number) => spotOf(wall, side, off);
    const isFree = ({ whole, words: own }: Spot) =>
      taken.every((other) => areApart(own, other.whole) && areApart(whole, other.words));
    const isShort = !hasRow(wall) && middle <= HALF_TEXT * fs;
    // Outdoors a porch may stand there: its name and its front wall stay free.
    const walls = isShort ? others : others.filter((other) => archIsParallel(wall, other.wall));
    const outdoors = (off: number) => {
      const spot = spotAt(usual, off);
      const isClear = isFree(spot) && isClearOf(spot.words, onWords) && isClearOf(spot.words, walls);
      return isClear ? { side: usual, off } : undefined;
    };
    const indoors = (shapes: readonly Shape[]) => {
      const spot = spotAt(-usual, 0);
      const isClear = isFree(spot) && isClearOf(spot.whole, shapes) && isClearOf(spot.inner, others);
      return isClear ? { side: -usual, off: 0, indoors: spot.whole.box } : undefined;
    };
    // Right before a garage's wall, the openings of the house's wall behind it would seem to be its own.
    const ahead = outer.slice(index + 1).filter((other) => archIsParallel(wall, other.wall));
    const isOwn = (off: number) => {
      const { whole } = spotAt(usual, off);
      return ahead.every(({ ground }) => areApart(whole, ground));
    };
    // Inside or beyond a garage that stands apart, or the wing beside a bay's slanting side, hardly anybody would take
    // them for this wall's.
    const neighbours = buildings.filter((building) => !building.walls.includes(wall));
    const isAskew = (other: Wall) =>
      !archIsParallel(wall, other) &&
      Math.abs(dot(archDir(wall), archDir(other))) > 0.02 &&
      [wall.a, wall.b].every((end) => archNearWall(other, end).d > 1);
    const apart = bodies.filter(
      (body) => isAskew(body.wall) || neighbours.some((building) => building.walls.includes(body.wall)),
    );
    const isBeforeOthers = (off: number) => {
      const farSide = spotAt(usual, off).whole.points.slice(2);
      return isClearOf(shapeOf([wall.a, wall.b, ...farSide]), apart);
    };
    const pushed = (pushes: readonly number[], mayStand: (off: number) => boolean) => {
      const off = pushes.find((by) => mayStand(by) && outdoors(by));
      return off === undefined ? undefined : { side: usual, off };
    };
    const isOwnAndNear = (off: number) => isOwn(off) && isBeforeOthers(off);
    // Where a garage stands so close that they would lie on its wall, they can only be read beyond it.
    const beyondOthers = () => {
      const grounds = shapesOf(neighbours.map(({ box }) => box));
      const isBeyond = (off: number) => isOwn(off) && isClearOf(spotAt(usual, off).whole, grounds);
      return isBeforeOthers(0) ? undefined : pushed([...PUSHES, ...FAR_PUSHES], isBeyond);
    };
    const onWall = () => (isShort ? { side: usual, off: -LENGTH_OFF - wall.t / 2 / fs } : undefined);
    // In a deep room the words give way.
    const beforeWords = () => {
      const behind = spotAt(-usual, BEYOND_ROW + HALF_LINE);
      return isClearOf(behind.inner, others) ? indoors(onThings) : undefined;
    };
    const built = others.filter((other) => other.wall.ext && !archIsParallel(wall, other.wall));
    const isThrough = (off: number) => !isClearOf(spotAt(usual, off).inner, built);
    const beforePorch = () =>
      !hasRow(wall) && isThrough(0)
        ? pushed(
            [...PUSHES, ...FAR_PUSHES],
            (off) => off * fs <= PORCH && !isThrough(off) && isOwnAndNear(off),
          )
        : undefined;
    const place = beforePorch() ??
      outdoors(0) ??
      indoors([...onThings, ...onWords]) ??
      onWall() ??
      pushed(PUSHES, isOwnAndNear) ??
      indoors(onWords) ??
      pushed(FAR_PUSHES, isOwnAndNear) ??
      pushed([...PUSHES, ...FAR_PUSHES], isBeforeOthers) ??
      beforeWords() ??
      beyondOthers() ?? { side: usual, off: 0 };
    taken.push(spotAt(place.side, place.off));
    places.set(wall, place);
  }
  return places;
}
