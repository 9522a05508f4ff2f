/*
 * Pins down where outdoor pipes run and how far tanks stand from walls, with exact points on small
 * plans. A pipe is a list of points whose order depends on its source: from a well or tank the
 * last point lies on the building, from the mains it lies on the plot's edge. Several tests change
 * their house halfway and measure again, so their steps have to keep their order.
 */
import { expect, test } from 'vitest';
import { through } from './drawings/figure.ts';
import { archAddItem } from './elements.ts';
import type { Pt } from './model.ts';
import { archPipe, archUtilGap } from './pipes.ts';
import { houseOf, shedAt, starter, wallsAround } from './testing/houses.ts';

test('the pipes lead to the building with the bathroom, and a tank keeps off every one', () => {
  const house = starter();
  const [level] = house.levels;
  Object.assign(house.site, { w: 30_000, h: 30_000, well: [2000, 3000], septic: [22_000, 12_000] });
  level.walls.push(...shedAt('g', 24_000, 10_000), ...shedAt('s', 1000, 20_000));
  const ends = () => (['water', 'sewer'] as const).map((kind) => archPipe(house, kind).at(-1));
  expect(ends()).toEqual([
    [5000, 6000],
    [15_000, 12_000],
  ]);
  // The gap counts the walls of both sheds too: the garage at x = 24,000 is 2000 away, though the
  // pipe goes 7000 to the house.
  expect(archUtilGap(house, [22_000, 12_000])).toBe(2000);
  // Where only the garage has a tap, it gets the water.
  level.rooms = [];
  // With no bathroom left, this sink inside the garage's box is what makes the garage the building
  // with water.
  archAddItem(level, 'sink', [26_000, 12_000]);
  expect(ends()).toEqual([
    [24_000, 10_000],
    [24_000, 12_000],
  ]);
});

// In the second case the straight way up to [6000, 13,000] is blocked, so the corner at [9000,
// 13,000] is next, 3000 + 9000 away.
test.each<[string, Pt, Pt, Pt[]]>([
  [
    'on its other way',
    [11_500, 11_000],
    [11_500, 21_000],
    through(11_500, 21_000, 9000, 21_000, 9000, 13_000),
  ],
  ['to another wall', [4000, 15_000], [6000, 22_000], through(6000, 22_000, 9000, 22_000, 9000, 13_000)],
])('a pipe leads past a garage %s', (_name, [x, y], septic, way) => {
  const outline = through(3000, 5000, 9000, 5000, 9000, 13_000, 3000, 13_000);
  const walls = [...wallsAround(outline), ...shedAt('g', x, y)];
  const house = houseOf({ levels: [{ walls }], site: { septic } });
  expect(archPipe(house, 'sewer')).toEqual(way);
  // The house's own four walls come first, so this takes away just the garage, and the pipe turns
  // level with the house's lower wall again.
  house.levels[0].walls.splice(4);
  expect(archPipe(house, 'sewer')[1]).toEqual([septic[0], 13_000]);
});

test.each([
  ['no gate', undefined, [6000, 30_000]],
  ['a gate in the north', [8000, 0], [6000, 0]],
  ['one in the east', [20_000, 15_000], [20_000, 8000]],
  ['one in the north and one in the south', [8000, 0], [6000, 30_000], [8000, 30_000]],
] as [string, Pt | undefined, Pt, Pt?][])(
  'with %s the mains come from the street there',
  (_name, gate, end, other) => {
    // Water leaves at a quarter of the width: 4000 + 0.25 * 8000 = 6000, or 8000 down the side for
    // a gate in the east.
    const outline = through(4000, 6000, 12_000, 6000, 12_000, 14_000, 4000, 14_000);
    const house = houseOf({ levels: [{ walls: wallsAround(outline) }], site: { w: 20_000, h: 30_000 } });
    Object.assign(house.build.util, { water: 'central', sewer: 'central' });
    for (const place of [gate, other]) if (place) archAddItem(house.levels[0], 'wicket', place);
    expect(archPipe(house, 'water').at(-1)).toEqual(end);
  },
);

test('the pipes reach the walls of an L, from its recess and from the street', () => {
  const outline = through(
    4000,
    4000,
    16_000,
    4000,
    16_000,
    10_000,
    10_000,
    10_000,
    10_000,
    15_000,
    4000,
    15_000,
  );
  const house = houseOf({ levels: [{ walls: wallsAround(outline) }], site: { septic: [15_500, 17_000] } });
  const sewer = () => archPipe(house, 'sewer');
  // Length is measured around the right angle: 7000 to the recess beats 5500 + 2000 to the corner
  // at [10,000, 15,000], which is nearer as the crow flies.
  expect(sewer().at(-1)).toEqual([15_500, 10_000]);
  house.site.septic = [11_000, 17_000];
  expect(sewer().at(-1)).toEqual([10_000, 15_000]);
  house.build.util.sewer = 'central';
  // At x = 4000 + 0.75 * 12,000 the lowest wall is the recess at 10,000. Starting from the box's
  // edge, 15,000, would leave the pipe short of the house.
  expect(sewer()).toEqual([
    [13_000, 10_000],
    [13_000, 25_000],
  ]);
});

test.each<[string, Pt, number]>([
  ['beside a wall', [9000, 18_999], 4999],
  ['off a corner', [18_000, 18_000], 5000],
  ['in the middle of the house', [10_000, 10_000], 0],
])('a tank %s is as far from the house as its outline', (_where, place, gap) => {
  expect(archUtilGap(starter(), place)).toBeCloseTo(gap);
});
