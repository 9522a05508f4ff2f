// Gives a wall another thickness, in place. What stands beside it gives way.
import { archDir, archLen, archNormal, archSides, archSpan, dot, minus, moved } from './geometry.ts';
import type { Level, Pt, Wall } from './model.ts';
import { archHangingOn, archRefs, archShift, archSlideOf, archStackOn, archThingShift } from './move.ts';
import { archPush } from './push.ts';
import { archRoomSteps } from './room-steps.ts';

/** The ends of the rooms' sides that run along one of the wall's faces. */
function cornersOn({ walls, rooms }: Level, wall: Wall, side: number): Pt[] {
  const [from, to] = archSpan(walls, wall);
  // In an inner corner of the house a room's side ends at the next wall's face, beyond this one's end.
  const beyond = Math.max(...walls.map((other) => other.t)) / 2 + 1;
  const along = (p: Pt) => dot(minus(p, wall.a), archDir(wall));
  const isOnFace = (p: Pt) => Math.abs(side * dot(minus(p, wall.a), archNormal(wall)) - wall.t / 2) <= 1;
  return rooms
    .flatMap(({ pts }) => archSides(pts))
    .map(({ a, b }) => [a, b])
    .filter((ends) => ends.every(isOnFace))
    .filter((ends) => Math.max(...ends.map(along)) > from + 1 && Math.min(...ends.map(along)) < to - 1)
    .flat()
    .filter((p) => along(p) >= -beyond && along(p) <= archLen(wall) + beyond);
}

/** The outlines of the rooms beside the wall stay on its faces, and furniture isn't walled in. */
export function archThicken(level: Level, wall: Wall, t: number): void {
  const [u, n] = [archDir(wall), archNormal(wall)];
  const way = (t - wall.t) / 2;
  for (const side of [1, -1]) {
    const refs = archRefs(new Set(cornersOn(level, wall, side)));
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

/** With the outer walls on it that were as thick: else they would jut out over it. */
export function archThickenUp(levels: readonly Level[], wall: Wall, t: number): void {
  const alike = archStackOn(levels, wall).filter((each) => each.wall.t === wall.t);
  for (const each of alike) archThicken(each.level, each.wall, t);
}
