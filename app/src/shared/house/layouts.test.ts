/*
 * Takes one house through stacking and unstacking storeys, then through adding, picking and
 * dropping layouts. Each step works on what the step before has left, so their order matters.
 */
import { expect, test } from 'vitest';
import {
  archLayoutAdd,
  archLayoutDrop,
  archLayoutPick,
  archStackLevel,
  archUnstackLevel,
} from './layouts.ts';
import type { Level } from './model.ts';
import { archNewStair } from './stairs.ts';
import { archStretch } from './stretch.ts';
import { starter, wallIn } from './testing/houses.ts';

test('storeys are stacked and layouts change places', () => {
  const house = starter();
  const named = (n: number) => `No ${n}`;
  archStackLevel(house, named);
  const upper = house.levels[1] as Level;
  expect([upper.id, upper.walls.length, upper.openings.map(({ id }) => id).join()]).toEqual([
    'l2',
    4,
    'o2,o3,o4,o5',
  ]);
  // The upper walls have end points of their own; with shared `a` and `b` arrays this stretch
  // would change the ground floor too.
  archStretch(house.levels, wallIn(upper, 'w1'), 7000);
  expect(house.levels[0]).toEqual(starter().levels[0]);
  // By count the third storey would be l3; as that is taken, the search goes on to l4.
  upper.id = 'l3';
  archStackLevel(house, named);
  expect(house.levels[2]?.id).toBe('l4');

  const stair = archNewStair('s1', 'straight', house.levels[1] as Level, [0, 0], 100);
  for (const level of house.levels.slice(0, 2)) level.stairs = [stair];
  expect([archUnstackLevel(house), house.levels.map(({ stairs }) => stairs.length)]).toEqual([true, [1, 0]]);
  archStackLevel(house, named);
  expect([archUnstackLevel(house), house.levels.length]).toEqual([false, 2]);

  const names = () => [house.layoutName, ...(house.alts ?? []).map(({ name }) => name)].join();
  archLayoutAdd(house, named);
  archLayoutAdd(house, named);
  expect([names(), house.levels.length, house.levels[0].walls]).toEqual(['No 3,No 1,No 2', 1, []]);
  archLayoutPick(house, 0, named);
  expect([names(), house.levels.length]).toEqual(['No 1,No 3,No 2', 2]);
  // The entries run in order: No 3 and No 2 open in turn, then the last layout is emptied but
  // keeps its name.
  expect([archLayoutDrop(house), archLayoutDrop(house), archLayoutDrop(house), names(), house.alts]).toEqual([
    'dropped',
    'dropped',
    'cleared',
    'No 2',
    undefined,
  ]);
});
