// Gives a wall another thickness, in place. What stands beside it gives way.
import { archDir, archNormal, archSpan, dot, minus, moved } from './geometry.ts';
import type { Level, Wall } from './model.ts';
import { archHangingOn, archRefs, archShift, archSlideOf, archThingShift } from './move.ts';
import { archPush } from './push.ts';

/** The outlines of the rooms beside the wall stay on its faces, and furniture isn't walled in. */
export function archThicken(level: Level, wall: Wall, t: number): void {
  const [u, n] = [archDir(wall), archNormal(wall)];
  const [from, to] = archSpan(level.walls, wall);
  const sides = level.rooms
    .flatMap(({ pts }) => pts)
    .flatMap((p) => {
      const [s, d] = [dot(minus(p, wall.a), u), dot(minus(p, wall.a), n)];
      const isOnFace = Math.abs(Math.abs(d) - wall.t / 2) <= 1 && s >= from - 1 && s <= to + 1;
      return isOnFace ? [{ ref: archRefs([p]), side: Math.sign(d), slide: archSlideOf(level, wall, p) }] : [];
    });
  const way = (t - wall.t) / 2;
  for (const { ref, side, slide } of sides)
    archShift(ref, ...moved(moved([0, 0], n, side * way), u, slide * side * way));
  // A thicker wall comes nearer on either side.
  for (const side of [1, -1]) archPush(level, [wall])(moved([0, 0], n, side * Math.max(0, way)));
  for (const item of archHangingOn(level, wall)) {
    const side = Math.sign(dot(minus([item.x, item.y], wall.a), n));
    archThingShift([item])(...moved([0, 0], n, side * way));
  }
  wall.t = t;
}
