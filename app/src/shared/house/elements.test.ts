/*
 * Runs archRemove on a starter house, then checks that archNewId counts on from the highest id
 * left: w6 remains, so w7 follows.
 */
import { expect, test } from 'vitest';
import { archNewId, archRemove } from './elements.ts';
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
