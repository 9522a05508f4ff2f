/*
 * Checks the edits that users make to a house plan, and the snapping, stairs and layouts around
 * them, against hand-computed millimetres. Most tests build a small house, run the edit on its
 * level and read the same objects again, because edits change a level in place. Drags follow the
 * order that the editor needs: steps are added first, then the references are collected, then the
 * points are shifted, and flat walls are dropped last. Where an untouched house is needed for
 * comparison, a new one is built.
 */
import { expect, test } from 'vitest';
import { through } from './drawings/figure.ts';
import {
  archAddItem,
  archAddOpening,
  archAddRadiators,
  archAddSteps,
  archDraftAngle,
  archDropFlatWalls,
  archHoldOpenings,
  archHouseShift,
  archNewId,
  archRefs,
  archRemove,
  archShift,
  archSlideOf,
  archStackOn,
  archStretch,
  archThicken,
  archWallRefs,
} from './edits.ts';
import { archAlong, archArea, archLen, placedOpenings, roundTo, sizeOf } from './geometry.ts';
import {
  archFaceCorners,
  archGridSpec,
  archRoomCorners,
  archRulerSpec,
  archSnap,
  archSnapStep,
  archToGrid,
} from './grid.ts';
import { archLayoutAdd, archLayoutDrop, archLayoutPick, archStackLevel } from './layouts.ts';
import type { Level, Pt, Wall } from './model.ts';
import { archNewStair, archStairArrow, archStairParts, archStairSteps } from './stairs.ts';
import { houseOf, starter, uShaped, wallsAround } from './testing/houses.ts';

/**
 * Hands out the level's own wall, not a copy, so a test sees later edits in it. The cast hides a
 * missing id, which would show up as an error further on.
 */
const wallIn = (level: Level, id: string) => level.walls.find((wall) => wall.id === id) as Wall;
/**
 * Where each opening stands on the ground, by id. Its `at` alone wouldn't do: it counts from the
 * wall's start, so it has to change when that start moves and the opening stays.
 */
const onGround = (level: Level) =>
  Object.fromEntries(
    placedOpenings(level).map(({ opening, wall }) => [opening.id, archAlong(wall, opening.at)]),
  );

test('a dragged outer wall takes the partition and the rooms along, and other openings stay where they are', () => {
  const [level] = starter().levels;
  const before = onGround(level);
  const refs = archWallRefs(level, wallIn(level, 'w2'));
  const settle = archHoldOpenings(level, refs);
  // Both shifts count from where the points were at first, so the second one undoes the first, and
  // the wall ends up 1000 to the right. At -9000 the front is only 1000 long and its openings are
  // squeezed together; they must find their old places again.
  for (const dx of [-9000, 1000]) {
    archShift(refs, dx, 0);
    settle();
  }
  // Only the end in the dragged wall moves, from 15000 to 16000. The other one stays at the
  // partition.
  expect(wallIn(level, 'w6')).toMatchObject({ a: [11_000, 10_000], b: [16_000, 10_000] });
  expect(level.rooms.map(({ pts }) => archArea(pts))).toEqual([5700 * 7600, 4700 * 3740, 4700 * 3740]);
  // Opening o4 is in the dragged wall itself, which moves whole, so it goes along.
  expect(onGround(level)).toEqual({ ...before, o4: [16_000, 12_000] });
});

// The partition is torn off the outer walls that it ends in. Wall w6 begins at it, so that end
// goes from 11000 to 10000, and the rooms on its two sides lose and gain 1000 of width.
test('a dragged partition takes along the rooms beside it and what ends in it, but no outer wall', () => {
  const [level] = starter().levels;
  archShift(archWallRefs(level, wallIn(level, 'w5')), -1000, 0);
  expect(level.walls.slice(0, 4)).toEqual(starter().levels[0].walls.slice(0, 4));
  expect(wallIn(level, 'w6')).toMatchObject({ a: [10_000, 10_000], b: [15_000, 10_000] });
  expect(level.rooms.map(({ pts }) => archArea(pts))).toEqual([4700 * 7600, 4700 * 3740, 4700 * 3740]);
});

test('a garage is dragged beside the house, and nothing behind their common wall follows', () => {
  const [level] = starter().levels;
  // Only three walls are added, since the house's own side wall closes the garage. Its front meets
  // that wall at 15000, 10000, just where the partition w6 ends from the other side.
  const garage = through(15_000, 10_000, 19_000, 10_000, 19_000, 14_000, 15_000, 14_000);
  level.walls.push(
    ...wallsAround(garage)
      .slice(0, 3)
      .map((wall) => ({ ...wall, id: `g${wall.id}` })),
  );
  const [house] = starter().levels;
  // The corner lies in the middle of the side wall, so what is behind that wall must not follow,
  // neither w6 nor the room corners.
  archShift(archWallRefs(level, wallIn(level, 'gw1')), 0, -1000);
  expect(wallIn(level, 'gw1')).toMatchObject({ a: [15_000, 9000], b: [19_000, 9000] });
  expect([level.walls.slice(0, 6), level.rooms]).toEqual([house.walls, house.rooms]);

  // The house's own front goes forward: its side wall gets longer, and needs no step beside it.
  const front = wallIn(level, 'w3');
  // The garage's wall gw3 goes straight on from the front, so a wall without length is put at
  // their corner. The drag pulls it out to 1000, but by then it lies within the longer side wall
  // and is dropped again: 6 + 3 walls remain.
  archAddSteps(level, front);
  archShift(archWallRefs(level, front), 0, 1000);
  archDropFlatWalls(level);
  expect([level.walls.length, wallIn(level, 'w2').b, wallIn(level, 'gw3').b]).toEqual([
    9,
    [15_000, 15_000],
    [15_000, 14_000],
  ]);
});

// With a step the outline has a short wall w4 of its own and the dragged one is w5. Without it the
// dragged wall is w4, and archAddSteps has to make the short one, which gets the next free id, w6.
// Either way there are six walls at the end.
test.each([-400, -200, 0, 200, 400])('a wall %i mm off the line of the next one is dragged alone', (step) => {
  const y = 6000 + step;
  const outline = through(0, 0, 9000, 0, 9000, 6000, 5000, 6000, ...(step ? [5000, y] : []), 0, y);
  // At -200 the second room's corner at 5200, 5800 is just 200 from the end of the dragged wall,
  // near enough to be caught. It must stay, because it is on the face of w3.
  const rooms = [
    { id: 'r1', pts: through(200, 200, 4800, 200, 4800, y - 200, 200, y - 200) },
    { id: 'r2', pts: through(5200, 200, 8800, 200, 8800, 5800, 5200, 5800) },
  ];
  const [level] = houseOf({ levels: [{ walls: wallsAround(outline), rooms }] }).levels;
  const dragged = wallIn(level, step ? 'w5' : 'w4');
  archAddSteps(level, dragged);
  archShift(archWallRefs(level, dragged), 0, 1000);
  expect([dragged.a, dragged.b]).toEqual(through(5000, y + 1000, 0, y + 1000));
  expect([wallIn(level, 'w3').b, level.walls.length]).toEqual([[5000, 6000], 6]);
  // The step keeps its start at the corner of the wall that stays, and only its other end goes
  // along.
  expect(wallIn(level, step ? 'w4' : 'w6')).toMatchObject({
    a: [5000, 6000],
    b: [5000, y + 1000],
    ext: true,
  });
  expect(level.rooms.map(({ pts }) => [pts[2]?.[1], pts[3]?.[1]])).toEqual([
    [y + 800, y + 800],
    [5800, 5800],
  ]);
});

test('on the plot the house moves with all that is in it, and trees stay', () => {
  const house = starter();
  archStackLevel(house, String);
  const [ground, upper] = house.levels as [Level, Level];
  // Both stand at the same point, so only their kind can make the difference: a tree belongs to
  // the plot, a sofa to the house.
  for (const kind of ['sofa', 'tree'] as const) archAddItem(ground, kind, [8000, 9000]);
  const areas = ground.rooms.map(({ pts }) => archArea(pts));
  archHouseShift(house.levels)(-1000, 500);
  expect([ground, upper].map((level) => wallIn(level, 'w1').a)).toEqual([
    [4000, 6500],
    [4000, 6500],
  ]);
  expect(ground.items.map(({ x, y }) => [x, y])).toEqual([
    [7000, 9500],
    [8000, 9000],
  ]);
  expect(ground.rooms.map(({ pts }) => archArea(pts))).toEqual(areas);
});

test('outer walls carry those that stand on them, and nothing below', () => {
  const house = starter();
  for (let n = 0; n < 2; n++) archStackLevel(house, String);
  const [ground, upper, top] = house.levels as [Level, Level, Level];
  const ids = (level: Level, id: string) =>
    archStackOn(house.levels, wallIn(level, id)).map(({ level: own, wall }) => `${own.id} ${wall.id}`);
  // The list starts at the wall's own floor and goes up, never down. A partition carries nothing,
  // so w5 is alone.
  expect([ids(ground, 'w2'), ids(upper, 'w2'), ids(ground, 'w5')]).toEqual([
    ['l1 w2', 'l2 w2', 'l3 w2'],
    ['l2 w2', 'l3 w2'],
    ['l1 w5'],
  ]);
  // The wall on the middle floor no longer stands on the lowest one. The search ends at the first
  // floor without a match, so the top wall isn't found from the ground either, though it is still
  // right above.
  archShift(archWallRefs(upper, wallIn(upper, 'w2')), -1000, 0);
  expect([ids(ground, 'w2'), ids(top, 'w2')]).toEqual([['l1 w2'], ['l3 w2']]);
});

test('a typed length stretches the house, and even a very short wall', () => {
  const [level] = starter().levels;
  const before = onGround(level);
  archStretch([level], wallIn(level, 'w1'), 12_000);
  // Everything beyond the end of w1 goes 2000 to the right: w1, w3 and w6 get longer, and the
  // upright walls keep their 8000.
  expect(level.walls.map(archLen)).toEqual([12_000, 8000, 12_000, 8000, 8000, 6000]);
  expect(onGround(level)).toEqual({ ...before, o4: [17_000, 12_000] });
  // The stub is shorter than the usual tolerance of half the thickest wall, 201. Without the cap
  // at its length less 0.5, its start would count as beyond its end, and the whole stub would move
  // instead of growing.
  const stub: Wall = { id: 'w9', a: [0, 0], b: [0, -150], t: 100, ext: false };
  level.walls.push(stub);
  archStretch([level], stub, 900);
  expect([stub.a, stub.b]).toEqual([
    [0, 0],
    [0, -900],
  ]);
});

test('a typed length leaves no upper floor behind, whichever wall of the house or its garage it is typed for', () => {
  // The upper floor begins at 3000 and so covers only a part of the ground floor, but both share
  // the corner at 10000, 8000 that the test watches.
  const corners = (x0: number) => through(x0, 0, 10_000, 0, 10_000, 8000, x0, 8000);
  const garage = wallsAround(through(10_000, 2000, 14_000, 2000, 14_000, 8000, 10_000, 8000));
  // For each wall, how far the upper floor must move. For gw3 that is nothing: it ends in the
  // house, whose walls are 36000 of the 50000 of outer wall and lie beyond that end, so the
  // garage's far side moves instead.
  for (const [id, by] of [
    ['w1', [1000, 0]],
    ['gw2', [0, 1000]],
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
    const wall = wallIn(levels[0], id);
    archStretch(levels, wall, archLen(wall) + 1000);
    // The front that ends in the house grows away from it.
    if (id === 'gw3') expect(wallIn(levels[0], 'gw2').a).toEqual([15_000, 2000]);
    const { walls, items } = levels[1] as Level;
    expect([walls[1]?.b, [items[0]?.x, items[0]?.y]], id).toEqual([
      [10_000 + by[0], 8000 + by[1]],
      [9900 + by[0], 7900 + by[1]],
    ]);
  }
});

test('the rooms beside a wall give way when it gets thicker', () => {
  const [level] = starter().levels;
  // From 400 to 600 each face moves by 100, so the rooms along w1 lose 100 of depth. From 200 to
  // 100 each face of w5 goes back by 50, and the rooms beside it gain that in width. The third
  // room doesn't touch w1 and keeps its 3740.
  archThicken(level, wallIn(level, 'w1'), 600);
  archThicken(level, wallIn(level, 'w5'), 100);
  expect(level.rooms.map(({ pts }) => archArea(pts))).toEqual([5750 * 7500, 3750 * 3640, 3750 * 3740]);
});

test('a slanted wall that is made longer or is dragged leaves the others square', () => {
  const corners = through(0, 0, 8000, 0, 8000, 4000, 6000, 6000, 0, 6000);
  // The last wall closes the outline at 0, 0, so the corners have to begin there. Each end is a
  // copy, as edits write into the points.
  const walls = corners.map((a, at) => ({
    ...{ id: `w${at + 1}`, a: [...a], b: [...(corners[at + 1] ?? [0, 0])], t: 400, ext: true },
  }));
  const [level] = houseOf({ levels: [{ walls }] }).levels;
  const slanted = wallIn(level, 'w3');
  const slides = [slanted.a, slanted.b].map((end) => archSlideOf(level, slanted, end));
  // The wall runs at 45 degrees, so an end slides 1 mm along it for each 1 mm across. The signs
  // differ because one neighbour is upright and the other level.
  expect(slides.map((slide) => roundTo(slide, 6))).toEqual([-1, 1]);
  // Its length grows from 2000 to 3000 times the root of 2, which is 1000 along each axis. The
  // house is pushed by that to the left and then down, so no other wall slants.
  archStretch([level], slanted, 3000 * Math.SQRT2);
  expect(level.walls.map(({ a }) => a)).toEqual(
    through(-1000, 0, 8000, 0, 8000, 4000, 5000, 7000, -1000, 7000),
  );
});

test('a window of a wall that gets shorter stops at the wall beside it, not inside that', () => {
  const { levels } = starter();
  archStretch(levels, wallIn(levels[0], 'w1'), 7000);
  // The end of the wall, less half the 400 of the wall beside it, less half the window's 1200.
  expect(levels[0].openings.find(({ id }) => id === 'o3')?.at).toBe(7000 - 200 - 600);
});

test('windows stay in a wall that gets shorter beside a slanted one', () => {
  const walls = wallsAround(through(0, 0, 8000, 0, 8000, 6000, 2000, 6000, 0, 4000));
  const openings = [2000, 5200].map((at, n) => ({ id: `o${n}`, wall: 'w3', kind: 'window', at, w: 1200 }));
  const [level] = houseOf({ levels: [{ walls, openings }] }).levels;
  const wall = wallIn(level, 'w3');
  const settle = archHoldOpenings(level, archRefs([wall.a, wall.b]));
  // Writes into the wall's own points and doesn't replace them, since archHoldOpenings recognises
  // moving ends by identity.
  const drag = (a: Pt, b: Pt) => {
    Object.assign(wall.a, a);
    Object.assign(wall.b, b);
    settle();
    return level.openings.map(({ at }) => at);
  };
  // The wall is now 5000 long, so the second window can stand at 5000 - 200 - 600 = 4200 at most.
  // When the wall is back, it returns to 5200, as it is placed from where it stood at first.
  expect(drag([8000, 7000], [3000, 7000])).toEqual([2000, 4200]);
  expect(drag([8000, 6000], [2000, 6000])).toEqual([2000, 5200]);
  // Its start may be the end that slides.
  expect(drag([7000, 6000], [2000, 6000])).toEqual([1000, 4200]);
});

// The catch ends at half the wall's thickness plus 500, so 550 is near enough and 600 isn't. A
// window of 1200 needs a wall of 1400, and there it can't stand nearer to the start than 600, half
// its width. The 2004 is rounded to tens.
test.each([
  [5000, 'door', [2004, 550], 2000],
  [5000, 'door', [2000, 600], 'needWall'],
  [1300, 'window', [0, 0], 'wallShort'],
  [1400, 'window', [0, 0], 600],
] as const)('on a wall of %i a %s at %j', (length, kind, p, expected) => {
  const [level] = houseOf({ levels: [{ walls: [{ id: 'w1', a: [0, 0], b: [length, 0] }] }] }).levels;
  const added = archAddOpening(level, kind, [...p]);
  expect(typeof added === 'string' ? added : added.at).toBe(expected);
});

test('a door goes beside the window that is in its place, and nowhere when the wall is full', () => {
  const walls = [{ id: 'w1', a: [0, 0], b: [4000, 0] }];
  const openings = [{ id: 'o1', wall: 'w1', kind: 'window', at: 1600, w: 1200 }];
  const [level] = houseOf({ levels: [{ walls, openings }] }).levels;
  // The calls share one level, so each door is in the way of the next. Beside the window a door's
  // middle is (900 + 1200) / 2 + 100 = 1150 from 1600, which gives 450 and 2750. For the third, a
  // place beside the second door would be at 3750, beyond the last possible 3550.
  expect([1300, 1700, 3400, 0].map((x) => archAddOpening(level, 'door', [x, 0]))).toMatchObject([
    { at: 450 },
    { at: 2750 },
    'wallShort',
    'wallShort',
  ]);
});

test('a wall is deleted with its openings, and the highest id is given again', () => {
  const [level] = starter().levels;
  archRemove(level, 'wall', 'w5');
  // New ids follow the highest number that is left. Wall w6 remains, so w7 is next, but o6 is free
  // again because its wall was deleted. An empty list begins with 1.
  expect([
    archNewId(level, 'wall'),
    archNewId(level, 'open'),
    archNewId(level, 'item'),
    level.rooms.length,
  ]).toEqual(['w7', 'o6', 'f1', 3]);
});

test('radiators stand indoors with their backs to the wall, once', () => {
  const [level] = starter().levels;
  // The second call finds a radiator within 600 of every place and adds none.
  expect([archAddRadiators(level), archAddRadiators(level)]).toEqual([4, 0]);
  // The first centre is 125 off the inner face: 6000 + 200 + 125 = 6325. Widths are rounded to
  // hundreds and end at 1600.
  expect(level.items).toMatchObject([
    { x: 8000, y: 6325, w: 1600, rot: 0 },
    {},
    { x: 14_675, w: 1200, rot: 90 },
    { rot: 270 },
  ]);
  const [yard] = uShaped().levels;
  archAddRadiators(yard);
  expect(yard.items).toMatchObject([{ x: 8325, y: 7000, rot: 270 }]);
  const [withTerrace] = starter().levels;
  // A window down to the floor leaves no place for a radiator.
  Object.assign(withTerrace.openings[1] ?? {}, { sill: 0 });
  expect(archAddRadiators(withTerrace)).toBe(3);
});

// Without a start the corner within reach wins, else the grid of 50. With one, the segment keeps
// to a direction: 1414 on both axes is a length of 2000 on the diagonal. The last two cases also
// line up with the corner's x of 9000.
test.each<[Pt, Pt | undefined, Pt]>([
  [[9060, 5060], undefined, [9000, 5000]],
  [[1234, 567], undefined, [1250, 550]],
  [
    [1532, 1286],
    [0, 0],
    [1414, 1414],
  ],
  [
    [8950, 30],
    [0, 0],
    [9000, 0],
  ],
  [
    [8950, 8950],
    [0, 0],
    [9000, 9000],
  ],
])('the pointer at %j, coming from %j, snaps to %j', (p, from, expected) => {
  expect(archSnap([[9000, 5000]], { k: 8, feet: false }, p, from).p).toEqual(expected);
});

// At 22 mm to a screen point both faces of a wall of 200 mm, or of 120 mm, lie within reach.
test.each<[Pt, Pt]>([
  [
    [9000, 9600],
    [9000, 9600],
  ],
  [
    [9010, 9420],
    [9000, 9400],
  ],
  [
    [10_540, 7000],
    [10_560, 7000],
  ],
])("a room that begins at %j, along a wall, keeps to that wall's nearer face", (p, expected) => {
  // The two faces of each wall are 120 or 200 apart here. The pointer at 10540 is 20 from one face
  // and 100 from the other, so it must get 10560.
  const corners = through(10_440, 9400, 10_560, 9400, 14_300, 9600, 3700, 9600);
  expect(archSnap(corners, { k: 22, feet: false }, p).p).toEqual(expected);
});

test("the corners of the walls' faces hold those of every room, also where a partition meets the middle of a wall", () => {
  const [{ walls, rooms }] = starter().levels;
  expect(archFaceCorners(walls)).toEqual(expect.arrayContaining(rooms.flatMap(({ pts }) => pts)));
  const apart = { ...(walls[0] as Wall), a: [20_000, 0] as Pt, b: [20_000, 3000] as Pt };
  // Walls that don't meet have no corner between their faces.
  expect(archFaceCorners([walls[0] as Wall, apart])).toEqual([]);
  // No room turns in the middle of a joint, only at the end of a wall that meets no other.
  expect(archRoomCorners(walls)).toEqual(archFaceCorners(walls));
  expect(archRoomCorners([walls[0] as Wall, apart])).toContain(apart.b);
});

test('a room in the arm of an L finds the corner of its partitions, and one around the bend that of the outer walls', () => {
  const outer = wallsAround(through(0, 0, 10_000, 0, 10_000, 6000, 5000, 6000, 5000, 11_000, 0, 11_000));
  // Both lie diagonally inside the bend at 5000, 6000: by 200, half an outer wall, and by 60, half
  // a partition of 120.
  const [thick, thin] = [
    [4800, 5800],
    [4940, 5940],
  ];
  expect(archFaceCorners(outer)).toContainEqual(thick);
  const partitions = [
    [5000, 0],
    [0, 6000],
  ].map((a, n) => ({ id: `p${n}`, a, b: [5000, 6000], t: 120, ext: false }));
  const corners = archFaceCorners([...outer, ...(partitions as Wall[])]);
  expect(corners).toContainEqual(thin);
  // The partitions carry the lines of the outer walls on through the bend, so no room can turn at
  // the thick corner any more.
  expect(corners).not.toContainEqual(thick);
});

test('grid, snap and rulers follow the zoom and the unit', () => {
  const at = (k: number, feet = false) => [
    archGridSpec({ k, feet }),
    archSnapStep({ k, feet }),
    archRulerSpec({ k, feet }),
  ];
  expect(at(10)).toEqual([[50, 2, 10], 50, { tick: 100, every: 10, decimals: 0 }]);
  expect(at(2)).toEqual([[10, 5, 10], 10, { tick: 50, every: 5, decimals: 2 }]);
  // In feet the steps are multiples of 152.4 mm, half a foot.
  expect(at(20, true)).toEqual([[152.4, 2, 10], 152.4, { tick: 152.4, every: 10, decimals: 0 }]);
  // A value halfway between two lines goes to the higher one, also below zero.
  expect([archToGrid(-50, 100), archToGrid(50, 100)]).toEqual([0, 100]);
  // The last corner is at 5, 0. Going straight on counts as 180 degrees, and going back over the
  // first segment as 0.
  expect(through(9, 0, 5, 5, 0, 0).map((to) => archDraftAngle(through(0, 0, 5, 0), to))).toEqual([
    180, 90, 0,
  ]);
});

test('stairs suit the storey', () => {
  const [level] = starter().levels;
  const shape = (kind: 'straight' | 'l' | 'u' | 'spiral', rot: 0 | 90 = 0) => {
    const stair = { ...archNewStair('s1', kind, level, [0, 0], 100), rot };
    const { steps, box } = archStairParts(stair, archStairSteps(level));
    // Whatever the shape or the turn, the box must begin at the stair's own x and y, so turning
    // doesn't push it off its place.
    expect([steps.length, box.x0, box.y0]).toEqual([17, stair.x, stair.y]);
    return { size: sizeOf(box).map(Math.round), arrow: archStairArrow(stair, steps) };
  };
  // A straight flight is 17 steps of 280, and a quarter turn swaps its sides. The U is two flights
  // of 1000 side by side with 100 between them.
  expect([shape('straight'), shape('straight', 90), shape('l'), shape('u')].map(({ size }) => size)).toEqual([
    [4760, 1000],
    [1000, 4760],
    [3520, 3520],
    [3520, 2100],
  ]);
  expect(shape('spiral').size[0]).toBeGreaterThan(1780);
  const [tip, barb] = shape('u').arrow.slice(-2) as [Pt, Pt];
  // The barb lies to the right of the tip, so the arrow of a U points back to the left, as its
  // second flight does.
  expect(barb[0] - tip[0]).toBe(150);
});

test('storeys are stacked and layouts change places', () => {
  const house = starter();
  const named = (n: number) => `No ${n}`;
  archStackLevel(house, named);
  const upper = house.levels[1] as Level;
  // The new floor takes over the four outer walls and the openings in them, with the same ids, but
  // no partitions.
  expect([upper.id, upper.walls.length, upper.openings.map(({ id }) => id).join()]).toEqual([
    'l2',
    4,
    'o2,o3,o4,o5',
  ]);
  // A stretch works from the wall's own floor upwards, so the ground floor must equal a new one.
  archStretch(house.levels, wallIn(upper, 'w1'), 7000);
  expect(house.levels[0]).toEqual(starter().levels[0]);
  // The next id follows the highest number, not the count of floors, else it would be l3 twice.
  upper.id = 'l3';
  archStackLevel(house, named);
  expect(house.levels[2]?.id).toBe('l4');

  const names = () => [house.layoutName, ...(house.alts ?? []).map(({ name }) => name)].join();
  archLayoutAdd(house, named);
  archLayoutAdd(house, named);
  // The current layout comes first. Each new one takes that place with a single empty level, and
  // the one before it joins the others.
  expect([names(), house.levels.length, house.levels[0].walls]).toEqual(['No 3,No 1,No 2', 1, []]);
  // The picked layout and the current one change places, and the three storeys come back with it.
  archLayoutPick(house, 0, named);
  expect([names(), house.levels.length]).toEqual(['No 1,No 3,No 2', 3]);
  // The entries are evaluated in order, so the names are read after all three drops. The last
  // layout can't go, so it is cleared and keeps its name.
  expect([archLayoutDrop(house), archLayoutDrop(house), archLayoutDrop(house), names(), house.alts]).toEqual([
    'dropped',
    'dropped',
    'cleared',
    'No 2',
    undefined,
  ]);
});
