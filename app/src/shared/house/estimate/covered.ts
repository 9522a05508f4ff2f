// What a house with wings covers. They run through each other, and nothing counts twice.
import { archAreaAround } from '../floor-openings.ts';
import {
  archAlong,
  archDir,
  archLen,
  archSides,
  cornersOf,
  grown,
  middleOf,
  moved,
  radians,
  sizeOf,
  sum,
} from '../geometry.ts';
import { archIndoors } from '../indoors.ts';
import type { Box, HouseModel, Level, Pt, Wall } from '../model.ts';
import { archInEaves, archRoofs, archWings, type Roof } from '../roofs.ts';

type Side = Pick<Wall, 'a' | 'b'>;

const covers = (boxes: readonly Box[], [x, y]: Pt) =>
  boxes.some(({ x0, y0, x1, y1 }) => x > x0 && x < x1 && y > y0 && y < y1);

/** The boxes' common area, in cells that no edge and no ridge runs through. */
function cellsOf(boxes: readonly Box[]): Box[] {
  const sorted = (places: readonly number[]) => [...new Set(places)].sort((one, other) => one - other);
  const xs = sorted(boxes.flatMap((box) => [box.x0, middleOf(box)[0], box.x1]));
  const ys = sorted(boxes.flatMap((box) => [box.y0, middleOf(box)[1], box.y1]));
  return xs
    .slice(1)
    .flatMap((x1, i) => ys.slice(1).map((y1, j) => ({ x0: xs[i] ?? x1, x1, y0: ys[j] ?? y1, y1 })))
    .filter((cell) => covers(boxes, middleOf(cell)));
}

const areaOf = (boxes: readonly Box[]) =>
  sum(cellsOf(boxes), (cell) => sizeOf(cell)[0] * sizeOf(cell)[1]) / 1e6;

const middle = (side: Side) => archAlong(side, archLen(side) / 2);

/** The sides of the cells beyond which nothing is covered. */
const outlineOf = (boxes: readonly Box[]): Side[] =>
  cellsOf(boxes).flatMap((cell) =>
    archSides(cornersOf(cell)).filter(
      (side) => !covers(boxes, moved(middle(side), archDir({ a: middleOf(cell), b: middle(side) }), 1)),
    ),
  );

/** Square metres inside the outer walls, beside openings; where they don't close yet, of the rectangle around all walls. */
export function archFloorArea(level: Level, openings: readonly Pt[][] = []): number {
  const outer = level.walls.filter((wall) => wall.ext && archLen(wall) > 0);
  return sum(archIndoors(outer), (piece) => archAreaAround(piece, openings)) || areaOf(archWings(level));
}

/** The roofs as they are drawn, in metres and square metres: where two cross, only the higher one is built. */
export function archRoofSize(house: HouseModel) {
  const { type, pitch, overhang } = house.roof;
  const roofs = archRoofs(house);
  const overWalls = roofs.map((roof) => ({ ...roof, box: grown(roof.box, -overhang) }));
  const boxesOf = (list: readonly Roof[]) => list.map(({ box }) => box);
  const rise = (list: readonly Roof[], p: Pt) => Math.max(0, ...list.map((roof) => archInEaves(roof, p)));
  const gable = (side: Side) => (archLen(side) * (rise(overWalls, side.a) + rise(overWalls, side.b))) / 2;
  const eaves = outlineOf(boxesOf(roofs)).filter((side) => rise(roofs, middle(side)) < 1);
  const gables = type === 'gable' ? sum(outlineOf(boxesOf(overWalls)), gable) : 0;
  return {
    /** Seen from above. */
    area: areaOf(boxesOf(roofs)),
    eaves: sum(eaves, archLen) / 1000,
    /** The walls under the gables. */
    gables: (gables * Math.tan(radians(pitch))) / 1e6,
  };
}
