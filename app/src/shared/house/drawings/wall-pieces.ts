import { archLen } from '../geometry.ts';
import type { Opening, Pt, Wall } from '../model.ts';

/** The stretches of a wall between its openings. Its ends reach half its thickness on, which closes the corners. */
export function archWallPieces(wall: Wall, openings: readonly Pick<Opening, 'at' | 'w'>[]): Pt[] {
  const cuts = openings
    .map(({ at, w }): Pt => [at - w / 2, at + w / 2])
    .sort((one, other) => one[0] - other[0]);
  const end = archLen(wall) + wall.t / 2;
  const pieces: Pt[] = [];
  let from = -wall.t / 2;
  for (const [start, stop] of cuts) {
    pieces.push([from, Math.min(start, end)]);
    from = Math.max(from, stop);
  }
  pieces.push([from, end]);
  return pieces.filter(([start, stop]) => stop - start >= 1);
}
