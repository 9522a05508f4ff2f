// Gives a partition a new length without another size of the house, in place.
import { archTakeWall } from './drag-wall.ts';
import {
  archDir,
  archLen,
  archMetAt,
  archNearWall,
  archNormal,
  crossing,
  dot,
  minus,
  moved,
  openingsOf,
} from './geometry.ts';
import type { Level, Pt, Wall } from './model.ts';
import { archSettle } from './openings.ts';

/** What is left of the room behind a partition that makes way, from axis to axis. */
const NARROWEST_ROOM = 1200;

/** One end of a partition, and its direction from the other one. */
interface End {
  readonly end: Pt;
  readonly u: Pt;
  readonly met: readonly Wall[];
}

function endsOf({ walls }: Level, wall: Wall): [End, End] {
  const endAt = (end: Pt, start: Pt): End => ({
    end,
    u: archDir({ a: start, b: end }),
    met: archMetAt(walls, wall, end),
  });
  return [endAt(wall.b, wall.a), endAt(wall.a, wall.b)];
}

/** Whether a partition stands in a room and parts nothing. */
export const archHasFreeEnd = (level: Level, wall: Wall): boolean =>
  endsOf(level, wall).some(({ met }) => met.length === 0);

/** Moves a wall's free end, as far as the next wall. */
function moveFreeEnd(level: Level, wall: Wall, { end, u }: End, by: number): void {
  const ahead = level.walls.flatMap((other) => {
    const p = other === wall ? undefined : crossing([end, u], [other.a, archDir(other)]);
    const way = p && archNearWall(other, p).d < 1 ? dot(minus(p, end), u) : 0;
    return way > 0 ? [way] : [];
  });
  const way = Math.min(by, ...ahead);
  if (end === wall.a) for (const opening of openingsOf(level, wall)) opening.at += Math.round(way);
  Object.assign(end, moved(end, u, way).map(Math.round));
  archSettle(level, wall);
}

/** How far a wall may go to one side before it comes upon the next one, or to the end of one that it meets. */
function roomBeside({ walls }: Level, wall: Wall, side: Pt): number {
  const isBeside = (other: Wall) => {
    const along = [other.a, other.b].map((p) => dot(minus(p, wall.a), archDir(wall)));
    return Math.max(...along) > -1 && Math.min(...along) < archLen(wall) + 1;
  };
  const ends = walls.filter((other) => other !== wall && isBeside(other)).flatMap(({ a, b }) => [a, b]);
  return Math.min(...ends.map((end) => dot(minus(end, wall.a), side)).filter((way) => way > 1));
}

/** Whether the partition that this one ends at can make way, and leave a room behind it. */
function moveMet(level: Level, { u, met }: End, by: number): boolean {
  const [across, ...more] = met.filter((other) => Math.abs(dot(archDir(other), u)) < 0.02);
  if (!across || more.length > 0 || met.some(({ ext }) => ext)) return false;
  const side: Pt = by > 0 ? u : [-u[0], -u[1]];
  if (roomBeside(level, across, side) < Math.abs(by) + NARROWEST_ROOM) return false;
  archTakeWall([level], across).move(by * dot(u, archNormal(across)));
  return true;
}

/**
 * Its free end moves, or else the partition that it ends at. The answer is false for an outer wall, and where only another
 * size of the house would do.
 */
export function archStretchPartition(level: Level, wall: Wall, length: number): boolean {
  if (wall.ext) return false;
  const by = length - archLen(wall);
  const ends = endsOf(level, wall);
  const free = ends.find(({ met }) => met.length === 0);
  if (free) moveFreeEnd(level, wall, free, by);
  return free !== undefined || ends.some((end) => moveMet(level, end, by));
}
