// A wall that comes upon furniture pushes it along. Else a bath would stand in the wall, or outdoors, and on another floor
// nobody would see it.
import { archItemRect } from './furniture.ts';
import { archDir, archLen, archNormal, cornersOf, dot, minus, moved } from './geometry.ts';
import type { Item, Level, Pt, Stair, Wall } from './model.ts';
import { archHangingOn, archThingShift, thingsIn } from './move.ts';
import { archStairParts, archStairSteps } from './stairs.ts';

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

/** Remembers what stands beside the walls, which move as one. The answer is told how far they have gone. */
export function archPush(level: Level, walls: readonly Wall[]): (by: Pt) => void {
  const hanging = new Set(walls.flatMap((wall) => archHangingOn(level, wall)));
  const boxOf = (thing: Item | Stair) =>
    'd' in thing ? archItemRect(thing) : archStairParts(thing, archStairSteps(level)).box;
  const standing = thingsIn(level)
    .filter((thing) => !hanging.has(thing))
    .map((thing) => ({
      shift: archThingShift([thing]),
      pushes: walls.map((wall) => pushOf(wall, cornersOf(boxOf(thing)))),
    }));
  return (by) => {
    for (const { shift, pushes } of standing) {
      const ways = pushes.map((push) => push(by));
      const [farthest = [0, 0]] = ways.sort((one, other) => Math.hypot(...other) - Math.hypot(...one));
      shift(...farthest);
    }
  };
}
