import { expect, test } from 'vitest';
import { archAddItem } from './elements.ts';
import { archArea } from './geometry.ts';
import { starter, wallIn } from './testing/houses.ts';
import { archThicken } from './thicken.ts';

test('the rooms beside a wall and the furniture at it give way when it gets thicker', () => {
  const [level] = starter().levels;
  // One stands at either side of the partition, and one at the far wall.
  const baths = [10_050, 11_950, 13_950].map((x) => archAddItem(level, 'bath', [x, 12_000]));
  archThicken(level, wallIn(level, 'w5'), 400);
  expect(baths.map(({ x }) => x)).toEqual([9950, 12_050, 13_950]);
  archThicken(level, wallIn(level, 'w1'), 600);
  archThicken(level, wallIn(level, 'w5'), 100);
  expect(level.rooms.map(({ pts }) => archArea(pts))).toEqual([5750 * 7500, 3750 * 3640, 3750 * 3740]);
});
