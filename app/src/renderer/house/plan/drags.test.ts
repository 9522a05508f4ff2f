// Plays random edits of random houses, and checks after each what must always hold.
import { expect, test } from 'vitest';
import { archAddWall } from '../../../shared/house/draw-wall.ts';
import { through } from '../../../shared/house/drawings/figure.ts';
import { archDropFlatWalls } from '../../../shared/house/elements.ts';
import {
  archAlong,
  archBand,
  archDir,
  archInPoly,
  archLen,
  archNearWall,
  archNormal,
  archSides,
  dot,
  minus,
  moved,
  placedOpenings,
  times,
} from '../../../shared/house/geometry.ts';
import { archIndoors, archIsIn } from '../../../shared/house/indoors.ts';
import { archStackLevel } from '../../../shared/house/layouts.ts';
import type { HouseModel, Level, Opening, Pt, Wall } from '../../../shared/house/model.ts';
import { archAddOpening } from '../../../shared/house/openings.ts';
import { archDivideRooms } from '../../../shared/house/room-floors.ts';
import { archStretch } from '../../../shared/house/stretch.ts';
import { houseOf, wallIn, wallsAround } from '../../../shared/house/testing/houses.ts';
import { archThicken } from '../../../shared/house/thicken.ts';
import { dragOf } from './drags.ts';

/** Outer walls stand at even multiples of it, and partitions at odd ones and a bit beside, or in line with an inner corner. */
const MODULE = 1400;
/**
 * At 5600 and 8400 lie the inner corners of the second and third plan, so a partition through one
 * of these can run on in line with an outer wall.
 */
const INNER_CORNERS = [4 * MODULE, 6 * MODULE];
const STEP = 200;
/**
 * The two unit vectors, one along x and one along y, so a partition is never slanted.
 */
const WAYS = through(1, 0, 0, 1);

/** The outline of a house, and that of the one room in it. */
const PLANS = [
  [
    [0, 0, 14_000, 0, 14_000, 8400, 0, 8400],
    [200, 200, 13_800, 200, 13_800, 8200, 200, 8200],
  ],
  [
    [0, 0, 8400, 0, 8400, 5600, 14_000, 5600, 14_000, 11_200, 0, 11_200],
    [200, 200, 8200, 200, 8200, 5800, 13_800, 5800, 13_800, 11_000, 200, 11_000],
  ],
  [
    [0, 0, 14_000, 0, 14_000, 5600, 8400, 5600, 8400, 11_200, 5600, 11_200, 5600, 5600, 0, 5600],
    [200, 200, 13_800, 200, 13_800, 5400, 8200, 5400, 8200, 11_000, 5800, 11_000, 5800, 5400, 200, 5400],
  ],
].map((outlines) => outlines.map((numbers) => through(...numbers)) as [Pt[], Pt[]]);

/** The same choices for the same seed. */
function dice(seed: number) {
  // The added 1 keeps seed 0 from starting at state 0, which the multiplication below could never
  // leave.
  let state = seed * 7919 + 1;
  const int = (lo: number, hi: number): number => {
    // The product stays under about 1.04e14, which a double holds exactly, so a seed replays the
    // same sequence. Seed 0 starts at 1 and gives 48271 first; over three plans that is 48271 % 3
    // = 1, the second plan.
    state = (state * 48_271) % 2_147_483_647;
    return lo + (state % (hi - lo + 1));
  };
  // Both bounds of `int` can come up. An empty list would give undefined behind the cast, so lists
  // must have a member.
  return { int, pick: <T>(list: readonly T[]) => list[int(0, list.length - 1)] as T };
}
type Dice = ReturnType<typeof dice>;

/**
 * Directions less than 60 degrees apart give more than 0.5. In a square house the product is 0 or
 * ±1, so this tells crossing walls from parallel ones with room for rounding.
 */
const isAcross = (one: Pick<Wall, 'a' | 'b'>, other: Wall) =>
  Math.abs(dot(archDir(one), archDir(other))) < 0.5;

/** A partition through the place, as far as the next wall on either side. */
function partitionAt(level: Level, place: Pt, u: Pt, t: number): Omit<Wall, 'id'> {
  // Signed distances from the place to the crossing walls, kept only where the line through the
  // place really touches a wall: one that crosses the direction but ends short of the line is no
  // stop.
  const stops = level.walls
    .filter((wall) => isAcross({ a: place, b: moved(place, u, 1) }, wall))
    .map((wall) => dot(minus(wall.a, place), u))
    .filter((s) => level.walls.some((wall) => archNearWall(wall, moved(place, u, s)).d < 1));
  // The nearest stop behind and the nearest ahead. From 1500, 1500 along x in the first plan they
  // are -1500 and 12500, so the partition runs from axis to axis, x 0 to 14000. The place must
  // have a wall on both sides, or an end would be infinite.
  const [from, to] = [Math.max(...stops.filter((s) => s < 0)), Math.min(...stops.filter((s) => s > 0))];
  return { a: moved(place, u, from), b: moved(place, u, to), t, ext: false };
}

function randomHouse({ int, pick }: Dice) {
  const [outline, room] = pick(PLANS);
  const house = houseOf({ levels: [{ walls: wallsAround(outline), rooms: [{ id: 'r1', pts: room }] }] });
  const [level] = house.levels;
  for (let n = 0; n < 5; n++) {
    // Besides the inner corners this gives 1500, 4300, 7100, 9900 or 12700, off the lines of the
    // outer walls.
    const place = times(2, () => pick([...INNER_CORNERS, MODULE * (2 * int(0, 4) + 1) + 100])) as Pt;
    // A place in a notch, in a wall or off the plan is skipped, so a house may get fewer than five
    // partitions.
    if (!level.rooms.some(({ pts }) => archInPoly(pts, place))) continue;
    const partition = partitionAt(level, place, pick(WAYS), pick([100, 200]));
    archDivideRooms(level, archAddWall(level, partition), String);
  }
  for (let n = 0; n < 6; n++) {
    const wall = pick(level.walls);
    // The place is drawn from the whole length, ends included, so openings are also asked for at
    // corners and on top of others.
    archAddOpening(level, pick(['door', 'window']), archAlong(wall, int(0, archLen(wall))));
  }
  archStackLevel(house, String);
  // The upper storey gets the same walls, openings and rooms under the same ids, but as its own
  // copy. With shared objects, an edit of one storey would change the other as well.
  const { walls, openings, rooms } = structuredClone(level);
  Object.assign(house.levels[1] as Level, { walls, openings, rooms });
  return house;
}

/** How far the wall may go to a side before it comes near another. */
function wayFor({ walls }: Level, wall: Wall, side: number): number {
  const [u, n] = [archDir(wall), archNormal(wall)];
  const ahead = walls
    .filter((other) => other !== wall)
    .filter(({ a, b }) => {
      // Only walls that overlap this one along its direction count, with 1 mm of slack so that
      // those touching its ends do too.
      const along = [a, b].map((p) => dot(minus(p, wall.a), u));
      return Math.max(...along) > -1 && Math.min(...along) < archLen(wall) + 1;
    })
    .flatMap(({ a, b }) => [a, b].map((p) => side * dot(minus(p, wall.a), n)));
  // At least 1200 is left between the axes: a wall 2800 away allows 1600. Ends behind the wall or
  // on its line are ignored. The result can be negative, and then the caller drags nothing.
  return Math.min(3000, ...ahead.filter((d) => d > 1).map((d) => d - 1200));
}

function drag(house: HouseModel, wall: Wall, way: number): void {
  const start = archAlong(wall, archLen(wall) / 2);
  // Just the fields that a drag reads. Any stage but 'site' will do, since there a press on a wall
  // would move the whole house.
  const sheet = { m: house, lv: 0, stage: 'walls', view: { k: 1, x: 0, y: 0 }, show: { unit: 'm' } };
  const go = dragOf(sheet as never, { type: 'wall', id: wall.id }, start);
  // Both moves are measured from the press, so the halfway one must leave no trace in the final
  // place.
  for (const by of [way / 2, way]) go?.(moved(start, archNormal(wall), by));
  house.levels.forEach(archDropFlatWalls);
}

const isSlanted = ({ a, b }: Pick<Wall, 'a' | 'b'>) => minus(a, b).every((way) => Math.abs(way) >= 1);

/** Places that are indoors and in no room or in two, or that are in a room and outdoors or in a wall. */
function misfits({ walls, rooms }: Level): string[] {
  // Only outer walls bound the indoors; partitions merely take space from it.
  const indoors = archIndoors(walls.filter(({ ext }) => ext));
  // How far a wall's body reaches past its end to fill the corner: half the thinner of the two.
  // Two walls of 400 overlap by 200, while a partition of 100 goes 50 into an outer wall.
  const beyond = (wall: Wall, end: Pt) => {
    const met = walls.filter((other) => isAcross(wall, other) && archNearWall(other, end).d < 1);
    return Math.min(wall.t, Math.max(...met.map(({ t }) => t))) / 2;
  };
  const bodies = walls.map((wall) =>
    archBand(wall, -beyond(wall, wall.a), archLen(wall) + beyond(wall, wall.b), wall.t),
  );
  const outlines = rooms.map(({ pts }) => pts);
  // The coordinates of all corners cut the plan into cells. With square outlines nothing changes
  // within a cell, so its middle stands for all of it: 0, 200 and 5600 give 100 and 2900.
  const [xs, ys] = ([0, 1] as const).map((axis) => {
    const places = [...new Set([...bodies, ...outlines].flat().map((p) => Math.round(p[axis])))];
    return places
      .sort((one, other) => one - other)
      .flatMap((to, at, all) => {
        const from = all[at - 1] ?? to;
        // Gaps of up to 2 mm come from rounding and are no cells.
        return to - from > 2 ? [(from + to) / 2] : [];
      });
  }) as [number[], number[]];
  return xs.flatMap((x) =>
    ys
      .filter((y) => {
        const isIn = (outline: Pt[]) => archInPoly(outline, [x, y]);
        const isFree = archIsIn(indoors, [x, y]) && !bodies.some(isIn);
        return outlines.filter(isIn).length !== Number(isFree);
      })
      .map((y) => `${x}, ${y}`),
  );
}

function expectSound({ levels }: HouseModel, edit: string): void {
  for (const level of levels) {
    const { walls, rooms, openings } = level;
    expect([...walls, ...rooms.flatMap(({ pts }) => archSides(pts))].filter(isSlanted), edit).toEqual([]);
    expect(archIndoors(walls.filter(({ ext }) => ext)), edit).not.toEqual([]);
    if (rooms.length > 0) expect(misfits(level), edit).toEqual([]);
    const isOutside = ({ opening: { at, w }, wall }: ReturnType<typeof placedOpenings>[number]) =>
      at < w / 2 - 1 || at > archLen(wall) - w / 2 + 1;
    // Two on one wall need half the sum of their widths between their centres: 900 and 1200 wide,
    // that is 1050, less 1 mm for rounding.
    const isOnAnother = (one: Opening) =>
      openings.some(
        (other) =>
          other !== one && other.wall === one.wall && Math.abs(other.at - one.at) < (one.w + other.w) / 2 - 1,
      );
    expect(
      [placedOpenings(level).length, placedOpenings(level).filter(isOutside), openings.filter(isOnAnother)],
      edit,
    ).toEqual([openings.length, [], []]);
  }
}

/** Without the openings: those that a shorter wall has pushed along stay there. */
const built = ({ levels }: HouseModel) =>
  levels.map(({ walls, rooms }) => [walls, rooms.map(({ pts }) => pts.map(String))]);

// Each message names the seed and the step, which is enough to replay a failure. Every choice
// comes from the same dice, so an added or reordered draw changes all that follows it.
test('whichever walls are dragged, made longer or thicker, the house stays square and closed, and each room fills its walls', () => {
  for (const seed of times(100, (n) => n)) {
    const { int, pick } = dice(seed);
    const house = randomHouse({ int, pick });
    const [level] = house.levels;
    expectSound(house, `${seed}, new`);
    for (let n = 0; n < 5; n++) {
      const wall = pick(level.walls);
      const edit = pick(['drag', 'length', 'thickness']);
      const told = `${seed}, ${n}: ${edit} of ${wall.id}`;
      if (edit === 'length') archStretch(house.levels, wall, archLen(wall) + STEP * int(-2, 6));
      if (edit === 'thickness') archThicken(level, wall, pick(wall.ext ? [300, 400, 500] : [100, 200]));
      const side = pick([1, -1]);
      const steps = Math.floor(wayFor(level, wall, side) / STEP);
      if (edit === 'drag' && steps > 0) {
        // Half of the draws take a single step, where short leftover pieces are likeliest; the
        // others go anywhere up to the limit.
        const way = side * STEP * int(1, pick([1, steps]));
        const before = structuredClone(house);
        drag(house, wall, way);
        const back = structuredClone(house);
        // The way back is played on a copy, with the copy's own wall, so the next edits start from
        // the dragged house.
        drag(back, wallIn(back.levels[0], wall.id), -way);
        expect(built(back), `${told}, there and back`).toEqual(built(before));
      }
      expectSound(house, told);
    }
  }
});

test('the rooms also stay square when the next wall is dragged beside the short piece that closed a corner', () => {
  const [outline, pts] = PLANS[1] as [Pt[], Pt[]];
  const house = houseOf({ levels: [{ walls: wallsAround(outline), rooms: [{ id: 'r1', pts }] }] });
  const [level] = house.levels;
  // This partition continues the line of the outer wall at y 5600, up to the inner corner.
  const [a, b] = through(0, 5600, 8400, 5600) as [Pt, Pt];
  archDivideRooms(level, archAddWall(level, { a, b, t: 100, ext: false }), String);
  // The order matters: the first drag breaks that line and leaves the short piece, and the second
  // moves the wall beside it.
  for (const [id, way] of [
    ['w3', -200],
    ['w2', 400],
  ] as const) {
    drag(house, wallIn(level, id), way);
    expectSound(house, id);
  }
});

test('a short partition at an inner corner stands in its room, whichever of the walls there are dragged', () => {
  const [outline, room] = PLANS[1] as [Pt[], Pt[]];
  const house = houseOf({ levels: [{ walls: wallsAround(outline), rooms: [{ id: 'r1', pts: room }] }] });
  const [level] = house.levels;
  // It ends free in the room, so the room isn't divided and must keep its six corners throughout.
  archAddWall(level, { a: [8400, 5600], b: [8400, 8000], t: 100, ext: false });
  const before = built(house);
  // The ids come from a copy, because a drag may change the list of walls during the loop.
  for (const { id } of structuredClone(level.walls)) {
    drag(house, wallIn(level, id), 400);
    expect(level.rooms[0]?.pts.length, id).toBe(6);
    drag(house, wallIn(level, id), -400);
    expect(built(house), id).toEqual(before);
  }
  archStretch(house.levels, wallIn(level, 'w2'), 6000);
  expect(level.rooms[0]?.pts.length).toBe(6);
});
