/*
 * Builds small houses from outlines in metres and checks what is derived from their walls: wings,
 * roofs, indoor floors, sections and facades. The table of wings fixes their order as well as
 * their sizes, because archRoofs compares each wing with those before it. The roofs are then
 * sampled on a grid over many combined outlines, so that a hole, a roof over the garden or a
 * hollow shows up wherever it lies. The last tests pin gables, a yard and a garage apart to
 * numbers that can be worked out by hand.
 */
import { expect, test } from 'vitest';
import { ARCH_ELEV_VIEWS, archElevFrame, archSectionDepth } from './drawings/elevation.ts';
import { archElevFacade } from './drawings/facade.ts';
import type { Figure } from './drawings/figure.ts';
import { through } from './drawings/figure.ts';
import { archElevSection } from './drawings/section.ts';
import { archRoofSize } from './estimate/covered.ts';
import { archArea, boxAround, grown, moved, sizeOf, sum, times, turned } from './geometry.ts';
import { archIndoors } from './indoors.ts';
import type { HouseModel, Pt } from './model.ts';
import { archInEaves, archRoofs } from './roofs.ts';
import { houseOf, uShaped, wallsAround } from './testing/houses.ts';
import { archWings } from './wings.ts';

/**
 * Takes x and y in turn, in metres, and makes millimetres of them, the unit of the model.
 */
const around = (...metres: number[]) =>
  houseOf({ levels: [{ walls: wallsAround(through(...metres.map((each) => each * 1000))) }] });

/**
 * The same L as in the table below. Closed, it has wings of 12×5 and 5×11; without one wall it
 * counts as a single wing of 12×11, the box around it all.
 */
const unfinished = around(0, 0, 12, 0, 12, 5, 5, 5, 5, 11, 0, 11);
unfinished.levels[0].walls.pop();

/**
 * The bay runs from 3 to 7 m along the front and slants to a depth of 9 m, so its wing is the box
 * of 4×9 through the whole house.
 */
const bay = [0, 0, 10, 0, 10, 8, 7, 8, 6, 9, 4, 9, 3, 8, 0, 8];

/** 10 by 8 m, with a garage of `wide` by 8 m that stands `gap` from it. */
function withGarage(gap: number, wide: number, outline = [0, 0, 10, 0, 10, 8, 0, 8]) {
  const house = around(...outline);
  const [x0, x1] = [10_000 + gap, 10_000 + gap + wide];
  const garage = wallsAround(through(x0, 0, x1, 0, x1, 8000, x0, 8000));
  // Both outlines number their walls alike, so the garage's ids get a prefix to stay distinct.
  house.levels[0].walls.push(...garage.map((wall) => ({ ...wall, id: `g${wall.id}` })));
  return house;
}

/**
 * The garage's walls were added last, so this opens the garage and leaves the house closed.
 */
const begun = withGarage(6000, 4000);
begun.levels[0].walls.pop();

// Sizes are x by y, and wings may overlap: those of the L share a corner of 5×5, so 60 and 55 m²
// cover only 90. Small steps are absorbed and larger ones are not: a garage 0.2 m in front
// stretches both wings to 8.2, while one 0.5 m in front adds a wing of 4×6.5. Likewise a gap of
// 400 mm is closed to one wing of 14.4×8, and one of 1000 leaves two.
test.each([
  ['a plain house', around(0, 0, 10, 0, 10, 8, 0, 8), ['10×8']],
  ['a bay window', around(...bay), ['10×8', '4×9']],
  [
    'a porch in front',
    around(4, 16, 4, 8, 14, 8, 14, 16, 10.5, 16, 10.5, 18, 7.5, 18, 7.5, 16),
    ['10×8', '3×10'],
  ],
  [
    'a porch near a corner',
    around(0, 0, 10, 0, 10, 8, 3, 8, 3, 9.5, 0.5, 9.5, 0.5, 8, 0, 8),
    ['10×8', '2.5×9.5'],
  ],
  ['a thicker wall', around(0, 0, 10, 0, 10, 8, 4, 8, 4, 8.1, 0, 8.1), ['10×8.1']],
  ['a recess in front', around(0, 0, 3, 0, 3, 2, 6, 2, 6, 0, 10, 0, 10, 8, 0, 8), ['10×8']],
  ['a slanting end', around(6, 14, 14, 14, 16, 18, 14, 22, 6, 22), ['10×8']],
  ['an L', around(0, 0, 12, 0, 12, 5, 5, 5, 5, 11, 0, 11), ['12×5', '5×11']],
  ['an L with a small yard', around(0, 0, 10, 0, 10, 7, 6, 7, 6, 10, 0, 10), ['10×7', '6×10']],
  ['a garage at its gable', around(0, 0, 10, 0, 10, 3, 14, 3, 14, 9, 0, 9), ['10×9', '14×6']],
  ['a garage with a thinner wall', around(0, 0, 10, 0, 10, 0.5, 14, 0.5, 14, 8, 0, 8), ['14×8']],
  [
    'a garage a little in front',
    around(0, 0, 10, 0, 10, 2, 14, 2, 14, 8.2, 10, 8.2, 10, 8, 0, 8),
    ['10×8.2', '14×6.2'],
  ],
  [
    'a garage half a metre in front',
    around(0, 0, 10, 0, 10, 2, 14, 2, 14, 8.5, 10, 8.5, 10, 8, 0, 8),
    ['10×8', '14×6', '4×6.5'],
  ],
  ['a porch in a corner', around(0, 0, 10, 0, 10, 7.6, 6, 7.6, 6, 10, 0, 10), ['10×7.6', '6×10']],
  ['a T', around(0, 0, 14, 0, 14, 5, 10, 5, 10, 12, 4, 12, 4, 5, 0, 5), ['6×12', '14×5']],
  ['a U', uShaped(), ['12×4', '4×10', '4×10']],
  ['a house without its last wall', unfinished, ['12×11']],
  ['a house with a garage a metre from it', withGarage(1000, 4000), ['10×8', '4×8']],
  ['a bay window, with a garage apart', withGarage(3000, 4000, bay), ['10×8', '4×9', '4×8']],
  ['a house beside an unfinished garage', begun, ['10×8', '4×8']],
  ['a house with a garage right at its wall', withGarage(400, 4000), ['14.4×8']],
])('the wings of %s', (_name, house, wings) => {
  const sizes = archWings(house.levels[0]).map((box) => sizeOf(box).map((size) => size / 1000));
  expect(sizes.map((size) => size.join('×'))).toEqual(wings);
});

/** How deep the garage beside the house is, and from where to where it stands along its 8 m. */
const GARAGES = [
  [4, 2, 8],
  [4, 0, 8],
  [4, 1, 7],
  [4, 4, 10],
  [5, 4, 10],
  [6, -3, 4],
  [3, -2, 12],
  [7, 3, 12],
] as const;
/** From where to where the porch stands along the front of 10 m, and how deep it is. */
const PORCHES = [
  [0, 3, 0],
  [0, 3, 1.5],
  [4, 7, 2],
  [1, 9, 3],
  [7, 10, 6],
] as const;

/**
 * Eight garages by five porches give 40 outlines.
 */
const everyday = GARAGES.flatMap(([wide, from, to], index) =>
  PORCHES.map(([left, right, out], at) => {
    // Where a garage starts at 0, its first corner repeats that of the house, and a porch of depth
    // 0 adds points on the front without changing the shape.
    const garage = [10, from, 10 + wide, from, 10 + wide, to, 10, to];
    const porch = [right, 8, right, 8 + out, left, 8 + out, left, 8];
    const outline = through(...[0, 0, 10, 0, ...garage, 10, 8, ...porch, 0, 8].map((each) => each * 1000));
    // The turn moves on with each porch, so a garage is tried in all four directions.
    return outline.map((p) => turned(p, ([0, 90, 180, 270] as const)[(index + at) % 4] ?? 0));
  }),
);

// A hip roof is tried with `longerSide` alone, since archRidgeAlongX ignores the chosen direction
// for hips.
test.each([
  ['gable', 'longerSide', 500],
  ['hip', 'longerSide', 500],
  ['gable', 'longerSide', 0],
  ['gable', 'eastWest', 500],
  ['gable', 'northSouth', 500],
  ['hip', 'longerSide', 0],
])(
  'a %s roof with its ridge %s and eaves of %i mm covers a house with garage and porch, no garden, and keeps no rain',
  (type, ridge, overhang) => {
    for (const outline of everyday) {
      const house = houseOf({ levels: [{ walls: wallsAround(outline) }], roof: { type, ridge, overhang } });
      const roofs = archRoofs(house);
      // This is a distance from the eaves in millimetres, not a true height. As all roofs are
      // equally steep, the largest distance still belongs to the highest roof. Points under no
      // roof get -1.
      const height = (p: Pt) => Math.max(-1, ...roofs.map((roof) => archInEaves(roof, p)));
      const floors = archIndoors(house.levels[0].walls).map((piece) => grown(boxAround(piece), overhang));
      // The margin is wider than the largest overhang of 500 mm, so the sample holds garden on all
      // sides and a roof that reaches too far is noticed.
      const { x0, y0, x1, y1 } = grown(boxAround(outline), 1000);
      // No edge runs through a square of half a metre.
      const middles = times((x1 - x0) / 500, (i) =>
        times((y1 - y0) / 500, (j): Pt => [x0 + 250 + 500 * i, y0 + 250 + 500 * j]),
      ).flat();
      const covered = middles.filter((p) => height(p) >= 0);
      const eaves = middles.filter(([x, y]) =>
        floors.some((floor) => x > floor.x0 && x < floor.x1 && y > floor.y0 && y < floor.y1),
      );
      // The outline is part of both objects so that a failure shows which of the 40 it was.
      expect({ outline, covered }).toEqual({ outline, covered: eaves });
      // Four squares of half a metre make a square metre. The area is thus the one on the plan,
      // not the one along the slopes.
      expect(archRoofSize(house).area).toBeCloseTo(covered.length / 4);

      // The 1 mm of slack keeps rounding from passing for a slope.
      const isLower = (p: Pt, than: number) => height(p) < than - 1;
      // Rain stays where none of the eight neighbours half a metre away is lower. Those outside
      // the roof count as lower, so water runs off at the eaves.
      const puddles = covered.filter((p) =>
        [-500, 0, 500].every((x) => [-500, 0, 500].every((y) => !isLower(moved(p, [x, y], 1), height(p)))),
      );
      // Where the eaves of a garage reach into the house's gable, they run level beside it.
      if (overhang === 0) expect({ outline, puddles }).toEqual({ outline, puddles: [] });
    }
  },
);

// The porch is 3 m wide, so its own gable of 1.5² × tan 30°, about 1.3 m², equals the part of the
// house's gable behind it, and the sum stays the same.
test('a porch at the gable wall has as much of a gable as it hides', () => {
  const gables = (...porch: number[]) => archRoofSize(around(0, 0, 10, 0, ...porch, 10, 8, 0, 8)).gables;
  expect(gables(10, 2, 12, 2, 12, 5, 10, 5)).toBeCloseTo(gables(), 2);
  // Each gable is a triangle 8 m wide and 4 × tan 30° high, which makes 16 × tan 30°; the two come
  // to about 18.5 m².
  expect(gables()).toBeCloseTo(2 * 16 * Math.tan(Math.PI / 6), 2);
});

test('a yard that the house stands all around is no floor', () => {
  const ring = [0, 4000].flatMap((from) =>
    wallsAround(through(from, from, 12_000 - from, from, 12_000 - from, 12_000 - from, from, 12_000 - from)),
  );
  // The outer ring encloses 12 × 12 m and the inner one 4 × 4 m: 144 less 16.
  expect(sum(archIndoors(ring), archArea) / 1e6).toBe(128);
});

test('the section through a yard cuts two roofs and two floors, and none over the yard', () => {
  const house: HouseModel = uShaped();
  const frame = { ...archElevFrame(house), alongX: false };
  const { figures } = archElevSection(house, frame, { locale: 'en' });
  const looking = (look: string) => figures.filter(({ attrs }: Figure) => attrs.class === look);
  // The class is compared whole, so the concrete parts looked up below are not among these.
  expect(looking('el-cut').filter(({ tag }) => tag === 'polygon')).toHaveLength(2);
  const floors = looking('el-cut is-concrete').filter(({ attrs }) => attrs.height === 200);
  // The arms of the U are 4 m wide, with the yard from 4000 to 8000 between them. Two slabs are
  // expected on either side and none across.
  expect(floors.map(({ attrs }) => [attrs.x, attrs.width])).toEqual([
    [0, 4000],
    [8000, 4000],
    [0, 4000],
    [8000, 4000],
  ]);
});

test('the drawings of a house with a garage apart cut the house, and found nothing between the two', () => {
  const house = withGarage(2000, 9000);
  // Together the two buildings reach from 0 to 21 m, and their middle at 10.5 m falls into the gap
  // between 10 and 12 m. A depth of 5000 is the middle of the house instead.
  expect(archSectionDepth(house, ARCH_ELEV_VIEWS.right)).toBe(-5000);
  const plinths = (view: 'front' | 'right') =>
    archElevFacade(house, archElevFrame(house), ARCH_ELEV_VIEWS[view], { locale: 'en' })
      .figures.filter(({ attrs }) => attrs.class === 'el-plinth')
      .map(({ attrs }) => attrs.points);
  // A plinth stands 250 mm out from the wall axes, so the gap stays open from 10 250 to 11 750.
  expect(plinths('front')).toEqual([
    '-250,500 10250,500 10250,0 -250,0',
    '11750,500 21250,500 21250,0 11750,0',
  ]);
  // Seen from the right, the two stand behind each other with the same depth of 8 m, which leaves
  // one plinth.
  expect(plinths('right')).toEqual(['-8250,500 250,500 250,0 -8250,0']);
});
