/*
 * Checks where radiators are put under windows: on which side of the wall, how they are turned,
 * and how many a call reports. The expected places follow from the window: its `at` gives the
 * place along the wall, and the radiator's middle is 325 off the wall's line, on the indoor side.
 * Calls change the level in place, so a second call on the same level meets the radiators of the
 * first.
 */
import { expect, test } from 'vitest';
import { through } from './drawings/figure.ts';
import { archAddRadiators } from './radiators.ts';
import { houseOf, starter, uShaped, wallsAround } from './testing/houses.ts';

test('radiators stand indoors with their backs to the wall, once', () => {
  const [level] = starter().levels;
  expect([archAddRadiators(level), archAddRadiators(level)]).toEqual([4, 0]);
  // An empty object accepts any radiator but still counts, so the list has to hold exactly four.
  expect(level.items).toMatchObject([
    { x: 8000, y: 6325, w: 1600, rot: 0 },
    {},
    { x: 14_675, w: 1200, rot: 90 },
    { rot: 270 },
  ]);
  const [yard] = uShaped().levels;
  archAddRadiators(yard);
  expect(yard.items).toMatchObject([{ x: 8325, y: 7000, rot: 270 }]);
  // This needs a new level, since the first one already has its radiators and would answer 0.
  const [withTerrace] = starter().levels;
  Object.assign(withTerrace.openings[1] ?? {}, { sill: 0 });
  expect(archAddRadiators(withTerrace)).toBe(3);
});

// The middle of the frame lies outside, beyond the window's wall.
test.each([
  ['a new floor without rooms', []],
  [
    'a terrace in the corner, drawn as a room',
    [
      { id: 'r1', pts: through(200, 200, 5800, 200, 5800, 11_800, 200, 11_800) },
      { id: 'r2', pts: through(6200, 6200, 13_000, 6200, 13_000, 12_000, 6200, 12_000) },
    ],
  ],
])('a radiator in the shorter wing of an L stands indoors: %s', (_, rooms) => {
  // The window's wall `w4` runs down from [6000, 6000], so `at` 2500 is y = 8500, and indoors is x
  // below 6000. The second case has a room on either side of it.
  const walls = wallsAround(through(0, 0, 13_000, 0, 13_000, 6000, 6000, 6000, 6000, 12_000, 0, 12_000));
  const openings = [{ id: 'o1', wall: 'w4', kind: 'window', at: 2500, w: 1200 }];
  const [level] = houseOf({ levels: [{ walls, openings, rooms }] }).levels;
  archAddRadiators(level);
  expect(level.items).toMatchObject([{ x: 5675, y: 8500, rot: 90 }]);
});

test('a window between the house and a conservatory has its radiator in the house, also beside a garage', () => {
  const [house, garage, conservatory] = [
    through(0, 0, 10_000, 0, 10_000, 8000, 0, 8000),
    through(10_000, 1000, 14_000, 1000, 14_000, 7000, 10_000, 7000),
    through(0, 7000, -4000, 7000, -4000, 1000, 0, 1000),
  ];
  // The fourth side of each wing would lie on a wall of the house, so it is left out. New ids keep
  // `w4` meaning the house's left wall.
  const wings = [garage, conservatory].flatMap((outline, wing) =>
    wallsAround(outline)
      .slice(0, 3)
      .map((wall) => ({ ...wall, id: `g${wing}${wall.id}` })),
  );
  const openings = [{ id: 'o1', wall: 'w4', kind: 'window', at: 4000, w: 1200 }];
  const [level] = houseOf({ levels: [{ walls: [...wallsAround(house), ...wings], openings }] }).levels;
  archAddRadiators(level);
  // In the conservatory x would be negative.
  expect(level.items).toMatchObject([{ x: 325, y: 4000 }]);
});

test('where two windows have taken the place of one, its radiator goes under the first, and no new one lies on it', () => {
  const walls = wallsAround(through(0, 0, 10_000, 0, 10_000, 8000, 0, 8000));
  const windows = (...places: number[]) =>
    places.map((at, n) => ({ id: `o${n}`, wall: 'w1', kind: 'window', at, w: 1400 }));
  const house = houseOf({ levels: [{ walls, openings: windows(5000) }] });
  archAddRadiators(house.levels[0]);
  const [level] = houseOf({ levels: [{ ...house.levels[0], openings: windows(4000, 6000) }] }).levels;
  // The answer is 2 although the level gains one radiator: the old one at 5000 moves to 4000 and
  // counts as well.
  expect([archAddRadiators(level), level.items.map(({ x }) => x)]).toEqual([2, [4000, 6000]]);
});
