// The rectangles that a house is made of. They run through each other as far as they can, as the roofs over them do.
import { archBuildings, type Building } from './buildings.ts';
import {
  archBox,
  archLen,
  archNearWall,
  boxAround,
  cornersOf,
  grown,
  middleOf,
  overlaps,
  sizeOf,
} from './geometry.ts';
import { archIndoors, archIsIn } from './indoors.ts';
import type { Box, Level, Pt, Wall } from './model.ts';

/** What juts out no farther than this is a bay and no wing: the eaves go straight on over it. */
const BAY = 600;
/** Over more garden beside it than these 3 m² they don't, and it has a small roof of its own. */
const BESIDE_BAY = 3e6;
/** They also go on over a recess, as for the front door, that is no wider and no deeper than this. */
const RECESS = 3000;
/** An outline with more places for corners is taken for one rectangle. */
const MOST_CORNERS = 12;

const SIDES = ['x0', 'x1', 'y0', 'y1'] as const;

const areaOf = (box: Box): number => sizeOf(box)[0] * sizeOf(box)[1];
const isWithin = (one: Box, other: Box) =>
  one.x0 >= other.x0 && one.x1 <= other.x1 && one.y0 >= other.y0 && one.y1 <= other.y1;
const around = (...boxes: Box[]): Box => boxAround(boxes.flatMap(cornersOf));

function isBayOf(one: Box, other: Box): boolean {
  const common: Box = {
    x0: Math.max(one.x0, other.x0),
    x1: Math.min(one.x1, other.x1),
    y0: Math.max(one.y0, other.y0),
    y1: Math.min(one.y1, other.y1),
  };
  const garden = areaOf(around(one, other)) - areaOf(one) - areaOf(other) + areaOf(common);
  return isWithin(one, grown(other, BAY)) && garden <= BESIDE_BAY;
}

/** Bays become one with what they reach out of. What ends in one line with that moves along, and the eaves have no step. */
function merged(boxes: readonly Box[]): readonly Box[] {
  for (const box of boxes) {
    const other = boxes.find((each) => each !== box && isBayOf(box, each));
    if (!other) continue;
    const both = around(box, other);
    const along = (each: Box, side: keyof Box) => (each[side] === other[side] ? both : each)[side];
    const left = boxes.filter((each) => each !== box);
    return merged(
      left.map((each) => ({
        x0: along(each, 'x0'),
        x1: along(each, 'x1'),
        y0: along(each, 'y0'),
        y1: along(each, 'y1'),
      })),
    );
  }
  return boxes;
}

function wingsOf(walls: readonly Wall[], whole: Box): readonly Box[] {
  const places = (axis: 0 | 1) =>
    [...new Set(walls.flatMap(({ a, b }) => [a[axis], b[axis]]))].sort((one, other) => one - other);
  const [xs, ys] = [places(0), places(1)];
  const indoors = archIndoors(walls);
  if (indoors.length === 0 || Math.max(xs.length, ys.length) > MOST_CORNERS) return [whole];
  const spans = (list: readonly number[]) =>
    list.flatMap((from, index) => list.slice(index + 1).map((to) => [from, to] as Pt));
  const boxes = spans(xs).flatMap(([x0, x1]) => spans(ys).map(([y0, y1]): Box => ({ x0, x1, y0, y1 })));
  const cells = boxes.filter(
    ({ x0, x1, y0, y1 }) => xs.indexOf(x1) - xs.indexOf(x0) === 1 && ys.indexOf(y1) - ys.indexOf(y0) === 1,
  );
  // A slanting wall fills a part of its cell, which needs a roof all the same; and so do two walls face to face.
  const isFull = (cell: Box) =>
    [middleOf(cell), ...cornersOf(grown(cell, -Math.min(...sizeOf(cell)) / 10))].some((p) =>
      archIsIn(indoors, p),
    ) || walls.some((wall) => archNearWall(wall, middleOf(cell)).d <= wall.t / 2);
  const empty = cells.filter((cell) => !isFull(cell));
  const largest = boxes
    .filter((box) => !empty.some((cell) => overlaps(cell, box)))
    .filter((box, _, built) => !built.some((other) => other !== box && isWithin(box, other)));
  // A wing's side with a recess moves out over it.
  const overRecess = (wing: Box) =>
    boxes.find((box) => {
      const moved = SIDES.filter((side) => box[side] !== wing[side]);
      if (moved.length !== 1 || !isWithin(wing, box)) return false;
      const gap = boxAround(empty.filter((cell) => overlaps(cell, box)).flatMap(cornersOf));
      const open = SIDES.filter((side) => gap[side] === box[side]);
      return Math.max(...sizeOf(gap)) <= RECESS && open.length === 1 && open[0] === moved[0];
    }) ?? wing;
  return merged(largest.map(overRecess));
}

/** Each building that stands apart. One in the recess or the yard of a larger one belongs to that. */
function apart(walls: readonly Wall[]): Building[] {
  const found: Building[] = [];
  for (const building of archBuildings(walls).filter(({ box }) => areaOf(box) > 0)) {
    const at = found.findIndex(({ box }) => overlaps(box, building.box));
    const larger = found[at];
    if (!larger) found.push(building);
    else
      found[at] = {
        walls: [...larger.walls, ...building.walls],
        box: around(larger.box, building.box),
      };
  }
  return found;
}

/** The widest first; none without walls. */
export function archWings(level: Level): Box[] {
  const whole = archBox(level);
  if (!whole) return [];
  const outer = level.walls.filter((wall) => wall.ext && archLen(wall) > 0);
  const buildings = apart(outer);
  const wings =
    buildings.length < 2 ? wingsOf(outer, whole) : buildings.flatMap(({ walls, box }) => wingsOf(walls, box));
  const widthOf = (box: Box) => Math.min(...sizeOf(box));
  return wings.toSorted((one, other) => widthOf(other) - widthOf(one) || areaOf(other) - areaOf(one));
}
