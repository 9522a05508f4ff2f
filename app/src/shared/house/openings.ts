// Puts doors and windows into walls, and slides them there. Every edit changes the level in place.
import { archNewId } from './elements.ts';
import {
  archAlong,
  archDir,
  archLen,
  archNearWall,
  dot,
  minus,
  openingsOf,
  placedOpenings,
  roundTo,
} from './geometry.ts';
import type { HouseModel, Level, Opening, Pt, Wall } from './model.ts';
import type { EndRef } from './move.ts';

const OPENING_CATCH = 500;
const OPENING_MARGIN = 200;
const NEW_OPENING = { door: { w: 900, h: 2100, sill: 0 }, window: { w: 1200, h: 1400, sill: 900 } };

/** Where an opening's middle may stand when it is wanted at `s`. An outer wall's keeps out of the next wall, if it can. */
export function archClampAt(wall: Wall, { w }: Pick<Opening, 'w'>, s: number): number {
  const length = archLen(wall);
  const edge = w / 2 + (wall.ext && length >= w + wall.t ? wall.t / 2 : 0);
  return Math.max(edge, Math.min(length - edge, s));
}

/** The place nearest to `s` at which the opening keeps off the others of its wall, above and below them, too. */
function archFreeAt(wall: Wall, opening: Opening, s: number, others: readonly Opening[]): number | undefined {
  const beside = others.filter(({ sill, h }) => sill < opening.sill + opening.h && opening.sill < sill + h);
  const gapTo = (other: Opening) => (opening.w + other.w) / 2 + OPENING_MARGIN / 2;
  const places = beside.flatMap((other) => [other.at - gapTo(other), other.at + gapTo(other)]);
  return [archClampAt(wall, opening, s), ...places]
    .filter((at) => archClampAt(wall, opening, at) === at)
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

/** Slides an opening along its wall, in steps of 10 mm, and past the others there: on one of them it would lie unseen. */
export function archSlide(level: Level, wall: Wall, opening: Opening, s: number): void {
  const others = openingsOf(level, wall).filter((other) => other !== opening);
  const at = Math.round(s / 10) * 10;
  opening.at = archFreeAt(wall, opening, at, others) ?? archClampAt(wall, opening, at);
}

/** Puts openings where they are wanted. Those that a shorter wall pushes back push the next ones, and don't lie on them. */
export function archSettle(wanted: readonly { opening: Opening; wall: Wall; at: number }[]): void {
  const settled: Opening[] = [];
  const placed = wanted.map(({ opening, wall, at }) => {
    const to = archClampAt(wall, opening, at);
    return { opening, wall, to, pushed: Math.abs(to - at) };
  });
  for (const { opening, wall, to } of placed.sort((one, other) => other.pushed - one.pushed)) {
    const isTight = placed.some((other) => other.wall === wall && other.pushed > 0);
    const others = settled.filter((other) => other.wall === wall.id);
    opening.at = (isTight ? archFreeAt(wall, opening, to, others) : undefined) ?? to;
    settled.push(opening);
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
  const opening = { id: archNewId(level, 'open'), wall: nearest.wall.id, kind, at: 0, ...NEW_OPENING[kind] };
  if (archLen(nearest.wall) < opening.w + OPENING_MARGIN) return 'wallShort';
  const at = archFreeAt(nearest.wall, opening, roundTo(nearest.s, -1), openingsOf(level, nearest.wall));
  if (at === undefined) return 'wallShort';
  level.openings.push(Object.assign(opening, { at }));
  return opening;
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
  return () => archSettle(held.map((one) => ({ ...one, at: wantedAt(one) })));
}
