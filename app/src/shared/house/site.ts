// The plot's ground and its networks. Heights count from the first floor; the street runs along the lower edge.
import { archBuildings } from './buildings.ts';
import { ARCH_FURN_MAX, ARCH_FURN_MIN, archItemRect, isGate, isOfPlot } from './furniture.ts';
import {
  archAlong,
  archBox,
  archDir,
  archNearWall,
  clamp,
  cornersOf,
  distance,
  grown,
  placedOpenings,
  roundTo,
  times,
} from './geometry.ts';
import { archIndoors, archIsIn } from './indoors.ts';
import { archFirstLevel } from './layouts.ts';
import { ARCH_FOOT, ARCH_INCH, archLength } from './lengths.ts';
import { type Box, type HouseModel, type Item, type Level, type Pt, rowOf } from './model.ts';

const ARCH_FALL_DIRS: Readonly<Record<string, Pt>> = { s: [0, 1], n: [0, -1], e: [1, 0], w: [-1, 0] };
const ARCH_CONTOUR_STEPS = [100, 250, 500, 1000, 2000];
const FEET_STEPS = [0.5, 1, 2, 5, 10].map((feet) => feet * ARCH_FOOT);
export const ARCH_SEPTIC_GAP = 5000;
/** From the middle of the well or the tank to a boundary, or to the edge of a door's way. */
const EDGE = 1500;

export interface Ground {
  z(p: Pt): number;
  /** The ground at the house's highest and lowest corner, and the difference. */
  readonly hi: number;
  readonly lo: number;
  readonly drop: number;
  /** The way the ground falls. */
  readonly d: Pt;
}

export const archPlot = ({ site }: HouseModel): Box => ({ x0: 0, y0: 0, x1: site.w, y1: site.h });

/** The floor for an item that is put here while an upper one is open: on the plot it stands on the ground, or on a roof below. */
export function archFloorFor(
  levels: readonly Level[],
  lv: number,
  item: Pick<Item, 'kind' | 'x' | 'y'>,
): number {
  if (!isOfPlot(item, levels[lv]?.rooms ?? [])) return lv;
  const isUnder = ({ walls }: Level) =>
    archIsIn(archIndoors(walls.filter(({ ext }) => ext)), [item.x, item.y]);
  return levels.slice(0, lv).findLastIndex(isUnder) + 1;
}

/** A gate that stands so near the boundary opens the fence. */
export const ARCH_GATE_REACH = 300;

/** Once the plot has another size: gates stay in its fence, and a path that led there reaches it again. */
export function archFollowFence(
  { site, levels, alts = [] }: HouseModel,
  was: Pick<HouseModel['site'], 'w' | 'h'>,
): void {
  for (const item of [levels, ...alts.map((alt) => alt.levels)].flatMap(([first]) => first?.items ?? [])) {
    const { x1, y1 } = archItemRect(item);
    const long = item.w > item.d === (item.rot % 180 === 0) ? 'x' : 'y';
    for (const [axis, end, before, now] of [
      ['x', x1, was.w, site.w],
      ['y', y1, was.h, site.h],
    ] as const) {
      if (Math.abs(end - before) > ARCH_GATE_REACH) continue;
      if (isGate(item)) item[axis] += now - before;
      if (item.kind !== 'path' || axis !== long) continue;
      const size = item.w > item.d ? 'w' : 'd';
      const length = clamp(item[size] + now - before, ARCH_FURN_MIN, ARCH_FURN_MAX);
      item[axis] = roundTo(item[axis] + (length - item[size]) / 2, 1);
      item[size] = length;
    }
  }
}

export function archGround(house: HouseModel): Ground {
  const { w, h, fall, fallDir, plinth } = house.site;
  const d = rowOf(ARCH_FALL_DIRS, fallDir) ?? [0, 1];
  const belowHighEdge = ([x, y]: Pt) => {
    const part = d[0] ? x / w : y / h;
    return -fall * (d[0] + d[1] > 0 ? part : 1 - part);
  };
  const corners = cornersOf(archBox(archFirstLevel(house)) ?? archPlot(house)).map(belowHighEdge);
  const [hi, lo] = [Math.max(...corners), Math.min(...corners)];
  return { z: (p) => belowHighEdge(p) - hi - plinth, hi: -plinth, lo: lo - hi - plinth, drop: hi - lo, d };
}

/**
 * How far the ground falls under the house alone, and how much higher the house stands for a building uphill that is apart
 * from it: all have one floor level.
 */
export function archUnderHouse(house: HouseModel): { drop: number; lift: number } {
  const level = archFirstLevel(house);
  const [{ walls } = level] = archBuildings(level.walls);
  const alone = archGround({ ...house, levels: [{ ...level, walls: [...walls] }] });
  return { drop: alone.drop, lift: alone.z([0, 0]) - archGround(house).z([0, 0]) };
}

/** Less than this nobody sees. */
export const ARCH_LIFT_SEEN = 300;

/** "±0,000", "+3,000", "−0,500"; or "+9′ 10″" for who reads feet. */
export function archMark(z: number, locale: string, inFeet = false): string {
  const sign = Math.round(z / (inFeet ? ARCH_INCH : 1)) === 0 ? '±' : z > 0 ? '+' : '−';
  if (inFeet) return sign + archLength('ft', Math.abs(z));
  const digits = { minimumFractionDigits: 3, maximumFractionDigits: 3 };
  return sign + (Math.abs(z) / 1000).toLocaleString(locale, digits);
}

/** How far it stands out over the outer walls. A frame has its own within. */
export const archInsulation = ({ build: { facade, walls } }: HouseModel): number =>
  facade.insul !== 'none' && walls.material !== 'frame' ? facade.insulT : 0;

/** From the house's outer face to the nearest boundary. */
export function archSiteGap(house: HouseModel): number {
  const level = archFirstLevel(house);
  const box = archBox(level);
  if (!box) return Infinity;
  const thickest = Math.max(0, ...level.walls.filter(({ ext }) => ext).map(({ t }) => t));
  const gap = Math.min(box.x0, box.y0, house.site.w - box.x1, house.site.h - box.y1);
  return gap - thickest / 2 - archInsulation(house);
}

interface Contour {
  readonly z: number;
  /** An upright line stands at this x, a level one at this y. */
  readonly at: number;
  readonly isUpright: boolean;
  readonly isMain: boolean;
}

export function archContours(house: HouseModel, inFeet = false): Contour[] {
  const { w, h, fall } = house.site;
  const { z, d } = archGround(house);
  const step = (inFeet ? FEET_STEPS : ARCH_CONTOUR_STEPS).find((size) => fall / size <= 20) ?? 5000;
  const high = z([d[0] < 0 ? w : 0, d[1] < 0 ? h : 0]);
  const lines: Contour[] = [];
  for (let n = Math.ceil((high - fall + 1) / step); n * step < high; n++) {
    const down = (high - n * step) / fall;
    const at = (d[0] + d[1] > 0 ? down : 1 - down) * (d[0] ? w : h);
    lines.push({ z: n * step, at, isUpright: d[0] !== 0, isMain: n % 5 === 0 });
  }
  return lines;
}

export type UtilKind = 'well' | 'septic';

/** Half of the septic tank. */
const TANK = 1000;
const WELL_GAP = 3000;
const SEARCH_STEP = 1000;
const SEARCH_STEPS_MAX = 40;

/** Where nobody digs a well or a tank. Plants and a lawn grow around them. */
const BUILT_OVER = ['path', 'parking', 'gate', 'wicket', 'terrace', 'gazebo', 'shed', 'pond'];

/** Whether nothing of the plot stands there; a gate needs room behind it, too. */
function openGround(house: HouseModel): (p: Pt) => boolean {
  const things = archFirstLevel(house)
    .items.filter(({ kind }) => BUILT_OVER.includes(kind))
    .map((item) => grown(archItemRect(item), isGate(item) ? EDGE : TANK));
  return ([x, y]) => !things.some(({ x0, y0, x1, y1 }) => x > x0 && x < x1 && y > y0 && y < y1);
}

const nearestTo = (usual: Pt, places: Pt[]): Pt[] =>
  places.sort((one, other) => distance(one, usual) - distance(other, usual));

/** Places all over the plot. */
function onPlot({ site: { w, h } }: HouseModel): Pt[] {
  const step = Math.max(SEARCH_STEP, Math.max(w, h) / SEARCH_STEPS_MAX);
  const inSteps = (size: number) =>
    times(Math.floor((size - 2 * EDGE) / step) + 1, (i) => size - EDGE - i * step);
  return inSteps(w).flatMap((x) => inSteps(h).map((y): Pt => [x, y]));
}

/** Whether a point stands outside of the frame, and so far from every wall. */
const isApart =
  (house: HouseModel, { x0, x1, y0, y1 }: Box, gap: number) =>
  (p: Pt): boolean =>
    (p[0] < x0 || p[0] > x1 || p[1] < y0 || p[1] > y1) &&
    archFirstLevel(house).walls.every((wall) => archNearWall(wall, p).d >= gap);

/**
 * Below the house; or the next place that is neither in the way of a door to the street, nor on a drive, nor too near a
 * garage.
 */
function tankPlace(house: HouseModel, frame: Box): Pt {
  const { w, h } = house.site;
  const { x0, x1, y0, y1 } = frame;
  const usual: Pt = [x0 + 0.75 * (x1 - x0), Math.min(h - EDGE, y1 + ARCH_SEPTIC_GAP + 800)];
  const doors = placedOpenings(archFirstLevel(house)).flatMap(({ opening: { kind, at, w: width }, wall }) => {
    const [x, y] = archAlong(wall, at);
    const isToStreet = wall.ext && kind === 'door' && y > (y0 + y1) / 2 && Math.abs(archDir(wall)[0]) > 0.7;
    return isToStreet ? [{ x, off: width / 2 + EDGE }] : [];
  });
  const isOpen = openGround(house);
  const isFree = (p: Pt) => doors.every((door) => Math.abs(p[0] - door.x) >= door.off) && isOpen(p);
  const isFar = isApart(house, frame, ARCH_SEPTIC_GAP);
  if (isFree(usual) && isFar(usual)) return usual;
  const besideDoors = doors
    .flatMap(({ x, off }) => [x + off, x - off])
    .filter((x) => x >= EDGE && x <= w - EDGE)
    .map((x): Pt => [x, usual[1]]);
  const places = [usual, ...nearestTo(usual, besideDoors), ...nearestTo(usual, onPlot(house))].filter(isFree);
  return places.find(isFar) ?? places.find(isApart(house, frame, TANK)) ?? usual;
}

/** Above and to the left of the house; or the next place that no shed or path has taken. */
function wellPlace(house: HouseModel, frame: Box): Pt {
  const usual: Pt = [Math.max(EDGE, frame.x0 - 4000), Math.max(EDGE, frame.y0 - 3000)];
  const isOpen = openGround(house);
  const isFar = isApart(house, frame, WELL_GAP);
  if (isOpen(usual)) return usual;
  return nearestTo(usual, onPlot(house)).find((p) => isOpen(p) && isFar(p)) ?? usual;
}

/** Where the person put it, else a fitting place beside the house's frame. */
export const archUtilAt = (house: HouseModel, kind: UtilKind, frame: Box): Pt =>
  house.site[kind] ?? (kind === 'well' ? wellPlace : tankPlace)(house, frame);
