/*
 * Checks the 3D scene from the model to the picture's geometry. Most tests take a small house,
 * change its walls, openings or items in place, turn it into a flat list of faces and then select
 * from that list by material or by the element a face belongs to. They compare counts, areas and
 * extents, so a change to a shape's measures can break numbers here. The rest cover triangles,
 * picking with a ray, looks for odd keys and the camera. Lengths are millimetres, and z is the
 * height.
 */
import { expect, test } from 'vitest';
import { through } from '../drawings/figure.ts';
import { archSymbol } from '../drawings/symbols.ts';
import { archAddItem } from '../elements.ts';
import { parseArch } from '../file.ts';
import { ARCH_FURN } from '../furniture.ts';
import { archArea, archCentroid, boxAround, sum, times } from '../geometry.ts';
import { archIsIn } from '../indoors.ts';
import { archStackLevel } from '../layouts.ts';
import type { HouseModel, Level, Pt, Stair, Wall } from '../model.ts';
import { archHouseShift } from '../move.ts';
import { archNewStair, archStairParts, archStairSteps } from '../stairs.ts';
import { hostileText, houseOf, starter, uShaped, wallIn, wallsAround } from '../testing/houses.ts';
import {
  arch3dFirstView,
  arch3dFollow,
  arch3dOnFloor,
  arch3dOnWall,
  arch3dPick,
  arch3dRay,
} from './camera.ts';
import { cross, dot3, type Face, less, lifted, UP, type Vec } from './face.ts';
import { arch3dFaces } from './faces.ts';
import { arch3dLook } from './looks.ts';
import { arch3dGeometry, arch3dTris } from './triangles.ts';

/**
 * An `upto` of 0 sets no limit: all levels are shown, with the roof. A limit of 1 shows the lowest
 * level alone.
 */
const whole = { roof: true, upto: 0 };
/**
 * Elements are found by their id, and parts without one, such as the roof, by their type. Faces
 * that carry no ref are left out.
 */
const of = (faces: Face[], id: string) =>
  faces.filter(({ ref }) => ref && ('id' in ref ? ref.id : ref.type) === id);
const made = (faces: Face[], mat: string) => faces.filter((face) => face.mat === mat);
/**
 * Gives -Infinity for an empty list, so a selection that finds nothing fails a comparison instead
 * of passing.
 */
const top = (faces: Face[]) => Math.max(...faces.flatMap(({ pts }) => pts.map((p) => p[2])));

test('an L-shaped floor keeps its area, from whichever corner and way round it is drawn', () => {
  // The square of 6000 lacks a quarter of 3000 by 3000, which leaves 27e6. Six corners give four
  // triangles. Both directions and all six starting corners are tried, since the inward corner at
  // 3000, 3000 must not be cut across in any of them.
  const outline = through(0, 0, 6000, 0, 6000, 3000, 3000, 3000, 3000, 6000, 0, 6000);
  for (const way of [outline, outline.toReversed()]) {
    for (const first of way.keys()) {
      const pts = [...way.slice(first), ...way.slice(0, first)];
      const triangles = arch3dTris(lifted(pts, 0), UP);
      expect([
        triangles.length,
        sum(triangles, (triangle) => archArea(triangle.map((index) => pts[index] as Pt))),
      ]).toEqual([4, 27e6]);
    }
  }
});

// Bare timber shows its logs. Insulation covers them, so the third row looks like the second
// although its walls are of timber.
test.each([
  ['timber', 'none', 'wall_blockhouse'],
  ['gasblock', 'none', 'wall_none'],
  ['timber', 'eps', 'wall_none'],
])('walls of %s with the insulation %s and no finish show as %s', (material, insul, mat) => {
  const house = starter();
  house.build.walls.material = material;
  Object.assign(house.build.facade, { insul, finish: 'none' });
  expect(made(of(arch3dFaces(house, whole), 'w1'), mat)).not.toEqual([]);
});

test('walls are cut at their openings, and the roof follows its type and the levels shown', () => {
  const house = starter();
  const faces = arch3dFaces(house, whole);
  // A door leaves a piece of wall above it only, a window one below its sill as well, hence five
  // faces against ten.
  expect(['wall_plaster', 'door', 'frame_door'].map((mat) => made(of(faces, 'o1'), mat).length)).toEqual([
    5, 1, 15,
  ]);
  expect(['wall_plaster', 'glass', 'frame'].map((mat) => made(of(faces, 'o2'), mat).length)).toEqual([
    10, 1, 25,
  ]);
  // Two slopes in the roofing and two gable ends in the finish of the walls. The hip roof further
  // on has four slopes and no such ends.
  expect(of(faces, 'roof').map(({ mat }) => mat)).toEqual([
    'roof_metal',
    'roof_metal',
    'wall_plaster',
    'wall_plaster',
  ]);
  expect(Math.round(top(faces))).toBe(5598);
  house.roof.type = 'hip';
  archStackLevel(house, String);
  expect(made(arch3dFaces(house, whole), 'roof_metal')).toHaveLength(4);
  // With the upper level hidden the roof goes too, although `roof` is true, and the top is that of
  // the first storey.
  expect(top(arch3dFaces(house, { roof: true, upto: 1 }))).toBe(3000);
});

test('nobody looks into the house from below its roof, beside a slanting end or under a flat one', () => {
  const below = (type: string, ...outline: number[]) => {
    const walls = wallsAround(through(...outline));
    // A normal with a negative z looks down, so these are the undersides that close the roof from
    // below.
    return of(arch3dFaces(houseOf({ roof: { type }, levels: [{ walls }] }), whole), 'roof').filter(
      ({ n }) => n[2] < 0,
    );
  };
  // The right side runs out to a point at 10000, 4000, so the gable end there is not upright and
  // an underside has to close it. The plain rectangle needs none under a gable roof.
  const slanting = [0, 0, 8000, 0, 10_000, 4000, 8000, 8000, 0, 8000];
  const plain = [0, 0, 8000, 0, 8000, 8000, 0, 8000];
  expect(
    [below('gable', ...slanting), below('gable', ...plain), below('flat', ...plain)].map(
      ({ length }) => length,
    ),
  ).toEqual([1, 0, 1]);
});

test('the porch of a U-shaped house stands in the yard: a landing and two steps', () => {
  const porch = made(arch3dFaces(uShaped(), whole), 'stone');
  // Three solids of five faces each.
  expect(porch).toHaveLength(15);
  expect(boxAround(porch.flatMap(({ pts }) => pts.map(([x, y]): Pt => [x, y])))).toEqual({
    x0: 5200,
    x1: 6800,
    y0: 4200,
    y1: 6000,
  });
});

test('the sill of a window lies along its wall, also in the slanting side of a bay', () => {
  const outline = through(0, 0, 8000, 0, 8000, 6000, 6000, 8000, 0, 8000);
  const openings = [{ id: 'o1', wall: 'w3', kind: 'window', at: 1400, w: 1000, sill: 900 }];
  const house = houseOf({ levels: [{ walls: wallsAround(outline), openings }] });
  const { a } = wallIn(house.levels[0], 'w3');
  const half = Math.SQRT1_2;
  const sill = made(arch3dFaces(house, whole), 'metal').flatMap(({ pts }) => pts);
  // The wall w3 runs from 8000, 6000 to 6000, 8000. Projecting on its direction gives the place
  // along it, and projecting on the direction square to it gives the distance outward. `at` is the
  // middle of the window: 500 to each side, and 40 more for the sill.
  const along = sill.map(([x, y]) => Math.round((y - a[1] - x + a[0]) * half));
  const across = sill.map(([x, y]) => Math.round((y - a[1] + x - a[0]) * half));
  expect([along, across].map((all) => [Math.min(...all), Math.max(...all)])).toEqual([
    [1400 - 540, 1400 + 540],
    [20, 200 + 70],
  ]);
});

test("beside a boundary the steps before a door run along the wall, not onto the neighbour's ground", () => {
  const house = starter();
  house.levels[0].openings = [{ id: 'o1', wall: 'w2', kind: 'door', at: 4000, w: 900, h: 2100, sill: 0 }];
  // The boundary at 16400 lies only 1200 from the face of the wall at 15200, and the plinth of 800
  // calls for a longer flight than fits straight out.
  Object.assign(house.site, { w: 16_400, plinth: 800 });
  const porch = made(arch3dFaces(house, whole), 'stone').flatMap(({ pts }) =>
    pts.map(([x, y]): Pt => [x, y]),
  );
  expect(boxAround(porch)).toMatchObject({ x0: 15_200, x1: 16_400 });
});

test('what juts out under an upper floor has a flat roof, and a ramp leads to the door of a garage', () => {
  const house = starter();
  archStackLevel(house, String);
  // Floors of equal outline leave nothing free. This has to be checked before the upper walls are
  // replaced.
  expect(made(arch3dFaces(house, whole), 'roof_flat')).toEqual([]);
  const upper = house.levels[1] as Level;
  upper.walls = wallsAround(through(5000, 6000, 13_000, 6000, 11_000, 14_000, 5000, 14_000));
  house.levels[0].openings = [{ id: 'o1', wall: 'w3', kind: 'door', at: 5000, w: 2500, h: 2200, sill: 0 }];
  const faces = arch3dFaces(house, whole);
  const flat = made(faces, 'roof_flat').map(({ pts }) => archArea(pts.map(([x, y]): Pt => [x, y])));
  // The free strip is 8000 long and widens from 2000 to 4000 along the slanting side, 3000 on
  // average.
  expect(Math.round(sum(flat, (area) => area))).toBe(8000 * 3000);
  const ramp = made(faces, 'stone');
  expect([ramp.length, top(ramp), Math.min(...ramp.flatMap(({ pts }) => pts.map((p) => p[2])))]).toEqual([
    3, -20, -500,
  ]);
  // A shallower plot cuts the ramp off exactly at its boundary.
  house.site.h = 16_000;
  const short = made(arch3dFaces(house, whole), 'stone').flatMap(({ pts }) => pts.map((p) => p[1]));
  expect(Math.max(...short)).toBe(16_000);
});

test('every kind but the signs has a shape, and a gate opens the fence', () => {
  const house = starter();
  house.site.fence = 'wood';
  expect(made(arch3dFaces(house, whole), 'fence_wood')).toHaveLength(36 * 5);
  const items = Object.keys(ARCH_FURN).map((kind) => archAddItem(house.levels[0], kind, [10_000, 24_900]));
  const faces = arch3dFaces(house, whole);
  // The whole list is compared, so a new kind without a shape fails here until it gets one.
  expect(items.filter(({ id }) => of(faces, id).length === 0).map(({ kind }) => kind)).toEqual([
    'socket',
    'switch',
    'light',
    'panel',
    'hood',
    'grille',
  ]);
  expect(top(made(faces, 'leaf'))).toBe(4300);
  // The larger of the two gates, 4 m wide, stands in the middle.
  const fence = made(faces, 'fence_wood').flatMap(({ pts }) => pts.filter(([, y]) => y > 24_000));
  // The strict comparison allows fence corners on the very edges of the opening. The next check
  // wants some there, so the gap can be neither narrower nor wider than the gate.
  expect(fence.filter(([x]) => Math.abs(x - 10_000) < 2000)).toEqual([]);
  for (const post of [8000, 12_000]) expect(fence.some(([x]) => Math.abs(x - post) < 1)).toBe(true);
});

test.each([
  ['straight', 4760 * 1000],
  ['u', 3520 * 2100],
  ['l', 3520 * 1000 + 2520 * 1000],
  ['spiral', Math.PI * 900 ** 2],
] as const)('the floor of a room is open above a stair of the kind %s', (kind, opening) => {
  const house = starter();
  const [first] = house.levels;
  first.stairs = [archNewStair('s1', kind, first, [8000, 9000], 100)];
  archStackLevel(house, String);
  const pts = through(5000, 5000, 15_000, 5000, 15_000, 9000, 12_000, 9000, 12_000, 14_000, 5000, 14_000);
  (house.levels[1] as Level).rooms.push({ id: 'landing', name: 'Landing', pts });
  const floor = of(arch3dFaces(house, whole), 'landing').map((face) => face.pts.map(([x, y]): Pt => [x, y]));
  // The ratio may differ from 1 by less than 0.05, so the hole need only match the listed area
  // closely. The check of the steps below adds that it lies in the right place.
  expect((archArea(pts) - sum(floor, archArea)) / opening).toBeCloseTo(1, 1);
  const { steps } = archStairParts(first.stairs[0] as Stair, archStairSteps(first));
  expect(steps.filter((step) => archIsIn(floor, archCentroid(step)))).toEqual([]);
});

test('where an inner wall has a gap, the floor goes on through it, also over the walls below', () => {
  const house = starter();
  archStackLevel(house, String);
  for (const level of house.levels)
    Object.assign(level, {
      walls: wallsAround(through(0, 0, 8000, 0, 8000, 6000, 0, 6000)),
      rooms: [],
      items: [],
      openings: [],
    });
  // Compares with the shared UP constant itself, not with an equal vector, which singles out the
  // upper sides of floors.
  const floors = arch3dFaces(house, whole).filter(({ mat, n }) => mat === 'floor' && n === UP);
  const under = (p: Pt) =>
    floors.filter(({ pts }) => archIsIn([pts.map(([x, y]): Pt => [x, y])], p)).map(({ pts }) => pts[0]?.[2]);
  expect(under([4000, 3000])).toEqual([5, 3005]);
  expect(under([9000, 3000])).toEqual([]);
});

test('the wall cupboards of a kitchen leave its window free', () => {
  const house = starter();
  const walls = wallsAround(through(0, 0, 5000, 0, 5000, 4000, 0, 4000));
  const kitchen = { id: 'k', kind: 'kitchen', x: 2500, y: 450, w: 3600, d: 600, rot: 0 } as const;
  const cupboards = (sill: number) => {
    // The window spans 1400 to 3200. Its top is at 1400 with a sill of 900, just under the
    // cupboards at 1450, and at 1500 with a sill of 1000, where it cuts them in two.
    const openings = [{ id: 'o', wall: walls[0]?.id ?? '', kind: 'window', at: 2300, w: 1800, h: 500, sill }];
    Object.assign(house.levels[0], { walls, openings, items: [kitchen] });
    // Cupboards end at 2150, and the piece stands 10 above zero. Wanting every corner at 2160
    // keeps only their top faces.
    const tops = of(arch3dFaces(house, whole), 'k').filter(({ pts }) => pts.every(([, , z]) => z === 2160));
    return tops.map(({ pts }) => boxAround(pts.map(([x, y]) => [x, y])));
  };
  expect(cupboards(900).map(({ x0, x1 }) => [x0, x1])).toEqual([[700, 4300]]);
  expect(cupboards(1000).map(({ x0, x1 }) => [x0, x1])).toEqual([
    [700, 1400],
    [3200, 4300],
  ]);
});

test('the roof of a long gazebo covers it, and reaches no farther over its sides than over its ends', () => {
  const house = starter();
  const carport = archAddItem(house.levels[0], 'gazebo', [3000, 12_000]);
  Object.assign(carport, { w: 3000, d: 7000 });
  const roof = made(of(arch3dFaces(house, whole), carport.id), 'roof').flatMap(({ pts }) => pts);
  const { x0, x1, y0, y1 } = boxAround(roof.map(([x, y]) => [x, y]));
  expect([x1 - x0, y1 - y0].map(Math.round)).toEqual([3360, 7840]);
});

test('a bush of 16 m is a hedge over its whole length, in 3D and on the plan', () => {
  const house = starter();
  const hedge = Object.assign(archAddItem(house.levels[0], 'bush', [800, 11_000]), { w: 1200, d: 16_000 });
  const leaves = of(arch3dFaces(house, whole), hedge.id).flatMap(({ pts }) => pts);
  const { y0, y1 } = boxAround(leaves.map(([x, y]) => [x, y]));
  // Takes the centres of the rounds on the plan and skips parts without one. With a radius of 600,
  // a round at the very end of the hedge has its centre at 7400.
  const rings = archSymbol(hedge).kids.flatMap((kid) => (typeof kid === 'object' && kid.attrs.cy) || []);
  expect([y1 - y0 > 15_500, y1 - y0 < 16_100, Math.max(...(rings as number[])) > 7000]).toEqual([
    true,
    true,
    true,
  ]);
});

test('a bench stands on the floor of its room, and outdoors on the ground', () => {
  const house = starter();
  const benches = [9000, 24_000].map((y) => archAddItem(house.levels[0], 'bench', [8000, y]));
  const faces = arch3dFaces(house, whole);
  // The back of a bench ends at 850. Indoors it stands at 10, outdoors on the ground at -500.
  expect(benches.map(({ id }) => top(of(faces, id)))).toEqual([860, 350]);
});

test('a ray finds the nearest face, the floor and the place along a wall', () => {
  const house = starter();
  const ray = { o: [8000, 20_000, 1000], d: [0, -1, -0.05] } as const;
  const copy = { o: [...ray.o], d: [...ray.d] } as Parameters<typeof arch3dPick>[1];
  // The ray starts at y 20000 and meets the front at 14000, so t is 6000. It counts in steps of
  // the direction, which is not of length 1.
  expect(arch3dPick(arch3dFaces(house, whole), copy)).toMatchObject({
    face: { ref: { type: 'open', id: 'o1', lv: 0 } },
    t: 6000,
  });
  // Falling 0.05 per step from 1000, the ray needs 20000 steps to reach height 0, which ends at y
  // 0.
  expect([arch3dOnFloor(copy, 0), arch3dOnWall(copy, house.levels[0].walls[2] as Wall)]).toEqual([
    [8000, 0],
    7000,
  ]);
  const throughMiddle = arch3dOnFloor(arch3dRay(arch3dFirstView(house), [0.5, 0.5], 2), 1000);
  expect(throughMiddle.map(Math.round)).toEqual([10_000, 10_000]);
});

test('every triangle winds anticlockwise around its normal', () => {
  const { positions, normals } = arch3dGeometry(arch3dFaces(uShaped(), whole), 2);
  const vec = (numbers: Float32Array, corner: number) =>
    [...numbers.subarray(3 * corner, 3 * corner + 3)] as Vec;
  const turns = times(positions.length / 9, (i) => {
    const edge = (to: number) => less(vec(positions, 3 * i + to), vec(positions, 3 * i));
    return dot3(cross(edge(1), edge(2)), vec(normals, 3 * i));
  });
  // Written as a negation so that NaN and triangles without area are caught too, not just those
  // that wind the wrong way.
  expect(turns.filter((turn) => !(turn > 0))).toEqual([]);
});

test('a hostile house gives numbers and known looks', () => {
  const faces = arch3dFaces(parseArch(hostileText()) as HouseModel, whole);
  for (const numbers of Object.values(arch3dGeometry(faces, 2)))
    expect(numbers.every(Number.isFinite)).toBe(true);
  // Unusual keys must end in a colour from the table: the first in that of its family, the second
  // in the general fallback.
  expect(['wall___proto__', 'constructor'].map((key) => arch3dLook(key).colour)).toEqual([
    '#d9d4c9',
    '#f1eee8',
  ]);
});

test('the picture follows a house that is moved on its plot, and stays through a small change', () => {
  const house = starter();
  const camera = { ...arch3dFirstView(house), yaw: 1, dist: 9 };
  // A copy, since the camera is changed in place.
  const before = { ...camera };
  archHouseShift(house.levels)(2000, 0);
  arch3dFollow(camera, house);
  expect(camera).toEqual(before);
  archHouseShift(house.levels)(18_000, 25_000);
  arch3dFollow(camera, house);
  // After the large move the distance of 9 is dropped for that of a first view, while the yaw
  // chosen by the user stays.
  expect(camera).toEqual({ ...arch3dFirstView(house), yaw: 1 });
});
