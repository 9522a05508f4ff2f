// Puts doors and windows into walls, and slides them there. Every edit changes the level in place.
import { archNewId } from './elements.ts';
import {
  archAlong,
  archDir,
  archIsParallel,
  archLen,
  archNearWall,
  clamp,
  dot,
  isOverRadiator,
  minus,
  moved,
  openingsOf,
  placedOpenings,
  roundTo,
  sum,
} from './geometry.ts';
import type { HouseModel, Item, Level, Opening, Pt, Stair, Wall } from './model.ts';
import { archHangingOn, archThingShift, type EndRef } from './move.ts';
import { ARCH_BOUNDS } from './read-levels.ts';

const OPENING_CATCH = 500;
const OPENING_MARGIN = 200;
const PIER = OPENING_MARGIN / 2;
const NEW_OPENING = { door: { w: 900, h: 2100, sill: 0 }, window: { w: 1200, h: 1400, sill: 900 } };
const NARROWEST = { door: 700, window: 400 };
/** How narrow an opening may get in a wall that gets shorter. */
const [NARROWEST_LEFT] = ARCH_BOUNDS.openingW;

/** From where to where a wall is free of those that it ends in. */
function archFreeLength(level: Level, wall: Wall): Pt {
  const inset = (end: Pt) => {
    const met = level.walls.filter((other) => archNearWall(other, end).d < 1 && !archIsParallel(wall, other));
    // Around its corners an outer wall is as thick.
    return Math.max(wall.ext ? wall.t / 2 : 0, ...met.map(({ t }) => t / 2));
  };
  return [inset(wall.a), archLen(wall) - inset(wall.b)];
}

/** From where to where the opening's middle may stand. It keeps out of the walls that its own one ends in, if it can. */
function archReach(level: Level, wall: Wall, { w }: Pick<Opening, 'w'>): Pt {
  const free = archFreeLength(level, wall);
  const [from, to] = free[1] - free[0] >= w ? free : [0, archLen(wall)];
  return [from + w / 2, Math.max(w / 2, to - w / 2)];
}

/** In the slanting side of a bay an opening is as narrow as it has to be. */
function archNewWidth(level: Level, wall: Wall, kind: Opening['kind']): number {
  const [from, to] = archFreeLength(level, wall);
  const room = Math.min(archLen(wall) - OPENING_MARGIN, to - from);
  return Math.min(NEW_OPENING[kind].w, Math.floor(room / 100) * 100);
}

/** One of two that are not beside each other stands above the other. */
const isBeside = (one: Opening, other: Opening): boolean =>
  one.sill < other.sill + other.h && other.sill < one.sill + one.h;

/** The place nearest to `s` at which the opening keeps off the others of its wall, above and below them, too. */
function archFreeAt(reach: Pt, opening: Opening, s: number, others: readonly Opening[]): number | undefined {
  const beside = others.filter((other) => isBeside(opening, other));
  const gapTo = (other: Opening) => (opening.w + other.w) / 2 + PIER;
  const places = beside.flatMap((other) => [other.at - gapTo(other), other.at + gapTo(other)]);
  return [clamp(s, ...reach), ...places]
    .filter((at) => clamp(at, ...reach) === at)
    .sort((one, other) => Math.abs(one - s) - Math.abs(other - s))
    .find((at) => beside.every((other) => Math.abs(other.at - at) >= (opening.w + other.w) / 2));
}

const LOWEST = 300;

/** Keeps an opening from sticking out above its floor's walls: it comes down, or gets lower where its `sill` was chosen. */
export function archFitUnder({ height }: Level, opening: Opening, chosen: 'h' | 'sill' = 'h'): void {
  if (chosen === 'sill') opening.h = Math.max(LOWEST, Math.min(opening.h, height - opening.sill));
  opening.h = Math.min(opening.h, height);
  opening.sill = Math.min(opening.sill, height - opening.h);
}

/**
 * Takes hold of an opening. The answer slides it along its wall, in steps of 10 mm, and past the others there: on one of
 * them it would lie unseen. The radiator under a window goes along.
 */
export function archSlide(level: Level, wall: Wall, opening: Opening): (s: number) => void {
  const { at: from, w } = opening;
  const isUnder = ({ kind, x, y }: Item | Stair) =>
    kind === 'radiator' && Math.abs(archNearWall(wall, [x, y]).s - from) < w / 2;
  const shift = archThingShift(isOverRadiator(opening) ? archHangingOn(level, wall).filter(isUnder) : []);
  return (s) => {
    const others = openingsOf(level, wall).filter((other) => other !== opening);
    const at = Math.round(s / 10) * 10;
    const reach = archReach(level, wall, opening);
    opening.at = archFreeAt(reach, opening, at, others) ?? clamp(at, ...reach);
    shift(...moved([0, 0], archDir(wall), opening.at - from));
  };
}

/** Makes an opening narrower, or as much wider as its wall has room for beside the others. */
export function archWiden(level: Level, wall: Wall, opening: Opening, width: number): void {
  const slide = archSlide(level, wall, opening);
  const { at, w } = opening;
  const others = openingsOf(level, wall).filter((other) => other !== opening);
  const isTooWide = () => archFreeAt(archReach(level, wall, opening), opening, at, others) === undefined;
  opening.w = Math.min(width, Math.max(w, Math.floor(archLen(wall))));
  while (opening.w > w && isTooWide()) opening.w = Math.max(w, opening.w - 10);
  slide(at);
}

/**
 * Keeps the openings of a wall whose length has changed within it. Those that it pushes back push the next ones, and don't
 * lie on them. Where it has too little room for all, they get narrower.
 */
export function archSettle(level: Level, wall: Wall): void {
  const row = openingsOf(level, wall).sort((one, other) => one.at - other.at);
  const free = archFreeLength(level, wall);
  const [from, to] = free[1] - free[0] >= NARROWEST_LEFT ? free : [0, archLen(wall)];
  const atHeight = (height: number) => row.filter(({ sill, h }) => sill <= height && height < sill + h);
  const needed = row.map(({ sill }) => sum(atHeight(sill), ({ w }) => w + PIER) - PIER);
  const share = Math.min(1, (to - from) / Math.max(1, ...needed));
  const beside = (opening: Opening, others: Opening[]) => others.filter((other) => isBeside(opening, other));
  const isFree = (own: Opening, index: number) =>
    own.at - own.w / 2 >= from &&
    own.at + own.w / 2 <= to &&
    beside(own, row.slice(index + 1)).every((other) => other.at - own.at >= (own.w + other.w) / 2);
  if (share === 1 && row.every(isFree)) return;
  for (const opening of share < 1 ? row : [])
    opening.w = Math.max(NARROWEST_LEFT, Math.floor((opening.w * share) / 10) * 10);
  const gapTo = (one: Opening, other: Opening) => (one.w + other.w) / 2 + Math.floor(PIER * share);
  for (const [index, own] of [...row.entries()].reverse()) {
    const next = beside(own, row.slice(index + 1)).map((other) => other.at - gapTo(own, other));
    own.at = Math.min(own.at, to - own.w / 2, ...next);
  }
  for (const [index, own] of row.entries()) {
    const before = beside(own, row.slice(0, index)).map((other) => other.at + gapTo(own, other));
    own.at = Math.max(own.at, from + own.w / 2, ...before);
  }
}

/** At the corner two walls meet, and an opening beside it fits or doesn't by its place. */
const CORNER = 100;

/** Whether a wall that meets the `host` does so where the host's opening is. */
export function archIsBefore(
  wall: Pick<Wall, 'a' | 'b' | 't'>,
  host: Pick<Wall, 'a' | 'b' | 't'>,
  { at, w }: Pick<Opening, 'at' | 'w'>,
): boolean {
  return [wall.a, wall.b].some((end) => {
    const { d, s } = archNearWall(host, end);
    const isCorner = s < CORNER || s > archLen(host) - CORNER;
    return d <= host.t / 2 + 1 && !isCorner && Math.abs(at - s) < (w + wall.t) / 2 - 1;
  });
}

/** Each opening that has a wall in front of it, with that wall. */
export const archBlocked = ({ levels }: Pick<HouseModel, 'levels'>): string[] =>
  levels.flatMap((level) =>
    placedOpenings(level).flatMap(({ opening, wall: host }) =>
      level.walls
        .filter((wall) => wall !== host && archIsBefore(wall, host, opening))
        .map((wall) => `${level.id} ${opening.id} ${wall.id}`),
    ),
  );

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
  const { wall, s } = nearest;
  const w = archNewWidth(level, wall, kind);
  if (w < NARROWEST[kind]) return 'wallShort';
  const opening = { id: archNewId(level, 'open'), wall: wall.id, kind, at: 0, ...NEW_OPENING[kind], w };
  archFitUnder(level, opening);
  const at = archFreeAt(archReach(level, wall, opening), opening, roundTo(s, -1), openingsOf(level, wall));
  if (at === undefined) return 'wallShort';
  level.openings.push(Object.assign(opening, { at }));
  return opening;
}

/**
 * Remembers the doors of the partitions that a wall ends in. The answer keeps them on their side of it once it has moved: else
 * a room would lose its door to the next one. A window in an outer wall stays where it was put.
 */
export function archHoldDoors(level: Level, wall: Wall): () => void {
  const isMet = (host: Wall, end: Pt) => {
    const { d, s } = archNearWall(host, end);
    return host !== wall && !host.ext && d < 1 && s > 1 && s < archLen(host) - 1;
  };
  const held = [wall.a, wall.b].flatMap((end) =>
    level.walls
      .filter((host) => isMet(host, end))
      .map((host) => {
        const { s } = archNearWall(host, end);
        const doors = openingsOf(level, host).filter(({ kind }) => kind === 'door');
        return {
          host,
          end,
          doors: doors.map((door) => ({ door, at: door.at, side: Math.sign(door.at - s) })),
        };
      }),
  );
  return () => {
    for (const { host, end, doors } of held) {
      const { s } = archNearWall(host, end);
      for (const way of [1, -1]) {
        let edge = s + (way * wall.t) / 2;
        const ahead = doors
          .filter(({ side }) => side === way)
          .sort((one, other) => way * (one.at - other.at));
        for (const { door, at } of ahead) {
          const least = way * edge + door.w / 2;
          door.at = way * Math.max(way * at, least);
          // A door that stays pushes no other one.
          edge = way * at < least ? door.at + way * (door.w / 2 + PIER) : -way * Infinity;
        }
      }
      archSettle(level, host);
    }
  };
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
      const { at, w } = opening;
      return { opening, wall, at, w, length: archLen(wall), place: archAlong(wall, at) };
    });
  const isAsLong = ({ wall, length }: (typeof held)[number]) => Math.abs(archLen(wall) - length) < 1;
  function wantedAt(one: (typeof held)[number]): number {
    const { wall, at, length, place } = one;
    if (!moving.has(wall.a) || isAsLong(one)) return at;
    // Beside a slanted wall both ends move, and the wall gets longer or shorter.
    const onGround = moving.has(wall.b)
      ? dot(minus(place, wall.a), archDir(wall))
      : at + archLen(wall) - length;
    return roundTo(onGround, 1);
  }
  return () => {
    for (const one of held) Object.assign(one.opening, { at: wantedAt(one), w: one.w });
    const walls = held.filter((one) => !isAsLong(one)).map(({ wall }) => wall);
    for (const wall of new Set(walls)) archSettle(level, wall);
  };
}
