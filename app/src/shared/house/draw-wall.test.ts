/*
 * Checks what becomes of a wall that is drawn along standing ones. The new wall may take over a
 * wall that lies wholly under it, and is added just along the stretches where nothing hides it.
 * The tests look at the level afterwards, since walls are changed and added in place.
 */
import { expect, test } from 'vitest';
import { archAddWall } from './draw-wall.ts';
import { through } from './drawings/figure.ts';
import { archSides } from './geometry.ts';
import { houseOf, shedAt, starter, wallIn } from './testing/houses.ts';

test('a garage that is drawn all around onto the house shares its wall', () => {
  const [level] = starter().levels;
  const corners = through(15_000, 12_000, 19_000, 12_000, 19_000, 16_000, 15_000, 16_000);
  for (const { a, b } of archSides(corners)) archAddWall(level, { a, b, t: 500, ext: true });
  // The closing side runs up from 16 000 to 12 000, but the house's wall already stands from 14
  // 000 on, so w10 ends there.
  expect(level.walls.slice(6).map(({ id, a, b }) => [id, ...a, ...b])).toEqual([
    ['w7', 15_000, 12_000, 19_000, 12_000],
    ['w8', 19_000, 12_000, 19_000, 16_000],
    ['w9', 19_000, 16_000, 15_000, 16_000],
    ['w10', 15_000, 16_000, 15_000, 14_000],
  ]);
});

test('the wall of a house that is drawn onto its garage is equally thick all along', () => {
  const [level] = houseOf({ levels: [{ walls: shedAt('g', 0, 2000) }] }).levels;
  archAddWall(level, { a: [4000, 10_000], b: [4000, 0], t: 400, ext: true });
  const shared = level.walls.filter(({ a, b }) => a[0] === 4000 && b[0] === 4000);
  // These are the shed's own wall, thickened, and the new stretches before and after it.
  expect(shared.map(({ t }) => t)).toEqual([400, 400, 400]);
});

test('an outer wall drawn over a partition takes its place and its doors, and the rooms give way', () => {
  const [level] = starter().levels;
  archAddWall(level, { a: [11_000, 14_000], b: [11_000, 6000], t: 400, ext: true });
  // Still six walls: w5 was changed in place. Its axis at 11 000 less half of 400 puts the room's
  // corner at 10 800.
  expect([level.walls.length, wallIn(level, 'w5'), level.rooms[0]?.pts[1]]).toMatchObject([
    6,
    { t: 400, ext: true },
    [10_800, 6200],
  ]);
});

test.each([
  ['a partition drawn over a thinner outer wall leaves the house closed', 'w1', { t: 500, ext: false }, 400],
  ['an outer wall drawn over a thicker partition closes the house there', 'w5', { t: 150, ext: true }, 200],
])('%s', (_, id, kind, t) => {
  const [level] = starter().levels;
  const { a, b } = wallIn(level, id);
  // The ends are those of the standing wall, so no stretch is left and nothing is added.
  expect(archAddWall(level, { a, b, ...kind })).toEqual([]);
  expect(wallIn(level, id)).toMatchObject({ t, ext: true });
});
