// A wall that is drawn where others stand already.
import { archWallPieces } from './drawings/wall-pieces.ts';
import { archNewId } from './elements.ts';
import { archAlong, archDir, archLen, archNearWall, archNormal, dot, minus, roundTo } from './geometry.ts';
import type { Level, Pt, Wall } from './model.ts';
import { archThicken } from './thicken.ts';

/** The stretches of a new wall, from its start, along which none stands yet that would hide it. */
export function archUnwalled(level: Level, line: Omit<Wall, 'id'>): Pt[] {
  const [u, n] = [archDir(line), archNormal(line)];
  const standing = level.walls
    .filter(({ t, ext }) => ext || (t >= line.t && !line.ext))
    .filter(({ a, b }) => [a, b].every((end) => Math.abs(dot(minus(end, line.a), n)) < 1))
    .map(({ a, b }) => [a, b].map((end) => dot(minus(end, line.a), u)) as Pt)
    .map(([from, to]) => ({ at: (from + to) / 2, w: Math.abs(to - from) }));
  return archWallPieces([0, archLen(line)], standing);
}

/**
 * Where a garage is drawn onto the house, its wall would lie unseen on that of the house, and count a second time. A
 * partition that is drawn over becomes the new wall, and keeps its doors. An outer wall only gets as thick as a new one.
 */
export function archAddWall(level: Level, wall: Omit<Wall, 'id'>): Wall[] {
  const isUnder = (other: Wall) => [other.a, other.b].every((end) => archNearWall(wall, end).d < 1);
  for (const other of level.walls.filter((own) => (wall.ext || !own.ext) && isUnder(own))) {
    if (other.t < wall.t) archThicken(level, other, wall.t);
    other.ext = wall.ext;
  }
  return archUnwalled(level, wall).map(([from, to]) => {
    const [a, b] = [from, to].map((s) => archAlong(wall, s).map((mm) => roundTo(mm, 1)) as Pt) as [Pt, Pt];
    const piece = { id: archNewId(level, 'wall'), ...wall, a, b };
    level.walls.push(piece);
    return piece;
  });
}
