import { archUnfoldOpen, archUnfoldOpenings } from '../drawings/unfold.ts';
import { archAreaAround } from '../floor-openings.ts';
import {
  archAlong,
  archArea,
  archBand,
  archBox,
  archCentroid,
  archInPoly,
  archLen,
  archSides,
  minus,
  moved,
  placedOpenings,
  sizeOf,
  sum,
  times,
} from '../geometry.ts';
import { archIndoors, archIsIn, archOutline } from '../indoors.ts';
import { archFirstLevel } from '../layouts.ts';
import { ARCH_THIN, type Box, type HouseModel, type Level, type Pt, type Room, type Wall } from '../model.ts';
import { archGround } from '../site.ts';
import { archFloorArea, archRoofSize } from './covered.ts';

const BELT_HEIGHT = 0.25;
/** What the walls leave for rooms, on a level where none are drawn. */
const ROOMS_IN_FRAME = 0.85;

const metres = (frame: Box | undefined): Pt =>
  frame ? (sizeOf(frame).map((mm) => mm / 1000) as Pt) : [0, 0];

/** A terrace or a balcony, drawn as a room: it lies outside the outer walls and is not walled in. */
export function archOpenAir(level: Level): Room[] {
  const indoors = archIndoors(level.walls.filter((wall) => wall.ext && archLen(wall) > 0));
  if (indoors.length === 0) return [];
  return level.rooms.filter(({ pts }) => {
    const middle = archCentroid(pts);
    const isOutside = pts.every((p) => !archIsIn(indoors, moved(p, minus(middle, p), 0.1)));
    return isOutside && archSides(pts).some(({ a, b }) => archUnfoldOpen(level, a, b).length > 0);
  });
}

/** A room's walls inside, without their openings. */
export function archWallsOf(room: Room, level: Level): number {
  const placed = placedOpenings(level);
  return sum(archSides(room.pts), (side) => {
    const openings = archUnfoldOpenings(level, side.a, side.b, placed);
    const holes = sum(openings, ({ opening }) => opening.w * opening.h);
    const open = sum(archUnfoldOpen(level, side.a, side.b), ([from, to]) => to - from);
    return Math.max(0, (archLen(side) - open) * level.height - holes) / 1e6;
  });
}

/** What has a ceiling, light and heat; or what openings leave of its floor or its ceiling. */
export function archLevelArea(level: Level, openings: readonly Pt[][] = []): number {
  const openAir = archOpenAir(level);
  const rooms = level.rooms.filter((room) => !openAir.includes(room));
  return rooms.some(({ pts }) => archArea(pts) > 0)
    ? sum(rooms, ({ pts }) => archAreaAround(pts, openings))
    : ROOMS_IN_FRAME * archFloorArea(level, openings);
}

/** Less is a gap beside a wall, or a duct. */
const LEAST_LEFT_OUT = 1;

/** Square metres between a level's walls that lie in none of its rooms, and so don't count; without rooms all of it does. */
export function archLeftOut(level: Level): number {
  const openAir = archOpenAir(level);
  const rooms = level.rooms.filter((room) => !openAir.includes(room));
  if (sum(rooms, ({ pts }) => archArea(pts)) === 0) return 0;
  const walls = level.walls.filter((wall) => archLen(wall) > 0);
  const bands = walls.map((wall) => archBand(wall, 0, archLen(wall), wall.t).reverse());
  const free = (pts: Pt[]) => archAreaAround(pts, bands);
  const indoors = archIndoors(walls.filter(({ ext }) => ext));
  const left = sum(indoors, free) - sum(rooms, ({ pts }) => free(pts));
  return left < LEAST_LEFT_OUT ? 0 : left;
}

/** However thin, an outer wall carries the roof: a timber or panel house has no thicker ones. */
export const archBears = (wall: Wall): boolean => wall.ext || wall.t >= ARCH_THIN;

/** Where the piles stand, for the plan and the estimate. Walls that meet share the one in their corner. */
export function archPiles({ walls }: Level, step: number): Pt[] {
  const places = walls
    .filter((wall) => archBears(wall) && archLen(wall) > 0)
    .flatMap((wall) => {
      const spans = Math.max(1, Math.round(archLen(wall) / step));
      return times(spans + 1, (i) => archAlong(wall, (archLen(wall) * i) / spans));
    });
  return [...new Map(places.map((p) => [String(p.map(Math.round)), p])).values()];
}

function measureLevel(level: Level, bears: (wall: Wall) => boolean) {
  const byId = new Map(level.walls.map((wall) => [wall.id, wall]));
  const holes = new Map<string, number>();
  const openings = level.openings.map(({ wall, kind, w, h }) => {
    const area = (w * h) / 1e6;
    holes.set(wall, (holes.get(wall) ?? 0) + area);
    return { wall: byId.get(wall), kind, area };
  });
  const walls = level.walls.map((wall) => {
    const length = archLen(wall) / 1000;
    const net = Math.max(0, (length * level.height) / 1000 - (holes.get(wall.id) ?? 0));
    return { length, net, t: wall.t / 1000, ext: wall.ext, isBearing: bears(wall) };
  });
  const outer = level.walls.filter(({ ext }) => ext);
  const outline = sum(archOutline(outer), archLen);
  const shared = outline && ((sum(outer, archLen) - outline) * level.height) / 1e6;
  const openAir = archOpenAir(level);
  const rooms = level.rooms.filter((room) => !openAir.includes(room) && archArea(room.pts) > 0);
  /** A partition within a room isn't among those around it. */
  const isInRoom = (wall: Wall) =>
    rooms.some(({ pts }) => archInPoly(pts, archAlong(wall, archLen(wall) / 2)));
  const faces = walls.map(({ ext, net }, index) => {
    if (rooms.length > 0) return isInRoom(level.walls[index] as Wall) ? 2 * net : 0;
    return ext ? net : 2 * net;
  });
  return {
    walls,
    openings,
    outline,
    floor: archFloorArea(level),
    area: archLevelArea(level),
    shared,
    inner: sum(faces, Number) + (rooms.length > 0 ? sum(rooms, (room) => archWallsOf(room, level)) : shared),
  };
}

/** The house in metres, square metres and cubic metres. A wall's net area is its face less its openings. */
export function archMeasure(house: HouseModel, bears = (wall: Wall) => wall.t >= ARCH_THIN) {
  const levels = house.levels.map((level) => measureLevel(level, bears));
  const [bw, bh] = metres(archBox(archFirstLevel(house)));
  const { walls: lowest = [], floor: foot = 0, outline = 0 } = levels[0] ?? {};
  const walls = levels.flatMap((level) => level.walls);
  const openings = levels.flatMap((level) => level.openings);
  const bearing = walls.filter(({ isBearing }) => isBearing);
  const windows = openings.filter(({ kind }) => kind === 'window');
  const doorsExt = openings.filter(({ kind, wall }) => kind === 'door' && wall?.ext).length;
  return {
    bw,
    foot,
    /** Around the house. */
    edge: outline / 1000 || 2 * (bw + bh),
    drop: archGround(house).drop / 1000,
    plinth: house.site.plinth / 1000,
    loadL: sum(lowest, ({ isBearing, length }) => (isBearing ? length : 0)),
    height: sum(house.levels, ({ height }) => height) / 1000,
    windows: windows.length,
    winArea: sum(windows, ({ area }) => area),
    doorsExt,
    doorsInt: openings.length - windows.length - doorsExt,
    lintels: openings.filter(({ wall }) => wall && bears(wall)).length,
    massV: sum(bearing, ({ net, t }) => net * t),
    massA: sum(bearing, ({ net }) => net),
    beltV: sum(bearing, ({ length, t }) => length * t * BELT_HEIGHT),
    partA: sum(walls, ({ isBearing, net }) => (isBearing ? 0 : net)),
    extA: sum(walls, ({ ext, net }) => (ext ? net : 0)),
    /** Square metres of outer walls that have the house on both sides, as the one between it and its garage. */
    shared: sum(levels, ({ shared }) => shared),
    /** What is plastered inside. */
    intSurf: sum(levels, ({ inner }) => inner),
    area: sum(levels, ({ area }) => area),
    roof: archRoofSize(house),
    rooms: sum(house.levels, ({ rooms }) => rooms.length),
    slabArea: sum(levels, ({ floor }) => floor) + (house.foundation.type === 'slab' ? 0 : foot),
  };
}

export type HouseMeasure = ReturnType<typeof archMeasure>;

/** Item codes with their quantities, each in its code's unit. */
export type Quantities = Record<string, number>;
