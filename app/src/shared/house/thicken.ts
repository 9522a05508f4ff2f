// Gives a wall another thickness, in place. What stands beside it gives way.
import { archDir, archNormal, archSpan, dot, minus, moved } from './geometry.ts';
import type { Level, Pt, Wall } from './model.ts';
import { archHangingOn, archRefs, archShift, archSlideOf, archThingShift } from './move.ts';
import { archPush } from './push.ts';
import { archRoomSteps } from './room-steps.ts';

/** The outlines of the rooms beside the wall stay on its faces, and furniture isn't walled in. */
export function archThicken(level: Level, wall: Wall, t: number): void {
  const [u, n] = [archDir(wall), archNormal(wall)];
  const [from, to] = archSpan(level.walls, wall);
  const way = (t - wall.t) / 2;
  const isOnFace = (p: Pt, side: number) => {
    const [s, d] = [dot(minus(p, wall.a), u), dot(minus(p, wall.a), n)];
    return Math.abs(side * d - wall.t / 2) <= 1 && s >= from - 1 && s <= to + 1;
  };
  for (const side of [1, -1]) {
    const refs = archRefs(level.rooms.flatMap(({ pts }) => pts).filter((p) => isOnFace(p, side)));
    const slides = refs.map(({ point }) => archSlideOf(level, wall, point));
    const step = archRoomSteps(level, wall, refs, side);
    const aside = moved([0, 0], n, side * way);
    for (const [index, ref] of refs.entries())
      archShift([ref], ...moved(aside, u, (slides[index] as number) * side * way));
    step(aside);
  }
  // A thicker wall comes nearer on either side.
  for (const side of [1, -1]) archPush(level, [wall])(moved([0, 0], n, side * Math.max(0, way)));
  for (const item of archHangingOn(level, wall)) {
    const side = Math.sign(dot(minus([item.x, item.y], wall.a), n));
    archThingShift([item])(...moved([0, 0], n, side * way));
  }
  wall.t = t;
}
