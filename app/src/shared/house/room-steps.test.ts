/*
 * Checks that a room's outline follows a wall dragged beside it, with a step where only a part of
 * its side moves. The `drag` helper collects the wall's references and prepares the step function
 * before anything moves, then shifts the walls and updates the room for each way. The garage test
 * goes through `archTakeWall` instead, which moves walls and rooms in one call.
 */
import { expect, test } from 'vitest';
import { archTakeWall } from './drag-wall.ts';
import { through } from './drawings/figure.ts';
import { archNormal } from './geometry.ts';
import type { Pt } from './model.ts';
import { archShift, archWallRefs } from './move.ts';
import { archRoomSteps } from './room-steps.ts';
import { houseOf, wallIn, wallsAround } from './testing/houses.ts';

/** Three bedrooms along a corridor, each with a wall of its own towards it. */
function bedrooms() {
  // p1 to p3 lie end to end along the corridor, and p4 and p5 meet them from the side. At 100
  // thick their faces are 50 off the axis, hence the corridor's edge at 4050.
  const partitions = [
    [0, 4000, 3000, 4000],
    [3000, 4000, 6000, 4000],
    [6000, 4000, 9000, 4000],
    [3000, 0, 3000, 4000],
    [6000, 0, 6000, 4000],
  ].map((ends, index) => {
    const [a, b] = through(...ends);
    return { id: `p${index + 1}`, a, b, t: 100 };
  });
  const walls = [...wallsAround(through(0, 0, 9000, 0, 9000, 8000, 0, 8000)), ...partitions];
  const rooms = [{ id: 'r1', pts: through(200, 4050, 8800, 4050, 8800, 7800, 200, 7800) }];
  const [level] = houseOf({ levels: [{ walls, rooms }] }).levels;
  return level;
}

function drag(level: ReturnType<typeof bedrooms>, id: string, ...ways: number[]) {
  const wall = wallIn(level, id);
  const refs = archWallRefs(level, wall);
  const step = archRoomSteps(level, wall, refs);
  // Each way counts from where the drag began, not from the one before: 500 and then 1000 ends at
  // 1000, and a final 0 brings the outline back.
  for (const way of ways) {
    const by: Pt = [0, way];
    archShift(refs, ...by);
    step(by);
  }
  return level.rooms[0]?.pts;
}

// The step lies on a face of the crossing wall at x = 6000 or 3000. Dragged into the corridor, p3
// puts it at 5950; dragged away, the corridor reaches round to the other face at 6050.
test.each([
  ['p3', 1000, through(200, 4050, 5950, 4050, 5950, 5050, 8800, 5050)],
  ['p3', -1000, through(200, 4050, 6050, 4050, 6050, 3050, 8800, 3050)],
  ['p1', 1000, through(200, 5050, 3050, 5050, 3050, 4050, 8800, 4050)],
  ['p2', 1000, through(200, 4050, 2950, 4050, 2950, 5050, 6050, 5050, 6050, 4050, 8800, 4050)],
])('a corridor gets a step where only %s of the walls along it is dragged by %i mm', (id, way, front) => {
  const level = bedrooms();
  const before = bedrooms().rooms[0]?.pts;
  expect(drag(level, id, 500, way)).toEqual([...front, ...through(8800, 7800, 200, 7800)]);
  expect(drag(level, id, -way)).toEqual(before);
  expect(drag(level, id, way, 0)).toEqual(before);
});

test('a room beside two outer walls in one line gets the step that they get', () => {
  const walls = wallsAround(through(0, 0, 5000, 0, 9000, 0, 9000, 8000, 0, 8000));
  const rooms = [{ id: 'r1', pts: through(200, 200, 8800, 200, 8800, 7800, 200, 7800) }];
  const [level] = houseOf({ levels: [{ walls, rooms }] }).levels;
  // The inner faces are 200 in from the axes, so the step is at 5000 + 200 and the new edge at
  // -1000 + 200.
  expect(drag(level, 'w2', -1000)).toEqual(
    through(200, 200, 5200, 200, 5200, -800, 8800, -800, 8800, 7800, 200, 7800),
  );
});

test('a garage that stands 20 cm before the house stays square when the wall between the two is dragged', () => {
  const house = wallsAround(through(0, 0, 10_000, 0, 10_000, 8000, 0, 8000));
  const garage = [
    [10_000, 2000, 14_000, 2000],
    [14_000, 2000, 14_000, 8200],
    [14_000, 8200, 10_000, 8200],
    [10_000, 8200, 10_000, 8000],
  ].map((ends, index) => {
    const [a, b] = through(...ends);
    return { id: `g${index + 1}`, a, b, t: 400, ext: true };
  });
  // The last garage wall is only 200 long and carries on the house wall's line. Both left corners
  // must move together, without a step at that short piece.
  const pts = through(10_200, 2200, 13_800, 2200, 13_800, 8000, 10_200, 8000);
  const [level] = houseOf({ levels: [{ walls: [...house, ...garage], rooms: [{ id: 'r1', pts }] }] }).levels;
  const front = through(13_800, 2200, 13_800, 8000);
  const dragged = (id: string, way: number) => {
    const wall = wallIn(level, id);
    // The normal's x part cancels the wall's direction, so a positive way leads to larger x.
    archTakeWall([level], wall).move(way * archNormal(wall)[0]);
    return level.rooms[0]?.pts;
  };
  expect(dragged('w2', 500)).toEqual([[10_700, 2200], ...front, [10_700, 8000]]);
  expect(dragged('w2', -500)).toEqual(pts);
});

test('a side that goes on past the far end of the dragged wall stays straight', () => {
  const level = bedrooms();
  // Without p3 the corridor's edge runs on beyond p2's end at x = 6000 with no wall along it, so
  // the outline must not change.
  level.walls = level.walls.filter(({ id }) => id !== 'p3');
  const before = bedrooms().rooms[0]?.pts;
  expect(drag(level, 'p2', 1000)).toEqual(before);
});
