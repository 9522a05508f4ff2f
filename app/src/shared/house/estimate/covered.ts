// What a house with wings covers. They run through each other, and nothing counts twice.
import { archAreaAround } from '../floor-openings.ts';
import {
  archAlong,
  archDir,
  archLen,
  archSides,
  boxAround,
  cornersOf,
  middleOf,
  moved,
  radians,
  sizeOf,
  sum,
  times,
} from '../geometry.ts';
import { archIndoors } from '../indoors.ts';
import type { Box, HouseModel, Level, Pt, Wall } from '../model.ts';
import { archInEaves, archRoofs, type Roof } from '../roofs.ts';
import { archWings } from '../wings.ts';

/** Gables are measured in upright strips of this width. */
const STRIP = 50;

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

/** Around the boxes' common area, corner by corner; with a yard in its middle there are two. */
export function archOutlines(boxes: readonly Box[]): Pt[][] {
  const next = new Map(outlineOf(boxes).map(({ a, b }) => [String(a), b]));
  const follow = (from: Pt): Pt[] => {
    const to = next.get(String(from));
    next.delete(String(from));
    return to ? [to, ...follow(to)] : [];
  };
  return [...next.values()].map(follow).filter((outline) => outline.length > 0);
}

/** Square metres inside the outer walls, beside openings; where they don't close yet, of the rectangle around all walls. */
export function archFloorArea(level: Level, openings: readonly Pt[][] = []): number {
  const outer = level.walls.filter((wall) => wall.ext && archLen(wall) > 0);
  return sum(archIndoors(outer), (piece) => archAreaAround(piece, openings)) || areaOf(archWings(level));
}

const riseOf = (roofs: readonly Roof[], p: Pt) => Math.max(0, ...roofs.map((roof) => archInEaves(roof, p)));

/** The walls under the gables: the roof's height jumps there, from the house's to a garage's or to none. */
function gablesOf(roofs: readonly Roof[]): number {
  const { x0, x1, y0, y1 } = boxAround(roofs.flatMap(({ box }) => cornersOf(box)));
  return sum([true, false], (alongX) => {
    const ends = roofs
      .filter((roof) => roof.alongX === alongX)
      .flatMap(({ box }) => (alongX ? [box.x0, box.x1] : [box.y0, box.y1]));
    const [from, to] = alongX ? [y0, y1] : [x0, x1];
    const strips = times(Math.ceil((to - from) / STRIP), (strip) => from + (strip + 0.5) * STRIP);
    return sum([...new Set(ends)], (end) =>
      sum(strips, (across) => {
        const [before, after] = [end - 0.01, end + 0.01].map((along) =>
          riseOf(roofs, alongX ? [along, across] : [across, along]),
        ) as Pt;
        return STRIP * Math.abs(after - before);
      }),
    );
  });
}

/** The roofs as they are drawn, in metres and square metres: where two cross, only the higher one is built. */
export function archRoofSize(house: HouseModel) {
  const { type, pitch } = house.roof;
  const roofs = archRoofs(house);
  const boxes = roofs.map(({ box }) => box);
  const eaves = outlineOf(boxes).filter((side) => riseOf(roofs, middle(side)) < 1);
  const overWalls = archRoofs({ ...house, roof: { ...house.roof, overhang: 0 } });
  const gables = type === 'gable' ? gablesOf(overWalls) : 0;
  return {
    /** Seen from above. */
    area: areaOf(boxes),
    eaves: sum(eaves, archLen) / 1000,
    /** The walls under the gables. */
    gables: (gables * Math.tan(radians(pitch))) / 1e6,
  };
}
