/*
 * Checks how room outlines react when rooms are outlined, partitions drawn and walls taken away.
 * Tests build a level with `starter()` or `houseOf()` and the calls change it in place, so later
 * expectations in a test rest on its earlier calls. Adding a wall does not part a room:
 * `archDivideRooms` does so afterwards, or `archAddRoom` when a part behind the wall is outlined.
 * `archJoinRooms` runs while the wall still stands in the level, since it works out the freed
 * floor from it; `archRemove` comes after.
 */
import { expect, test } from 'vitest';
import { archAddWall } from './draw-wall.ts';
import { through } from './drawings/figure.ts';
import { archRemove } from './elements.ts';
import { archArea, sum } from './geometry.ts';
import type { Pt, Room, Wall } from './model.ts';
import { archAddRoom, archDivideRooms, archJoinRooms } from './room-floors.ts';
import { houseOf, starter, wallIn, wallsAround } from './testing/houses.ts';

/**
 * Outlines are in millimetres, so 1e6 turns their areas into square metres: 5700 by 7600 gives
 * 43.32.
 */
const areas = ({ rooms }: ReturnType<typeof starter>['levels'][0]) =>
  rooms.map(({ name, pts }) => [name, archArea(pts) / 1e6]);

test('a room drawn behind a new partition leaves the room that it was a part of the other side', () => {
  const [level] = starter().levels;
  // The faces lie 60 to either side of y = 10 000. The outline below starts at x = 5300, 100 off
  // the room's edge at 5200; that is within `STRIP` (150), so the cut snaps to the edge and no
  // sliver is left. The partition's own floor goes too, which ends the living room at 9940.
  archAddWall(level, { a: [5000, 10_000], b: [11_000, 10_000], t: 120, ext: false });
  // Not drawn quite along the outer wall.
  archAddRoom(level, through(5300, 10_060, 10_900, 10_060, 10_900, 13_800, 5300, 13_800), 'Study');
  expect(level.rooms[0]?.pts).toEqual(through(5200, 6200, 10_900, 6200, 10_900, 9940, 5200, 9940));
  expect(areas(level).map(([name]) => name)).toEqual(['Living room', 'Bedroom', 'Bathroom', 'Study']);
});

test('a room drawn over whole ones takes the place of the largest, and a slanted one leaves the others alone', () => {
  const [level] = starter().levels;
  // Covers the living room and the bedroom entirely. The larger one, r1, survives with its id and
  // name and only takes the new outline, so 'Hall' is not used; r2 is dropped.
  const whole = through(5200, 6200, 14_800, 6200, 14_800, 9940, 10_900, 9940, 10_900, 13_800, 5200, 13_800);
  expect(archAddRoom(level, whole, 'Hall').id).toBe('r1');
  expect(level.rooms.map(({ id }) => id)).toEqual(['r1', 'r3']);
  const before = sum(level.rooms, ({ pts }) => archArea(pts));
  // A triangle has no grid cells to cut with, and no wall runs along its sides, so the other rooms
  // keep their floor although it overlaps one of them.
  archAddRoom(level, through(6000, 7000, 9000, 7500, 8000, 9000), 'Corner');
  expect(sum(level.rooms.slice(0, 2), ({ pts }) => archArea(pts))).toBe(before);
});

test('a partition divides a room once it runs right across, also around a corner', () => {
  const [level] = starter().levels;
  const draw = (...line: number[]) => {
    const [a, b] = through(...line) as [Pt, Pt];
    archDivideRooms(level, archAddWall(level, { a, b, t: 120, ext: false }), (n) => `Room ${n}`);
    return areas(level).map(([name, area]) => `${name} ${Number(area).toFixed(1)}`);
  };
  // The line ends inside the room at x = 8000, so nothing is parted yet.
  expect(draw(5000, 11_000, 8000, 11_000)).toEqual(['Living room 43.3', 'Bedroom 13.8', 'Bathroom 13.8']);
  // Together the two walls close off 5200 to 7940 by 11 060 to 13 800, which is 2.74 by 2.74 or
  // 7.5. The larger part stays the living room, now with six corners, and the new one is numbered
  // after the three rooms before it.
  expect(draw(8000, 11_000, 8000, 14_000)).toEqual([
    'Living room 35.1',
    'Bedroom 13.8',
    'Bathroom 13.8',
    'Room 4 7.5',
  ]);
  expect(level.rooms.map(({ pts }) => pts.length)).toEqual([6, 4, 4, 4]);
  // Drawn in vain, it leaves the room as it was.
  const isUnnamed = ({ name }: Room) => name.startsWith('Room ');
  // After the first join the living room lies on both sides of the wall that is left. The second
  // join then only fills the slot under that wall.
  for (const id of ['w7', 'w8']) {
    archJoinRooms(level, wallIn(level, id), isUnnamed);
    archRemove(level, 'wall', id);
  }
  expect(areas(level)).toEqual(areas(starter().levels[0]));
  expect(level.rooms[0]?.pts).toHaveLength(4);
});

test('a partition that goes on from a corner of the room divides it, too; a short one leaves it on both sides of an older one', () => {
  const [level] = starter().levels;
  const [living] = level.rooms as [Room];
  const draw = (...line: number[]) => {
    const [a, b] = through(...line) as [Pt, Pt];
    return archAddWall(level, { a, b, t: 120, ext: false });
  };
  const divide = (walls: Wall[]) => archDivideRooms(level, walls, (n) => `Room ${n}`);
  // An L whose inner corner is at (8060, 10 940), where the faces of the older partition end.
  living.pts = through(5200, 6200, 10_900, 6200, 10_900, 13_800, 8060, 13_800, 8060, 10_940, 5200, 10_940);
  const older = draw(8000, 11_000, 8000, 6000);
  // The older partition already parts this floor in two and the short one adds no part, so the
  // room that was left whole stays whole.
  divide(draw(9000, 6000, 9000, 8000));
  expect(level.rooms).toHaveLength(3);
  // Now the older wall counts as added: two parts with it, one without. The right part is larger
  // and stays the living room, so the new room begins at (5200, 6200).
  divide(older);
  expect(level.rooms.map(({ pts }) => pts[0])).toMatchObject([{}, {}, {}, [5200, 6200]]);
});

test.each([6000, 7500])('a room drawn past the step in its wall gives way to a partition at %i', (y) => {
  const outer = wallsAround(through(0, 0, 12_000, 0, 12_000, 6000, 6000, 6000, 6000, 11_000, 0, 11_000));
  const inner = { id: 'p1', a: [6000, 0], b: [6000, 6000], t: 200, ext: false };
  // The right side leans from 5900, the partition's face, to 5800, the outer wall's face. Such an
  // outline is first given the step between the two faces; only then can it be cut squarely.
  const leaning = { id: 'r1', name: 'Parents', pts: through(200, 200, 5900, 200, 5800, 10_800, 200, 10_800) };
  const drawn = () => houseOf({ levels: [{ walls: [...outer, inner], rooms: [leaning] }] }).levels[0];
  const behind = through(200, y + 60, 5800, y + 60, 5800, 10_800, 200, 10_800);
  const added = { a: [0, y] as Pt, b: [6000, y] as Pt, t: 120, ext: false };
  const divided = drawn();
  const [wall] = archAddWall(divided, added) as [Wall];
  archDivideRooms(divided, [wall], String);
  expect(divided.rooms.map(({ pts }) => pts)).toContainEqual(behind);
  // A room outlined behind the partition takes its part, also where the partition is older.
  const outlined = drawn();
  // Without `archDivideRooms` the room still lies on both sides of the partition when the second
  // outline is drawn.
  archAddWall(outlined, added);
  archAddRoom(outlined, behind, 'Dressing room');
  const floor = (level: typeof divided) => sum(level.rooms, ({ pts }) => archArea(pts));
  expect([outlined.rooms.length, floor(outlined)]).toEqual([2, floor(divided)]);
  // Taken away again, the partition leaves no slot in the wall that it ended in.
  archJoinRooms(divided, wall, ({ name }) => name !== 'Parents');
  const whole = through(200, 200, 5900, 200, 5900, 5800, 5800, 5800, 5800, 10_800, 200, 10_800);
  expect(divided.rooms.map(({ pts }) => pts)).toEqual([whole]);
});

const SQUARE = through(200, 200, 8800, 200, 8800, 8800, 200, 8800);
const BAY = through(200, 200, 8800, 200, 8800, 3000, 7000, 5000, 2000, 5000, 200, 3000);
// Each row gives the old outline, the wall's axis, the part outlined behind it and what must
// remain. At 45 degrees half the thickness of 120 measures 60 × √2, about 85, along an edge: the
// first axis meets x = 200 at y = 2800, so its faces meet it at 2715 and 2885.
test.each<[string, Pt[], number[], Pt[], Pt[]]>([
  [
    'across a corner',
    SQUARE,
    [0, 3000, 3000, 0],
    through(200, 200, 2715, 200, 200, 2715),
    through(2885, 200, 8800, 200, 8800, 8800, 200, 8800, 200, 2885),
  ],
  [
    'from corner to corner',
    SQUARE,
    [0, 0, 9000, 9000],
    through(200, 285, 8715, 8800, 200, 8800),
    through(285, 200, 8800, 200, 8800, 8715),
  ],
  [
    'in a room with a bay',
    BAY,
    [5000, 0, 5000, 5200],
    through(200, 200, 4940, 200, 4940, 5000, 2000, 5000, 200, 3000),
    through(5060, 200, 8800, 200, 8800, 3000, 7000, 5000, 5060, 5000),
  ],
])('a room behind a partition %s takes its part of the old one, once', (_, old, line, part, rest) => {
  const [a, b] = through(...line);
  const rooms = [{ id: 'r1', name: 'Parents', pts: old }];
  const [level] = houseOf({ levels: [{ walls: [{ id: 'w1', a, b, t: 120 }], rooms }] }).levels;
  // The second round outlines the same part again. It covers the dressing room entirely, which
  // keeps its name, and takes nothing more from the old room.
  for (const name of ['Dressing room', 'Room 3']) {
    archAddRoom(level, part, name);
    expect(level.rooms).toMatchObject([{ pts: rest }, { name: 'Dressing room', pts: part }]);
  }
});

test('of a room parted by a wall and a slanted one that ends at it, the part that is outlined counts once', () => {
  const part = through(200, 200, 2461, 200, 4440, 6136, 4440, 8800, 200, 8800);
  const walls = [
    { id: 'w1', a: [2500, 0], b: [4500, 6000], t: 200 },
    { id: 'w2', a: [4500, 0], b: [4500, 9000], t: 120 },
  ];
  // The slanted wall ends at the upright one and crosses only the part left of it, not the whole
  // square. The result must not depend on which of them comes first in the level.
  for (const order of [walls, walls.toReversed()]) {
    const rooms = [{ id: 'r1', name: 'Parents', pts: SQUARE }];
    const [level] = houseOf({ levels: [{ walls: order, rooms }] }).levels;
    archAddRoom(level, part, 'Dressing room');
    // What is left falls into two pieces. The larger keeps the room, and the other becomes a copy
    // with the same name and an id of its own.
    expect(level.rooms.map(({ name, pts }) => [name, pts])).toEqual([
      ['Parents', through(4560, 200, 8800, 200, 8800, 8800, 4560, 8800)],
      ['Parents', through(2672, 200, 4440, 200, 4440, 5504)],
      ['Dressing room', part],
    ]);
  }
});

test('rooms that have names are one with both when the partition between them goes, unless their finishes differ', () => {
  const [level] = starter().levels;
  const [living] = level.rooms as [Room];
  const join = (id: string) => {
    archJoinRooms(level, wallIn(level, id), () => false);
    return areas(level);
  };
  living.floor = 'tile';
  const before = areas(level);
  // The larger one gets the floor under the wall, and gives it back.
  expect(join('w5')).toEqual([['Living room', 44.84], ...before.slice(1)]);
  // `archJoinRooms` leaves the wall in the level, so it can be handed in again as if newly drawn.
  // It parts nothing here, and the living room only gives back the strip of 0.2 by 7.6.
  archDivideRooms(level, [wallIn(level, 'w5')], String);
  expect(areas(level)).toEqual(before);
  // Both are equally large, so the one that comes first in `level.rooms` is kept and its name
  // leads. The sum is 3.7 by 7.6.
  expect(join('w6')).toEqual([before[0], ['Bedroom / Bathroom', 28.12]]);
  expect(level.rooms[1]?.pts).toEqual(through(11_100, 6200, 14_800, 6200, 14_800, 13_800, 11_100, 13_800));
});

test('a room with a slanting bay and the one behind a partition are one when that goes, or the larger one gets its floor', () => {
  const bay = through(0, 0, 2000, 0, 2700, -1200, 4700, -1200, 5400, 0, 6000, 0, 6000, 4000, 0, 4000);
  const kitchen = through(0, 4120, 6000, 4120, 6000, 8000, 0, 8000);
  const join = (floor?: string) => {
    const rooms = [
      { id: 'r1', name: 'Living', pts: bay },
      { id: 'r2', name: 'Kitchen', pts: kitchen, floor },
    ];
    const walls = [{ id: 'w1', a: [-200, 4060], b: [6200, 4060], t: 120, ext: false }];
    const [level] = houseOf({ levels: [{ walls, rooms }] }).levels;
    archJoinRooms(level, wallIn(level, 'w1'), () => false);
    return areas(level);
  };
  // The bay room has 27.24, the kitchen 23.28 and the strip between their facing sides 6 by 0.12,
  // or 0.72. With differing floors only the strip changes hands.
  expect(join()).toEqual([['Living / Kitchen', 51.24]]);
  expect(join('tile')).toEqual([
    ['Living', 27.96],
    ['Kitchen', 23.28],
  ]);
});

test('the floor under a partition goes to one room alone, also where two rooms lie on one side of it', () => {
  const [level] = starter().levels;
  archDivideRooms(
    level,
    archAddWall(level, { a: [5000, 8200], b: [11_000, 8200], t: 120, ext: false }),
    String,
  );
  Object.assign(level.rooms[1] ?? {}, { floor: 'tile' });
  const floor = () => sum(level.rooms, ({ pts }) => archArea(pts)) / 1e6;
  const before = floor();
  // Two rooms now lie west of this wall. Its floor, 0.2 by 7.6, may raise the sum only once,
  // whichever rooms get it.
  archJoinRooms(level, wallIn(level, 'w5'), () => false);
  expect(floor() - before).toBeCloseTo(0.2 * 7.6);
});

test('a wall taken away leaves a room without a name that has a floor of its own', () => {
  const [level] = starter().levels;
  const bedroom = level.rooms[1] as Room;
  const join = () => archJoinRooms(level, wallIn(level, 'w6'), ({ id }) => id === 'r2');
  // A finish that the bathroom lacks would be lost in a join, so it protects the unnamed room
  // until it is deleted below.
  bedroom.floor = 'tile';
  join();
  expect(level.rooms).toContain(bedroom);
  delete bedroom.floor;
  join();
  expect(level.rooms).not.toContain(bedroom);
});

test('a closet of which a new room takes a little stays', () => {
  const [level] = starter().levels;
  const closet = level.rooms[1] as Room;
  // 750 wide, of which the study takes 250. The 500 left is under `NARROWEST` (600), but it is
  // more than half of the closet, so it stays a room.
  closet.pts = through(11_100, 6200, 11_850, 6200, 11_850, 9000, 11_100, 9000);
  archAddRoom(level, through(11_600, 6200, 14_800, 6200, 14_800, 9000, 11_600, 9000), 'Study');
  expect(areas(level).map(([name]) => name)).toEqual(['Living room', 'Bedroom', 'Bathroom', 'Study']);
  expect(closet.pts).toEqual(through(11_100, 6200, 11_600, 6200, 11_600, 9000, 11_100, 9000));
});

// The number is how many rooms there are once all lines are drawn. In the third row the strip from
// 14 460 to 14 800 is only 340 wide, so the bedroom stays whole.
test.each<[string, number, ...number[][]]>([
  ['right across the house', 5, [5000, 8500, 15_000, 8500]],
  ['across two rooms, their middle in the wall between them', 5, [12_500, 6000, 12_500, 14_000]],
  ['as near to another wall as a wardrobe is deep', 3, [14_400, 6000, 14_400, 10_000]],
  ['across a shorter one', 6, [9000, 6000, 9000, 10_000], [5000, 8000, 15_000, 8000]],
])('partitions drawn %s and taken away leave the rooms as they were', (_, count, ...lines) => {
  const [level] = starter().levels;
  const drawn = lines.flatMap((line) => {
    const [a, b] = through(...line) as [Pt, Pt];
    const walls = archAddWall(level, { a, b, t: 120, ext: false });
    archDivideRooms(level, walls, (n) => `Room ${n}`);
    return walls;
  });
  expect(level.rooms).toHaveLength(count);
  // The prefix marks the parts as unnamed, so they merge back without adding their names to the
  // room that is kept.
  for (const wall of drawn.reverse()) {
    archJoinRooms(level, wall, ({ name }) => name.startsWith('Room '));
    archRemove(level, 'wall', wall.id);
  }
  expect(areas(level)).toEqual(areas(starter().levels[0]));
});
