/*
 * Checks that a thing keeps its held edges when it gets another size or turn. Each test takes the
 * hold first, changes the thing and then calls the hold, because the held sides and the old box
 * are remembered from before the change.
 */
import { expect, test } from 'vitest';
import { archHoldSides, archThingBox } from './against.ts';
import { archAddItem } from './elements.ts';
import type { Item, Pt, Stair } from './model.ts';
import { archNewStair } from './stairs.ts';
import { starter } from './testing/houses.ts';

// The living room lies from 5.2 to 10.9 m and from 6.2 to 13.8 m.
test.each([
  ['deeper', 'kitchen', [8000, 6500], { d: 700 }, { y0: 6200, y1: 6900 }],
  ['wider in a corner', 'kitchen', [6400, 6500], { w: 3000 }, { x0: 5200, x1: 8200 }],
  ['wider before a stove', 'kitchen', [8400, 6500], { w: 3000 }, { x0: 6600, x1: 9600 }],
  ['wider in the middle of the room', 'table', [8000, 9000], { w: 2000 }, { x0: 7000, x1: 9000 }],
  ['turned', 'bath', [6050, 6575], { rot: 90 }, { x0: 5200, y0: 6200, y1: 7900 }],
] as const)('a thing that gets %s stays where it is held: %s', (_, kind, [x, y], change, box) => {
  const [level] = starter().levels;
  // Its left edge at 9600 holds the kitchen on the right, so a width of 3000 grows leftwards to
  // 9600 − 3000 = 6600.
  archAddItem(level, 'stove', [9900, 6500]);
  const item: Item = archAddItem(level, kind, [x, y] as Pt);
  const hold = archHoldSides(level, item);
  Object.assign(item, change);
  hold();
  expect(archThingBox(level, item)).toMatchObject(box);
});

test('a wider stair grows away from the wall below it', () => {
  const [level] = starter().levels;
  const stair: Stair = { ...archNewStair('s1', 'straight', level, [0, 0], 10), x: 5600, y: 12_800 };
  level.stairs.push(stair);
  const hold = archHoldSides(level, stair);
  stair.w = 1200;
  hold();
  // The lower edge stays at the wall's face, 13 800, so y becomes 13 800 − 1200.
  expect(stair.y).toBe(12_600);
});
