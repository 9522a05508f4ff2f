// Gives a wall a new length, and the house with it, in place.
import { archBuildings, archBuildingsOn, archNearestBuilding, type Building } from './buildings.ts';
import {
  archAlong,
  archDir,
  archLen,
  archNearWall,
  dot,
  minus,
  moved,
  placedOpenings,
  sum,
} from './geometry.ts';
import { archKeptParts, type KeptParts } from './kept-parts.ts';
import type { Level, Pt, Wall } from './model.ts';
import {
  archHangingOn,
  archHoldCorners,
  archRefs,
  archShift,
  archThingShift,
  thingsIn,
  upFrom,
} from './move.ts';
import { archSettle } from './openings.ts';
import { archPush } from './push.ts';
import { archFitRooms } from './room-floors.ts';
import { archStretchPartition } from './stretch-partition.ts';

/** The nearest wall across the way that has the room's corner on its face. */
function wallAt({ walls }: Level, way: Pt, corner: Pt): Wall | undefined {
  const isOnFace = (wall: Wall) =>
    Math.abs(dot(archDir(wall), way)) < 0.02 &&
    Math.abs(Math.abs(dot(minus(corner, wall.a), way)) - wall.t / 2) <= 1;
  const away = (wall: Wall) => archNearWall(wall, corner).d;
  return walls.filter(isOnFace).sort((one, other) => away(one) - away(other))[0];
}

/** Moves everything that `isBeyond` the end of a wall which gets longer by so much, but not the parts that keep their size. */
function pushBeyond(
  level: Level,
  isBeyond: (p: Pt) => boolean,
  kept: KeptParts,
  way: Pt,
  further: number,
): void {
  const by: Pt = [Math.round(way[0] * further), Math.round(way[1] * further)];
  const isWhole = ({ a, b }: Wall) => isBeyond(a) && isBeyond(b);
  const pushed = level.walls.filter((wall) => isWhole(wall) && !kept.hasWall(wall));
  const held = level.walls.filter((wall) => isWhole(wall) && kept.hasWall(wall));
  const isAt = (end: Pt) => (wall: Wall) => archNearWall(wall, end).d < 1;
  /** A wall between a house and its garage reaches as far as the longer one. */
  const goes = (wall: Wall, end: Pt) =>
    isWhole(wall) || !isBeyond(end) || !held.some(isAt(end))
      ? isBeyond(end) && !held.includes(wall)
      : further > 0 && pushed.some(isAt(end));
  // In a wall that gets longer or shorter, an opening goes with the room that it belongs to.
  for (const { opening, wall } of placedOpenings(level)) {
    const isGoing = isBeyond(archAlong(wall, opening.at));
    if (goes(wall, wall.a) !== goes(wall, wall.b) && isGoing !== goes(wall, wall.a))
      opening.at += Math.round(dot(by, archDir(wall))) * (isGoing ? 1 : -1);
  }
  const hanging = pushed.flatMap((wall) => archHangingOn(level, wall));
  const push = archPush(level, pushed);
  const staying = level.walls.filter(
    (wall) => !pushed.includes(wall) && Math.abs(dot(archDir(wall), way)) < 0.02,
  );
  const left = new Set(staying.flatMap((wall) => archHangingOn(level, wall)));
  const isGoing = (p: Pt) => isBeyond(p) && !kept.has(p);
  const things = thingsIn(level).filter((thing) => isGoing([thing.x, thing.y]) && !left.has(thing));
  const shiftThings = archThingShift([...new Set([...things, ...hanging])]);
  const ends = level.walls.flatMap((wall) => [wall.a, wall.b].filter((end) => goes(wall, end)));
  const corners = level.rooms
    .flatMap(({ pts }) => pts)
    .filter((corner) => {
      const wall = wallAt(level, way, corner);
      return wall ? goes(wall, wall.a) : isGoing(corner);
    });
  archShift(archRefs([...ends, ...corners]), ...by);
  push(by);
  // What the walls have pushed, too, goes no farther than the house.
  shiftThings(...by);
}

/** Whether two directions are parallel or at a right angle, within a degree. */
const isSquare = (u: Pt, v: Pt): boolean => Math.abs(dot(u, v) * dot(u, [-v[1], v[0]])) < 0.02;

/** The direction to which most of the walls are square. */
function mainDir(walls: readonly Wall[]): Pt {
  const dirs = walls.map(archDir);
  const lengths = dirs.map((dir) => sum(walls, (wall) => (isSquare(archDir(wall), dir) ? archLen(wall) : 0)));
  return dirs[lengths.indexOf(Math.max(...lengths))] ?? [1, 0];
}

const middle = (wall: Wall): Pt => archAlong(wall, archLen(wall) / 2);

/** The level without what belongs to the buildings that stay as they are. */
function without(level: Level, buildings: readonly Building[], staying: readonly Building[]): Level {
  if (staying.length === 0) return level;
  const goes = (p: Pt) => !staying.includes(archNearestBuilding(buildings, p) as Building);
  return {
    ...level,
    walls: level.walls.filter((wall) => goes(middle(wall))),
    rooms: level.rooms.filter(({ pts }) => pts.some(goes)),
    stairs: level.stairs.filter(({ x, y }) => goes([x, y])),
    items: level.items.filter(({ x, y }) => goes([x, y])),
  };
}

/** Whether most of the house lies beyond the wall's end `b`, as beside a garage whose front ends in the house. */
function isHouseBeyond({ walls }: Level, wall: Wall): boolean {
  const outer = archBuildings(walls.filter(({ ext }) => ext))[0]?.walls ?? [];
  const beyond = outer.filter(({ a, b }) =>
    [a, b].every((p) => dot(minus(p, wall.b), archDir(wall)) > -wall.t),
  );
  return 2 * sum(beyond, archLen) > sum(outer, archLen);
}

/**
 * Gives a wall a new length by moving everything beyond its end `b`, so a rectangular house stays one, and its upper
 * floors stay above it. Where that is most of the house, the other end moves. A slanted wall pushes the house along
 * its other walls, which else would slant, too. A building that stands apart keeps its size, and makes way as a whole
 * where the house grows towards it, and a garage that is built on gets its own size. A partition gets its length within
 * the house, if it can.
 */
export function archStretch(levels: readonly Level[], wall: Wall, length: number): void {
  const before = archLen(wall);
  const storeys = upFrom(levels, wall);
  const [ground] = storeys;
  if (before === 0 || !ground || archStretchPartition(ground, wall, length)) return;
  const isTurned = isHouseBeyond(ground, wall);
  const start = [...(isTurned ? wall.b : wall.a)] as Pt;
  const u = isTurned ? archDir({ a: wall.b, b: wall.a }) : archDir(wall);
  const buildings = archBuildingsOn(storeys);
  const own = archNearestBuilding(buildings, middle(wall));
  const main = mainDir(own?.walls ?? ground.walls);
  const ways = isSquare(u, main) ? [u] : [main, [-main[1], main[0]] as Pt];
  const closings = storeys.map(archHoldCorners);
  const lengths = new Map(storeys.flatMap(({ walls }) => walls.map((own) => [own, archLen(own)])));
  for (const way of ways) {
    const share = dot(u, way);
    const ahead = moved([0, 0], way, Math.sign(share));
    const extent = before * Math.abs(share);
    const makesWay = ({ walls }: Building) =>
      length > before &&
      walls.every(({ a, b }) => [a, b].every((p) => dot(minus(p, start), ahead) >= extent));
    const staying = buildings.filter((building) => building !== own && !makesWay(building));
    const parts = storeys.map((level) => without(level, buildings, staying));
    // The same on each floor, or they would come apart. The start of a very short wall is never beyond its end.
    const thickest = Math.max(...parts.flatMap(({ walls }) => walls.map(({ t }) => t)));
    const from = Math.max(0.5, extent - thickest / 2 - 1);
    const isBeyond = (p: Pt) => dot(minus(p, start), ahead) >= from;
    const kept = archKeptParts(ground, wall, isBeyond);
    for (const part of parts) pushBeyond(part, isBeyond, kept, ahead, (length - before) * Math.abs(share));
  }
  for (const close of closings) close();
  for (const level of storeys) archFitRooms(level, level.walls);
  for (const level of storeys)
    for (const own of level.walls.filter((one) => archLen(one) !== lengths.get(one))) archSettle(level, own);
}
