/*
 * Pins down where the ground lies around a house and where things on the plot end up. Each test
 * takes fresh houses, edits the model in place and then asks again, since the answers are worked
 * out from the model's present state. The expected numbers rest on the starter house, which spans
 * x 5000 to 15 000 on a plot 20 000 wide, so a change to that house moves many of them.
 */
import { expect, test } from 'vitest';
import { through } from './drawings/figure.ts';
import { archAddItem } from './elements.ts';
import { archItemRect } from './furniture.ts';
import { archBox, grown, overlaps, times } from './geometry.ts';
import type { Box } from './model.ts';
import { archUtilGap } from './pipes.ts';
import {
  ARCH_SEPTIC_GAP,
  archContours,
  archFloorFor,
  archFollowFence,
  archGround,
  archMark,
  archSiteGap,
  archUtilAt,
} from './site.ts';
import { houseOf, shedAt, starter, wallsAround } from './testing/houses.ts';

test('the ground falls from the highest corner of the house', () => {
  const house = starter();
  expect([archGround(house).z([0, 0]), archContours(house), archSiteGap(house)]).toEqual([-500, [], 4800]);
  Object.assign(house.build.facade, { insul: 'mineral', insulT: 150 });
  expect(archSiteGap(house)).toBe(4650);
  Object.assign(house.site, { fall: 2000, fallDir: 'w' });
  const ground = archGround(house);
  // The house's right side, x 15 000, is its high one and lies the plinth's 500 below the floor.
  // The house covers half of the plot's width, so it takes half of the fall of 2000.
  expect([ground.z([15_000, 0]), ground.lo, ground.drop]).toEqual([-500, -1500, 1000]);
  // The ground runs from 0 down to −2000 and 2000 / 100 is just within the 20 steps allowed, so
  // lines stand at −100 to −1900; neither edge gets one.
  expect(archContours(house)).toHaveLength(19);
  for (const { z, at } of archContours(house)) expect(ground.z([at, 0])).toBeCloseTo(z);
  // The sign is chosen after rounding, so 0.4 mm gets "±" and not "+".
  expect([0.4, 3000, -500].map((z) => archMark(z, 'ru-RU'))).toEqual(['±0,000', '+3,000', '−0,500']);
  expect([9, 3000, -152.4].map((z) => archMark(z, 'en-US', true))).toEqual(['±0′ 0″', '+9′ 10″', '−0′ 6″']);
  // Half a foot is 152.4 mm, and 2000 / 152.4 is about 13.1, hence the lines −13 to −1.
  expect(archContours(house, true).map(({ z }) => z / 152.4)).toEqual(
    times(13, (n) => expect.closeTo(n - 13)),
  );
});

test('the septic tank first stands where no door to the street opens on it', () => {
  const house = starter();
  const [level] = house.levels;
  const tank = () => archUtilAt(house, 'septic', archBox(level) as Box);
  expect(tank()).toEqual([12_500, 19_800]);
  const front = level.openings.find(({ kind, wall }) => kind === 'door' && wall === 'w3');
  // The door now stands at x 13 000 and keeps 500 + 1500 clear on either side. The usual 12 500
  // falls within that; of 11 000 and 15 000 the first is nearer.
  Object.assign(front ?? {}, { at: 2000, w: 1000 });
  expect(tank()).toEqual([11_000, 19_800]);
  // A place that the person chose is taken as it is, even in front of this door.
  house.site.septic = [13_000, 18_000];
  expect(tank()).toEqual([13_000, 18_000]);
});

test('beside a garage the septic tank first stands far enough from both buildings, where the plot has room', () => {
  const house = starter();
  Object.assign(house.site, { w: 22_000, h: 28_000 });
  const [level] = house.levels;
  level.walls.push(...shedAt('g', 12_000, 16_000));
  const tank = archUtilAt(house, 'septic', archBox(level) as Box);
  expect(archUtilGap(house, tank)).toBeGreaterThanOrEqual(ARCH_SEPTIC_GAP);
});

test('neither the septic tank nor the well first stands on a drive, in a shed or in the way of a gate', () => {
  const house = starter();
  const [level] = house.levels;
  const at = (kind: 'well' | 'septic') => archUtilAt(house, kind, archBox(level) as Box);
  const [well, tank] = [at('well'), at('septic')];
  archAddItem(level, 'lawn', tank);
  // A lawn isn't among the things that block digging, so the tank stays.
  expect(at('septic')).toEqual(tank);
  const things = [
    archAddItem(level, 'shed', well),
    archAddItem(level, 'path', [13_000, 21_000]),
    archAddItem(level, 'gate', [13_000, 25_000]),
  ];
  for (const [x, y] of [at('well'), at('septic')]) {
    // Things are kept 1000 away, and gates 1500, so a square reaching 800 from the middle must
    // stay clear of them.
    expect(
      things.map(archItemRect).some((box) => overlaps(box, grown({ x0: x, y0: y, x1: x, y1: y }, 800))),
    ).toBe(false);
  }
  expect(archUtilGap(house, at('septic'))).toBeGreaterThanOrEqual(ARCH_SEPTIC_GAP);
});

test('gates stay in the fence of a plot that gets longer, in every layout, and the path to the street reaches it', () => {
  const house = starter();
  const [level] = house.levels;
  const things = [
    archAddItem(level, 'gate', [8000, 25_000]),
    archAddItem(level, 'path', [8000, 23_000]),
    archAddItem(level, 'bench', [12_000, 24_800]),
  ];
  const other = starter();
  const gate = archAddItem(other.levels[0], 'gate', [9000, 25_000]);
  house.alts = [{ name: 'B', levels: other.levels }];
  // The copy is needed because the next line changes the same site object; without it the old and
  // new sizes would be equal and nothing would move.
  const was = { ...house.site };
  Object.assign(house.site, { w: 22_000, h: 30_000 });
  archFollowFence(house, was);
  // The path ended at 23 000 + 2000, on the fence. It grows from 4000 to 9000 and its middle moves
  // by half of that, so its start stays at 21 000. The bench is as near the fence, but is neither
  // gate nor path.
  expect(things.map(({ x, y, d }) => [x, y, d])).toEqual([
    [8000, 30_000, 200],
    [8000, 25_500, 9000],
    [12_000, 24_800, 500],
  ]);
  expect(gate.y).toBe(30_000);
});

test('a bench that is put up while the third floor is open stands on whatever is under it', () => {
  const floor = (x1: number) => ({ walls: wallsAround(through(0, 0, x1, 0, x1, 8000, 0, 8000)) });
  const { levels } = houseOf({ levels: [floor(12_000), floor(8000), floor(4000)] });
  const places = [2000, 6000, 10_000, 14_000];
  // At 6000 the bench is beyond the third floor but over the second, so it stands on that one's
  // roof, at index 2. At 14 000 no floor is below, and the search's −1 becomes 0, the ground.
  expect(places.map((x) => archFloorFor(levels, 2, { kind: 'bench', x, y: 4000 }))).toEqual([2, 2, 1, 0]);
});
