/*
 * Checks what a typed length does to a whole house: what moves with the wall's end, what stays,
 * and whether the floors keep together. The levels are changed in place, so a test notes the old
 * positions before it calls archStretch and looks at the same level afterwards. Where the outline
 * comes from a function of its size, the expected house is drawn by that function with the new
 * size. Lengths are in millimetres, and the walls of an outline are numbered in the order of its
 * corners.
 */
import { expect, test } from 'vitest';
import { through } from './drawings/figure.ts';
import { archAddItem } from './elements.ts';
import { archLen, roundTo } from './geometry.ts';
import type { Level, Pt, Wall } from './model.ts';
import { archSlideOf } from './move.ts';
import { archStretch } from './stretch.ts';
import { houseOf, onGround, shedAt, starter, wallIn, wallsAround } from './testing/houses.ts';

test('a typed length stretches the house, and even a very short wall', () => {
  const [level] = starter().levels;
  const before = onGround(level);
  archStretch([level], wallIn(level, 'w1'), 12_000);
  // w2 moves by 2000 as a whole and takes the ends of w1, w3 and w6 along, so w6 grows from 4000
  // to 6000. The partition w5 at x 11,000 is not beyond the end and keeps its place.
  expect(level.walls.map(archLen)).toEqual([12_000, 8000, 12_000, 8000, 8000, 6000]);
  expect(onGround(level)).toEqual({ ...before, o4: [17_000, 12_000] });
  // Both ends of this wall are free and it is no outer wall, so it goes through
  // archStretchPartition, which takes the end `b` first. That end moves by 750 and the house is
  // left alone.
  const stub: Wall = { id: 'w9', a: [0, 0], b: [0, -150], t: 100, ext: false };
  level.walls.push(stub);
  archStretch([level], stub, 900);
  expect([stub.a, stub.b]).toEqual([
    [0, 0],
    [0, -900],
  ]);
});

test('a typed length takes a terrace and the next room along by just as much, with its window', () => {
  const { levels } = starter();
  const [level] = levels;
  const { o1, o2, o3 } = onGround(level);
  const things = [
    archAddItem(level, 'terrace', [17_000, 9000]),
    archAddItem(level, 'bath', [12_000, 12_000]),
  ];
  // The front is drawn in two pieces.
  const front = wallIn(level, 'w1');
  // The copy has to be made while `front.b` is still the far corner. The next line gives the front
  // a new array instead of changing the old one, which now belongs to w7.
  level.walls.push({ ...front, id: 'w7', a: [11_000, 6000], b: front.b });
  front.b = [11_000, 6000];
  Object.assign(level.openings.find(({ id }) => id === 'o3') ?? {}, { wall: 'w7', at: 2000 });
  // The first piece grows from 6000 to 7000, so w7 moves by 1000 as a whole. Its window keeps its
  // distance of 2000 from the wall's start and still ends up 1000 further on the ground.
  archStretch(levels, front, 7000);
  expect(things.map(({ x, y }) => [x, y])).toEqual([
    [18_000, 9000],
    [13_000, 12_000],
  ]);
  // This is the position from before the stretch: it proves that the window stood at the same
  // place after it was handed from w1 to w7.
  expect(o3).toEqual([13_000, 6000]);
  expect(onGround(level)).toMatchObject({ o1, o2, o3: [14_000, 6000] });
});

test('a bed stays at its partition when the wall beside that gets longer behind it', () => {
  const walls = wallsAround(through(0, 0, 10_000, 0, 10_000, 4000, 10_000, 8000, 0, 8000));
  // The partition lies 300 short of the corner where w2 ends. What counts as beyond begins at 4000
  // - 200 - 1 = 3799, so the partition at 3700 stays although the first bed's middle at 4760 is
  // past that limit.
  const partition = { id: 'p1', a: [0, 3700], b: [10_000, 3700], t: 120 };
  const items = [
    { id: 'f1', kind: 'bed', x: 5000, y: 4760 },
    { id: 'f2', kind: 'bed', x: 2000, y: 6800, rot: 180 },
  ];
  const { levels } = houseOf({ levels: [{ walls: [...walls, partition], items }] });
  archStretch(levels, wallIn(levels[0], 'w2'), 4500);
  // The first bed hangs on the partition and stays with it. The second one goes with the back of
  // the house, by the 500 that w2 gets longer.
  expect(levels[0].items.map(({ y }) => y)).toEqual([4760, 7300]);
});

test('a typed length leaves no upper floor behind, whichever wall of the house or its garage it is typed for', () => {
  // The upper floor begins at x 3000 but shares its other three sides with the house below, so its
  // corner at 10,000, 8000 has to follow the ground floor exactly.
  const corners = (x0: number) => through(x0, 0, 10_000, 0, 10_000, 8000, x0, 8000);
  // The garage's fourth wall would lie on the house's w2, so `slice(0, 3)` below leaves it out and
  // the garage is closed by the house.
  const garage = wallsAround(through(10_000, 2000, 14_000, 2000, 14_000, 8000, 10_000, 8000));
  // The second value is how far the upper floor must move. Only the front of the house takes it
  // along; a garage that gets wider or deeper leaves it where it is.
  for (const [id, by] of [
    ['w1', [1000, 0]],
    ['gw2', [0, 0]],
    ['gw3', [0, 0]],
  ] as const) {
    const { levels } = houseOf({
      levels: [
        {
          walls: [
            ...wallsAround(corners(0)),
            ...garage.slice(0, 3).map((wall) => ({ ...wall, id: `g${wall.id}` })),
          ],
        },
        { walls: wallsAround(corners(3000)), items: [{ id: 'f1', kind: 'bed', x: 9900, y: 7900 }] },
      ],
    });
    // gw3 runs from the garage's outer corner to the house. Most of the house lies beyond its end
    // `b`, so its start moves instead, and gw2 with it.
    const wall = wallIn(levels[0], id);
    archStretch(levels, wall, archLen(wall) + 1000);
    // The front that ends in the house grows away from it.
    if (id === 'gw3') expect(wallIn(levels[0], 'gw2').a).toEqual([15_000, 2000]);
    const { walls, items } = levels[1] as Level;
    // The end `b` of the upper w2 is the corner beside the bed. Both must move by the same amount,
    // or the bed would leave its room.
    expect([walls[1]?.b, [items[0]?.x, items[0]?.y]], id).toEqual([
      [10_000 + by[0], 8000 + by[1]],
      [9900 + by[0], 7900 + by[1]],
    ]);
  }
});

test('a slanted wall that is made longer or is dragged leaves the others square', () => {
  const corners = through(0, 0, 8000, 0, 8000, 4000, 6000, 6000, 0, 6000);
  const walls = corners.map((a, at) => ({
    ...{ id: `w${at + 1}`, a: [...a], b: [...(corners[at + 1] ?? [0, 0])], t: 400, ext: true },
  }));
  const [level] = houseOf({ levels: [{ walls }] }).levels;
  const slanted = wallIn(level, 'w3');
  // Taken before the stretch, as archSlideOf looks at the walls that meet the slanted one where
  // they stand now.
  const slides = [slanted.a, slanted.b].map((end) => archSlideOf(level, slanted, end));
  expect(slides.map((slide) => roundTo(slide, 6))).toEqual([-1, 1]);
  // The wall goes from 2000 to 3000 times the root of 2. At 45 degrees that is 1000 along each
  // axis, so the push is done once towards smaller x and once towards larger y, and the end at
  // 8000, 4000 stays fixed.
  archStretch([level], slanted, 3000 * Math.SQRT2);
  expect(level.walls.map(({ a }) => a)).toEqual(
    through(-1000, 0, 8000, 0, 8000, 4000, 5000, 7000, -1000, 7000),
  );
});

test('a window of a wall that gets shorter stops at the wall beside it, not inside that', () => {
  const { levels } = starter();
  archStretch(levels, wallIn(levels[0], 'w1'), 7000);
  // The window's middle may come no nearer to the end than half of w2's thickness, 200, and half
  // its own width, 600. It stood at 8000 and is set back to 6200.
  expect(levels[0].openings.find(({ id }) => id === 'o3')?.at).toBe(7000 - 200 - 600);
});

test("beside a step of a hand's breadth in the front, a typed length moves the room with each piece of it", () => {
  // The two pieces of the front are 200 apart. With w2 at 5800 the limit is 5800 - 200 - 1 = 5599,
  // so the piece at 5600 still counts as beyond and the step keeps its size.
  const outline = (by: number) =>
    through(0, 0, 14_000, 0, 14_000, 5800 + by, 8400, 5800 + by, 8400, 5600 + by, 0, 5600 + by);
  // The room's corners at 5400 are short of that limit. They move because they lie on the face of
  // a wall that does, which is what wallAt looks for.
  const room = (by: number) =>
    through(200, 200, 13_800, 200, 13_800, 5600 + by, 8600, 5600 + by, 8600, 5400 + by, 200, 5400 + by);
  const house = houseOf({
    levels: [{ walls: wallsAround(outline(0)), rooms: [{ id: 'r1', pts: room(0) }] }],
  });
  const [level] = house.levels;
  archStretch(house.levels, wallIn(level, 'w2'), 6400);
  expect(level).toMatchObject({ walls: wallsAround(outline(600)), rooms: [{ pts: room(600) }] });
});

// The garage makes way only if the wall gets longer and the whole garage lies past its old end. At
// x 8500 it begins before w1's end at 10,000 and stays; at 11,000 it moves by 3000 with the longer
// wall, but does not follow a shorter one.
test.each([
  ['beside the end', 'w1', 500, [8500, 8000], [0, 0]],
  ['beside the end of a wall made shorter', 'w1', -500, [8500, 8000], [0, 0]],
  ['beyond a longer wall', 'w1', 3000, [11_000, 2000], [3000, 0]],
  ['beyond a shorter wall', 'w1', -3000, [11_000, 2000], [0, 0]],
  ['beside a partition', 'p1', 500, [11_000, 2000], [0, 0]],
] as const)('a garage that stands apart keeps its size %s', (_, id, by, [x, y], [dx, dy]) => {
  const partition = { t: 120, ext: false };
  // Drawn twice, at the old place and at the expected one, so that the rooms, openings, items and
  // stairs are compared along with the walls.
  const shed = (at: Pt) => ({
    walls: shedAt('g', ...at),
    rooms: [
      {
        id: 'r1',
        pts: through(at[0], at[1], at[0] + 4000, at[1], at[0] + 4000, at[1] + 5000, at[0], at[1] + 5000),
      },
    ],
    openings: [{ id: 'o1', wall: 'gw1', kind: 'window', at: 3000, w: 1200 }],
    items: [{ id: 'f1', kind: 'bed', x: at[0] + 3000, y: at[1] + 3000 }],
    stairs: [{ id: 's1', kind: 'straight', x: at[0] + 1500, y: at[1] + 1000 }],
  });
  const house = (width: number, depth: number) =>
    wallsAround(through(0, 0, width, 0, width, 4000, 6000, 4000, 6000, depth, 0, depth));
  const garage = shed([x, y]);
  const { levels } = houseOf({
    levels: [
      {
        ...garage,
        walls: [
          ...house(10_000, 7000),
          { id: 'p1', a: [3000, 0], b: [3000, 7000], ...partition },
          ...garage.walls,
        ],
      },
      { walls: [...house(10_000, 7000), ...garage.walls] },
    ],
  });
  const wall = wallIn(levels[0], id);
  archStretch(levels, wall, archLen(wall) + by);
  const after = shed([x + dx, y + dy]);
  expect(levels[0]).toMatchObject({ ...after, walls: expect.arrayContaining(after.walls) });
  expect(levels[1]?.walls).toEqual(expect.arrayContaining(after.walls));
  // p1 ends at two outer walls, which cannot make way within the house. So its new length makes
  // the house deeper, not wider.
  const [width, depth] = id === 'w1' ? [10_000 + by, 7000] : [10_000, 7000 + by];
  for (const level of levels) expect(level.walls).toEqual(expect.arrayContaining(house(width, depth)));
});

// Of the house's own 32,000 of walls only w2, 8000, lies beyond the end of w1. With the garage
// counted in it would be 36,000 of 60,000, more than half, and the wrong end would move.
test('beside a large garage, a house grows to the end that its wall was drawn to', () => {
  const house = (width: number) => wallsAround(through(0, 0, width, 0, width, 8000, 0, 8000));
  const garage = (x: number) =>
    wallsAround(through(x, 0, x + 7000, 0, x + 7000, 7000, x, 7000)).map((wall) => ({
      ...wall,
      id: `g${wall.id}`,
    }));
  const { levels } = houseOf({ levels: [{ walls: [...house(8000), ...garage(10_000)] }] });
  archStretch(levels, wallIn(levels[0], 'w1'), 11_000);
  expect(levels[0].walls).toEqual([...house(11_000), ...garage(13_000)]);
});

test('an upper floor that is set back on all sides goes with the house below', () => {
  const floors = (by: number) => [
    wallsAround(through(0, 0, 10_000 + by, 0, 10_000 + by, 8000, 0, 8000)),
    wallsAround(through(2000, 2000, 8000 + by, 2000, 8000 + by, 6000, 2000, 6000)),
  ];
  const partition: Wall = { id: 'p1', a: [0, 4000], b: [5000, 4000], t: 120, ext: false };
  const { levels } = houseOf({ levels: floors(0).map((walls) => ({ walls })) });
  // These objects are put in directly because houseOf builds new ones from text, and archStretch
  // needs the very wall that stands in the level.
  levels[0].walls.push(partition, { ...partition, id: 'p2', a: [5000, 0], b: [5000, 8000] });
  // No room would be left behind the other partition.
  archStretch(levels, partition, 9500);
  // p2 has 5000 behind it, but needs 4500 to move and 1200 for the room that is left. So the house
  // grows by 4500 instead, and the right side of the upper floor goes from 8000 to 12,500.
  expect(levels.map(({ walls }) => walls.filter(({ ext }) => ext))).toEqual(floors(4500));
});

test('the floors stay above each other where a thicker annex is made shorter', () => {
  const house = (depth: number) => wallsAround(through(0, 0, 11_000, 0, 11_000, depth, 0, depth), 300);
  const corners = through(11_000, 5000, 15_000, 5000, 15_000, 7700, 11_000, 7700);
  const annex = wallsAround(corners, 400)
    .slice(0, 3)
    .map((wall) => ({ ...wall, id: `a${wall.id}` }));
  // The house's back wall lies 2500 past the start of aw2. The limit is 2700 - 200 - 1 = 2499 with
  // the annex's thickness, but would be 2549 with the upper floor's own 300, so both floors must
  // use the same one.
  const { levels } = houseOf({ levels: [{ walls: [...house(7500), ...annex] }, { walls: house(7500) }] });
  archStretch(levels, wallIn(levels[0], 'aw2'), 2600);
  for (const level of levels) expect(level.walls.slice(0, 4)).toEqual(house(7500));
});

test('a garage that stands askew beside the house keeps its right angles', () => {
  const house = wallsAround(through(0, 0, 10_000, 0, 10_000, 8000, 0, 8000));
  // The sides follow a 3-4-5 triangle, so the corners are whole millimetres: a width of 1000 gives
  // a side of 5000, and 1200 gives 6000.
  const garage = (width: number) =>
    wallsAround(
      through(14_000, 0, 14_000 + 4 * width, 3 * width, 11_000 + 4 * width, 4000 + 3 * width, 11_000, 4000),
    );
  const { levels } = houseOf({
    levels: [{ walls: [...house, ...garage(1000).map((wall) => ({ ...wall, id: `g${wall.id}` }))] }],
  });
  // The push follows the main direction of the garage itself. Split along the axes of the house,
  // it would bend the garage's corners.
  archStretch(levels, wallIn(levels[0], 'gw1'), 6000);
  expect(levels[0].walls.map(({ a }) => a)).toEqual([...house, ...garage(1200)].map(({ a }) => a));
});
