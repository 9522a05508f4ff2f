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
import type { Level, Opening, Pt, Wall } from './model.ts';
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
