// The rooms of a level on which a person and an agent have moved walls at the same time.
import { archNewId } from './elements.ts';
import {
  archArea,
  archCentroid,
  archDir,
  archInPoly,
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
import { archTakeFloor } from './room-floors.ts';
import { straightened } from './room-steps.ts';

type Side = Pick<Wall, 'a' | 'b'>;

/** A side of a room's outline, and the walls among which it was drawn. */
interface Drawn {
  readonly side: Side;
  readonly walls: readonly Wall[];
}

const offOf = ({ side }: Drawn, wall: Wall): number => dot(minus(side.a, wall.a), archNormal(wall));

/** The wall on whose face the side runs. */
function wallAlong(drawn: Drawn): Wall | undefined {
  const { side, walls } = drawn;
  const shared = (wall: Wall) => {
    const [from, to] = [side.a, side.b]
      .map((end) => dot(minus(end, wall.a), archDir(wall)))
      .map((s) => clamp(s, -wall.t / 2, archLen(wall) + wall.t / 2)) as Pt;
    return Math.abs(to - from);
  };
  const [wall] = walls
    .filter((own) => archIsParallel(own, side) && Math.abs(Math.abs(offOf(drawn, own)) - own.t / 2) <= 1)
    .filter((own) => shared(own) > 1)
    .sort((one, other) => shared(other) - shared(one));
  return wall;
}

/** The line of that face where the wall stands now; or else the side's own. */
function lineNow(drawn: Drawn, now: readonly Wall[]): Line {
  const wall = wallAlong(drawn);
  const moving = wall && now.find(({ id }) => id === wall.id);
  if (!moving) return [drawn.side.a, archDir(drawn.side)];
  const off = (Math.sign(offOf(drawn, wall)) * moving.t) / 2;
  return [moved(moving.a, archNormal(moving), off), archDir(moving)];
}

/**
 * Whoever has joined another room to this one is followed, or has given the outline another shape, the person first; or else
 * whoever has moved a side of it.
 */
function drawnSides(
  base: Room,
  mine: Room,
  theirs: Room,
  [was, own, other]: readonly [Level, Level, Level],
): Drawn[] {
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
  const hasJoined = ({ pts }: Room, { rooms }: Level) =>
    was.rooms.some(
      (gone) => !rooms.some(({ id }) => id === gone.id) && archInPoly(pts, archCentroid(gone.pts)),
    );
  if (hasJoined(mine, own)) return byPerson;
  if (hasJoined(theirs, other)) return byAgent;
  if (isReshaped(person)) return byPerson;
  if (isReshaped(agent)) return byAgent;
  /** As where a new partition divides the room. A side that only went along with its wall does so in any case. */
  const isAtAnother = (drawn: Drawn, at: number) =>
    wallAlong(drawn)?.id !== wallAlong({ side: before[at] as Side, walls: was.walls })?.id;
  return byPerson.map((drawn, at) => {
    const agents = byAgent[at] as Drawn;
    const isAgents = !isMoved(drawn.side, at) || (isAtAnother(agents, at) && !isAtAnother(drawn, at));
    return isAgents ? agents : drawn;
  });
}

/** Where both sides have a floor and neither's room has stayed, one of them comes back: each may have joined it to another. */
function keepFloors(merged: Level, sides: readonly Level[]): void {
  const hasFloor = (at: Pt) => (level: Level) => level.rooms.some(({ pts }) => archInPoly(pts, at));
  for (const room of sides.flatMap(({ rooms }) => rooms)) {
    const isFloor = hasFloor(archCentroid(room.pts));
    if (sides.every(isFloor) && !isFloor(merged))
      merged.rooms.push({ ...room, id: archNewId(merged, 'room') });
  }
}

/** Of two rooms that only the merge has laid on each other the smaller one keeps the floor that both have. */
function partRooms(merged: Level, sides: readonly Level[]): void {
  const areaOf = ({ pts }: Room) => archArea(pts);
  const isIn = (room: Room) => (side: Level) =>
    side.rooms.some(({ id, pts }) => id === room.id && String(pts) === String(room.pts));
  const rooms = merged.rooms.toSorted((one, other) => areaOf(other) - areaOf(one));
  for (const [at, room] of rooms.entries()) {
    for (const larger of rooms.slice(0, at)) {
      if (sides.filter(isIn(room)).some(isIn(larger)) || archTakeFloor(merged, larger, room.pts)) continue;
      merged.rooms = merged.rooms.filter((own) => own !== larger);
    }
  }
}

/** An outline that either has drawn or changed follows the walls, wherever each of them has moved one. */
export function archMergeRooms(merged: Level, base: Level, mine: Level, theirs: Level): void {
  for (const room of merged.rooms) {
    const versions = [base, mine, theirs].map(({ rooms }) => rooms.find(({ id }) => id === room.id));
    const [before, own, other] = versions;
    const isChanged = (version: Room | undefined) =>
      version !== undefined && String(version.pts) !== String(before?.pts);
    const [byPerson, byAgent] = [isChanged(own), isChanged(other)];
    if (!byPerson && !byAgent) continue;
    const { walls } = byPerson ? mine : theirs;
    const sides =
      before && own && other && byPerson && byAgent
        ? drawnSides(before, own, other, [base, mine, theirs])
        : archSides(straightened(room.pts)).map((side) => ({ side, walls }));
    const lines = sides.map((drawn) => lineNow(drawn, merged.walls));
    const corners = lines.map((line, at) => crossing(lines.at(at - 1) as Line, line));
    room.pts = corners.every((p) => p !== undefined)
      ? corners.map((p) => p.map((mm) => roundTo(mm, 1)) as Pt)
      : ((byPerson ? own : other) as Room).pts;
  }
  keepFloors(merged, [mine, theirs]);
  partRooms(merged, [mine, theirs]);
}
