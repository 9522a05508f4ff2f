/*
 * Checks the drawings of a house (facades, sections and the unfolded walls of a room) by the
 * figures they consist of, not by pixels. The helpers flatten a drawing's tree and pick out its
 * texts or the figures of one look, in drawing order, so many tests rely on what comes first or
 * last. Most tests change a fresh starter house in place and draw it again. Its outer axes run
 * from 5000 to 15 000 in x and from 6000 to 14 000 in y.
 */
import { expect, test } from 'vitest';
import { archAddItem } from '../elements.ts';
import { archBox, archSpan } from '../geometry.ts';
import { archStackLevel } from '../layouts.ts';
import type { Box, HouseModel, Pt, Room, Wall } from '../model.ts';
import { archGround } from '../site.ts';
import { houseOf, shedAt, starter, wallsAround } from '../testing/houses.ts';
import { archEachBuilding } from './each-building.ts';
import { ARCH_ELEV_VIEWS, archElevFrame, archSectionDepth, type ElevName } from './elevation.ts';
import { archElevFacade } from './facade.ts';
import { type Drawing, type Figure, through } from './figure.ts';
import { archElevSection } from './section.ts';
import { archUnfold, archUnfoldItems, archUnfoldOpenings } from './unfold.ts';
import { archWallPieces } from './wall-pieces.ts';

/**
 * The sides go clockwise from north, and the unfolding takes its titles from them. The locale
 * settles the decimal point in the expected marks.
 */
const lettering = { locale: 'en-US', sides: ['North', 'East', 'South', 'West'] };
/**
 * A parent comes before its kids, so the flat list keeps the order of drawing. Strings are dropped
 * here and are reached through the kids of their text figure.
 */
const flat = (figures: Figure['kids']): Figure[] =>
  figures.flatMap((kid) => (typeof kid === 'string' ? [] : [kid, ...flat(kid.kids)]));
const texts = ({ figures }: Drawing) =>
  flat(figures).flatMap(({ tag, kids }) => (tag === 'text' ? kids : []));
/**
 * The whole class must be equal: "el-cut" does not find "el-cut is-concrete", which lets tests
 * count walls and concrete apart.
 */
const looking = ({ figures }: Drawing, look: string) =>
  flat(figures)
    .filter(({ attrs }) => attrs.class === look)
    .map(({ attrs }) => attrs);
const facade = (house: HouseModel, name: ElevName) =>
  archElevFacade(house, archElevFrame(house), ARCH_ELEV_VIEWS[name], lettering);

test('a facade shows the near wall last, the roof by its ridge, and the marks', () => {
  const house = starter();
  const front = facade(house, 'front');
  expect(texts(front)).toEqual(['−0.500', '±0.000', '+3.000', '+5.598', '10.00']);
  // What is drawn later covers what came before, so the far wall w1 comes first and the front wall
  // w3 after it. Each wall is followed by its own openings.
  expect(front.figures.flatMap(({ attrs }) => attrs['data-ref'] ?? [])).toEqual([
    'wall:0:w1',
    'open:0:o2',
    'open:0:o3',
    'wall:0:w3',
    'open:0:o1',
    'roof',
  ]);
  expect(looking(front, 'el-door')).toMatchObject([{ 'data-ks': -1 }]);
  // The edge belongs to a gable end, which this roof turns to the left side and not to the front.
  expect([
    looking(front, 'el-roof-edge').length,
    looking(facade(house, 'left'), 'el-roof-edge').length,
  ]).toEqual([0, 1]);
  house.roof.type = 'flat';
  // The flat roof ends 0.200 above the wall's top at 3.000.
  expect(texts(facade(house, 'right'))).toContain('+3.200');
});

test('a building that stands apart has facades of its own, on the same ground, and hides none of the house', () => {
  const house = starter();
  Object.assign(house.site, { fall: 900, fallDir: 's' });
  // The upper floor is stacked before the shed is added, so the shed stands on the ground floor
  // alone and its own house has one level.
  archStackLevel(house, String);
  house.levels[0].walls.push(...shedAt('g', 8000, 500));
  const [alone, shed, ...more] = archEachBuilding(house) as [HouseModel, HouseModel];
  // On a sloping plot each part must still find the same height at the same point, even though its
  // own walls lie elsewhere. Rounding takes out float noise.
  const groundOf = (each: HouseModel) => Math.round(archGround(each).z([9000, 3000]));
  expect([more, shed.levels.length, shed.roof.type, house.roof.type]).toEqual([[], 1, 'flat', 'gable']);
  expect([alone, shed].map(groundOf)).toEqual([groundOf(house), groundOf(house)]);
  const refs = ({ figures }: Drawing) => figures.flatMap(({ attrs }) => attrs['data-ref'] ?? []);
  expect(refs(facade(house, 'back'))).toContain('wall:0:gw1');
  expect(refs(facade(alone, 'back')).join()).not.toContain('gw');
  // The last figure is the roof, so the one before it is the shed's nearest wall.
  expect(refs(facade(shed, 'back')).at(-2)).toBe('wall:0:gw1');
  expect(archEachBuilding(starter())).toHaveLength(1);
});

// The cut runs at x = 10 000 and looks towards smaller x. A stair 1000 wide from 9500 is cut, one
// from 8000 lies beyond, and one from 11 500 is behind the viewer. Only the cut one opens the
// floor above, which leaves two slabs instead of one.
test.each([
  ['under the cut', 9500, { cut: 17, beyond: 0, slabs: 2 }],
  ['behind it', 8000, { cut: 0, beyond: 17, slabs: 1 }],
  ['before it', 11_500, { cut: 0, beyond: 0, slabs: 1 }],
])('a stair %s', (_where, x, counted) => {
  const house = starter();
  archStackLevel(house, String);
  const stair = { id: 's1', kind: 'straight', x, y: 7000, w: 1000, l: 4760, l2: 3000, rot: 90 } as const;
  house.levels[0].stairs.push(stair);
  const section = archElevSection(house, archElevFrame(house), lettering);
  // Steps are told by their tread of 280: a length of 4760 gives 4760 / 280 = 17.
  const steps = (look: string) => looking(section, look).filter(({ width }) => width === 280).length;
  const slabs = looking(section, 'el-cut is-concrete').filter(
    ({ height, y }) => height === 200 && y === -3000,
  );
  expect({ cut: steps('el-cut is-concrete'), beyond: steps('el-beyond'), slabs: slabs.length }).toEqual(
    counted,
  );
});

test('the floor above a half-turn stair has one opening in the section, up to a wall that is near', () => {
  const house = starter();
  archStackLevel(house, String);
  const stair = { id: 's1', kind: 'u', x: 8500, y: 6250, w: 1000, l: 3520, l2: 3520, rot: 0 } as const;
  house.levels[0].stairs.push(stair);
  const section = archElevSection(house, archElevFrame(house), lettering);
  const slabs = looking(section, 'el-cut is-concrete').filter(({ y }) => y === -3000);
  // The stair is 2 × 1000 + 100 = 2100 across, so the slab begins at 8350 and is 5650 long. A
  // single width also proves that no sliver is left in the 50 mm between stair and wall, nor
  // between the flights.
  expect(slabs.map(({ width }) => width)).toEqual([14_000 - 6250 - 2100]);
});

test('the section cuts around openings, and founds only bearing walls', () => {
  const house = starter();
  // The middle of a wall of 10 m lies on the cut, so the section passes through both openings.
  Object.assign(house.levels[0].openings[0] ?? {}, { at: 5000 });
  Object.assign(house.levels[0].openings[1] ?? {}, { at: 5000 });
  house.levels[0].walls.push({ id: 'w7', a: [5000, 9000], b: [11_000, 9000], t: 120, ext: false });
  const section = archElevSection(house, archElevFrame(house), lettering);
  const pieces = looking(section, 'el-cut').filter(({ width }) => width);
  // The door leaves 800 above it. The window leaves 700 above and 900 below, so 1400 of the 3000
  // are open. The partition is cut in full height.
  expect(pieces.map(({ width, height }) => `${width}×${height}`)).toEqual([
    '400×800',
    '400×700',
    '400×900',
    '120×3000',
  ]);
  // Two footings for the two outer walls; the partition of 120 gets none.
  expect(looking(section, 'el-cut is-concrete').filter(({ width }) => width === 500)).toHaveLength(2);
  archStackLevel(house, String);
  const slabs = looking(archElevSection(house, archElevFrame(house), lettering), 'el-cut is-concrete');
  // In a drawing y runs down, so heights are negative: the upper floor at 3000, the topmost slab
  // on walls that end at 6000, and the ground floor. It is written −0 because toEqual tells it
  // from 0.
  expect(slabs.filter(({ height }) => height === 200).map(({ y }) => y)).toEqual([-3000, -6200, -0]);
});

test('a wall that is seen edge-on shows its end, unless it stands in another wall', () => {
  const house = starter();
  const { walls } = house.levels[0];
  const ends = () => [
    looking(archElevSection(house, archElevFrame(house), lettering), 'el-beyond').filter(
      ({ width }) => width === 130,
    ).length,
    facade(house, 'right').figures.filter(({ attrs }) => attrs['data-ref'] === 'wall:0:out').length,
  ];
  // Its free end at 8000 lies beyond the cut and shows as a strip as wide as the wall is thick.
  walls.push({ id: 'half', a: [5000, 9000], b: [8000, 9000], t: 130, ext: false });
  walls.push({ id: 'out', a: [18_000, 8000], b: [15_000, 8000], t: 250, ext: true });
  expect(ends()).toEqual([1, 1]);
  // This one and the next cross the free ends, which then lie inside another wall and must vanish
  // from both drawings.
  walls.push({ id: 'across', a: [8000, 8000], b: [8000, 10_000], t: 200, ext: false });
  walls.push({ id: 'before', a: [18_000, 7000], b: [18_000, 9000], t: 250, ext: true });
  expect(ends()).toEqual([0, 0]);
});

test('a facade shows the steps down from its own doors', () => {
  const house = starter();
  Object.assign(house.site, { plinth: 1000 });
  // One of these figures is the plinth itself; the rest are steps.
  const stepsOf = (name: ElevName) => looking(facade(house, name), 'el-plinth').length - 1;
  expect((['front', 'right', 'back', 'left'] as const).map(stepsOf)).toEqual([6, 0, 0, 0]);
});

test('the section tells how far the walls that it cuts are apart, not how deep the whole house is', () => {
  const house = starter();
  const [level] = house.levels;
  const garage = through(15_000, 12_000, 17_000, 12_000, 17_000, 16_000, 13_000, 16_000, 13_000, 14_000);
  // Five points give four walls: the line stays open and both its ends lie on walls of the house.
  const walls = garage.slice(1).map((b, at) => ({ a: garage[at] as Pt, b, t: 400, ext: true }));
  level.walls.push(...walls.map((wall, at) => ({ id: `g${at}`, ...wall })));
  // The garage reaches down to 16 000, but starts at x = 13 000 and is not cut. What counts is 14
  // 000 − 6000 = 8.00, not 10.00.
  expect(texts(archElevSection(house, archElevFrame(house), lettering)).at(-1)).toBe('8.00');
});

/** Two wings of 12 × 6 m and 6 × 11 m, with a wall from end to end in the middle. */
function twoWings() {
  const house = starter();
  const outline = through(0, 0, 12_000, 0, 12_000, 6000, 6000, 6000, 6000, 11_000, 0, 11_000);
  // The starter's openings and rooms belong to walls that are replaced here, so they go too.
  Object.assign(house.levels[0], { walls: wallsAround(outline), openings: [], rooms: [] });
  house.levels[0].walls.push({ id: 'w7', a: [6000, 0], b: [6000, 6000], t: 200, ext: false });
  return house;
}

test('one wing of an L has its gable at the corner where they meet, and the other one runs up to it', () => {
  const gables = (['front', 'right', 'back', 'left'] as const).map((name) => {
    const roofs = facade(twoWings(), name).figures.filter(({ attrs }) => attrs['data-ref'] === 'roof');
    // The edge may lie at some depth among a roof's kids, so the whole figure is searched as text.
    // This counts roofs that have an edge, not edges.
    return roofs.filter((roof) => JSON.stringify(roof).includes('"el-roof-edge"')).length;
  });
  expect(gables).toEqual([1, 1, 0, 1]);
});

test.each(['strip', 'slab', 'piles'])(
  'the plinth is as wide on a facade as on the section, and carries the whole walls: %s',
  (type) => {
    const house = starter();
    Object.assign(house.foundation, { type, w: 500 });
    const spanOf = (drawing: Drawing, look: string) => {
      // A polygon has its corners as "x,y" pairs, of which parseFloat reads as far as the comma:
      // "-14200,300" gives -14200. A rectangle gives its start and its end.
      const along = looking(drawing, look).flatMap(({ points = '', x = 0, width = 0 }) =>
        points ? String(points).split(' ').map(Number.parseFloat) : [Number(x), Number(x) + Number(width)],
      );
      return [Math.min(...along), Math.max(...along)];
    };
    const [side, cut] = [facade(house, 'right'), archElevSection(house, archElevFrame(house), lettering)];
    const [[from = 0, to = 0], [start = 0, end = 0]] = [spanOf(side, 'el-plinth'), spanOf(side, 'el-wall')];
    expect([from, to]).toEqual(spanOf(cut, 'el-cut is-concrete'));
    // A plinth narrower than the wall on either side would leave the wall hanging over.
    expect(from <= start && end <= to).toBe(true);
  },
);

test('a slab above the ground lies on its fill', () => {
  const house = starter();
  house.foundation.type = 'slab';
  const [fill] = looking(archElevSection(house, archElevFrame(house), lettering), 'el-plinth');
  // Seen from the right, x is the plan's y with a minus, so the outer faces at 5800 and 14 200
  // become −5800 and −14 200. The fill reaches from 300 to 500 below the floor.
  expect(fill?.points).toBe('-14200,300 -5800,300 -5800,500 -14200,500');
});

test('the section runs beside a wall, not along inside it', () => {
  const house = twoWings();
  // The depth is x with a minus. The middle of the 12 m is 6000, where walls stand from end to
  // end, so the cut moves 600 aside.
  expect(archSectionDepth(house, ARCH_ELEV_VIEWS.right)).toBe(-5400);
  house.levels[0].walls = house.levels[0].walls.filter(({ a }) => a[0] !== 6000);
  expect(archSectionDepth(house, ARCH_ELEV_VIEWS.right)).toBe(-6000);
});

// The houses differ by the wall at 3800 alone, which sends the cut to another place. Where the
// ridge is before the cut it isn't drawn, and the mark drops by 0.115 to the highest point that
// shows.
test.each([
  ['behind the cut', [3800, 4400, 5000, 5600], '+8.598'],
  ['before it', [4400, 5000, 5600], '+8.483'],
])('a hip roof with its ridge %s is marked as high as it shows on the section', (_where, inner, top) => {
  const outer = wallsAround(through(0, 0, 10_000, 0, 10_000, 8000, 0, 8000));
  // The section keeps clear of these.
  const walls = inner.map((x) => ({ id: `i${x}`, a: [x, 0], b: [x, 8000], t: 100 }));
  const house = houseOf({
    levels: [{ walls: [...outer, ...walls] }, { walls: outer }],
    roof: { type: 'hip' },
  });
  expect(texts(archElevSection(house, archElevFrame(house), lettering)).at(-2)).toBe(top);
});

test('a garage on the axes of the house stands behind its thicker wall, and does not move the section', () => {
  const house = starter();
  archStackLevel(house, String);
  // Taken before the garage makes the level 4 m wider, to be compared at the end.
  const section = archSectionDepth(house, ARCH_ELEV_VIEWS.right);
  const [level] = house.levels;
  const { y1, x1 } = archBox(level) as Box;
  const garage = through(x1, y1 - 4000, x1 + 4000, y1 - 4000, x1 + 4000, y1, x1, y1);
  // The prefix keeps the ids apart from the house's own, and the search below tells the two by it.
  level.walls.push(...wallsAround(garage, 200).map((wall) => ({ ...wall, id: `g${wall.id}` })));
  const refs = facade(house, 'front').figures.flatMap(({ attrs }) => attrs['data-ref'] ?? []);
  const front = level.walls.find(({ a, b, id }) => a[1] === y1 && b[1] === y1 && !id.startsWith('g'));
  // Both front walls share one axis, but the house's is thicker and its face stands nearer, so it
  // must be drawn after gw3.
  expect(refs.indexOf(`wall:0:${front?.id}`)).toBeGreaterThan(refs.indexOf('wall:0:gw3'));
  expect(archSectionDepth(house, ARCH_ELEV_VIEWS.right)).toBe(section);
});

test('an unfolding lays the walls in a row with what stands at them', () => {
  const house = starter();
  const [level] = house.levels;
  const room = level.rooms[1] as Room;
  // Two of these five must be left out: the wardrobe that stands 20 mm farther off than its twin,
  // and the socket at 6150, which lies behind the wall's face at 6200.
  for (const [kind, x, y] of [
    ['socket', 12_000, 6300],
    ['light', 13_000, 6500],
    ['wardrobe', 13_000, 6740],
    ['wardrobe', 13_000, 6760],
    ['socket', 12_000, 6150],
  ] as const) {
    archAddItem(level, kind, [x, y]);
  }
  // Distances run from the start of the given line: 12 000 − 11 100 = 900.
  expect(archUnfoldItems(level, room, [11_100, 6200], [14_800, 6200])).toMatchObject([
    { s: 900, z0: 260, h: 80 },
    { z0: 2850 },
    { z0: 0, h: 2100, w: 1200 },
  ]);
  const plain = archUnfold(house, level, room, lettering);
  const twoFloors = { ...house, levels: [level, { ...level }] };
  // A floor above takes 0.200 off the ceiling, which is marked at 2.800 instead of 3.000.
  expect(texts(archUnfold(twoFloors, level, room, lettering)).at(-1)).toBe('+2.800');
  // Parts add up to their wall: 1.30 + 1.20 + 1.20 = 3.70 around the window, and 1.54 + 0.80 +
  // 1.40 = 3.74 around the door.
  expect(texts(plain).join(' ')).toBe(
    '1 · North 3.70 1.30 1.20 1.20 2 · East 3.74 3 · South 3.70 4 · West 3.74 1.54 0.80 1.40 ±0.000 +3.000',
  );
  expect(['el-window', 'el-door', 'el-rows'].map((look) => looking(plain, look).length)).toEqual([1, 1, 0]);
  expect(looking(archUnfold(house, level, { ...room, walls: 'tile' }, lettering), 'el-rows')).toHaveLength(4);
  // Outlined the other way round, the walls are still seen from inside.
  const [first, ...others] = room.pts;
  // The first corner stays first, so that the walls keep their numbers and the drawings can be
  // equal.
  const turned = { ...room, pts: first ? [first, ...others.reverse()] : [] };
  expect(archUnfold(house, level, turned, lettering)).toEqual(plain);
});

test('a window that a moved partition meets stays on the sheet of the room that has most of it', () => {
  const [level] = starter().levels;
  const windowsFrom = (x0: number, x1: number) =>
    archUnfoldOpenings(level, [x0, 6200], [x1, 6200]).map(({ opening, s }) => [opening.w, s]);
  expect(windowsFrom(11_100, 14_800)).toEqual([[1200, 1900]]);
  // The window spans 12 400 to 13 600. Up to 13 500 the first room has 1100 of it, with the middle
  // at 1850; the 100 left over give the second room none.
  expect([windowsFrom(11_100, 13_500), windowsFrom(13_500, 14_800)]).toEqual([[[1100, 1850]], []]);
});

test('where no wall parts a room from the next one, its unfolding is open', () => {
  const house = starter();
  const [level] = house.levels;
  const [, room = { id: 'r9', name: '', pts: [] }] = level.rooms;
  const faces = () => {
    const drawing = archUnfold(house, level, { ...room, walls: 'tile' }, lettering);
    const widths = (look: string) => looking(drawing, look).map(({ width }) => width);
    return [widths('el-wall'), widths('el-open')];
  };
  const wall = level.walls.find(({ id }) => id === 'w6') as Wall;
  wall.b = [13_000, 10_000];
  // The south side is split where the wall ends, and 1960 + 1740 still make 3700.
  expect(faces()).toEqual([[3700, 3740, 1960, 3740], [1740]]);
  level.walls.splice(level.walls.indexOf(wall), 1);
  expect(faces()).toEqual([[3700, 3740, 3740], [3700]]);
});

test('overlapping openings leave one gap in a wall', () => {
  const [{ walls, openings }] = starter().levels;
  // The first opening covers 2600 to 4400 and the second 1900 to 3100, so they overlap and also
  // come in reverse order along the wall.
  const overlapping = openings.slice(1, 3).map((opening, index) => ({ ...opening, at: 3500 - 1000 * index }));
  expect(archWallPieces(archSpan(walls, walls[0] as Wall), overlapping)).toEqual([
    [-200, 1900],
    [4400, 10_200],
  ]);
});

// At a wide angle, 135°, the wall goes on by 200 × tan 22.5° = 83. A sharp angle would need far
// more, but half the thickness, 200, is the limit. In a straight line there is no corner to close.
test.each([
  ['a right angle', [4000, 3000], 200],
  ['a wide angle', [7000, 3000], 83],
  ['a sharp angle', [1000, 3000], 200],
  ['a straight line', [8000, 0], 0],
] as const)('walls that meet in %s close the corner and go no further', (_angle, b, beyond) => {
  const wall = { id: 'w1', a: [0, 0], b: [4000, 0], t: 400, ext: true } satisfies Wall;
  const next = { ...wall, id: 'w2', a: [...b], b: wall.b } satisfies Wall;
  expect(archSpan([wall, next], wall).map(Math.round)).toEqual([-200, 4000 + beyond]);
});
