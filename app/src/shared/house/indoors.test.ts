/*
 * Sums the ground that archIndoors finds, in m², for an L-shaped house with and without its first
 * wall.
 */
import { expect, test } from 'vitest';
import { through } from './drawings/figure.ts';
import { archArea, sum } from './geometry.ts';
import { archIndoors } from './indoors.ts';
import type { Wall } from './model.ts';
import { wallsAround } from './testing/houses.ts';

const outer = (id: string, ...ends: number[]): Wall => {
  const [a = [0, 0], b = [0, 0]] = through(...ends);
  return { id, a, b, t: 400, ext: true };
};

// The house is 10 × 5 m and 5 × 4 m, hence 70. g2 ends in nothing and is dropped, which frees the
// end of g1 and drops it too.
test('a garden wall, or what is left of a garage upstairs, leaves the house closed, and a missing wall opens it', () => {
  const house = wallsAround(through(0, 0, 10_000, 0, 10_000, 5000, 5000, 5000, 5000, 9000, 0, 9000));
  const indoors = (...walls: Wall[]) => sum(archIndoors(walls), archArea) / 1e6;
  const left = [outer('g1', 10_000, 5000, 10_000, 6000), outer('g2', 10_000, 6000, 14_000, 6000)];
  expect([indoors(...house, ...left), indoors(...house.slice(1), ...left)]).toEqual([70, 0]);
});
