// A garage that is built on may get another size and leave the house as it is, and the other way round.
import { archAlong, archLen, archNormal, moved } from './geometry.ts';
import { archIsIn, archParts } from './indoors.ts';
import type { Level, Pt, Wall } from './model.ts';

/** Where along an outer wall one looks what lies beside it, and how far from its axis. */
const PLACES = [0.1, 0.5, 0.9];
const BESIDE = 10;

const isBeside = (wall: Wall, part: readonly Pt[][]): boolean =>
  PLACES.some((share) =>
    [BESIDE, -BESIDE].some((by) =>
      archIsIn(part, moved(archAlong(wall, share * archLen(wall)), archNormal(wall), by)),
    ),
  );

export interface KeptParts {
  has(p: Pt): boolean;
  /** Whether the wall belongs to them alone. */
  hasWall(wall: Wall): boolean;
}

/**
 * The parts that keep their size when a wall of another one gets a new length, and all that `isBeyond` its end moves. What
 * lies beyond as a whole goes along, unless it is built on to one that stays.
 */
export function archKeptParts(level: Level, wall: Wall, isBeyond: (p: Pt) => boolean): KeptParts {
  const outer = level.walls.filter((own) => own.ext && archLen(own) >= 1);
  const isWhole = (part: Pt[][]) =>
    outer.every((own) => !isBeside(own, part) || (isBeyond(own.a) && isBeyond(own.b)));
  const parts = archParts(outer);
  const others = parts.filter((part) => !isBeside(wall, part));
  const staying = others.filter((part) => !isWhole(part));
  const isAtStaying = (part: Pt[][]) =>
    outer.some((own) => isBeside(own, part) && staying.some((other) => isBeside(own, other)));
  const kept = others.filter((part) => staying.includes(part) || isAtStaying(part));
  const has = (p: Pt) => kept.some((part) => archIsIn(part, p));
  return {
    has,
    hasWall: (own) =>
      own.ext
        ? kept.some((part) => isBeside(own, part)) &&
          !parts.some((part) => !kept.includes(part) && isBeside(own, part))
        : has(archAlong(own, archLen(own) / 2)),
  };
}
