// Moves a wall by hand, or beside another one that gets a new length, in place.
import { archDir, archIsParallel, archLen, archNearWall, archNormal, dot, minus, moved } from './geometry.ts';
import type { Level, Pt, Wall } from './model.ts';
import {
  archAddSteps,
  archHangingOn,
  archHoldCorners,
  archRefs,
  archShift,
  archSlideOf,
  archStackOn,
  archThingShift,
  archWallRefs,
} from './move.ts';
import { archHoldDoors, archHoldOpenings } from './openings.ts';
import { archPush } from './push.ts';
import { archFitRooms } from './room-floors.ts';
import { archRoomSteps } from './room-steps.ts';

interface TakenWall {
  /** How much longer a slanted wall beside it gets for each step across. */
  readonly slant: number;
  /** It ends at no other wall, and can be slid along itself. */
  readonly isLoose: boolean;
  /** Each time from where it was taken. */
  move(across: number, along?: number): void;
}

/**
 * A wall moves across itself, and all that is joined to it follows. No hand moves quite straight, and a wall that also
 * slid along itself would slant the house or leave a hole; only a partition that ends at no other wall may.
 * The floors above go along where they stand on it.
 */
export function archTakeWall(levels: readonly Level[], wall: Wall): TakenWall {
  const [u, n] = [archDir(wall), archNormal(wall)];
  const stack = archStackOn(levels, wall);
  const dragged = stack.map((storey) => storey.wall);
  for (const storey of stack) archAddSteps(storey.level, storey.wall, dragged);
  const joined = stack.flatMap((storey) =>
    archWallRefs(storey.level, storey.wall).map((ref) => ({
      ref,
      slide: wall.ext ? archSlideOf(storey.level, storey.wall, ref.was) : 0,
    })),
  );
  const refs = joined.map(({ ref }) => ref);
  const ends = refs.filter(({ point }) => point === wall.a || point === wall.b);
  const settles = stack.map(({ level }) => archHoldOpenings(level, refs));
  const doors = stack.map((storey) => archHoldDoors(storey.level, storey.wall));
  const closings = stack.map(({ level }) => archHoldCorners(level));
  const outlines = stack.flatMap(({ level }) => level.rooms.map((room) => ({ room, pts: room.pts })));
  const steps = stack.map((storey) => archRoomSteps(storey.level, storey.wall, refs));
  const shiftHanging = archThingShift(stack.flatMap((storey) => archHangingOn(storey.level, storey.wall)));
  const pushes = [...new Set(stack.map(({ level }) => level))].map((level) =>
    archPush(
      level,
      dragged.filter((own) => level.walls.includes(own)),
    ),
  );
  const others = stack[0]?.level.walls.filter((other) => other !== wall) ?? [];
  const endsAt = (other: Wall) =>
    [wall.a, wall.b].some((end) => archNearWall(other, end).d <= other.t / 2 + 1);
  return {
    // The wall that it meets grows in whole steps.
    slant: Math.hypot(1, joined[0]?.slide ?? 0),
    isLoose: !wall.ext && !others.some(endsAt),
    move(across, along = 0) {
      const aside = moved([0, 0], n, across);
      for (const { ref, slide } of joined) archShift([ref], ...moved(aside, u, slide * across));
      for (const { room, pts } of outlines) room.pts = pts;
      for (const step of steps) step(aside);
      const by = moved(aside, u, along);
      if (along) archShift(ends, ...by);
      shiftHanging(...by);
      for (const push of pushes) push(by);
      for (const close of closings) close();
      for (const storey of stack) archFitRooms(storey.level, [storey.wall]);
      for (const settle of [...settles, ...doors]) settle();
    },
  };
}

/**
 * While a partition's end slides along the wall that it ends in, the rooms on both sides keep to it. The answer is told
 * how far the end went; once it is torn off, they stay as they were.
 */
export function archSlideRooms(level: Level, wall: Wall, end: Pt): (by: Pt) => void {
  const was: Pt = [...end];
  const isIn = (other: Wall, p: Pt) => {
    const { d, s } = archNearWall(other, p);
    return d <= other.t / 2 + 1 && s > 1 && s < archLen(other) - 1;
  };
  const host = level.walls.find((other) => !archIsParallel(other, wall) && isIn(other, was));
  if (!host) return () => {};
  const [u, n] = [archDir(host), archNormal(host)];
  const sideOf = (p: Pt) => Math.sign(dot(minus(p, host.a), n));
  const side = sideOf(end === wall.a ? wall.b : wall.a);
  const corners = archRefs(
    level.rooms
      .flatMap(({ pts }) => pts)
      .filter((p) => isIn(host, p) && sideOf(p) === side)
      .filter((p) => Math.abs(dot(minus(p, was), u)) <= wall.t / 2 + 1),
  );
  return (by) => {
    const along = isIn(host, moved(was, by, 1)) ? dot(by, u) : 0;
    archShift(corners, ...moved([0, 0], u, along));
  };
}
