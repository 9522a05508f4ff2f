// A wall that comes upon furniture pushes it along, and that the next. Else a bath would stand in the wall, or outdoors, and
// on another floor nobody would see it.
import { archThingBox, isFitting } from './against.ts';
import {
  archBand,
  archDir,
  archLen,
  archNormal,
  boxAround,
  cornersOf,
  dot,
  minus,
  moved,
} from './geometry.ts';
import type { Box, Item, Level, Pt, Stair, Wall } from './model.ts';
import { archHangingOn, archThingShift, thingsIn } from './move.ts';

/** How far a wall that goes `by` pushes what stands within these corners. What it runs through already stays. */
function pushOf(wall: Wall, corners: readonly Pt[]): (by: Pt) => Pt {
  const [u, n] = [archDir(wall), archNormal(wall)];
  const along = corners.map((p) => dot(minus(p, wall.a), u));
  const across = corners.map((p) => dot(minus(p, wall.a), n));
  const [near, far] = [Math.min(...across), Math.max(...across)];
  const isBeside = Math.max(...along) > 0 && Math.min(...along) < archLen(wall);
  if (!isBeside || near * far < 0) return () => [0, 0];
  const side = far > 0 ? 1 : -1;
  const gap = Math.max(0, Math.min(Math.abs(near), Math.abs(far)) - wall.t / 2);
  return (by) => moved([0, 0], n, side * Math.max(0, side * dot(by, n) - gap));
}

/** Things that were put side by side by hand may stand in each other by so much. */
const OVERLAP = 100;

/** How far one box may go this way before it comes upon the other. Those that stand in one place already stay. */
function gapTo(way: Pt, from: Box, to: Box): number {
  const alongX = Math.abs(way[0]) > Math.abs(way[1]);
  const [from0, from1, to0, to1] = alongX
    ? [from.x0, from.x1, to.x0, to.x1]
    : [from.y0, from.y1, to.y0, to.y1];
  const isInWay = alongX ? from.y0 < to.y1 && to.y0 < from.y1 : from.x0 < to.x1 && to.x0 < from.x1;
  const gap = way[alongX ? 0 : 1] > 0 ? to0 - from1 : from0 - to1;
  return isInWay && gap >= -OVERLAP ? Math.max(0, gap) : Infinity;
}

/** How far a thing that goes `by` pushes another one, which goes no farther than to the next of the `walls`. */
function passedOn(by: Pt, from: Box, to: Box, walls: readonly Box[]): Pt {
  const length = Math.hypot(...by);
  const push = length - gapTo(by, from, to);
  return push > 0
    ? moved([0, 0], by, Math.min(push, ...walls.map((wall) => gapTo(by, to, wall))) / length)
    : [0, 0];
}

const farther = (one: Pt, other: Pt): Pt => (Math.hypot(...other) > Math.hypot(...one) ? other : one);

/** Remembers what stands beside the walls, which move as one. The answer is told how far they have gone. */
export function archPush(level: Level, walls: readonly Wall[]): (by: Pt) => void {
  const hanging = new Set(walls.flatMap((wall) => archHangingOn(level, wall)));
  const boxOf = (thing: Item | Stair) => archThingBox(level, thing);
  const isFurniture = (thing: Item | Stair) => 'd' in thing && !isFitting(thing);
  const others = level.walls
    .filter((wall) => !walls.includes(wall))
    .map((wall) => boxAround(archBand(wall, 0, archLen(wall), wall.t)));
  const going = [...hanging].filter(isFurniture).map(boxOf);
  const standing = thingsIn(level)
    .filter((thing) => !hanging.has(thing))
    .map((thing) => {
      const box = boxOf(thing);
      return {
        box,
        isFurniture: isFurniture(thing),
        shift: archThingShift([thing]),
        pushes: walls.map((wall) => pushOf(wall, cornersOf(box))),
      };
    });
  return (by) => {
    const things = standing.map((thing) => ({
      ...thing,
      way: thing.pushes.map((push) => push(by)).reduce(farther, [0, 0]),
    }));
    const furniture = things.filter((thing) => thing.isFurniture);
    const pushing = [
      ...going.map((box) => ({ box, way: by })),
      ...furniture.filter(({ way }) => Math.hypot(...way) > 0),
    ];
    for (const { box, way } of pushing) {
      for (const next of furniture) {
        const further = farther(next.way, passedOn(way, box, next.box, others));
        if (further === next.way) continue;
        next.way = further;
        pushing.push(next);
      }
    }
    for (const { shift, way } of things) shift(...way);
  };
}
