/*
 * Checks how a wall that is partly covered by a wing is found and split. Each case puts a wing on
 * the same 12 m wall and varies only where it begins and ends.
 */
import { expect, test } from 'vitest';
import { through } from '../../../shared/house/drawings/figure.ts';
import type { Pt } from '../../../shared/house/model.ts';
import { houseOf, wallIn, wallsAround } from '../../../shared/house/testing/houses.ts';
import { halfOutdoors, halved } from './half-outdoors.ts';

/** The main part is 12 by 7 m; the other one ends in its north wall. */
function withWing(x0: number, x1: number) {
  // Three walls only: the fourth side of the wing is `w1` itself.
  const ends = through(x0, 0, x0, -5000, x1, -5000, x1, 0);
  const wing = ends.slice(1).map((b, n) => ({ id: `g${n}`, a: ends[n] as Pt, b, t: 400, ext: true }));
  const openings = [1000, 9000].map((at, n) => ({ id: `o${n}`, wall: 'w1', kind: 'window', at, w: 1200 }));
  const walls = [...wallsAround(through(0, 0, 12_000, 0, 12_000, 7000, 0, 7000)), ...wing];
  return houseOf({ levels: [{ walls, openings }] }).levels[0];
}

// Half of the wall is enough outdoors, but the garage leaves 1000 of 12000, under the least share
// of 0.4. The porch leaves two pieces, which no single joint can describe.
test.each([
  ['a wing of half its length', 0, 6000, { joint: 6000, isAhead: true }],
  ['one at its other end', 6000, 12_000, { joint: 6000, isAhead: false }],
  ['a porch in its middle', 4000, 7000, undefined],
  ['a garage nearly as long', 0, 11_000, undefined],
])('a wall with %s', (_, x0, x1, expected) => {
  const level = withWing(x0, x1);
  expect(halfOutdoors(level).get(wallIn(level, 'w1'))).toEqual(expected);
});

test('paper gives the sizes of the half outdoors to the wall, and those of the other one to a partition', () => {
  const { walls, openings } = halved(withWing(0, 6000));
  expect(walls.filter(({ id }) => id.startsWith('w1'))).toMatchObject([
    { id: 'w1 indoors', a: [0, 0], b: [6000, 0], ext: false },
    { id: 'w1', a: [6000, 0], b: [12_000, 0], ext: true },
  ]);
  // Places count from the start of the new piece, so 9000 becomes 9000 - 6000 = 3000.
  expect(openings).toMatchObject([
    { wall: 'w1 indoors', at: 1000 },
    { wall: 'w1', at: 3000 },
  ]);
});
