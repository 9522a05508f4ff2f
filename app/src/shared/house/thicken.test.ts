/*
 * Checks how a wall's new thickness spreads to the rooms and furniture beside it and to the walls
 * stacked above. The tests build a small house, change its walls in place and compare exact
 * coordinates, areas or thicknesses in millimetres. Calls on one wall build on each other, because
 * each starts from the thickness that the one before left.
 */
import { expect, test } from 'vitest';
import { through } from './drawings/figure.ts';
import { archAddItem } from './elements.ts';
import { archArea } from './geometry.ts';
import type { Level } from './model.ts';
import { houseOf, starter, wallIn, wallsAround } from './testing/houses.ts';
import { archThicken, archThickenUp } from './thicken.ts';

test('the rooms beside a wall and the furniture at it give way when it gets thicker', () => {
  const [level] = starter().levels;
  // One stands at either side of the partition, and one at the far wall.
  const baths = [10_050, 11_950, 13_950].map((x) => archAddItem(level, 'bath', [x, 12_000]));
  archThicken(level, wallIn(level, 'w5'), 400);
  expect(baths.map(({ x }) => x)).toEqual([9950, 12_050, 13_950]);
  archThicken(level, wallIn(level, 'w1'), 600);
  // From 400 to 100 either face draws in by (400 − 100) / 2 = 150, and the room outlines follow.
  archThicken(level, wallIn(level, 'w5'), 100);
  expect(level.rooms.map(({ pts }) => archArea(pts))).toEqual([5750 * 7500, 3750 * 3640, 3750 * 3740]);
});

test('a room beside two walls in one line gets a step where only one of them gets thinner, and loses it again', () => {
  const walls = wallsAround(through(0, 0, 5000, 0, 9000, 0, 9000, 8000, 0, 8000));
  const rooms = [{ id: 'r1', pts: through(200, 200, 8800, 200, 8800, 7800, 200, 7800) }];
  const [level] = houseOf({ levels: [{ walls, rooms }] }).levels;
  archThicken(level, wallIn(level, 'w2'), 200);
  // Half of the 200 taken off moves this wall's face from y = 200 to y = 100; the part along the
  // other wall stays at 200.
  expect(level.rooms[0]?.pts).toEqual(
    through(200, 200, 5200, 200, 5200, 100, 8800, 100, 8800, 7800, 200, 7800),
  );
  archThicken(level, wallIn(level, 'w2'), 400);
  expect(level.rooms[0]?.pts).toEqual(rooms[0]?.pts);
});

test('in an inner corner of an L-shaped house the room stays square when a wall gets thinner and thicker again', () => {
  const walls = wallsAround(through(0, 0, 7000, 0, 7000, 5000, 12_000, 5000, 12_000, 10_000, 0, 10_000));
  const pts = through(200, 200, 6800, 200, 6800, 5200, 11_800, 5200, 11_800, 9800, 200, 9800);
  const [level] = houseOf({ levels: [{ walls, rooms: [{ id: 'r1', pts }] }] }).levels;
  // The room's side starts at x = 6800, 200 before the wall's end at 7000. `cornersOn` reaches 400
  // / 2 + 1 = 201 beyond that end, so this corner moves too.
  for (const t of [300, 400]) archThicken(level, wallIn(level, 'w3'), t);
  expect(level.rooms[0]?.pts).toEqual(pts);
});

test('the outer walls above that were as thick go along, and no thinner one', () => {
  const walls = wallsAround(through(0, 0, 9000, 0, 9000, 8000, 0, 8000));
  const { levels } = houseOf({ levels: [{ walls }, { walls }, { walls }] });
  const thick = (id: string) => levels.map((level) => wallIn(level, id).t);
  wallIn(levels[2] as Level, 'w2').t = 250;
  for (const id of ['w1', 'w2']) archThickenUp(levels, wallIn(levels[0], id), 300);
  archThickenUp(levels, wallIn(levels[1] as Level, 'w3'), 300);
  // A row for each wall, with the levels from the lowest up. The call for `w3` starts on the
  // second level, so the one below keeps 400.
  expect(['w1', 'w2', 'w3'].map(thick)).toEqual([
    [300, 300, 300],
    [300, 300, 250],
    [400, 300, 300],
  ]);
});
