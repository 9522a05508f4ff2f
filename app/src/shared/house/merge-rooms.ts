// The rooms of a level on which a person and an agent have moved walls at the same time.
import {
  archDir,
  archIsParallel,
  archLen,
  archNormal,
  archSides,
  clamp,
  crossing,
  dot,
  type Line,
  minus,
  moved,
  roundTo,
} from './geometry.ts';
import type { Level, Pt, Room, Wall } from './model.ts';
import { straightened } from './room-steps.ts';

type Side = Pick<Wall, 'a' | 'b'>;

/** A side of a room's outline, and the walls among which it was drawn. */
interface Drawn {
  readonly side: Side;
  readonly walls: readonly Wall[];
}

/** The line of the wall's face that the side runs along, where that wall stands now; or else the side's own. */
function lineNow({ side, walls }: Drawn, now: readonly Wall[]): Line {
  const off = (wall: Wall) => dot(minus(side.a, wall.a), archNormal(wall));
  const shared = (wall: Wall) => {
    const [from, to] = [side.a, side.b]
      .map((end) => dot(minus(end, wall.a), archDir(wall)))
      .map((s) => clamp(s, -wall.t / 2, archLen(wall) + wall.t / 2)) as Pt;
    return Math.abs(to - from);
  };
  const [wall] = walls
    .filter((own) => archIsParallel(own, side) && Math.abs(Math.abs(off(own)) - own.t / 2) <= 1)
    .filter((own) => shared(own) > 1)
    .sort((one, other) => shared(other) - shared(one));
  const moving = wall && now.find(({ id }) => id === wall.id);
  if (!moving) return [side.a, archDir(side)];
  return [moved(moving.a, archNormal(moving), (Math.sign(off(wall)) * moving.t) / 2), archDir(moving)];
}

/** Whoever has given the outline another shape is followed, the person first; or else whoever has moved a side of it. */
function drawnSides(base: Room, mine: Room, theirs: Room, own: Level, other: Level): Drawn[] {
  const [before, person, agent] = [base, mine, theirs].map(({ pts }) => archSides(straightened(pts))) as [
    Side[],
    Side[],
    Side[],
  ];
  const isReshaped = (sides: readonly Side[]) =>
    sides.length !== before.length ||
    sides.some((side, at) => dot(archDir(side), archDir(before[at] as Side)) < 0.99);
  const isMoved = (side: Side, at: number) =>
    Math.abs(dot(minus((before[at] as Side).a, side.a), archNormal(side))) >= 1;
  const byPerson = person.map((side) => ({ side, walls: own.walls }));
  const byAgent = agent.map((side) => ({ side, walls: other.walls }));
  if (isReshaped(person)) return byPerson;
  if (isReshaped(agent)) return byAgent;
  return byPerson.map((drawn, at) => (isMoved(drawn.side, at) ? drawn : (byAgent[at] as Drawn)));
}

/** The outline of a room that both have changed follows the walls, wherever each of them has moved one. */
export function archMergeRooms(merged: Level, base: Level, mine: Level, theirs: Level): void {
  for (const room of merged.rooms) {
    const versions = [base, mine, theirs].map(({ rooms }) => rooms.find(({ id }) => id === room.id));
    const [before, own, other] = versions;
    const isChanged = (version: Room) => String(version.pts) !== String(before?.pts);
    if (!before || !own || !other || !isChanged(own) || !isChanged(other)) continue;
    const lines = drawnSides(before, own, other, mine, theirs).map((drawn) => lineNow(drawn, merged.walls));
    const corners = lines.map((line, at) => crossing(lines.at(at - 1) as Line, line));
    room.pts = corners.every((p) => p !== undefined)
      ? corners.map((p) => p.map((mm) => roundTo(mm, 1)) as Pt)
      : own.pts;
  }
}
