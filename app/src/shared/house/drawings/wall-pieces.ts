import type { Opening, Pt } from '../model.ts';

/** What the openings leave of a wall between two places on its axis. */
export function archWallPieces([start, end]: Pt, openings: readonly Pick<Opening, 'at' | 'w'>[]): Pt[] {
  const cuts = openings
    .map(({ at, w }): Pt => [at - w / 2, at + w / 2])
    .sort((one, other) => one[0] - other[0]);
  const pieces: Pt[] = [];
  let from = start;
  for (const [opens, closes] of cuts) {
    pieces.push([from, Math.min(opens, end)]);
    from = Math.max(from, closes);
  }
  pieces.push([from, end]);
  return pieces.filter(([from, to]) => to - from >= 1);
}
