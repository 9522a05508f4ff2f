// Which roofs a house needs. Most have one over all of it; the wings of an L, a T or a U have one each, and where they
// meet the higher one shows.
import { archBuildings, type Building } from './buildings.ts';
import {
  archArea,
  archBox,
  archLen,
  boxAround,
  cornersOf,
  grown,
  middleOf,
  overlaps,
  sizeOf,
  sum,
} from './geometry.ts';
import { archIndoors, archIsIn } from './indoors.ts';
import { archTopLevel } from './layouts.ts';
import type { Box, HouseModel, Level, Pt, Wall } from './model.ts';

export interface Roof {
  /** On the plan, with its overhang. */
  readonly box: Box;
  /** Whether the ridge runs along the plan's x. */
  readonly alongX: boolean;
  /** Half the roof across its ridge. */
  readonly half: number;
  /** Which of its two ends slopes, too. The others have a gable. */
  readonly hips: readonly [boolean, boolean];
}

/** A recess is covered by the roof over all; a house with less than this of its rectangle has wings. */
const MOSTLY_FULL = 0.85;
/** So has one without a corner that is deeper than a porch. */
const PORCH = 2500;
/** And one out of which something juts farther than this. */
const BAY = 600;
/** An outline with more places for corners keeps the one roof. */
const MOST_CORNERS = 12;

const areaOf = (box: Box): number => sizeOf(box)[0] * sizeOf(box)[1];
const isWithin = (one: Box, other: Box) =>
  one.x0 >= other.x0 && one.x1 <= other.x1 && one.y0 >= other.y0 && one.y1 <= other.y1;

const AXES = { x: ['x0', 'x1'], y: ['y0', 'y1'] } as const;
const ACROSS = [
  [AXES.x, AXES.y],
  [AXES.y, AXES.x],
] as const;

/** Whether a bay window or a porch is all that reaches one of the sides: it has neither corner there, or less than half. */
const jutsOut = (full: readonly Box[], whole: Box): boolean =>
  ACROSS.some(([[from, to], [near, far]]) =>
    [whole[near] + BAY, whole[far] - BAY].some((line) => {
      const row = full.filter((cell) => cell[near] < line && line <= cell[far]);
      const hasCorner = row.some((cell) => cell[from] === whole[from] || cell[to] === whole[to]);
      return !hasCorner || sum(row, (cell) => cell[to] - cell[from]) < (whole[to] - whole[from]) / 2;
    }),
  );

/** The largest rectangles that fill the outline. They run through each other, as the roofs of wings do. */
function wingsOf(walls: readonly Wall[], whole: Box): Box[] {
  const places = (axis: 0 | 1) =>
    [...new Set(walls.flatMap(({ a, b }) => [a[axis], b[axis]]))].sort((one, other) => one - other);
  const [xs, ys] = [places(0), places(1)];
  if (xs.length > MOST_CORNERS || ys.length > MOST_CORNERS) return [whole];
  const spans = (list: readonly number[]) =>
    list.flatMap((from, index) => list.slice(index + 1).map((to) => [from, to] as Pt));
  const cells = xs
    .slice(1)
    .flatMap((x1, i) =>
      ys.slice(1).map((y1, j): Box => ({ x0: xs[i] as number, x1, y0: ys[j] as number, y1 })),
    );
  const indoors = archIndoors(walls);
  // A slanting wall fills a part of its cell, which needs a roof all the same.
  const full = cells.filter((cell) =>
    [middleOf(cell), ...cornersOf(grown(cell, -Math.min(...sizeOf(cell)) / 10))].some((p) =>
      archIsIn(indoors, p),
    ),
  );
  const share = sum(indoors, archArea) / areaOf(whole);
  const isOpenCorner = (box: Box) =>
    Math.min(...sizeOf(box)) > PORCH && !full.some((cell) => isWithin(cell, box));
  const hasWings =
    share < MOSTLY_FULL ||
    jutsOut(full, whole) ||
    cornersOf(whole).some((end) => xs.some((x) => ys.some((y) => isOpenCorner(boxAround([end, [x, y]])))));
  if (!(share > 0 && hasWings)) return [whole];
  const empty = cells.filter((cell) => !full.includes(cell));
  const boxes = spans(xs)
    .flatMap(([x0, x1]) => spans(ys).map(([y0, y1]): Box => ({ x0, x1, y0, y1 })))
    .filter((box) => !empty.some((cell) => isWithin(cell, box)))
    .sort((one, other) => areaOf(other) - areaOf(one));
  let open = full;
  return boxes.filter((box) => {
    const left = open.filter((cell) => !isWithin(cell, box));
    const isNeeded = left.length < open.length;
    open = left;
    return isNeeded;
  });
}

/** Each building that stands apart. One in the recess or the yard of a larger one belongs to that. */
function apart(walls: readonly Wall[]): Building[] {
  const found: Building[] = [];
  for (const building of archBuildings(walls).filter(({ box }) => areaOf(box) > 0)) {
    const at = found.findIndex(({ box }) => overlaps(box, building.box));
    const around = found[at];
    if (!around) found.push(building);
    else
      found[at] = {
        walls: [...around.walls, ...building.walls],
        box: boxAround([around, building].flatMap(({ box }) => cornersOf(box))),
      };
  }
  return found;
}

/** The rectangles that a level is built on, the largest first; none without walls. */
export function archWings(level: Level): Box[] {
  const whole = archBox(level);
  if (!whole) return [];
  const outer = level.walls.filter((wall) => wall.ext && archLen(wall) > 0);
  const buildings = apart(outer);
  if (buildings.length < 2) return wingsOf(outer, whole);
  return buildings
    .flatMap(({ walls, box }) => wingsOf(walls, box))
    .sort((one, other) => areaOf(other) - areaOf(one));
}

const runsAlongX = (box: Box): boolean => sizeOf(box)[0] >= sizeOf(box)[1];

/** A garage's ridge that runs up to the house's gable ends there. It would come out of the house's other gable below its roof. */
function endedAtGable(wing: Box, wings: readonly Box[]): Box {
  const [[from, to], [left, right]] = runsAlongX(wing) ? [AXES.x, AXES.y] : [AXES.y, AXES.x];
  const ended = { ...wing };
  for (const other of wings) {
    const isHigher = other !== wing && other[left] <= wing[left] && other[right] >= wing[right];
    if (!isHigher || runsAlongX(other) !== runsAlongX(wing)) continue;
    if (other[from] <= wing[from] && wing[from] < other[to]) ended[from] = other[to];
    if (other[from] < wing[to] && wing[to] <= other[to]) ended[to] = other[from];
  }
  return ended;
}

/** Whether a wing ends in the side of one that runs across it, as at the outer corner of an L. A gable would stand on that one's eaves. */
function endsInSide(wing: Box, wings: readonly Box[], end: 0 | 1): boolean {
  const [along, [left, right]] = runsAlongX(wing) ? [AXES.x, AXES.y] : [AXES.y, AXES.x];
  const at = along[end];
  return wings.some(
    (other) =>
      runsAlongX(other) !== runsAlongX(wing) &&
      other[at] === wing[at] &&
      other[left] <= wing[left] &&
      other[right] >= wing[right],
  );
}

/** The largest first. A top level without walls has none. */
export function archRoofs(house: HouseModel): Roof[] {
  const { type, overhang } = house.roof;
  return archWings(archTopLevel(house)).map((wing, _, wings) => {
    const isHip = (end: 0 | 1) => type === 'hip' || (type === 'gable' && endsInSide(wing, wings, end));
    return {
      box: grown(type === 'gable' ? endedAtGable(wing, wings) : wing, overhang),
      alongX: runsAlongX(wing),
      half: Math.min(...sizeOf(wing)) / 2 + overhang,
      hips: [isHip(0), isHip(1)],
    };
  });
}

/** Whether the two ends slope, in the order in which an axis along the ridge meets them. */
export const archHipsAlong = ({ hips: [from, to], alongX }: Roof, axis: Pt): Roof['hips'] =>
  axis[alongX ? 0 : 1] < 0 ? [to, from] : [from, to];

/** How far a point of the plan lies inside the eaves that the slopes rise from; below 0 outside of the roof. */
export function archInEaves({ box, alongX, hips }: Roof, [x, y]: Pt): number {
  const [byX, byY] = [
    [x - box.x0, box.x1 - x],
    [y - box.y0, box.y1 - y],
  ];
  const [toEaves, toEnds] = alongX ? [byY, byX] : [byX, byY];
  return Math.min(...toEaves, ...toEnds.filter((to, end) => hips[end] || to < 0));
}
