// Moves walls, with what they take along, and the whole house. Every edit changes the level in place.
import { archIsAgainst, archThingBox, isFitting } from './against.ts';
import { archNewId } from './elements.ts';
import { archItemRect, isOfPlot } from './furniture.ts';
import {
  archDir,
  archLen,
  archNearWall,
  archNormal,
  archSame,
  cornersOf,
  distance,
  dot,
  minus,
  roundTo,
  sizeOf,
} from './geometry.ts';
import type { Item, Level, Pt, Stair, Wall } from './model.ts';

/** A wall's end or a room's corner, and where it was when the pointer went down. */
export interface EndRef {
  readonly point: Pt;
  readonly was: Pt;
}

export const archRefs = (points: Iterable<Pt>): EndRef[] =>
  [...points].map((point) => ({ point, was: [...point] }));

export function archShift(refs: readonly EndRef[], dx: number, dy: number): void {
  for (const { point, was } of refs) {
    point[0] = roundTo(was[0] + dx, 1);
    point[1] = roundTo(was[1] + dy, 1);
  }
}

/** What stands in a floor, and its terrace, but not the rest of the plot. */
export const thingsIn = ({ stairs, items, rooms }: Level): (Stair | Item)[] => [
  ...stairs,
  ...items.filter((item) => item.kind === 'terrace' || !isOfPlot(item, rooms)),
];

/** Remembers where the things stand; the answer moves them from there. */
export function archThingShift(things: readonly (Stair | Item)[]): (dx: number, dy: number) => void {
  const stood = things.map((thing) => ({ thing, x: thing.x, y: thing.y }));
  return (dx, dy) => {
    for (const { thing, x, y } of stood)
      Object.assign(thing, { x: roundTo(x + dx, 1), y: roundTo(y + dy, 1) });
  };
}

/** How far from a wall's face the middle of a radiator or a socket may be that hangs on it. */
const HANGING_REACH = 250;

/** Whether a long side of the staircase runs along the outer wall. */
function isBuiltAlong(wall: Wall, stair: Stair, level: Level): boolean {
  const box = archThingBox(level, stair);
  const [one, other, ...more] = cornersOf(box).filter((p) => archNearWall(wall, p).d <= wall.t / 2 + 50);
  return (
    wall.ext && !!one && !!other && more.length === 0 && distance(one, other) >= Math.max(...sizeOf(box))
  );
}

/** What would stay behind if the wall went without it: furniture and fixtures against it, its terrace, and a staircase along it. */
export const archHangingOn = (level: Level, wall: Wall): (Item | Stair)[] => [
  ...level.stairs.filter((stair) => isBuiltAlong(wall, stair, level)),
  ...level.items.filter((item) => {
    const { d } = archNearWall(wall, [item.x, item.y]);
    if (isFitting(item)) return d <= wall.t / 2 + HANGING_REACH;
    if (item.kind !== 'terrace') return archIsAgainst(level, wall, item);
    const toEdge = Math.abs(dot(sizeOf(archItemRect(item)), archNormal(wall).map(Math.abs) as Pt)) / 2;
    return wall.ext && d <= wall.t / 2 + toEdge + HANGING_REACH;
  }),
];

/** Moves the house as one thing: all its floors, and what stands in them. The rest of the plot stays. */
export function archHouseShift(
  levels: readonly Level[],
  goes: (...corners: Pt[]) => boolean = () => true,
): (dx: number, dy: number) => void {
  const outlines = levels.flatMap(({ walls, rooms }) => [
    ...walls.map(({ a, b }) => [a, b]),
    ...rooms.map(({ pts }) => pts),
  ]);
  const refs = archRefs(outlines.filter((corners) => goes(...corners)).flat());
  const shiftThings = archThingShift(levels.flatMap(thingsIn).filter(({ x, y }) => goes([x, y])));
  return (dx, dy) => {
    archShift(refs, dx, dy);
    shiftThings(dx, dy);
  };
}

/** How far the whole house was moved, when every wall went the same way. */
export function archHouseStep(was: readonly Level[], now: readonly Level[]): Pt {
  const steps = was.flatMap((level) => {
    const walls = now.find(({ id }) => id === level.id)?.walls ?? [];
    return level.walls.flatMap((wall) => {
      const moved = walls.find(({ id }) => id === wall.id);
      return moved ? [minus(moved.a, wall.a), minus(moved.b, wall.b)] : [];
    });
  });
  const [step = [0, 0]] = steps;
  return steps.every((other) => distance(other, step) < 1) ? step : [0, 0];
}

/**
 * Everything that meets the wall at its corner: the wall ends there, and the room corners within those walls. Where it
 * ends in the middle of another wall, what is behind that one stays.
 */
export function archEndsAt(level: Level, corner: Pt, wall: Wall): EndRef[] {
  const endsHere = ({ a, b }: Wall) => archSame(a, corner) || archSame(b, corner);
  const between = level.walls.find((other) => !endsHere(other) && archNearWall(other, corner).d < 1);
  const sideOf = (p: Pt) => (between ? Math.sign(Math.round(dot(minus(p, corner), archNormal(between)))) : 0);
  const farEnd = ({ a, b }: Wall) => (archSame(a, corner) ? b : a);
  const isBeside = (p: Pt) => sideOf(p) === sideOf(farEnd(wall));
  const walls = level.walls.filter((other) => endsHere(other) && isBeside(farEnd(other)));
  if (walls.length === 0) return [];
  const reach = Math.max(...walls.map(({ t }) => t)) / 2 + 1;
  const isInCorner = ([x, y]: Pt) => Math.abs(x - corner[0]) <= reach && Math.abs(y - corner[1]) <= reach;
  return archRefs([
    ...walls.flatMap(({ a, b }) => [a, b]).filter((end) => archSame(end, corner)),
    ...level.rooms.flatMap(({ pts }) => pts).filter((p) => isInCorner(p) && isBeside(p)),
  ]);
}

/**
 * Where the next outer wall goes straight on and isn't among the `dragged` ones, dragging this one leaves a step: a wall
 * that has no length yet. Where a third one gets shorter by it, as the house's behind its garage, the step is as thick.
 */
export function archAddSteps(level: Level, wall: Wall, dragged: readonly Wall[] = [wall]): void {
  const n = archNormal(wall);
  for (const end of wall.ext ? [wall.a, wall.b] : []) {
    const met = level.walls.filter(
      (other) =>
        !dragged.includes(other) &&
        other.ext &&
        archLen(other) >= 1 &&
        [other.a, other.b].some((p) => archSame(p, end)),
    );
    const goesOn = (other: Wall) => Math.abs(dot(archDir(other), n)) < 0.02;
    if (!met.some(goesOn)) continue;
    const { t } = met.find((other) => !goesOn(other)) ?? wall;
    level.walls.push({ id: archNewId(level, 'wall'), a: [...end], b: [...end], t, ext: true });
  }
}

/**
 * Remembers which outer wall each one ends at. The answer closes what has come open since: the front of a house that is
 * dragged out past its garage's gets a piece of wall between the two, and a partition that ended at a corner of the house
 * reaches it again.
 */
export function archHoldCorners(level: Level): () => void {
  const whole = () => level.walls.filter((wall) => archLen(wall) >= 1);
  const isAt = (wall: Wall, end: Pt) => archNearWall(wall, end).d < 1;
  const isCorner = ({ a, b }: Wall, end: Pt) => archSame(a, end) || archSame(b, end);
  const held = whole().flatMap((wall) =>
    [wall.a, wall.b].flatMap((end) =>
      whole()
        .filter((other) => other !== wall && other.ext && (wall.ext ? isAt : isCorner)(other, end))
        .filter((other) => Math.abs(dot(archDir(other), archDir(wall))) < 0.9)
        .map((other) => ({ wall, end, other })),
    ),
  );
  const pieces = new Set<Wall>();
  return () => {
    level.walls = level.walls.filter((wall) => !pieces.has(wall));
    pieces.clear();
    for (const { wall, end, other } of held) {
      const isInLine = Math.abs(dot(minus(end, other.a), archNormal(other))) < 1;
      const isHeld = whole().some((own) => own !== wall && (own.ext || !wall.ext) && isAt(own, end));
      if (!isInLine || archLen(other) < 1 || isHeld) continue;
      const corner = distance(other.a, end) < distance(other.b, end) ? other.a : other.b;
      const { t, ext } = wall.ext ? other : wall;
      const piece = { id: archNewId(level, 'wall'), a: [...corner] as Pt, b: [...end] as Pt, t, ext };
      pieces.add(piece);
      level.walls.push(piece);
    }
  };
}

/** How far off its face a wall that has no outline on it takes one along: an agent may make it thinner and leave them. */
const OUTLINE_REACH = 100;

/** Two walls whose ends are no farther apart are joined. */
const AT_END = 30;

/**
 * What a dragged wall takes along: the rooms beside it, and the walls that end in it. An outer wall also takes its
 * corners, and a partition those that it makes with others; it is torn off what it ends in itself.
 */
export function archWallRefs(level: Level, wall: Wall): EndRef[] {
  const ends = [wall.a, wall.b];
  const isAcross = (other: Wall) => Math.abs(dot(archDir(other), archNormal(wall))) > 0.5;
  const isTurn = (end: Pt) =>
    level.walls
      .filter((other) => other !== wall && archNearWall(other, end).d < 1)
      .every((other) => !other.ext && isAcross(other) && [other.a, other.b].some((p) => archSame(p, end)));
  const corners = ends
    .filter((end) => wall.ext || isTurn(end))
    .flatMap((end) => archEndsAt(level, end, wall))
    .map(({ point }) => point);
  const away = (point: Pt) => archNearWall(wall, point).d;
  const isNear = (point: Pt) => away(point) <= wall.t / 2 + 1;
  const isBeside = (point: Pt) => {
    const { s } = archNearWall(wall, point);
    return s > 0 && s < archLen(wall);
  };
  const joined = level.walls
    .filter((other) => isAcross(other) && (wall.ext || !other.ext))
    // A short one, at a step in the outline, has both of its ends near.
    .map(({ a, b }) => (away(a) < away(b) ? a : b))
    // Beyond a short step at its end, the next wall meets the step.
    .filter((end) => isNear(end) && (isBeside(end) || away(end) <= AT_END))
    // In the inner corner of an L two partitions meet, and the house holds the other one there.
    .filter((end) => wall.ext || level.walls.every((other) => !other.ext || archNearWall(other, end).d >= 1));
  // See archAddSteps.
  const shut = level.walls.filter((other) => archLen(other) < 1);
  const isShut = (end: Pt) => shut.some(({ a }) => archSame(a, end));
  const goesOn = (other: Wall) =>
    other.ext === wall.ext &&
    [other.a, other.b].some((p) => ends.some((end) => archSame(p, end) && !isShut(end)));
  // Behind a step the next wall stays, and so do the rooms on its face.
  const beside = level.walls.filter((other) => other !== wall && !isAcross(other) && !goesOn(other));
  const left = beside.flatMap((other) => (shut.includes(other) ? [other.a] : [other.a, other.b]));
  const stays = (p: Pt) =>
    beside.some((other) => {
      const [along, off] = [archDir(other), archNormal(other)].map((axis) =>
        dot(minus(p, other.a), axis),
      ) as Pt;
      const isBesideIt = archLen(other) >= 1 && along >= 0 && along <= archLen(other);
      return isBesideIt && Math.abs(Math.abs(off) - other.t / 2) <= 1;
    });
  const inRooms = level.rooms.flatMap(({ pts }) => pts);
  const isLeft = (p: Pt) => {
    const { d, s } = archNearWall(wall, p);
    return s > 0 && s < archLen(wall) && d <= wall.t / 2 + OUTLINE_REACH;
  };
  // Behind the wall that a thick partition ends in, the rooms stay.
  const isBesideRoom = (p: Pt) => isNear(p) && (wall.ext || isBeside(p));
  const outlines = [1, -1].flatMap((side) => {
    const onSide = inRooms.filter((p) => side * dot(minus(p, wall.a), archNormal(wall)) > 0);
    return onSide.filter(onSide.some(isBesideRoom) ? isBesideRoom : isLeft);
  });
  // Where partitions make a corner, all that is around it moves.
  const turned = wall.ext ? [] : ends.filter(isTurn);
  const around = inRooms.filter((p) =>
    turned.some((end) => minus(p, end).every((way) => Math.abs(way) <= wall.t / 2 + OUTLINE_REACH)),
  );
  const moving = [...corners, ...joined, ...outlines, ...around];
  return archRefs(
    new Set([...ends, ...moving.filter((p) => !left.includes(p) && !(inRooms.includes(p) && stays(p)))]),
  );
}

/**
 * How far a point that a wall takes along slides along it for each step across it. So whatever meets a slanted wall
 * there keeps its own direction.
 */
export function archSlideOf(level: Level, wall: Wall, point: Pt): number {
  const [joined] = level.walls
    .filter((other) => other !== wall)
    .flatMap((other) => [other.a, other.b].map((end) => ({ other, end, away: distance(end, point) })))
    .filter(({ end }) => archNearWall(wall, end).d <= wall.t / 2 + 1)
    .sort((one, other) => one.away - other.away || Number(other.other.ext) - Number(one.other.ext));
  const dir = joined ? archDir(joined.other) : archNormal(wall);
  const across = dot(dir, archNormal(wall));
  return Math.abs(across) < 0.3 ? 0 : dot(dir, archDir(wall)) / across;
}

/** A floor and those above it. */
export const upFrom = (levels: readonly Level[], wall: Wall): readonly Level[] =>
  levels.slice(levels.findIndex(({ walls }) => walls.includes(wall)));

/** The wall, and the outer walls that stand on it on the floors above: a house without them would be open to the sky. */
export function archStackOn(levels: readonly Level[], wall: Wall): { level: Level; wall: Wall }[] {
  const stack: { level: Level; wall: Wall }[] = [];
  for (const level of upFrom(levels, wall)) {
    const standsOn = (other: Wall) =>
      wall.ext && other.ext && [other.a, other.b].every((end) => archNearWall(wall, end).d < 1);
    const over = level.walls.includes(wall) ? [wall] : level.walls.filter(standsOn);
    if (over.length === 0) break;
    stack.push(...over.map((own) => ({ level, wall: own })));
  }
  return stack;
}
