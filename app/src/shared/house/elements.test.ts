import { expect, test } from 'vitest';
import { through } from './drawings/figure.ts';
import { archAddWall, archNewId, archRemove } from './elements.ts';
import { archSides } from './geometry.ts';
import { starter } from './testing/houses.ts';

test('a wall is deleted with its openings, and the highest id is given again', () => {
  const [level] = starter().levels;
  archRemove(level, 'wall', 'w5');
  expect([
    archNewId(level, 'wall'),
    archNewId(level, 'open'),
    archNewId(level, 'item'),
    level.rooms.length,
  ]).toEqual(['w7', 'o6', 'f1', 3]);
});

test('a garage that is drawn all around onto the house shares its wall', () => {
  const [level] = starter().levels;
  const corners = through(15_000, 12_000, 19_000, 12_000, 19_000, 16_000, 15_000, 16_000);
  for (const { a, b } of archSides(corners)) archAddWall(level, { a, b, t: 300, ext: true });
  expect(level.walls.slice(6).map(({ id, a, b }) => [id, ...a, ...b])).toEqual([
    ['w7', 15_000, 12_000, 19_000, 12_000],
    ['w8', 19_000, 12_000, 19_000, 16_000],
    ['w9', 19_000, 16_000, 15_000, 16_000],
    ['w10', 15_000, 16_000, 15_000, 14_000],
  ]);
});
