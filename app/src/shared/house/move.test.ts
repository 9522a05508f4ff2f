/*
 * Checks what follows a wall that is dragged or stretched, or a house that is moved, and what
 * stays where it is. Most cases build a level, let archWallRefs collect the points that a wall
 * takes along, shift these in place and compare coordinates in millimetres. Helpers that remember
 * a state, such as archHoldOpenings and archHoldCorners, are called before archShift, and the
 * functions that they return after it. archAddSteps comes before archWallRefs, because its walls
 * without length decide which points stay.
 */
import { expect, test } from 'vitest';
import { archGoesWith } from './buildings.ts';
import { through } from './drawings/figure.ts';
import { archAddItem, archDropFlatWalls } from './elements.ts';
import { archArea } from './geometry.ts';
import { archStackLevel } from './layouts.ts';
import type { Level } from './model.ts';
import {
  archAddSteps,
  archHangingOn,
  archHoldCorners,
  archHouseShift,
  archShift,
  archStackOn,
  archWallRefs,
} from './move.ts';
import { archHoldOpenings } from './openings.ts';
import { archRoomSteps } from './room-steps.ts';
import { archNewStair } from './stairs.ts';
import { archStretch } from './stretch.ts';
import { houseOf, onGround, shedAt, starter, wallIn, wallsAround } from './testing/houses.ts';

test('a dragged outer wall takes the partition and the rooms along, and other openings stay where they are', () => {
  const [level] = starter().levels;
  const before = onGround(level);
  const refs = archWallRefs(level, wallIn(level, 'w2'));
  const settle = archHoldOpenings(level, refs);
  // Both shifts start from the places that refs remembers, so the first one, which takes the wall
  // to x 6000 and past the partition at 11,000, must leave no trace. The result is that of the
  // second alone: w6 ends at 16,000 instead of 15,000.
  for (const dx of [-9000, 1000]) {
    archShift(refs, dx, 0);
    settle();
  }
  expect(wallIn(level, 'w6')).toMatchObject({ a: [11_000, 10_000], b: [16_000, 10_000] });
  expect(level.rooms.map(({ pts }) => archArea(pts))).toEqual([5700 * 7600, 4700 * 3740, 4700 * 3740]);
  expect(onGround(level)).toEqual({ ...before, o4: [16_000, 12_000] });
});

test('a dragged partition takes along the rooms beside it and what ends in it, but no outer wall', () => {
  const [level] = starter().levels;
  archShift(archWallRefs(level, wallIn(level, 'w5')), -1000, 0);
  expect(level.walls.slice(0, 4)).toEqual(starter().levels[0].walls.slice(0, 4));
  expect(wallIn(level, 'w6')).toMatchObject({ a: [10_000, 10_000], b: [15_000, 10_000] });
  expect(level.rooms.map(({ pts }) => archArea(pts))).toEqual([4700 * 7600, 4700 * 3740, 4700 * 3740]);
});

test.each([
  ['w5', -1000, 0, [4700 * 7600, 4700 * 3740, 4700 * 3740]],
  ['w1', 0, -1000, [5700 * 8600, 3700 * 4740, 3700 * 3740]],
])('the rooms also follow %s when an agent made it thinner and left their outlines', (id, dx, dy, areas) => {
  const [level] = starter().levels;
  const wall = wallIn(level, id);
  // The outlines now lie off the wall's new face, by up to 100 mm, where archWallRefs normally
  // allows 1 mm. They still follow, because OUTLINE_REACH applies on a side where no room corner
  // lies on the face.
  wall.t /= 2;
  archShift(archWallRefs(level, wall), dx, dy);
  expect(level.rooms.map(({ pts }) => archArea(pts))).toEqual(areas);
});

test('where a passage turns around a dragged partition, its outline turns there still', () => {
  const walls = [
    ...wallsAround(through(0, 0, 9000, 0, 9000, 8000, 0, 8000)),
    { id: 'p1', a: [5000, 0], b: [5000, 4000], t: 100 },
    { id: 'p2', a: [0, 4000], b: [5000, 4000], t: 100 },
  ];
  // The corner of r2 at (5050, y + 50) lies past the end of p2 at x 5000, so it isn't beside the
  // dragged wall. It moves because p1 and p2 make a corner there, and all that is around such a
  // corner goes along.
  const rooms = (y: number) => [
    { id: 'r1', pts: through(200, 200, 4950, 200, 4950, y - 50, 200, y - 50) },
    { id: 'r2', pts: through(5050, 200, 8800, 200, 8800, 7800, 200, 7800, 200, y + 50, 5050, y + 50) },
  ];
  const [level] = houseOf({ levels: [{ walls, rooms: rooms(4000) }] }).levels;
  archShift(archWallRefs(level, wallIn(level, 'p2')), 0, -1000);
  expect(level.rooms).toMatchObject(rooms(3000));
  expect(wallIn(level, 'p1').b).toEqual([5000, 3000]);
});

test('a garage is dragged beside the house, and nothing behind their common wall follows', () => {
  const [level] = starter().levels;
  const garage = through(15_000, 10_000, 19_000, 10_000, 19_000, 14_000, 15_000, 14_000);
  // Three walls are enough, since the garage's fourth side is the house's own w2. The prefix keeps
  // their ids apart from those of the house.
  level.walls.push(
    ...wallsAround(garage)
      .slice(0, 3)
      .map((wall) => ({ ...wall, id: `g${wall.id}` })),
  );
  const [house] = starter().levels;
  archShift(archWallRefs(level, wallIn(level, 'gw1')), 0, -1000);
  expect(wallIn(level, 'gw1')).toMatchObject({ a: [15_000, 9000], b: [19_000, 9000] });
  expect([level.walls.slice(0, 6), level.rooms]).toEqual([house.walls, house.rooms]);

  // The house's own front goes forward: its side wall gets longer, and needs no step beside it.
  const front = wallIn(level, 'w3');
  archAddSteps(level, front);
  archShift(archWallRefs(level, front), 0, 1000);
  // The step from archAddSteps now runs from y 14,000 to 15,000, just where w2 has grown. Once it
  // is dropped, six walls of the house and three of the garage are left.
  archDropFlatWalls(level);
  expect([level.walls.length, wallIn(level, 'w2').b, wallIn(level, 'gw3').b]).toEqual([
    9,
    [15_000, 15_000],
    [15_000, 14_000],
  ]);
});

test('a thin-walled garage that gets narrower leaves the wall of the house as thick as it was', () => {
  const [level] = starter().levels;
  const garage = wallsAround(through(15_000, 10_000, 19_000, 10_000, 19_000, 14_000, 15_000, 14_000), 250);
  level.walls.push(...garage.slice(0, 3).map((wall) => ({ ...wall, id: `g${wall.id}` })));
  const front = wallIn(level, 'gw3');
  archAddSteps(level, front);
  // The drag shortens w2 to y 13,000, and the step covers the rest up to 14,000. So two walls are
  // found on x 15,000, and the step has the 400 mm of w2, not the 250 mm of the garage.
  archShift(archWallRefs(level, front), 0, -1000);
  const between = level.walls.filter(({ a, b }) => a[0] === 15_000 && b[0] === 15_000);
  expect(between.map(({ t }) => t)).toEqual([400, 400]);
});

test.each([-400, -200, 0, 200, 400])('a wall %i mm off the line of the next one is dragged alone', (step) => {
  const y = 6000 + step;
  const outline = through(0, 0, 9000, 0, 9000, 6000, 5000, 6000, ...(step ? [5000, y] : []), 0, y);
  const rooms = [
    { id: 'r1', pts: through(200, 200, 4800, 200, 4800, y - 200, 200, y - 200) },
    { id: 'r2', pts: through(5200, 200, 8800, 200, 8800, 5800, 5200, 5800) },
  ];
  const [level] = houseOf({ levels: [{ walls: wallsAround(outline), rooms }] }).levels;
  // Without an offset the outline has five walls, w4 is dragged and archAddSteps adds w6 as the
  // step. With an offset w4 is that step already, w5 is dragged and nothing is added, so there are
  // six walls either way.
  const dragged = wallIn(level, step ? 'w5' : 'w4');
  archAddSteps(level, dragged);
  archShift(archWallRefs(level, dragged), 0, 1000);
  expect([dragged.a, dragged.b]).toEqual(through(5000, y + 1000, 0, y + 1000));
  expect([wallIn(level, 'w3').b, level.walls.length]).toEqual([[5000, 6000], 6]);
  // The step may turn around: at -400 it runs from y 6000 back to 5600, and after the drag forward
  // to 6600.
  expect(wallIn(level, step ? 'w4' : 'w6')).toMatchObject({
    a: [5000, 6000],
    b: [5000, y + 1000],
    ext: true,
  });
  // The first room follows its wall from y - 200 to y + 800. The second keeps its 5800 even at
  // -200, where the dragged wall starts out on that very line.
  expect(level.rooms.map(({ pts }) => [pts[2]?.[1], pts[3]?.[1]])).toEqual([
    [y + 800, y + 800],
    [5800, 5800],
  ]);
});

test('on the plot the house moves with all that is in it, and trees stay', () => {
  const house = starter();
  archStackLevel(house, String);
  const [ground, upper] = house.levels as [Level, Level];
  // All four stand at the same spot inside the first room, so only their kind can make a
  // difference: the bench and the bbq go along from there, the tree doesn't.
  for (const kind of ['sofa', 'bench', 'bbq', 'tree'] as const) archAddItem(ground, kind, [8000, 9000]);
  const areas = ground.rooms.map(({ pts }) => archArea(pts));
  archHouseShift(house.levels)(-1000, 500);
  expect([ground, upper].map((level) => wallIn(level, 'w1').a)).toEqual([
    [4000, 6500],
    [4000, 6500],
  ]);
  expect(ground.items.map(({ x, y }) => [x, y])).toEqual([
    [7000, 9500],
    [7000, 9500],
    [7000, 9500],
    [8000, 9000],
  ]);
  expect(ground.rooms.map(({ pts }) => archArea(pts))).toEqual(areas);
});

test('a garage that stands apart is moved alone by itself, without the terrace before it, and goes along with the house', () => {
  const pts = through(15_200, 8000, 18_600, 8000, 18_600, 11_000, 15_200, 11_000);
  // This room replaces those of the house and lies outdoors, between the house's wall at x 15,000
  // and the shed at 19,000.
  const { levels } = houseOf({ levels: [{ ...starter().levels[0], rooms: [{ id: 'r1', pts }] }] });
  const [level] = levels;
  level.walls.push(...shedAt('g', 19_000, 8000));
  const things = [8000, 21_000].map((x) => archAddItem(level, 'sofa', [x, 10_000]));
  const places = () => [
    ...['w1', 'gw1'].map((id) => wallIn(level, id).a[0]),
    ...things.map(({ x }) => x),
    ...(level.rooms[0]?.pts ?? []).slice(0, 2).map(([x]) => x),
  ];
  // Each call remembers the places anew, so the two drags add up: the shed goes from 19,000 to
  // 20,000 and then to 21,000. The point where the drag starts decides what goes: from 21,000 only
  // the shed and the sofa at that x, from 8000 everything.
  const drag = (from: number) => archHouseShift(levels, archGoesWith(levels, [from, 11_000]))(1000, 0);
  drag(21_000);
  expect(places()).toEqual([5000, 20_000, 8000, 22_000, 15_200, 18_600]);
  drag(8000);
  expect(places()).toEqual([6000, 21_000, 9000, 23_000, 16_200, 19_600]);
});

test('outer walls carry those that stand on them, and nothing below', () => {
  const house = starter();
  for (let n = 0; n < 2; n++) archStackLevel(house, String);
  const [ground, upper, top] = house.levels as [Level, Level, Level];
  const ids = (level: Level, id: string) =>
    archStackOn(house.levels, wallIn(level, id)).map(({ level: own, wall }) => `${own.id} ${wall.id}`);
  expect([ids(ground, 'w2'), ids(upper, 'w2'), ids(ground, 'w5')]).toEqual([
    ['l1 w2', 'l2 w2', 'l3 w2'],
    ['l2 w2', 'l3 w2'],
    ['l1 w5'],
  ]);
  // With w2 of the middle floor 1000 mm off the line, nothing there stands on the ground floor's
  // w2. The search stops at that floor, so the top one isn't reached, although its w2 is still
  // right above.
  archShift(archWallRefs(upper, wallIn(upper, 'w2')), -1000, 0);
  expect([ids(ground, 'w2'), ids(top, 'w2')]).toEqual([['l1 w2'], ['l3 w2']]);
});

test.each([
  ['w2', 1000, 0, { w2: [8000, 0, 8000, 5000], p1: [0, 5000, 8000, 5000], p2: [7000, 5000, 7000, 10_000] }],
  [
    'w3',
    0,
    -1000,
    { w3: [7000, 4000, 12_000, 4000], p1: [0, 5000, 7000, 5000], p2: [7000, 4000, 7000, 10_000] },
  ],
  ['p1', 0, 1000, { p1: [0, 6000, 7000, 6000], p2: [7000, 5000, 7000, 10_000] }],
  ['p2', -1000, 0, { p1: [0, 5000, 7000, 5000], p2: [6000, 5000, 6000, 10_000] }],
])(
  'of the walls that meet in the inner corner of an L, %s goes alone, and no way opens beside it',
  (id, dx, dy, placed) => {
    const outline = through(0, 0, 7000, 0, 7000, 5000, 12_000, 5000, 12_000, 10_000, 0, 10_000);
    const partitions = [through(0, 5000, 7000, 5000), through(7000, 5000, 7000, 10_000)];
    const walls = partitions.map(([a, b], index) => ({ id: `p${index + 1}`, a, b, t: 120 }));
    const [level] = houseOf({ levels: [{ walls: [...wallsAround(outline), ...walls] }] }).levels;
    // The corners have to be remembered before the shift pulls them apart. No piece is needed
    // afterwards: with w2 at x 8000, for example, p1 grows along to 8000 and passes the end of p2
    // at 7000. So the six outer walls and two partitions stay eight.
    const close = archHoldCorners(level);
    archShift(archWallRefs(level, wallIn(level, id)), dx, dy);
    close();
    expect(level.walls).toHaveLength(8);
    for (const [name, ends] of Object.entries(placed)) {
      const { a, b } = wallIn(level, name);
      expect([a, b], name).toEqual(through(...ends));
    }
  },
);

// The last column holds the pieces that close the gaps. With w3 at y 6500 the end of p1 at (8000,
// 6000) is open, and a piece from (8000, 6500) reaches it. With w3 at 5500 the side wall of the
// porch has grown past that end, so none is added.
test.each([
  ['w3', 500, [[8000, 6500, 8000, 6000]]],
  ['w3', -500, []],
  ['p1', 500, []],
  [
    'p1',
    -500,
    [
      [4000, 6000, 4000, 5500],
      [8000, 6000, 8000, 5500],
    ],
  ],
])(
  'where %s of a house with a porch room is dragged by %i mm, no way opens into that room, and back leaves no trace',
  (id, dy, pieces) => {
    const outline = through(
      0,
      0,
      12_000,
      0,
      12_000,
      6000,
      8000,
      6000,
      8000,
      9000,
      4000,
      9000,
      4000,
      6000,
      0,
      6000,
    );
    const [a, b] = through(4000, 6000, 8000, 6000);
    const rooms = [
      { id: 'r1', pts: through(200, 200, 11_800, 200, 11_800, 5800, 200, 5800) },
      { id: 'r2', pts: through(4200, 6100, 7800, 6100, 7800, 8800, 4200, 8800) },
    ];
    const [level] = houseOf({
      levels: [{ walls: [...wallsAround(outline), { id: 'p1', a, b, t: 200 }], rooms }],
    }).levels;
    // Each call is a drag of its own, with new refs and holders, so the way back can rely only on
    // what the level itself holds.
    const drag = (by: number) => {
      const dragged = wallIn(level, id);
      const refs = archWallRefs(level, dragged);
      const [step, close] = [archRoomSteps(level, dragged, refs), archHoldCorners(level)];
      archShift(refs, 0, by);
      step([0, by]);
      close();
      archDropFlatWalls(level);
    };
    drag(dy);
    // The outline has eight walls and p1 is the ninth, so the pieces start at index 9. They
    // continue a partition and therefore aren't outer walls.
    expect(level.walls.slice(9).map((piece) => [piece.a, piece.b, piece.ext])).toEqual(
      pieces.map((ends) => [...through(...ends), false]),
    );
    // Each step adds two corners to the four of the room: w3 makes one step, and p1 one at each of
    // its ends.
    expect(level.rooms[0]?.pts).toHaveLength(id === 'p1' ? 8 : 6);
    drag(-dy);
    expect([level.walls.length, ...level.rooms.map(({ pts }) => pts)]).toEqual([
      9,
      ...rooms.map(({ pts }) => pts),
    ]);
  },
);

test.each([
  [16_000, true],
  [17_000, false],
])('a terrace whose middle is at %i hangs on the front of the house: %s', (y, isHanging) => {
  const [level] = starter().levels;
  // The front is at y 14,000. The reach is half its thickness, half the terrace's depth and
  // HANGING_REACH: 200 + 1800 + 250 = 2250 mm. A middle at 16,000 is 2000 away and hangs on it,
  // one at 17,000 is 3000 away.
  const terrace = Object.assign(archAddItem(level, 'terrace', [10_000, y]), { d: 3600 });
  expect(archHangingOn(level, wallIn(level, 'w3')).includes(terrace)).toBe(isHanging);
});

test.each([
  [5200, 90, true],
  [6000, 90, false],
  // Only its end is at the wall.
  [5200, 0, false],
] as const)('a staircase at %i, turned by %i, goes with the outer wall on its left: %s', (x, rot, goes) => {
  const [level] = starter().levels;
  // The wall w4 is at x 5000, and corners count as being at it up to 250 mm from its middle line.
  // Exactly two must be that near, and as far apart as the staircase is long.
  const stair = { ...archNewStair('s1', 'straight', level, [0, 0], 10), x, y: 7000, rot };
  level.stairs.push(stair);
  expect(archHangingOn(level, wallIn(level, 'w4')).includes(stair)).toBe(goes);
});

test.each([
  ['with its back to the wall', 'kitchen', [7000, 6500], 0, 'w1'],
  ['put there by hand, a bit off it', 'stove', [9000, 6600], 0, 'w1'],
  ['with its end at the wall', 'bath', [6050, 10_000], 0, 'w4'],
  ['in a corner', 'bath', [6050, 6575], 0, 'w1 w4'],
  ['in the corner of a row', 'kitchen', [6400, 6500], 0, 'w1'],
  ['turned', 'toilet', [14_450, 8000], 90, 'w2'],
  ['beside a partition', 'desk', [10_600, 8000], 90, 'w5'],
  ['in the middle of the room', 'table', [8000, 9000], 0, ''],
  ['outdoors', 'bench', [8000, 5500], 0, ''],
] as const)('a thing %s goes with the wall that it stands against: %s', (_, kind, [x, y], rot, own) => {
  const [level] = starter().levels;
  const item = Object.assign(archAddItem(level, kind, [x, y]), { rot });
  // This stove is the neighbour of the kitchen at 6400. In such a row the kitchen goes with w1
  // only, while the bath in the same corner goes with both walls.
  archAddItem(level, 'stove', [7900, 6500]);
  const taking = level.walls.filter((wall) => archHangingOn(level, wall).includes(item));
  expect(taking.map(({ id }) => id).join(' ')).toBe(own);
});

test('a wall that comes upon a row of kitchen units pushes the whole row, without the light above it', () => {
  const { levels } = starter();
  const [level] = levels;
  const things = (
    [
      ['kitchen', [6400, 6500]],
      ['stove', [7900, 6500]],
      ['fridge', [8700, 6525]],
      ['table', [8000, 9000]],
      ['light', [7900, 6700]],
    ] as const
  ).map(([kind, p]) => archAddItem(level, kind, [...p]));
  // The front gets 1000 mm shorter at its left end. The kitchen and the stove move by all of that,
  // the fridge by 800. The table isn't reached yet.
  archStretch(levels, wallIn(level, 'w3'), 9000);
  // The fridge has 200 mm of room before it.
  expect(things.map(({ x }) => x)).toEqual([7400, 8900, 9500, 8000, 7900]);
  // Another 1500 mm push the kitchen and the stove just as far, but the fridge only 1100. The wall
  // now reaches the table too and moves it by 300.
  archStretch(levels, wallIn(level, 'w3'), 7500);
  // It stops at the partition.
  expect(things.map(({ x }) => x)).toEqual([8900, 10_400, 10_600, 8300, 7900]);
});
