// Two walls in one line may have one room beside both. Where only one of them is dragged, the room's outline gets a step.
import {
  archCentroid,
  archDir,
  archIsParallel,
  archLen,
  archNearWall,
  archNormal,
  archSame,
  dot,
  minus,
  moved,
  roundTo,
} from './geometry.ts';
import type { Level, Pt, Wall } from './model.ts';
import type { EndRef } from './move.ts';

/** An end of the wall where the next one goes straight on. */
interface Joint {
  readonly at: Pt;
  /** Along the wall, from its start to its end, or back. */
  readonly out: number;
  /** The thickness of the wall that stands in the step. */
  readonly t: number;
  /** From the axis to the farther one of the two walls' faces. */
  readonly reach: number;
}

const whole = ([x, y]: Pt): Pt => [roundTo(x, 1), roundTo(y, 1)];

function jointsOf(level: Level, wall: Wall, moving: ReadonlySet<Pt>): Joint[] {
  const jointAt = (at: Pt, out: number): Joint[] => {
    const next = level.walls.filter(
      (other) => other !== wall && archLen(other) >= 1 && [other.a, other.b].some((p) => archSame(p, at)),
    );
    const across = next.filter((other) => !archIsParallel(wall, other)).map(({ t }) => t);
    const t = wall.ext ? wall.t : Math.max(0, ...across);
    const isLeft = ({ a, b }: Wall) => !moving.has(a) || !moving.has(b);
    const left = next.filter((other) => archIsParallel(wall, other) && isLeft(other));
    const reach = Math.max(wall.t, ...left.map((other) => other.t)) / 2;
    return left.length > 0 ? [{ at: [...at], out, t, reach }] : [];
  };
  return [...jointAt(wall.a, -1), ...jointAt(wall.b, 1)];
}

/** The outline without corners at which it goes straight on. */
export function straightened(outline: readonly Pt[]): Pt[] {
  const corners: Pt[] = [];
  for (const [index, p] of outline.entries()) {
    const [a, b] = [corners.at(-1) ?? outline.at(-1), outline[index + 1] ?? corners[0]];
    if (!a || !b || archNearWall({ a, b }, p).d >= 1) corners.push(p);
  }
  // A wall may be dragged until nothing is left of the room, and back.
  return corners.length < 3 ? [...outline] : corners;
}

/**
 * Remembers the rooms beside the wall, or only those on one of its sides, of which `refs` move with it. The answer is
 * told how far they went.
 */
export function archRoomSteps(
  level: Level,
  wall: Wall,
  refs: readonly EndRef[],
  side?: number,
): (by: Pt) => void {
  const [u, n] = [archDir(wall), archNormal(wall)];
  const moving = new Set(refs.map(({ point }) => point));
  const joints = jointsOf(level, wall, moving);

  /** The corners that a side of a room needs once the wall has gone some way. */
  function stepsIn(p: Pt, q: Pt): ((way: number) => Pt[])[] {
    const off = dot(minus(p, wall.a), n);
    const isAlong = Math.abs(dot(minus(q, p), n)) < 1 && Math.sign(off) === (side ?? Math.sign(off));
    const forward = Math.sign(dot(minus(q, p), u));
    const isWithin = ({ at }: Joint) =>
      [minus(at, p), minus(q, at)].every((part) => dot(part, u) * forward > wall.t / 2 + 1);
    const within = joints.filter((joint) => isAlong && Math.abs(off) <= joint.reach + 1 && isWithin(joint));
    // Each step leads to the dragged wall or away from it. A side that goes on past a free end of the wall stays.
    if ((within.length === 1) !== (moving.has(p) !== moving.has(q))) return [];
    return (forward > 0 ? within : within.toReversed()).map(({ at, out, t }) => (way) => {
      // The outline stays on the face of the wall in the step.
      const aside = (Math.sign(way) * Math.sign(off) * out * t) / 2;
      const stays = moved(moved(at, n, off), u, aside);
      const goes = moved(stays, n, way);
      const corners = out === forward ? [goes, stays] : [stays, goes];
      return corners.map(whole);
    });
  }

  /**
   * Beside a step no longer than a wall is thick, only one end of a room's side may move. The side stays straight and
   * follows the wall that has most of it. Tells how often the end goes the wall's way besides.
   */
  function slipOf(p: Pt, q: Pt): number {
    const isAlong = Math.abs(dot(minus(q, p), n)) < 1;
    if (moving.has(p) === moving.has(q) || !isAlong || stepsIn(p, q).length > 0) return 0;
    const middle = dot(minus(archCentroid([p, q]), wall.a), u);
    const isFollowing = middle > 0 && middle < archLen(wall);
    return Number(isFollowing) - Number(moving.has(p));
  }

  const rooms = level.rooms.flatMap((room) => {
    const outline = straightened(room.pts);
    const sides = outline.map((p, index) => {
      const [before, next] = [outline.at(index - 1) as Pt, outline[index + 1] ?? (outline[0] as Pt)];
      return { p, slip: slipOf(p, before) || slipOf(p, next), steps: stepsIn(p, next) };
    });
    return sides.some(({ p, steps }) => steps.length > 0 || moving.has(p)) ? [{ room, sides }] : [];
  });
  return (by) => {
    const way = dot(by, n);
    for (const { room, sides } of rooms)
      room.pts = straightened(
        sides.flatMap(({ p, slip, steps }) => [
          slip ? whole(moved(p, by, slip)) : p,
          ...steps.flatMap((step) => step(way)),
        ]),
      );
  };
}
