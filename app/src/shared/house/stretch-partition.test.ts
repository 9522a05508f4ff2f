import { expect, test } from 'vitest';
import { through } from './drawings/figure.ts';
import { archArea, archLen } from './geometry.ts';
import { archStretch } from './stretch.ts';
import { houseOf, onGround, starter, wallIn, wallsAround } from './testing/houses.ts';

test.each([
  ['at its end', [2000, 4000, 5000, 4000], 4000, [2000, 4000, 6000, 4000]],
  ['at its start, with its door', [5000, 4000, 10_000, 4000], 6000, [4000, 4000, 10_000, 4000]],
  ['up to the next wall', [0, 4000, 5000, 4000], 12_000, [0, 4000, 10_000, 4000]],
  ['back', [0, 4000, 5000, 4000], 3000, [0, 4000, 3000, 4000]],
] as const)('a partition with a free end gets longer there alone: %s', (_, ends, length, expected) => {
  const house = wallsAround(through(0, 0, 10_000, 0, 10_000, 8000, 0, 8000));
  const [a, b] = through(...ends);
  const openings = [{ id: 'o1', wall: 'p1', kind: 'door', at: 1500, w: 900 }];
  const { levels } = houseOf({ levels: [{ walls: [...house, { id: 'p1', a, b, t: 120 }], openings }] });
  const [level] = levels;
  const { o1 } = onGround(level);
  archStretch(levels, wallIn(level, 'p1'), length);
  expect(level.walls.slice(0, 4)).toEqual(house);
  expect([wallIn(level, 'p1').a, wallIn(level, 'p1').b]).toEqual(through(...expected));
  expect(onGround(level)).toEqual({ o1 });
});

test.each([
  // The bedroom gets wider, and the living room makes way with its partition.
  ['w6', 4600, 10_400, 10_000],
  ['w6', 3000, 12_000, 10_000],
  // The partition between the two outer walls has the length of the house.
  ['w5', 9000, 11_000, 10_000],
  // No living room would be left.
  ['w6', 9500, 11_000, 15_500],
])('%s that is typed as %i mm long', (id, length, x, width) => {
  const { levels } = starter();
  const [level] = levels;
  const total = () => level.rooms.reduce((sum, { pts }) => sum + archArea(pts), 0);
  const before = total();
  archStretch(levels, wallIn(level, id), length);
  expect([archLen(wallIn(level, id)), wallIn(level, 'w5').a[0], archLen(wallIn(level, 'w1'))]).toEqual([
    length,
    x,
    width,
  ]);
  // What one room gets, the others lose, but for the ends of the partition between them.
  if (id === 'w6' && width === 10_000) expect(Math.abs(total() - before)).toBeLessThan(0.15e6);
});
