/*
 * Stretches walls of a house that has a garage or a porch built on to it, and checks that only
 * what belongs to the wall changes. archStretch changes the levels in place, so whatever is
 * compared afterwards is noted before the call. The outlines are measured through archParts and
 * the rooms by their own corners, as both have to follow.
 */
import { expect, test } from 'vitest';
import { through } from './drawings/figure.ts';
import { archArea, archLen } from './geometry.ts';
import { archParts } from './indoors.ts';
import type { Wall } from './model.ts';
import { archStretch } from './stretch.ts';
import { houseOf, onGround, wallIn, wallsAround } from './testing/houses.ts';

/** A house of 10 by 8 m, and a garage of 4 by 6 m that ends in its side, flush with its front. */
function withGarage() {
  // Three walls only: the garage's fourth side is w2 of the house, and g1 ends partway along it.
  const garage = [
    through(10_000, 2000, 14_000, 2000),
    through(14_000, 2000, 14_000, 8000),
    through(14_000, 8000, 10_000, 8000),
  ];
  return houseOf({
    levels: [
      {
        walls: [
          ...wallsAround(through(0, 0, 10_000, 0, 10_000, 8000, 0, 8000)),
          ...garage.map(([a, b], n) => ({ id: `g${n + 1}`, a, b, t: 250, ext: true })),
        ],
        rooms: [
          { id: 'r1', pts: through(200, 200, 9800, 200, 9800, 7800, 200, 7800) },
          { id: 'r2', pts: through(10_200, 2125, 13_875, 2125, 13_875, 7875, 10_200, 7875) },
        ],
        openings: [{ id: 'o1', wall: 'w2', kind: 'door', at: 5000, w: 900 }],
      },
    ],
  });
}

// Areas in m²: of the house and the garage by the axes of their walls, then of their rooms. They
// start at 80 and 24; w1 made 1 m longer gives 11 × 8 = 88.
test.each([
  ['w1', 1000, [88, 24], [80.6, 21.1]],
  ['w4', 1000, [90, 24], [82.6, 21.1]],
  ['w4', -1000, [70, 24], [63.4, 21.1]],
  ['g2', 1000, [80, 28], [73, 24.8]],
  ['g2', -1000, [80, 20], [73, 17.5]],
  ['g1', 1000, [80, 30], [73, 26.9]],
  // The wall between them belongs to both.
  ['w2', 1000, [90, 28], [82.6, 24.8]],
] as const)(
  '%s gets %i mm longer, and only the house or the garage that it belongs to',
  (id, by, parts, rooms) => {
    const { levels } = withGarage();
    const [level] = levels;
    const door = onGround(level);
    const wall = wallIn(level, id);
    archStretch(levels, wall, archLen(wall) + by);
    const squares = (outlines: number[]) => outlines.map((area) => Math.round(area / 1e5) / 10);
    const areaOf = (pieces: ReturnType<typeof archParts>[number]) =>
      pieces.reduce((sum, piece) => sum + archArea(piece), 0);
    const outer = level.walls.filter(({ ext }) => ext);
    expect(squares(archParts(outer).map(areaOf))).toEqual(parts);
    expect(squares(level.rooms.map(({ pts }) => archArea(pts)))).toEqual(rooms);
    // The door is in w2, which can move when w1 gets longer.
    if (id !== 'w1') expect(onGround(level)).toEqual(door);
  },
);

test('a porch gets the length that is typed for it, and the house keeps its own, also with a garage beyond it', () => {
  const { levels } = withGarage();
  const porch = [
    through(4000, 8000, 4000, 9500),
    through(4000, 9500, 7000, 9500),
    through(7000, 9500, 7000, 8000),
  ];
  levels[0].walls.push(...porch.map(([a, b], n) => ({ id: `p${n + 1}`, a, b, t: 250, ext: true }) as Wall));
  // The ends become strings at once, so a later change of the points can't reach the earlier list.
  const places = () => levels[0].walls.map(({ id, a, b }) => ({ id, ends: String([a, b]) }));
  const before = places();
  archStretch(levels, wallIn(levels[0], 'p2'), 2000);
  // The front goes from 3 m to 2 m, and p3 follows its end.
  expect(places().filter(({ ends }, at) => ends !== before[at]?.ends)).toEqual([
    { id: 'p2', ends: '4000,9500,6000,9500' },
    { id: 'p3', ends: '6000,9500,6000,8000' },
  ]);
});
