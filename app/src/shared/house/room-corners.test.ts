/*
 * Checks the points at which a room's outline may turn, which are also those that drawing and
 * measuring snap to. The starter house covers plain joints and free ends, and two L-shaped houses
 * cover partitions that run on in line with a thicker outer wall. There the room's outline has a
 * step, which is both found as corners and put back into an outline that lacks it. Expected values
 * follow from wall axes and half thicknesses, with outer walls 400 mm thick.
 */
import { expect, test } from 'vitest';
import { through } from './drawings/figure.ts';
import { archDir, archLen, archNormal, dot, minus, turned } from './geometry.ts';
import { archSnap, archSnapAcross } from './grid.ts';
import { ARCH_TURNS, type Level, type Pt, type Wall } from './model.ts';
import { archFaceCorners, archRoomCorners, archTapeCorners, archWithSteps } from './room-corners.ts';
import { archDivideRooms } from './room-floors.ts';
import { starter, wallsAround } from './testing/houses.ts';

test("the corners of the walls' faces hold those of every room, also where a partition meets the middle of a wall", () => {
  const [{ walls, rooms }] = starter().levels;
  // Containment goes one way: the walls may have corners that no room uses.
  expect(archFaceCorners(walls)).toEqual(expect.arrayContaining(rooms.flatMap(({ pts }) => pts)));
  // Stands far from the other wall, so the two have no joint and hence no corner of faces.
  const apart = { ...(walls[0] as Wall), a: [20_000, 0] as Pt, b: [20_000, 3000] as Pt };
  expect(archFaceCorners([walls[0] as Wall, apart])).toEqual([]);
  // No room turns in the middle of a joint, only at the end of a wall that meets no other.
  expect(archRoomCorners(walls)).toEqual(archFaceCorners(walls));
  expect(archRoomCorners([walls[0] as Wall, apart])).toContain(apart.b);
});

test('a tape drawn across a room from afar says what fits between its walls, also beside the free end of one', () => {
  const [{ walls }] = starter().levels;
  // Its end at x 8000 meets no other wall. The tape holds to the face there, half the thickness
  // further on, at 8060.
  const free = { id: 'w9', a: [5000, 12_000] as Pt, b: [8000, 12_000] as Pt, t: 120, ext: false };
  const measured = (from: Pt, to: Pt) => {
    const ends = archTapeCorners([...walls, free]);
    // Each end snaps by itself, so both must find the right face without help from the other.
    const [a, b] = [from, to].map((p) => archSnapAcross(ends, { k: 23, feet: false }, p).p) as [Pt, Pt];
    return minus(b, a).map(Math.abs);
  };
  // The points lie 20 and 30 mm off the faces at x 5200 and 10 900.
  expect(measured([5180, 8020], [10_930, 8000])).toEqual([5700, 0]);
  // Behind this wall another one begins, and its corners are near.
  expect(measured([5200, 9990], [10_900, 9990])).toEqual([5700, 0]);
  expect(measured([8090, 12_010], [10_880, 11_990])[0]).toBe(10_900 - 8060);
});

test('a room in the arm of an L finds the corner of its partitions, and one around the bend that of the outer walls', () => {
  const outer = wallsAround(through(0, 0, 10_000, 0, 10_000, 6000, 5000, 6000, 5000, 11_000, 0, 11_000));
  // Both corners belong to the joint at (5000, 6000): one lies 200 mm inside the axes, half an
  // outer wall, the other 60 mm, half a partition.
  const [thick, thin] = [
    [4800, 5800],
    [4940, 5940],
  ];
  expect(archFaceCorners(outer)).toContainEqual(thick);
  // These carry on the lines of the two outer walls across the bend. The walls next to each other
  // around the joint are then different ones, so the thin corner replaces the thick one.
  const partitions = [
    [5000, 0],
    [0, 6000],
  ].map((a, n) => ({ id: `p${n}`, a, b: [5000, 6000], t: 120, ext: false }));
  const corners = archFaceCorners([...outer, ...(partitions as Wall[])]);
  expect(corners).toContainEqual(thin);
  expect(corners).not.toContainEqual(thick);
});

const L = through(0, 0, 9000, 0, 9000, 4200, 4800, 4200, 4800, 9000, 0, 9000);
/**
 * The faces of the outer walls, 200 mm inside their axes.
 */
const INSIDE_L = through(200, 200, 8800, 200, 8800, 4000, 4600, 4000, 4600, 8800, 200, 8800);

test('a room outlined beside a partition in line with an outer wall keeps to the faces of both', () => {
  const partition = { id: 'w7', a: [4800, 0] as Pt, b: [4800, 4200] as Pt, t: 120, ext: false };
  const walls = [...wallsAround(L), partition];
  const corners = archRoomCorners(walls);
  // The partition's face is at 4800 − 60 = 4740 and the outer wall's at 4800 − 200 = 4600, so the
  // outline steps 140 mm aside at y 4000.
  const outline = through(200, 200, 4740, 200, 4740, 4000, 4600, 4000, 4600, 8800, 200, 8800);
  const drawn = outline.map((p, at) => archSnap(corners, { k: 22, feet: false }, p, outline[at - 1]).p);
  expect(drawn).toEqual(outline);
  // A click at the bend finds either corner of the step, or the step is overlooked, whichever way round the room is drawn.
  for (const line of [outline, outline.toReversed()])
    for (const missing of [outline.slice(2, 3), outline.slice(3, 4), outline.slice(2, 4)]) {
      // Compares by identity, which works because the slices and the reversed outline share the
      // same point objects.
      const clicked = line.filter((p) => !missing.includes(p));
      expect(archWithSteps(walls, clicked)).toEqual(line);
    }
  // An outline that already has its step gets no second one.
  expect(archWithSteps(walls, outline)).toEqual(outline);
  // The partition is thicker by 1 mm, and its face at 4599.5 rounds to 4600, that of the outer
  // wall. A step without length is left out.
  expect(archWithSteps([...wallsAround(L), { ...partition, t: 401 }], INSIDE_L)).toEqual(INSIDE_L);
});

/**
 * Splits the point's offset into parts along and across the wall. The bounds are strict because
 * true corners lie right on a face.
 */
const isIn = (wall: Wall, p: Pt) => {
  const [along, aside] = [archDir(wall), archNormal(wall)].map((way) => dot(minus(p, wall.a), way)) as Pt;
  return along > 0 && along < archLen(wall) && Math.abs(aside) < wall.t / 2;
};

test.each<[string, Pt, Pt]>([
  ['in line with an outer wall', [4800, 0], [4800, 4200]],
  ['in line with the other outer wall at the bend', [0, 4200], [4800, 4200]],
  ['nearly in line with an outer wall', [4900, 0], [4900, 4200]],
  ['from the middle of one wall to that of another', [2000, 0], [2000, 9000]],
])('a partition %s gives the corners of the rooms that it makes, however the house lies', (_, a, b) => {
  // Turning and mirroring change the directions of the walls and which side is left, so a mix-up
  // of faces or of the order around a joint can't hide in one position.
  for (const t of [80, 120, 200])
    for (const rot of ARCH_TURNS)
      for (const mirror of [1, -1]) {
        const laid = ([x, y]: Pt) => turned([mirror * x, y], rot);
        const partition = { id: 'w7', a: laid(a), b: laid(b), t, ext: false };
        const walls = [...wallsAround(L.map(laid)), partition];
        // The cast admits a level with nothing but the two lists that matter here.
        const level = { walls, rooms: [{ id: 'r1', name: '', pts: INSIDE_L.map(laid) }] } as unknown as Level;
        archDivideRooms(level, [partition], String);
        expect(level.rooms).toHaveLength(2);
        const corners = archRoomCorners(walls);
        expect(corners).toEqual(expect.arrayContaining(level.rooms.flatMap(({ pts }) => pts)));
        // Containment alone would let stray points pass; this rules out those within a wall.
        expect(corners.filter((p) => walls.some((wall) => isIn(wall, p)))).toEqual([]);
      }
});

test('where a partition goes on from a thicker wall in a room, the outline has a step, and none where both are alike', () => {
  const cornersBeside = (t: number) => {
    const [a, joint, b] = through(2000, 0, 2000, 4000, 2000, 9000) as [Pt, Pt, Pt];
    const inner = { id: 'w7', a, b: joint, t, ext: t > 120 };
    const corners = archRoomCorners([
      ...wallsAround(L),
      inner,
      { ...inner, a: joint, b, t: 120, ext: false },
    ]);
    // Keeps the corners around the joint at (2000, 4000) and drops those at the outer walls. The
    // sort compares text, which suits these x values of four digits.
    return corners.filter(([x, y]) => x < 4000 && y > 3000 && y < 5000).sort();
  };
  // The thick wall has faces at 2000 ± 200 and the thin one at 2000 ± 60. The step on either side
  // lies at y 4200, 200 mm past the joint.
  expect(cornersBeside(400)).toEqual(through(1800, 4200, 1940, 4200, 2060, 4200, 2200, 4200));
  expect(cornersBeside(120)).toEqual([]);
});
