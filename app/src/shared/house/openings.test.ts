/*
 * Checks where doors and windows end up when they are added, slid or widened, or when their wall
 * changes under them. An opening's place, at, is the distance of its middle from the wall's start,
 * so it can change although the opening itself stays put. The drags take archHoldOpenings before
 * the wall moves and call the function that it returns after each move, and going back must
 * restore the first places and widths.
 */
import { expect, test } from 'vitest';
import { archTakeWall } from './drag-wall.ts';
import { through } from './drawings/figure.ts';
import type { Opening, Pt } from './model.ts';
import { archRefs, archShift, archWallRefs } from './move.ts';
import { archAddOpening, archHoldOpenings, archSlide, archWiden } from './openings.ts';
import { archStretch } from './stretch.ts';
import { houseOf, wallIn, wallsAround } from './testing/houses.ts';

test('windows stay in a wall that gets shorter beside a slanted one', () => {
  const walls = wallsAround(through(0, 0, 8000, 0, 8000, 6000, 2000, 6000, 0, 4000));
  const openings = [2000, 5200].map((at, n) => ({ id: `o${n}`, wall: 'w3', kind: 'window', at, w: 1200 }));
  const [level] = houseOf({ levels: [{ walls, openings }] }).levels;
  const wall = wallIn(level, 'w3');
  const settle = archHoldOpenings(level, archRefs([wall.a, wall.b]));
  const drag = (a: Pt, b: Pt) => {
    // The new coordinates are written into the existing points, because the refs given to
    // archHoldOpenings hold these same arrays.
    Object.assign(wall.a, a);
    Object.assign(wall.b, b);
    settle();
    return level.openings.map(({ at }) => at);
  };
  // The wall is 5000 long now instead of 6000, so the second window moves from 5200 to 4200 and
  // keeps 800 mm from its middle to the end. The next drag gives 5200 again, so places are worked
  // out from the remembered ones, not from the last result.
  expect(drag([8000, 7000], [3000, 7000])).toEqual([2000, 4200]);
  expect(drag([8000, 6000], [2000, 6000])).toEqual([2000, 5200]);
  // Its start may be the end that slides.
  expect(drag([7000, 6000], [2000, 6000])).toEqual([1000, 4200]);
});

test.each([
  [5000, 'door', [2004, 550], 2000],
  [5000, 'door', [2000, 600], 'needWall'],
  [500, 'window', [0, 0], 'wallShort'],
  [1400, 'window', [0, 0], 600],
] as const)('on a wall of %i a %s at %j', (length, kind, p, expected) => {
  const [level] = houseOf({ levels: [{ walls: [{ id: 'w1', a: [0, 0], b: [length, 0] }] }] }).levels;
  const added = archAddOpening(level, kind, [...p]);
  // The answer is either the new opening or a string that tells why there is none. A window asked
  // for at the very start of a 1400 mm wall is moved in to 600.
  expect(typeof added === 'string' ? added : added.at).toBe(expected);
});

test('the slanting side of a bay takes a window that is as narrow as the side, and no wider than it is inside', () => {
  const outline = through(0, 0, 8000, 0, 8000, 6000, 5000, 6000, 4300, 7212, 2300, 7212, 1600, 6000, 0, 6000);
  const walls = wallsAround(outline).map((wall) => ({ ...wall, t: 400 }));
  const [level] = houseOf({ levels: [{ walls }] }).levels;
  // The side from (5000, 6000) to (4300, 7212) is about 1400 long, so a window in its middle is at
  // 700.
  expect(archAddOpening(level, 'window', [4650, 6606])).toMatchObject({ wall: 'w4', w: 900, at: 700 });
});

test('a door goes beside the window that is in its place, and nowhere when the wall is full', () => {
  const walls = [{ id: 'w1', a: [0, 0], b: [4000, 0] }];
  const openings = [{ id: 'o1', wall: 'w1', kind: 'window', at: 1600, w: 1200 }];
  const [level] = houseOf({ levels: [{ walls, openings }] }).levels;
  // The doors are added to the same level one after the other, so each finds the earlier ones in
  // place. The window covers 1000 to 2200: 1300 is nearer to its left end and 1700 to its right
  // one. After these two, no gap is wide enough.
  expect([1300, 1700, 3400, 0].map((x) => archAddOpening(level, 'door', [x, 0]))).toMatchObject([
    { at: 450 },
    { at: 2750 },
    'wallShort',
    'wallShort',
  ]);
});

test('windows that a shorter wall or a hand brings together stand side by side, not on each other', () => {
  const walls = wallsAround(through(0, 0, 10_000, 0, 10_000, 8000, 0, 8000));
  const openings = [2000, 6500, 8000].map((at, n) => ({
    id: `o${n}`,
    wall: 'w1',
    kind: 'window',
    at,
    w: 1200,
  }));
  const { levels } = houseOf({ levels: [{ walls, openings }] });
  const wall = wallIn(levels[0], 'w1');
  const places = () => levels[0].openings.map(({ at }) => at);
  archStretch(levels, wall, 6000);
  // The last window keeps 800 mm from its middle to the new end, and the one before it stands 1300
  // further back: its width of 1200 and 100 between the two.
  expect(places()).toEqual([2000, 3900, 5200]);
  archSlide(levels[0], wall, levels[0].openings[0] as Opening)(4000);
  // The slide to 4000 stops at the same distance from the next window, 3900 - 1300 = 2600, and
  // doesn't push that one.
  expect(places()).toEqual([2600, 3900, 5200]);
});

test('windows stand side by side where the room between them is gone', () => {
  const walls = [
    ...wallsAround(through(0, 0, 10_000, 0, 10_000, 8000, 0, 8000)),
    { id: 'p1', a: [0, 3000], b: [10_000, 3000], t: 120 },
    { id: 'p2', a: [5000, 0], b: [5000, 3000], t: 120 },
  ];
  const openings = [4400, 6500].map((at, n) => ({ id: `o${n}`, wall: 'w4', kind: 'window', at, w: 1200 }));
  const { levels } = houseOf({ levels: [{ walls, openings }] });
  // Only 1000 mm are left between p1 and w1, less than the 1200 of the window there. So the test
  // asks only that the two middles are at least one width apart.
  archStretch(levels, wallIn(levels[0], 'p2'), 1000);
  const [one, other] = levels[0].openings.map(({ at }) => at) as Pt;
  expect(Math.abs(one - other)).toBeGreaterThanOrEqual(1200);
});

test('openings get narrower in a wall that is too short for them, and are as before when it is long again', () => {
  const walls = wallsAround(through(0, 0, 10_000, 0, 10_000, 8000, 0, 8000));
  const openings = [1500, 5000].map((at, n) => ({ id: `o${n}`, wall: 'w1', kind: 'window', at, w: 1500 }));
  const [level] = houseOf({ levels: [{ walls, openings }] }).levels;
  const refs = archWallRefs(level, wallIn(level, 'w2'));
  const settle = archHoldOpenings(level, refs);
  const drag = (by: number) => {
    archShift(refs, by, 0);
    settle();
    return level.openings.map(({ at, w }) => [at - w / 2, at + w / 2]);
  };
  // A drag by nothing settles the openings too, so the last drag is compared with a settled state.
  const before = drag(0);
  // Between the other walls' faces 2 m are left.
  expect(drag(-7600)).toEqual([
    [216, 1176],
    [1240, 2200],
  ]);
  expect(drag(0)).toEqual(before);
});

// The window grows evenly around its middle at 2000. The other one begins at 4000 and the wall at
// 0, so 2000 to each side, 4000 in all, is the most that it can get.
test.each([
  [4500, 4000, 2000],
  [900, 900, 2000],
])('a window for which %i mm are typed beside another one gets %i wide', (typed, width, at) => {
  const walls = [{ id: 'w1', a: [0, 0], b: [6000, 0] }];
  const openings = [2000, 4600].map((place, n) => ({
    ...{ id: `o${n}`, wall: 'w1', kind: 'window', at: place, w: 1200 },
  }));
  const [level] = houseOf({ levels: [{ walls, openings }] }).levels;
  const [first] = level.openings as [Opening];
  archWiden(level, wallIn(level, 'w1'), first, typed);
  expect(first).toMatchObject({ w: width, at });
});

test('a door in a partition keeps out of the outer wall that is dragged to it, and out of the one beside it', () => {
  const walls = wallsAround(through(0, 0, 10_000, 0, 10_000, 8000, 0, 8000));
  const partition = { id: 'p1', a: [4000, 0], b: [4000, 8000], t: 120 };
  const openings = [{ id: 'o1', wall: 'p1', kind: 'door', at: 1200, w: 900 }];
  const [level] = houseOf({ levels: [{ walls: [...walls, partition], openings }] }).levels;
  const [host, [door]] = [wallIn(level, 'p1'), level.openings as [Opening]];
  const refs = archWallRefs(level, wallIn(level, 'w1'));
  const settle = archHoldOpenings(level, refs);
  archShift(refs, 0, 1000);
  settle();
  const pushed = door.at;
  archSlide(level, host, door)(9000);
  // Half the door is 450 and 200 stay free at each end. The partition is 7000 long after the drag,
  // so the door can be from 650 to 6350.
  expect([pushed, door.at]).toEqual([650, 6350]);
});

test('a partition that is dragged past the doors beside it pushes them along, so that each room keeps its own', () => {
  const walls = [
    ...wallsAround(through(0, 0, 10_000, 0, 10_000, 8000, 0, 8000)),
    { id: 'hall', a: [0, 5000], b: [10_000, 5000], t: 120 },
    { id: 'p1', a: [4000, 0], b: [4000, 5000], t: 100 },
  ];
  const openings = [3000, 5000, 6000, 9000].map((at, n) => ({
    id: `o${n}`,
    wall: 'hall',
    kind: 'door',
    at,
    w: 900,
  }));
  const { levels } = houseOf({ levels: [{ walls, openings }] });
  const { move } = archTakeWall(levels, wallIn(levels[0], 'p1'));
  const places = (across: number) => {
    move(across);
    return levels[0].openings.map(({ at }) => at);
  };
  // Its normal points west.
  expect([places(-1500), places(2000), places(0)]).toEqual([
    [3000, 6000, 7000, 9000],
    [1500, 5000, 6000, 9000],
    [3000, 5000, 6000, 9000],
  ]);
});

test('a new window comes down under the ceiling of a low floor', () => {
  const [level] = houseOf({
    levels: [{ height: 2100, walls: [{ id: 'w1', a: [0, 0], b: [5000, 0] }] }],
  }).levels;
  // The sill and the height add up to the 2100 mm of the floor, so the window ends right at the
  // ceiling.
  expect(archAddOpening(level, 'window', [2000, 0])).toMatchObject({ sill: 700, h: 1400 });
});
