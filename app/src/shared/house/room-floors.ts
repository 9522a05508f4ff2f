// Rooms follow what is drawn on their floor: a new room takes it over, and a partition right across divides it. Else two
// rooms would count it, or one room's walls would be drawn as if nothing stood between them.
import { archNewId } from './elements.ts';
import {
  archAlong,
  archArea,
  archBand,
  archCentroid,
  archInPoly,
  archIsParallel,
  archLen,
  archNearWall,
  archNormal,
  archSides,
  archSignedArea,
  archSpan,
  boxAround,
  cornersOf,
  distance,
  dot,
  grown,
  minus,
  moved,
  overlaps,
  sizeOf,
  sum,
  times,
} from './geometry.ts';
import { ARCH_ROOM_SURFACES, type Level, type Pt, type Room, type Wall } from './model.ts';
import { archWithSteps } from './room-corners.ts';
import { straightened } from './room-steps.ts';

/** A narrower strip is an outline that was not drawn quite along the wall. */
const STRIP = 150;
const NARROWEST = 600;

const isSquare = (outline: readonly Pt[]): boolean =>
  archSides(outline).every(({ a, b }) => Math.abs(a[0] - b[0]) < 1 || Math.abs(a[1] - b[1]) < 1);

/** The closed lines around a grid's cells, each clockwise on the plan; those around a hole go the other way. */
function linesAround(xs: readonly number[], ys: readonly number[], isFull: (p: Pt) => boolean): Pt[][] {
  const middle = (list: readonly number[], at: number) =>
    ((list[at] ?? Number.NaN) + (list[at + 1] ?? Number.NaN)) / 2;
  const has = (i: number, j: number) => isFull([middle(xs, i), middle(ys, j)]);
  const edges = xs.slice(1).flatMap((x1, i) =>
    ys.slice(1).flatMap((y1, j): [Pt, Pt][] => {
      const [x0, y0] = [xs[i] as number, ys[j] as number];
      if (!has(i, j)) return [];
      return [
        ...(has(i, j - 1)
          ? []
          : [
              [
                [x0, y0],
                [x1, y0],
              ] as [Pt, Pt],
            ]),
        ...(has(i + 1, j)
          ? []
          : [
              [
                [x1, y0],
                [x1, y1],
              ] as [Pt, Pt],
            ]),
        ...(has(i, j + 1)
          ? []
          : [
              [
                [x1, y1],
                [x0, y1],
              ] as [Pt, Pt],
            ]),
        ...(has(i - 1, j)
          ? []
          : [
              [
                [x0, y1],
                [x0, y0],
              ] as [Pt, Pt],
            ]),
      ];
    }),
  );
  const closed: Pt[][] = [];
  for (let next = edges.shift(); next; next = edges.shift()) {
    const line = [next[0]];
    for (let [, end] = next; String(end) !== String(line[0]); ) {
      line.push(end);
      const [edge] = edges.splice(
        edges.findIndex(([start]) => String(start) === String(end)),
        1,
      );
      end = edge?.[1] ?? (line[0] as Pt);
    }
    closed.push(straightened(line));
  }
  return closed;
}

const largestFirst = (parts: Pt[][]): Pt[][] => parts.sort((one, other) => archArea(other) - archArea(one));

const placesOf = (shapes: readonly (readonly Pt[])[], axis: 0 | 1): number[] =>
  [...new Set(shapes.flat().map((p) => p[axis]))].sort((one, other) => one - other);

/** What other shapes leave of an outline, the largest part first. Nothing is told of slanted ones, and of one with a hole. */
function leftOf(outline: readonly Pt[], shapes: readonly (readonly Pt[])[]): Pt[][] | undefined {
  if (![outline, ...shapes].every(isSquare)) return undefined;
  const cut = shapes.map((shape) => {
    // Both faces of a wall may be near one corner. It keeps its thickness.
    const isAcross = sizeOf(boxAround(shape)).map((size) => size < NARROWEST);
    const onOutline = (mm: number, axis: number) =>
      outline.find((own) => !isAcross[axis] && Math.abs((own[axis] as number) - mm) <= STRIP)?.[axis] ?? mm;
    return shape.map((p) => p.map(onOutline) as Pt);
  });
  const isLeft = (p: Pt) => archInPoly(outline, p) && !cut.some((shape) => archInPoly(shape, p));
  const parts = linesAround(placesOf([outline, ...cut], 0), placesOf([outline, ...cut], 1), isLeft);
  if (parts.some((part) => archSignedArea(part) < 0)) return undefined;
  return largestFirst(parts);
}

const isWide = (outline: readonly Pt[]): boolean => Math.min(...sizeOf(boxAround(outline))) >= NARROWEST;

const standOf = ({ walls }: Level, wall: Wall): Pt[] => archBand(wall, ...archSpan(walls, wall), wall.t);

/** Whether an outline's side runs along the wall. At a slant it may reach past the wall's end. */
const isAlong = (wall: Wall, side: Pick<Wall, 'a' | 'b'>): boolean =>
  archIsParallel(wall, side) &&
  [side.a, side.b].every((end) => Math.abs(dot(minus(end, wall.a), archNormal(wall))) <= wall.t / 2 + 1) &&
  archNearWall(wall, archCentroid([side.a, side.b])).d <= wall.t / 2 + 1;

/** The walls along an outline, which part it from what is left beside it. */
const wallsAlong = (level: Level, outline: readonly Pt[]): Wall[] =>
  level.walls.filter((wall) => archSides(outline).some((side) => isAlong(wall, side)));

const STEP = 300;
const pointsOn = (wall: Wall): Pt[] =>
  times(Math.ceil(archLen(wall) / STEP), (i) => archAlong(wall, (i + 0.5) * STEP));
const isIn = ({ pts }: Room, wall: Wall): boolean => pointsOn(wall).some((p) => archInPoly(pts, p));

/** The room's outline, with the steps between the walls around it where it was drawn past them. */
const outlineOf = ({ walls }: Level, room: Room): Pt[] =>
  isSquare(room.pts)
    ? room.pts
    : archWithSteps(
        walls.filter((wall) => !isIn(room, wall)),
        room.pts,
      );

/** What lies on either side of a straight wall that goes right across an outline, or else all of it. */
function partedBy(outline: Pt[], wall: Wall): Pt[][] {
  const aside = (p: Pt) => dot(minus(p, wall.a), archNormal(wall));
  /** Where the outline crosses the wall's axis, or a line beside it. */
  const crossed = ({ a, b }: Pick<Wall, 'a' | 'b'>, off: number): Pt[] => {
    const [from, to] = [aside(a) - off, aside(b) - off];
    return from < 0 === to < 0 ? [] : [moved(a, minus(b, a), from / (from - to))];
  };
  const ends = archSides(outline).flatMap((side) => crossed(side, 0));
  if (ends.length !== 2 || ends.some((p) => archNearWall(wall, p).d > wall.t / 2 + 1)) return [outline];
  return [wall.t / 2, -wall.t / 2].map((face) => {
    const isBeyond = (p: Pt) => aside(p) - face < 0 === face < 0;
    return archSides(outline)
      .flatMap((side) => [...(isBeyond(side.a) ? [side.a] : []), ...crossed(side, face)])
      .map((p) => p.map(Math.round) as Pt);
  });
}

const isUnder = (part: Pt[], outline: readonly Pt[]): boolean =>
  archInPoly(outline, archCentroid(part)) &&
  part.every(
    (p) => archInPoly(outline, p) || archSides(outline).some((side) => archNearWall(side, p).d <= STRIP),
  );

/** What a new outline leaves of a room. Where either is slanted, it takes only what walls part from the rest. */
function leftBy(level: Level, room: Room, pts: Pt[]): Pt[][] {
  const outline = outlineOf(level, room);
  const left = leftOf(outline, [pts]);
  const parting = wallsAlong(level, pts);
  if (!left) {
    // A wall that ends at another one goes right across only what that one has parted.
    const inAnyOrder = parting.flatMap(() => parting);
    const parts = inAnyOrder.reduce((all, wall) => all.flatMap((part) => partedBy(part, wall)), [outline]);
    const others = parts.filter((part) => !isUnder(part, pts));
    return others.length < parts.length ? largestFirst(others) : [room.pts];
  }
  const before = archArea(outline);
  if (before - sum(left, archArea) <= STRIP * before ** 0.5) return [room.pts];
  // A narrow room, such as a closet, stays when little of it was drawn over.
  const isRoom = (part: Pt[]) => isWide(part) || 2 * archArea(part) > before;
  const stands = parting.map((wall) => standOf(level, wall));
  return leftOf(outline, [pts, ...stands])?.filter(isRoom) ?? [room.pts];
}

/** Takes the floor under an outline from a room. Tells whether that leaves anything of it. */
export function archTakeFloor(level: Level, room: Room, pts: Pt[]): boolean {
  const [first, ...others] = leftBy(level, room, pts);
  if (first) room.pts = first;
  for (const part of others) level.rooms.push({ ...room, id: archNewId(level, 'room'), pts: part });
  return first !== undefined;
}

/** The new room; or, where one lies under all of it, that one with its name and the new outline. */
export function archAddRoom(level: Level, pts: Pt[], name: string): Room {
  const covered = [...level.rooms].filter((room) => !archTakeFloor(level, room, pts));
  const [own] = covered.sort((one, other) => archArea(other.pts) - archArea(one.pts));
  level.rooms = level.rooms.filter((room) => room === own || !covered.includes(room));
  if (own) return Object.assign(own, { pts });
  const room = { id: archNewId(level, 'room'), name, pts };
  level.rooms.push(room);
  return room;
}

/** What a partition leaves of a room when it is drawn all along its edge, as where another one was taken away. */
function besideNew(level: Level, outline: Pt[], added: readonly Wall[]): Pt[] | undefined {
  const stands = added.filter(({ ext }) => !ext).map((wall) => standOf(level, wall));
  const [left, ...more] = leftOf(outline, stands) ?? [];
  return left?.length === straightened(outline).length && more.length === 0 ? left : undefined;
}

/** Where new walls part a room's floor, the largest part stays that room. `named` names the others by their number. */
export function archDivideRooms(level: Level, added: readonly Wall[], named: (n: number) => string): void {
  for (const room of [...level.rooms].filter((own) => added.some((wall) => isIn(own, wall)))) {
    const outline = outlineOf(level, room);
    // What is as narrow as a wardrobe stays a part of its room.
    const partsBy = (walls: readonly Wall[]) =>
      leftOf(
        outline,
        walls.map((wall) => standOf(level, wall)),
      )?.filter(isWide) ?? [];
    const inside = level.walls.filter((wall) => isIn(room, wall));
    const count = partsBy(inside).length;
    if (count < 2) room.pts = besideNew(level, outline, added) ?? room.pts;
    // Whoever left one room on both sides of an older partition wants it so.
    if (count < 2 || count <= partsBy(inside.filter((wall) => !added.includes(wall))).length) continue;
    // A partition that parts nothing stands in its room.
    const parting = inside.reduce((kept, wall) => {
      const others = kept.filter((other) => other !== wall);
      return partsBy(others).length < count ? kept : others;
    }, inside);
    const [first = room.pts, ...others] = partsBy(parting);
    room.pts = first;
    for (const pts of others) {
      const [id, name] = [archNewId(level, 'room'), named(level.rooms.length + 1)];
      level.rooms.push({ ...room, id, name, pts });
    }
  }
}

/** An outline's corners from the one behind its side along the wall, all the way round to that side. */
function openedAt(wall: Wall, outline: Pt[]): Pt[] | undefined {
  const corners = straightened(archSignedArea(outline) < 0 ? outline.toReversed() : outline);
  const at = archSides(corners).findIndex((side) => isAlong(wall, side));
  return at < 0 ? undefined : [...corners.slice(at + 1), ...corners.slice(0, at + 1)];
}

/** `joined` for slanted rooms, such as one with a bay: each has one side along the wall, as long as the other's. */
function joinedAlong(one: Pt[], other: Pt[], wall: Wall, isBoth: boolean): Pt[] | undefined {
  const [own, next] = [openedAt(wall, one), openedAt(wall, other)];
  if (!own || !next) return undefined;
  const ends = [next[0], next.at(-1)] as [Pt, Pt];
  const isOpposite = [own.at(-1), own[0]].every((p, at) => distance(p as Pt, ends[at] as Pt) <= wall.t + 1);
  return isOpposite ? straightened([...own, ...(isBoth ? next : ends)]) : undefined;
}

/**
 * The outline around two rooms and the wall between them, or around the first room and the wall alone; none where another
 * room may lie within.
 */
function joined(level: Level, one: Pt[], other: Pt[], wall: Wall, isBoth: boolean): Pt[] | undefined {
  const stand = standOf(level, wall);
  if (![one, other, stand].every(isSquare)) return joinedAlong(one, other, wall, isBoth);
  const around = cornersOf(boxAround([...one, ...other]));
  // The wall reaches into the outer walls that it ended in, which stay.
  const endsIn = (own: Wall) => [wall.a, wall.b].some((end) => archNearWall(own, end).d <= own.t / 2);
  const outer = level.walls
    .filter((own) => own !== wall && own.ext && endsIn(own))
    .map((own) => standOf(level, own))
    .filter(isSquare);
  const isIndoors = (p: Pt) => archInPoly(one, p) || archInPoly(other, p);
  const isBetween = (p: Pt) =>
    [wall.t, -wall.t].every((aside) => isIndoors(moved(p, archNormal(wall), aside)));
  // Behind the wall there may be more rooms, and one of them may have got its part already.
  const rooms = level.rooms
    .map(({ pts }) => pts)
    .filter((pts) => isSquare(pts) && overlaps(boxAround(pts), boxAround(stand)));
  const isFreed = (p: Pt) =>
    archInPoly(stand, p) &&
    archInPoly(around, p) &&
    !rooms.some((pts) => archInPoly(pts, p)) &&
    (isBetween(p) || !outer.some((own) => archInPoly(own, p)));
  const shapes = [one, other, stand, ...outer, ...rooms];
  const isFull = (p: Pt) => (isBoth ? isIndoors(p) : archInPoly(one, p)) || isFreed(p);
  const lines = linesAround(placesOf(shapes, 0), placesOf(shapes, 1), isFull);
  // Another partition that went across the wall stands in the room now.
  const [outline, ...more] = lines.filter((line) => archSignedArea(line) > 0 || isWide(line));
  return more.length > 0 ? undefined : outline;
}

const FINISHES = [...ARCH_ROOM_SURFACES, 'warm'] as const;

/**
 * A wall that is taken away joins a room that nobody has named yet to the one behind it: most often it was drawn in vain.
 * A partition also joins two that have names. Where one has got finishes of its own both stay, and the larger one gets the
 * floor that was under the wall.
 */
export function archJoinRooms(level: Level, wall: Wall, isUnnamed: (room: Room) => boolean): void {
  const isVain = (room: Room, next: Room) =>
    isUnnamed(room) && FINISHES.every((key) => !room[key] || room[key] === next[key]);
  const isAlike = (one: Room, other: Room) =>
    !wall.ext && ![one, other].some(isUnnamed) && FINISHES.every((key) => one[key] === other[key]);
  const placeOf = (room: Room) => level.rooms.indexOf(room);
  for (const p of pointsOn(wall)) {
    const [one, other] = [1, -1]
      .flatMap((side) => {
        const beside = moved(p, archNormal(wall), side * (wall.t / 2 + STRIP));
        return level.rooms.find(({ pts }) => archInPoly(pts, beside)) ?? [];
      })
      .sort((room, next) => archArea(next.pts) - archArea(room.pts) || placeOf(room) - placeOf(next));
    if (!one || !other) continue;
    const [kept, gone] = isVain(one, other) && !isVain(other, one) ? [other, one] : [one, other];
    // Both sides are one room where another piece of the partition went before.
    const isOne = kept === gone || isVain(gone, kept) || isAlike(kept, gone);
    const outline = joined(level, kept.pts, gone.pts, wall, isOne);
    if (!outline || archArea(outline) - archArea(kept.pts) < 1) continue;
    kept.pts = outline;
    if (!isOne) continue;
    const names = new Set([kept.name, ...(isUnnamed(gone) ? [] : [gone.name])]);
    kept.name = [...names].filter(Boolean).join(' / ').slice(0, 60);
    level.rooms = level.rooms.filter((room) => room === kept || room !== gone);
  }
}

/** Where a wall stands, up to the farther faces of those that it ends at; or what lies along it, as wide as that. */
function stripOf(walls: readonly Wall[], wall: Wall, width = wall.t): Pt[] {
  const beyond = (end: Pt) => {
    const met = walls.filter((other) => !archIsParallel(other, wall) && archNearWall(other, end).d < 1);
    return Math.max(0, ...met.map(({ t }) => t)) / 2;
  };
  return archBand(wall, -beyond(wall.a), archLen(wall) + beyond(wall.b), width);
}

/** The line begins where the outline does that it replaces, and goes the same way round. */
function begunAs(outline: readonly Pt[], line: Pt[]): Pt[] {
  const corners = archSignedArea(outline) < 0 ? line.toReversed() : line;
  const away = corners.map((corner) => distance(corner, outline[0] as Pt));
  const first = away.indexOf(Math.min(...away));
  return [...corners.slice(first), ...corners.slice(0, first)];
}

/**
 * The room's outline along a partition: what is free there belongs to the room that lies straight ahead. From a room on
 * both of its sides a partition takes nothing.
 */
function fitted(outline: Pt[], wall: Wall, strip: Pt[], width: number, standing: readonly Pt[][]): Pt[] {
  const isFree = (p: Pt) => !standing.some((ground) => archInPoly(ground, p));
  const isIn = (p: Pt) => archInPoly(outline, p);
  const isFull = (p: Pt) => {
    if (!archInPoly(strip, p)) return isIn(p);
    const off = dot(minus(p, wall.a), archNormal(wall));
    const sides = [-1, 1].map((side) => moved(p, archNormal(wall), (side * (width + 1)) / 2 - off)) as [
      Pt,
      Pt,
    ];
    if (sides.every(isIn)) return isIn(p);
    const ahead = sides[off > 0 ? 1 : 0];
    // Between the partition and a wall that is as near, the room stays as it is.
    return isFree(p) && isIn(isFree(ahead) ? ahead : p);
  };
  const shapes = [outline, strip, ...standing];
  const [line, ...more] = linesAround(placesOf(shapes, 0), placesOf(shapes, 1), isFull);
  return line && more.length === 0 ? begunAs(outline, line) : outline;
}

/**
 * A partition that goes on in an outer wall's line is thinner. Where a dragged wall meets it, the rooms beside it get the
 * step between the two walls' faces.
 */
export function archFitRooms(level: Level, dragged: readonly Wall[]): void {
  const walls = level.walls.filter((wall) => archLen(wall) >= 1);
  const endsAt = (wall: Wall, other: Wall) => [wall.a, wall.b].some((end) => archNearWall(other, end).d < 1);
  const goesOn = (wall: Wall) =>
    walls.some((other) => other.ext && archIsParallel(wall, other) && endsAt(wall, other));
  const isMet = (wall: Wall) => dragged.some((other) => endsAt(wall, other) || endsAt(other, wall));
  const width = Math.max(...walls.map(({ t }) => t));
  const isNear = (one: readonly Pt[], other: readonly Pt[]) =>
    overlaps(grown(boxAround(one), width), boxAround(other));
  for (const wall of walls.filter((own) => !own.ext && isMet(own) && goesOn(own))) {
    const strip = stripOf(walls, wall, width);
    const standing = walls.map((other) => stripOf(walls, other)).filter((ground) => isNear(ground, strip));
    if (![strip, ...standing].every(isSquare)) continue;
    for (const room of level.rooms.filter(({ pts }) => isSquare(pts) && isNear(pts, strip))) {
      const beside = standing.filter((ground) => isNear(ground, room.pts));
      room.pts = fitted(room.pts, wall, strip, width, beside);
    }
  }
}
