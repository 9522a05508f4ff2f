/*
 * Checks what comes out when two sides edit one house at the same time. An `Edit` changes a house
 * in place; `merged` applies edits to separate copies of the starter house, joins the resulting
 * texts with `archMerge` and reads the answer back. The small factories below build the edits, and
 * several tests swap the two sides to show that the outcome does not hang on who did what.
 */
import { expect, test } from 'vitest';
import { archAddWall } from './draw-wall.ts';
import { through } from './drawings/figure.ts';
import { archRemove } from './elements.ts';
import { archSerialize, parseArch } from './file.ts';
import { archArea } from './geometry.ts';
import { archLayoutAdd, archStackLevel } from './layouts.ts';
import { archMerge } from './merge.ts';
import type { HouseModel, Level, Pt } from './model.ts';
import { archHouseShift, archShift, archWallRefs } from './move.ts';
import { archDivideRooms, archJoinRooms } from './room-floors.ts';
import { starter, wallIn } from './testing/houses.ts';
import { archThicken } from './thicken.ts';

type Edit = (level: Level, house: HouseModel) => void;

/**
 * `before` goes into the base and into both sides, so it counts as old for either of them. Every
 * version starts from a new `starter()`, as edits work in place and would otherwise leak from one
 * side into the other. The answer is undefined where the merge gives up.
 */
function merged(mine: Edit, theirs: Edit, before: Edit = () => undefined): HouseModel | undefined {
  const after = (...edits: Edit[]) => {
    const house = starter();
    for (const edit of [before, ...edits]) edit(house.levels[0], house);
    return archSerialize(house);
  };
  const text = archMerge(after(), after(mine), after(theirs));
  return text === undefined ? undefined : parseArch(text);
}

const drag =
  (id: string, dx: number, dy = 0): Edit =>
  (level) => {
    const wall = level.walls.find((other) => other.id === id);
    if (wall) archShift(archWallRefs(level, wall), dx, dy);
  };
/**
 * The id is fixed on purpose: when both sides add such a window, the two collide and the agent's
 * has to get another id.
 */
const window = (wall: string) => ({
  id: 'o8',
  wall,
  kind: 'window' as const,
  at: 2000,
  w: 900,
  h: 1400,
  sill: 900,
});

test('an outer wall that the person drags and a partition that an agent moves both arrive, with the rooms between them', () => {
  const house = merged(
    (level) => {
      drag('w2', 1000)(level, starter());
      level.openings.push(window('w4'));
    },
    (level) => {
      const [r1, r2] = level.rooms;
      // The partition is moved by hand together with the room corners at its faces, from x 11000
      // to 10500. With the far wall's axis at 16000, the second room then runs from 10600 to
      // 15800, hence the width of 5200 below.
      for (const end of [
        level.walls[4]?.a,
        level.walls[4]?.b,
        r1?.pts[1],
        r1?.pts[2],
        r2?.pts[0],
        r2?.pts[3],
      ])
        if (end) end[0] -= 500;
      level.openings.push(window('w3'));
      archRemove(level, 'open', 'o2');
    },
  );
  const [level] = house?.levels ?? [];
  expect(level?.walls.slice(0, 5)).toMatchObject([
    { b: [16_000, 6000] },
    { a: [16_000, 6000], b: [16_000, 14_000] },
    { a: [16_000, 14_000] },
    {},
    { a: [10_500, 6000], b: [10_500, 14_000] },
  ]);
  expect(level?.rooms.slice(0, 2).map(({ pts }) => archArea(pts))).toEqual([5200 * 7600, 5200 * 3740]);
  // Both new windows came as o8. The person's on w4 keeps that id, and the agent's on w3 becomes
  // o9.
  expect(level?.openings.map(({ id, wall }) => `${id} ${wall}`).slice(-3)).toEqual([
    'o7 w5',
    'o9 w3',
    'o8 w4',
  ]);
  expect(level?.openings.some(({ id }) => id === 'o2')).toBe(false);
});

/**
 * Redraws the first room only, without touching a wall, so a side follows a wall later just where
 * it lies on that wall's face.
 */
const outlined =
  (...corners: number[]): Edit =>
  ({ rooms: [room] }) =>
    void Object.assign(room ?? {}, { pts: through(...corners) });

// The drag takes the axis of w4 from x 5000 to 4000. Its face is half a thickness further in: 4200
// at 400 thick, 4150 at 300. The closet's own sides at x 6000 and y 13000 lie on no wall and stay.
// A list that starts at another corner counts as a new shape, so its order is kept.
test.each<[string, Edit, Edit, Pt[]]>([
  [
    'made thicker',
    drag('w4', -1000),
    (level) => archThicken(level, wallIn(level, 'w4'), 300),
    through(4150, 6200, 10_900, 6200, 10_900, 13_800, 4150, 13_800),
  ],
  [
    'kept, and put a closet into the corner beside it',
    drag('w4', -1000),
    outlined(5200, 6200, 10_900, 6200, 10_900, 13_800, 6000, 13_800, 6000, 13_000, 5200, 13_000),
    through(4200, 6200, 10_900, 6200, 10_900, 13_800, 6000, 13_800, 6000, 13_000, 4200, 13_000),
  ],
  [
    'kept, and listed the corners from another one on',
    drag('w4', -1000),
    outlined(10_900, 6200, 10_900, 13_800, 5200, 13_800, 5200, 6200),
    through(10_900, 6200, 10_900, 13_800, 4200, 13_800, 4200, 6200),
  ],
])('a room follows the wall that the person drags and an agent has %s', (_, mine, theirs, expected) => {
  expect(merged(mine, theirs)?.levels[0]?.rooms[0]?.pts).toEqual(expected);
  expect(merged(theirs, mine)?.levels[0]?.rooms[0]?.pts).toEqual(expected);
});

// The new wall has faces at 6940 and 7060. The old room keeps the part right of it, so its left
// side belongs to the new wall and must not follow w4; the added room takes over the side on w4
// and reaches out to 4200.
test('a room that one side divides while the other drags its wall counts once, up to that wall', () => {
  const divide: Edit = (level) =>
    archDivideRooms(
      level,
      archAddWall(level, { a: [7000, 6000], b: [7000, 14_000], t: 120, ext: false }),
      String,
    );
  for (const sides of [
    [drag('w4', -1000), divide],
    [divide, drag('w4', -1000)],
  ] as const) {
    const rooms = merged(...sides)?.levels[0]?.rooms ?? [];
    expect([rooms[0], rooms.at(-1)].map((room) => room?.pts)).toEqual([
      through(7060, 6200, 10_900, 6200, 10_900, 13_800, 7060, 13_800),
      through(4200, 6200, 6940, 6200, 6940, 13_800, 4200, 13_800),
    ]);
  }
});

const partition =
  (...line: [number, number, number, number]): Edit =>
  (level) => {
    const [a, b] = through(...line) as [Pt, Pt];
    archDivideRooms(level, archAddWall(level, { a, b, t: 120, ext: false }), (n) => `Room ${n}`);
  };
const withoutWall =
  (id: string): Edit =>
  (level) => {
    // Joining comes first because it needs the wall, which is gone after the removal.
    archJoinRooms(level, wallIn(level, id), () => false);
    archRemove(level, 'wall', id);
  };

// Areas are in square metres. In the first case the joined floor of 28.1 gives up the part where
// Room 4 lies. In the second the living room keeps what is left between both partitions, y 9060 to
// 10940, so 5.7 by 1.88 makes 10.7; both added rooms are called Room 4, since only ids are told
// apart, not names.
test.each<[string, Edit, Edit, string]>([
  [
    'one takes away a partition and the other divides a room beside it',
    withoutWall('w6'),
    partition(13_000, 6000, 13_000, 10_000),
    'Living room 43.3, Bedroom / Bathroom 21.1, Room 4 6.5',
  ],
  [
    'both divide one room, each its own way',
    partition(5000, 9000, 11_000, 9000),
    partition(5000, 11_000, 11_000, 11_000),
    'Living room 10.7, Bedroom 13.8, Bathroom 13.8, Room 4 15.6, Room 4 15.6',
  ],
  [
    'both take one partition away and one draws another',
    withoutWall('w6'),
    (level, house) => {
      withoutWall('w6')(level, house);
      partition(5000, 9000, 11_000, 9000)(level, house);
    },
    'Living room 27.0, Bedroom / Bathroom 28.1, Room 3 15.6',
  ],
])('each floor counts once where %s', (_, one, other, expected) => {
  const rooms = merged(one, other)?.levels[0]?.rooms ?? [];
  expect(rooms.map(({ name, pts }) => `${name} ${(archArea(pts) / 1e6).toFixed(1)}`).join(', ')).toBe(
    expected,
  );
});

/**
 * Replaces the whole list with one thing that is called f1 whatever its kind, as an agent does
 * that furnishes anew.
 */
const furnished =
  (kind: string, x: number): Edit =>
  (level) =>
    void Object.assign(level, { items: [{ id: 'f1', kind, x, y: 8000, w: 1600, d: 2000, rot: 0 }] });

// The kind tells the bed from the old sofa despite the shared id. So the person's new x of 9000
// does not reach the bed, and the sofa that the agent took away stays away.
test('what an agent furnishes anew stays where it is, also while the person drags the old thing of that name', () => {
  const house = merged(furnished('sofa', 9000), furnished('bed', 12_000), furnished('sofa', 8000));
  expect(house?.levels[0]?.items).toMatchObject([{ kind: 'bed', x: 12_000 }]);
});

test('where both changed the same value the person counts, and what cannot be joined is left to the disk', () => {
  const named =
    (name: string): Edit =>
    (_, house) =>
      void Object.assign(house, { name });
  expect(merged(named('Mine'), named('Theirs'))?.name).toBe('Mine');
  const anew: Edit = (_, house) => archLayoutAdd(house, (n) => `No ${n}`);
  const higher: Edit = (_, house) => archStackLevel(house, (n) => `No ${n}`);
  // Adding a layout changes both the open name and the waiting ones, which counts as a switch. Two
  // added storeys fail even though they are alike.
  expect([merged(anew, named('Theirs')), merged(higher, higher)]).toEqual([undefined, undefined]);
  const copied: Edit = (_, house) =>
    void Object.assign(house, { alts: [{ name: 'B', levels: house.levels }] });
  // A copy among the waiting layouts, or a new name for the open one, is no switch by itself; nor
  // does a storey that just one side adds stop the merge.
  expect(merged(named('Mine'), copied)).toMatchObject({ name: 'Mine', alts: [{ name: 'B' }] });
  const renamed: Edit = (_, house) => void Object.assign(house, { layoutName: 'Ours' });
  expect(merged(renamed, copied)).toMatchObject({ layoutName: 'Ours', alts: [{ name: 'B' }] });
  expect(merged(higher, named('Theirs'))).toMatchObject({ name: 'Theirs', levels: [{}, { name: 'No 2' }] });
});

test('whoever moves the whole house takes along what the other side has drawn in it meanwhile', () => {
  const move: Edit = (_level, { levels }) => archHouseShift(levels)(1000, 500);
  const draw = furnished('bed', 12_000);
  for (const house of [merged(move, draw), merged(draw, move)]) {
    expect(house?.levels[0]?.walls[0]?.a).toEqual([6000, 6500]);
    expect(house?.levels[0]?.items).toMatchObject([{ x: 13_000, y: 8500 }]);
  }
  // The same step on both sides counts once: x goes from 5000 to 6000, not to 7000.
  expect(merged(move, move)?.levels[0]?.walls[0]?.a).toEqual([6000, 6500]);
});
