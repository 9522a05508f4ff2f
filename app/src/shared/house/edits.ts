// What the editors do to a level. Every edit changes it in place.
import { ARCH_FURN, archKindOf, type ItemKind } from './furniture.ts';
import {
  archAlong,
  archBox,
  archDir,
  archInward,
  archLen,
  archNearWall,
  archNormal,
  archSpan,
  clamp,
  distance,
  dot,
  facing,
  isOverRadiator,
  minus,
  moved,
  openingsOf,
  placedOpenings,
  roundTo,
  sum,
} from './geometry.ts';
import {
  ARCH_LISTS,
  ARCH_MAX,
  type ElementType,
  type Item,
  type Level,
  type Opening,
  type Pt,
  type Stair,
  type Wall,
} from './model.ts';

const LETTERS = { wall: 'w', open: 'o', room: 'r', stair: 's', item: 'f' };
const OPENING_CATCH = 500;
const OPENING_MARGIN = 200;
const NEW_OPENING = { door: { w: 900, h: 2100, sill: 0 }, window: { w: 1200, h: 1400, sill: 900 } };

export function archNewId(level: Level, type: ElementType): string {
  // Longer numbers than these lose their last digits, and the next one would be the same.
  const numbers = level[ARCH_LISTS[type]].map(({ id }) => (/^.\d{1,15}$/.test(id) ? Number(id.slice(1)) : 0));
  return `${LETTERS[type]}${Math.max(0, ...numbers) + 1}`;
}

export const archSame = (p: Pt, q: Pt): boolean => Math.abs(p[0] - q[0]) < 1 && Math.abs(p[1] - q[1]) < 1;

/** Where an opening's middle may stand when it is wanted at `s`. An outer wall's keeps out of the next wall, if it can. */
export function archClampAt(wall: Wall, { w }: Pick<Opening, 'w'>, s: number): number {
  const length = archLen(wall);
  const edge = w / 2 + (wall.ext && length >= w + wall.t ? wall.t / 2 : 0);
  return Math.max(edge, Math.min(length - edge, s));
}

/** Slides an opening along its wall, in steps of 10 mm. */
export function archSlide(wall: Wall, opening: Opening, s: number): void {
  opening.at = archClampAt(wall, opening, Math.round(s / 10) * 10);
}

/** The place nearest to `s` at which the opening keeps off the wall's other ones. */
function archFreeAt(level: Level, wall: Wall, opening: Opening, s: number): number | undefined {
  const others = openingsOf(level, wall);
  const gapTo = (other: Opening) => (opening.w + other.w) / 2 + OPENING_MARGIN / 2;
  const beside = others.flatMap((other) => [other.at - gapTo(other), other.at + gapTo(other)]);
  return [archClampAt(wall, opening, s), ...beside]
    .filter((at) => archClampAt(wall, opening, at) === at)
    .sort((one, other) => Math.abs(one - s) - Math.abs(other - s))
    .find((at) => others.every((other) => Math.abs(other.at - at) >= (opening.w + other.w) / 2));
}

/** The new opening in the wall nearest to the point, or why there is none. */
export function archAddOpening(
  level: Level,
  kind: Opening['kind'],
  p: Pt,
): Opening | 'needWall' | 'wallShort' {
  const [nearest] = level.walls
    .map((wall) => ({ wall, ...archNearWall(wall, p) }))
    .filter(({ wall, d }) => d < wall.t / 2 + OPENING_CATCH)
    .sort((one, other) => one.d - other.d);
  if (!nearest) return 'needWall';
  const opening = { id: archNewId(level, 'open'), wall: nearest.wall.id, kind, at: 0, ...NEW_OPENING[kind] };
  if (archLen(nearest.wall) < opening.w + OPENING_MARGIN) return 'wallShort';
  const at = archFreeAt(level, nearest.wall, opening, roundTo(nearest.s, -1));
  if (at === undefined) return 'wallShort';
  level.openings.push(Object.assign(opening, { at }));
  return opening;
}

export function archAddItem(level: Level, kind: string, [x, y]: Pt): Item {
  const { w, d } = ARCH_FURN[kind] as ItemKind;
  const item: Item = { id: archNewId(level, 'item'), kind, x, y, w, d, rot: 0 };
  level.items.push(item);
  return item;
}

/** A wall takes its doors and windows with it. */
export function archRemove(level: Level, type: ElementType, id: string): void {
  const list = ARCH_LISTS[type];
  Object.assign(level, { [list]: level[list].filter((element) => element.id !== id) });
  if (type === 'wall') level.openings = level.openings.filter(({ wall }) => wall !== id);
}

/** A wall that was dragged together, or into the one beside it, shows nowhere, so nobody could remove it any more. */
export function archDropFlatWalls(level: Level): void {
  for (const wall of level.walls) {
    const isWithin = (other: Wall) =>
      other !== wall && other.ext && [wall.a, wall.b].every((end) => archNearWall(other, end).d < 1);
    const isHidden = wall.ext && openingsOf(level, wall).length === 0 && level.walls.some(isWithin);
    if (archLen(wall) < 1 || isHidden) archRemove(level, 'wall', wall.id);
  }
}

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
const thingsIn = ({ stairs, items }: Level): (Stair | Item)[] => [
  ...stairs,
  ...items.filter(({ kind }) => kind === 'terrace' || archKindOf(kind)?.group !== 'site'),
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

/** What would stay behind in the air if the wall went without it. Furniture stands on the floor and stays. */
export const archHangingOn = ({ items }: Level, wall: Wall): Item[] =>
  items.filter(
    ({ kind, x, y }) =>
      ['heat', 'elec', 'vent'].includes(archKindOf(kind)?.group ?? '') &&
      archNearWall(wall, [x, y]).d <= wall.t / 2 + HANGING_REACH,
  );

/** Moves the house as one thing: all its floors, and what stands in them. The rest of the plot stays. */
export function archHouseShift(levels: readonly Level[]): (dx: number, dy: number) => void {
  const corners = levels.flatMap(({ walls, rooms }) => [
    ...walls.flatMap(({ a, b }) => [a, b]),
    ...rooms.flatMap(({ pts }) => pts),
  ]);
  const refs = archRefs(corners);
  const shiftThings = archThingShift(levels.flatMap(thingsIn));
  return (dx, dy) => {
    archShift(refs, dx, dy);
    shiftThings(dx, dy);
  };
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

/** Where the next outer wall goes straight on, dragging this one leaves a step: a wall that has no length yet. */
export function archAddSteps(level: Level, wall: Wall): void {
  const n = archNormal(wall);
  for (const end of wall.ext ? [wall.a, wall.b] : []) {
    const isNext = (other: Wall) =>
      other !== wall && other.ext && [other.a, other.b].some((p) => archSame(p, end));
    const goesOn = level.walls.some(
      (other) => isNext(other) && archLen(other) >= 1 && Math.abs(dot(archDir(other), n)) < 0.02,
    );
    if (goesOn)
      level.walls.push({ id: archNewId(level, 'wall'), a: [...end], b: [...end], t: wall.t, ext: true });
  }
}

/**
 * What a dragged wall takes along: the rooms beside it, and the walls that end in it. An outer wall also takes its
 * corners; a partition is torn off what it ends in itself.
 */
export function archWallRefs(level: Level, wall: Wall): EndRef[] {
  const ends = [wall.a, wall.b];
  const corners = wall.ext
    ? ends.flatMap((end) => archEndsAt(level, end, wall)).map(({ point }) => point)
    : [];
  const isAcross = (other: Wall) => Math.abs(dot(archDir(other), archNormal(wall))) > 0.5;
  const away = (point: Pt) => archNearWall(wall, point).d;
  const isNear = (point: Pt) => away(point) <= wall.t / 2 + 1;
  const joined = level.walls
    .filter((other) => isAcross(other) && (wall.ext || !other.ext))
    // A short one, at a step in the outline, has both of its ends near.
    .map(({ a, b }) => (away(a) < away(b) ? a : b))
    .filter(isNear);
  // See archAddSteps.
  const shut = level.walls.filter((other) => archLen(other) < 1);
  const isShut = (end: Pt) => shut.some(({ a }) => archSame(a, end));
  const goesOn = (other: Wall) =>
    [other.a, other.b].some((p) => ends.some((end) => archSame(p, end) && !isShut(end)));
  // Behind a step the next wall stays, and so do the rooms on its face.
  const beside = level.walls.filter((other) => other !== wall && !isAcross(other) && !goesOn(other));
  const left = beside.flatMap((other) => (shut.includes(other) ? [other.a] : [other.a, other.b]));
  const stays = (p: Pt) =>
    beside.some((other) => {
      const { d, s } = archNearWall(other, p);
      return s > 0 && s < archLen(other) && Math.abs(d - other.t / 2) <= 1;
    });
  const inRooms = level.rooms.flatMap(({ pts }) => pts);
  const moving = [...corners, ...joined, ...inRooms.filter(isNear)];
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

/** The rooms beside the wall give way, so that their outlines stay on its faces. */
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
  for (const item of archHangingOn(level, wall)) {
    const side = Math.sign(dot(minus([item.x, item.y], wall.a), n));
    archThingShift([item])(...moved([0, 0], n, side * way));
  }
  wall.t = t;
}

/** A floor and those above it. */
const upFrom = (levels: readonly Level[], wall: Wall): readonly Level[] =>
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

/**
 * Remembers where the openings stand on the ground. The answer puts them back there after walls were
 * stretched, as far as their walls still reach; those of a wall that moved whole go with it.
 */
export function archHoldOpenings(level: Level, refs: readonly EndRef[]): () => void {
  const moving = new Set(refs.map(({ point }) => point));
  const held = placedOpenings(level)
    .filter(({ wall }) => moving.has(wall.a) || moving.has(wall.b))
    .map(({ opening, wall }) => {
      const { at } = opening;
      return { opening, wall, at, length: archLen(wall), place: archAlong(wall, at) };
    });
  function wantedAt({ wall, at, length, place }: (typeof held)[number]): number {
    const grown = archLen(wall) - length;
    if (!moving.has(wall.a) || Math.abs(grown) < 1) return at;
    // Beside a slanted wall both ends move, and the wall gets longer or shorter.
    const onGround = moving.has(wall.b) ? dot(minus(place, wall.a), archDir(wall)) : at + grown;
    return roundTo(onGround, 1);
  }
  return () => {
    for (const one of held) one.opening.at = archClampAt(one.wall, one.opening, wantedAt(one));
  };
}

/** Moves everything that lies `extent` or farther from `start` in a direction. */
function pushBeyond(level: Level, start: Pt, way: Pt, extent: number, push: number): void {
  const by: Pt = [Math.round(way[0] * push), Math.round(way[1] * push)];
  // The start of a very short wall never counts as beyond its end.
  const tolerance = Math.min(Math.max(...level.walls.map(({ t }) => t)) / 2 + 1, extent - 0.5);
  const isBeyond = (p: Pt) => dot(minus(p, start), way) >= extent - tolerance;
  for (const other of level.walls.filter(({ a, b }) => isBeyond(a) && !isBeyond(b))) {
    for (const opening of openingsOf(level, other)) opening.at -= Math.round(dot(by, archDir(other)));
  }
  const pushed = level.walls.filter(({ a, b }) => isBeyond(a) && isBeyond(b));
  const hanging = pushed.flatMap((wall) => archHangingOn(level, wall));
  const things = thingsIn(level).filter(({ x, y }) => isBeyond([x, y]));
  const points = [...level.walls.flatMap(({ a, b }) => [a, b]), ...level.rooms.flatMap(({ pts }) => pts)];
  archShift(archRefs(points.filter(isBeyond)), ...by);
  archThingShift([...new Set([...things, ...hanging])])(...by);
}

/** Whether two directions are parallel or at a right angle, within a degree. */
const isSquare = (u: Pt, v: Pt): boolean => Math.abs(dot(u, v) * dot(u, [-v[1], v[0]])) < 0.02;

/** The direction to which most of the walls are square. */
function mainDir(walls: readonly Wall[]): Pt {
  const dirs = walls.map(archDir);
  const lengths = dirs.map((dir) => sum(walls, (wall) => (isSquare(archDir(wall), dir) ? archLen(wall) : 0)));
  return dirs[lengths.indexOf(Math.max(...lengths))] ?? [1, 0];
}

/** Whether most of the house lies beyond the wall's end `b`, as beside a garage whose front ends in the house. */
function isHouseBeyond({ walls }: Level, wall: Wall): boolean {
  const outer = walls.filter(({ ext }) => ext);
  const beyond = outer.filter(({ a, b }) =>
    [a, b].every((p) => dot(minus(p, wall.b), archDir(wall)) > -wall.t),
  );
  return 2 * sum(beyond, archLen) > sum(outer, archLen);
}

/**
 * Gives a wall a new length by moving everything beyond its end `b`, so a rectangular house stays one, and its upper
 * floors stay above it. Where that is most of the house, the other end moves. A slanted wall pushes the house along
 * its other walls, which else would slant, too.
 */
export function archStretch(levels: readonly Level[], wall: Wall, length: number): void {
  const before = archLen(wall);
  const storeys = upFrom(levels, wall);
  const [ground] = storeys;
  if (before === 0 || !ground) return;
  const isTurned = isHouseBeyond(ground, wall);
  const start = [...(isTurned ? wall.b : wall.a)] as Pt;
  const u = isTurned ? archDir({ a: wall.b, b: wall.a }) : archDir(wall);
  const main = mainDir(ground.walls);
  const ways = isSquare(u, main) ? [u] : [main, [-main[1], main[0]] as Pt];
  for (const way of ways) {
    const share = dot(u, way);
    const ahead = moved([0, 0], way, Math.sign(share));
    for (const level of storeys)
      pushBeyond(level, start, ahead, before * Math.abs(share), (length - before) * Math.abs(share));
  }
  for (const { opening, wall: own } of storeys.flatMap(placedOpenings))
    opening.at = archClampAt(own, opening, opening.at);
}

/** From a wall's face to a radiator's centre: a gap of 50 mm and half its depth. */
const RADIATOR_OFF_WALL = 125;
const RADIATORS_APART = 600;

/** Puts a radiator under every window that has none, and says how many it placed. */
export function archAddRadiators(level: Level): number {
  const frame = archBox(level);
  const before = level.items.length;
  for (const { opening, wall } of placedOpenings(level)) {
    if (!frame || !isOverRadiator(opening) || level.items.length >= ARCH_MAX.items) continue;
    const inward = archInward(level, wall, opening.at, frame);
    const [x, y] = moved(archAlong(wall, opening.at), inward, wall.t / 2 + RADIATOR_OFF_WALL);
    const place: Pt = [Math.round(x), Math.round(y)];
    const isNear = (item: Item) =>
      item.kind === 'radiator' && distance([item.x, item.y], place) < RADIATORS_APART;
    if (level.items.some(isNear)) continue;
    const radiator = archAddItem(level, 'radiator', place);
    radiator.w = clamp(Math.round(opening.w / 100) * 100, 400, 1600);
    radiator.rot = facing(inward);
  }
  return level.items.length - before;
}

/** The angle at the last corner of an outline, in whole degrees; the first segment's is against the x axis. */
export function archDraftAngle(points: readonly Pt[], to: Pt): number {
  const corner = points.at(-1) ?? to;
  const before = points.at(-2);
  const heading = (p: Pt) => Math.atan2(p[1] - corner[1], p[0] - corner[0]);
  const degrees = Math.abs(((heading(to) - (before ? heading(before) : 0)) * 180) / Math.PI) % 360;
  return Math.round(degrees > 180 ? 360 - degrees : degrees);
}
