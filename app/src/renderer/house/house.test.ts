// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { type Figure, through } from '../../shared/house/drawings/figure.ts';
import { archAddItem } from '../../shared/house/elements.ts';
import { archQuantities } from '../../shared/house/estimate/estimate.ts';
import { archBox, distance, overlaps, sum } from '../../shared/house/geometry.ts';
import { archItemName } from '../../shared/house/item-names.ts';
import { archStackLevel } from '../../shared/house/layouts.ts';
import { archRowSizes } from '../../shared/house/lengths.ts';
import type { Box, Level, Pt, Room, Wall } from '../../shared/house/model.ts';
import { archHouseShift } from '../../shared/house/move.ts';
import { houseOf, shedAt, starter, uShaped, wallIn, wallsAround } from '../../shared/house/testing/houses.ts';
import { el } from '../base/el.ts';
import { setUiLang } from '../base/i18n.ts';
import { archChoiceOptions, archCustomAdd } from './names.ts';
import { archMetres, archParse } from './panels/field.ts';
import { levelParts } from './plan/level-figures.ts';
import { outerPlaces } from './plan/outer-sizes.ts';
import { archFoundationDraw, archUtilsDraw } from './plan/site-figures.ts';
import { lengthPlace, roomWords, thingsOn } from './plan/word-places.ts';
import { openingRow, partitionSizes } from './print/plan-sizes.ts';
import { archPrintScale, archPrintSheets } from './print/sheets.ts';
import { keyed, refill } from './refill.ts';
import { archFmtArea, archFmtLen, archShow } from './show.ts';

// Both steps undo what a test leaves behind. One test stores its own display settings and several
// switch the language, while the sizes, titles and notes compared below are written for Russian
// with default settings.
beforeEach(() => {
  localStorage.clear();
  setUiLang('ru');
});

test('lengths and areas are written in the chosen unit, and bad settings give the defaults', () => {
  const [metres, feet] = [archShow({ unit: 'm' }), archShow({ unit: 'ft' })];
  // Areas come in as square millimetres, so 12.34e6 is 12.34 m² and is cut to one decimal. The
  // length carries no unit and has a decimal comma, the area a point.
  expect([archFmtLen(metres, 4500), archFmtArea(metres, 12.34e6)]).toEqual(['4,50', '12.3 м²']);
  // 3810 mm is 150 inches, or 12 feet and 6 inches. The sign goes once before the whole text, and
  // the feet of a negative length are not rounded down to 13.
  expect([3810, -3810].map((mm) => archFmtLen(feet, mm))).toEqual(['12′ 6″', '-12′ 6″']);
  setUiLang('hy');
  expect(archFmtLen(metres, 4500)).toBe('4,50');
  // Each stored value is judged by itself. The number 0 is no boolean, so dims falls back to true,
  // while the valid false, cm and blue beside it survive. The word constructor is a name that
  // every plain object inherits, so a careless lookup in a table of colours would accept it.
  localStorage.setItem(
    'varnolt.arch.show',
    '{"dims":0,"hints":false,"unit":"cm","colors":{"walls":"constructor","heat":"blue"}}',
  );
  expect(archShow()).toMatchObject({
    dims: true,
    hints: false,
    unit: 'cm',
    colors: { walls: 'black', heat: 'blue' },
  });
});

// A row without a second entry leaves value undefined, which stands for a refused text. Both
// bounds are allowed: 100 passes and 100.1 does not. The text 0x10 has to be refused by its form,
// because Number would turn it into 16, which is in range.
test.each([[' 4,2 ', 4.2], ['', 0], ['100', 100], ['1 2'], ['100.1'], ['-3'], ['0x10'], ['.'], ['abc']])(
  'the typed number %j',
  (text, value?) => {
    expect(archParse(text, 0, 100)).toBe(value);
  },
);

// The unit decides what a comma means. In 1,200 mm it groups thousands, giving 1200, and in 1,200
// m it marks decimals, so 1.2 m also gives 1200. A number without a unit of length, or a unit
// without a number, gives undefined.
test.each([
  ['0,38 м', 380],
  ['38 см', 380],
  ['380mm', 380],
  ['1 250,5 мм', 1250.5],
  ['1,200 mm', 1200],
  ['1,200 m', 1200],
  ['40'],
  ['4 шт.'],
  ['м'],
  [''],
])('the typed length %j', (text, mm?) => {
  expect(archMetres(text)).toBe(mm);
});

test("a field's list ends with the window's last 50 own variants and the house's own", () => {
  const house = starter();
  house.variants['site.fence'] = 'Hedge';
  // Adding No 50 in every round shows that a repeated text keeps its first place. The distinct
  // texts are No 0, No 50, No 1 and so on to No 49, 51 in all, so the limit of 50 drops No 0 and
  // leaves No 50 in front.
  for (let n = 0; n <= 50; n++) for (const text of [`No ${n}`, 'No 50']) archCustomAdd('site.fence', text);
  const values = archChoiceOptions(house, 'site.fence').map(([value]) => value);
  // The 56 values are 5 built-in ones, of which brick is the last, then 50 own texts, then the
  // house's Hedge. The slice from 4 to 7 looks across the seam between the first two groups.
  expect([values.length, ...values.slice(4, 7), values.at(-1)]).toEqual([
    56,
    'brick',
    'No 50',
    'No 1',
    'Hedge',
  ]);
});

test('a refilled panel keeps its controls and gives them the new state', () => {
  // The key is what ties a new row to one already in the panel. The value is set as a property of
  // the input, not as an attribute, so it is the live state that has to be carried over.
  const row = (key: string, value: string) =>
    keyed(el('label', '', key, Object.assign(el('input', ''), { value })), key);
  const panel = el('div', '', row('a', '1'), row('b', '2'), row('c', '3'));
  const last = panel.lastChild;
  // Keys a and b are missing from the new list and go, new is put in front, and c is matched. Its
  // old label must remain the same node, since a replaced input would lose its focus, yet it has
  // to take over the value 4.
  refill(panel, [row('new', '0'), row('c', '4')]);
  expect([panel.textContent, panel.lastChild === last, panel.querySelectorAll('input')[1]?.value]).toEqual([
    'newc',
    true,
    '4',
  ]);
});

test('piles stand under bearing walls, a slab is one piece, and the heating layer lies indoors', () => {
  const house = starter();
  house.foundation.type = 'piles';
  expect(archFoundationDraw(house, house.levels[0]).kids).toHaveLength(18 + 3);
  const yard = uShaped();
  yard.foundation.type = 'slab';
  // The pattern allows a single M and one closing Z, so the U-shaped slab must be one closed
  // outline and not several rectangles side by side. Matching against an array of one also fixes
  // the number of figures.
  expect(archFoundationDraw(yard, yard.levels[0]).kids).toMatchObject([
    { attrs: { d: expect.stringMatching(/^M[^M]+Z$/) } },
  ]);
  expect(archUtilsDraw(yard, yard.levels[0], 'heat', 10)).toMatchObject([
    { kids: [{ attrs: { d: 'M8320,7600 8320,6400' } }] },
  ]);
  // A radiator placed by hand replaces the automatic heating line completely, so the layer becomes
  // empty.
  archAddItem(yard.levels[0], 'radiator', [9000, 6400]);
  expect(archUtilsDraw(yard, yard.levels[0], 'heat', 10)).toEqual([]);
  // The radiator has to go first. Otherwise the empty layer below could still be its doing and
  // would say nothing about the floor heating.
  yard.levels[0].items = [];
  yard.build.util.floorHeat = 'all';
  expect(archUtilsDraw(yard, yard.levels[0], 'heat', 10)).toEqual([]);
});

test("a room's name and a partition's length keep off stairs, furniture and doors", () => {
  const house = starter();
  const [level] = house.levels;
  // Places are worked out afresh on each call, so items added between calls count. The order
  // inside matters: the room names are placed first, and their boxes are then handed to
  // lengthPlace as ground that the partition's length must avoid.
  const placeOf = (what: number) => {
    const things = thingsOn(level, level.items, undefined);
    const words = level.rooms.map((room) => roomWords(room, archShow(), 300, things));
    const frame = archBox(level) as Box;
    const length = lengthPlace(
      level,
      level.walls[4] as Wall,
      frame,
      300,
      words.map(({ box }) => box),
      things,
    );
    return [words[what]?.at, length?.side];
  };
  expect(placeOf(0)).toEqual([[8050, 10_000], -1]);
  // The table lands almost on the name's old place at 8050, 10000. The name has to move more than
  // 400 mm up or down but less than 600 mm sideways.
  archAddItem(level, 'table', [8000, 10_000]);
  archAddItem(level, 'wardrobe', [11_500, 8000]).rot = 90;
  const [[x = 0, y = 0] = []] = placeOf(0) as [Pt];
  expect(Math.abs(y - 10_000)).toBeGreaterThan(400);
  expect(Math.abs(x - 8050)).toBeLessThan(600);
  // The lawn is 9 m deep and covers the name's surroundings, so treating it like furniture would
  // leave no free spot. A precision of -1 in closeTo accepts a difference below 5 mm, so x must
  // lie close to 10214.
  archAddItem(level, 'lawn', [8000, 10_000]).d = 9000;
  // With grass all over the room, they still keep off the table.
  expect(placeOf(0)[0]).toEqual([expect.closeTo(10_214, -1), 10_000]);
});

test('the length of a partition with a cupboard and a bathroom along it stands beside them', () => {
  // The wall is 100 thick, so its faces lie at y -50 and 50 and both things touch them. Its middle
  // at x 1500 is blocked on both sides. What stays free is 0 to 700 and 2300 to 3000 on one side,
  // and 0 to 1000 on the other.
  const wall = { id: 'w', a: [0, 0], b: [3000, 0], t: 100, ext: false } as unknown as Wall;
  const level = { ...starter().levels[0], walls: [wall] };
  const things = [
    { x0: 700, y0: -650, x1: 2300, y1: -50 },
    { x0: 1000, y0: 50, x1: 2900, y1: 650 },
  ];
  const place = lengthPlace(level, wall, { x0: 0, y0: -3000, x1: 3000, y1: 3000 }, 250, [], things);
  expect(things.filter((thing) => overlaps(thing, place?.box as Box))).toEqual([]);
});

test('the lengths of two partitions that meet in a small house are not written over each other', () => {
  const inner = (id: string, ...ends: number[]) => {
    const [a, b] = through(...ends);
    return { id, a, b, t: 100 };
  };
  // The middle of the lying partition is x 1200, exactly where the standing one meets it. Both
  // lengths would therefore come out around x 1200 if each were placed without regard to the
  // other.
  const walls = [
    ...wallsAround(through(0, 0, 2400, 0, 2400, 3000, 0, 3000), 200),
    inner('across', 0, 1200, 2400, 1200),
    inner('down', 1200, 0, 1200, 1200),
  ];
  const m = houseOf({ levels: [{ walls }] });
  const scene = { m, lv: 0, sel: undefined, show: archShow({ dims: true }), stage: '' } as const;
  // levelParts gives pairs whose second entry builds the figure on demand, so each has to be
  // called before its class can be read. Only the two inner walls are expected to yield an fp-dim
  // figure here, in the order in which they were listed.
  const [across = 0, down = 0] = levelParts(scene, 25, [])
    .map(([, make]) => make().kids[0] as Figure)
    .filter(({ attrs }) => attrs.class === 'fp-dim')
    .map(({ kids: [text] }) => Number((text as Figure).attrs.x));
  // One lies, the other stands: half the length of a text and half its height.
  expect(Math.abs(across - down)).toBeGreaterThan(500);
});

test("a small room's name is written smaller beside its door, not under its sizes", () => {
  const house = starter();
  const [level] = house.levels;
  const show = archShow({ unit: 'm' });
  const room = { id: 'r9', name: 'Wardrobe', pts: through(0, 0, 2080, 0, 2080, 1940, 0, 1940) };
  // The door's swing takes the right 900 mm of a room 2080 wide and leaves a column of 1180 for
  // the words. They have to shrink below 300 to fit there, and their right edge may not pass x
  // 1180.
  const swing = { x0: 1180, y0: 500, x1: 2080, y1: 1400 };
  const { fs, box } = roomWords(room, show, 300, [swing], true);
  expect([fs < 300, box.x1 <= swing.x0]).toEqual([true, true]);
  // Where nothing is free, the words cover as little as they can.
  const bed = { x0: 0, y0: 0, x1: 2080, y1: 1000 };
  // The bed fills the upper 1000 mm over the whole width and the swing reaches down to 1400, so
  // some overlap cannot be avoided. A top edge below y 600 means that less than 400 mm of the
  // bed's depth is covered.
  expect(roomWords(room, show, 300, [swing, bed], true).box.y0).toBeGreaterThan(600);
  // A long name stands in the corner, off the door's sizes in the middle of its swing.
  const technical = { id: 'r8', name: 'Technical room', pts: through(0, 0, 1880, 0, 1880, 1840, 0, 1840) };
  const [door, boiler] = [
    { x0: 980, y0: 490, x1: 1880, y1: 1390 },
    { x0: 115, y0: 1465, x1: 565, y1: 1815 },
  ];
  // The swing begins at y 490 and its middle is y 940. The name at y 260 is in the strip above it,
  // moved left from the room's middle at x 940 to 841.
  const { at } = roomWords(technical, show, 300, [door, boiler], true);
  expect(at.map(Math.round)).toEqual([841, 260]);
  // With nothing in the way the starter house's own rooms keep the full 300, so shrinking is kept
  // for rooms that need it.
  expect(level.rooms.map((own) => roomWords(own, show, 300, []).fs)).toEqual([300, 300, 300]);
});

test('a name of wide letters is kept the room that it needs beside a wall', () => {
  const pts = through(8060, 8560, 11_850, 8560, 11_850, 10_850, 8060, 10_850);
  const things = [
    { x0: 11_300, y0: 8875, x1: 11_900, y1: 10_750 },
    { x0: 9800, y0: 9500, x1: 10_200, y1: 9900 },
    { x0: 9575, y0: 10_675, x1: 9825, y1: 10_925 },
    { x0: 10_060, y0: 10_100, x1: 10_960, y1: 11_000 },
    { x0: 10_060, y0: 8500, x1: 10_960, y1: 9400 },
  ];
  // The room's left edge is x 8060. A width guessed too small for these letters would let the name
  // run into the wall, so the check below subtracts half of 7.6 letter heights from its centre.
  const room = { id: 'r9', name: 'Washroom men', pts };
  const { fs, at } = roomWords(room, archShow({ unit: 'm' }), 300, things, true);
  // The name's real width, in letters of this weight.
  expect(at[0] - (7.6 * fs) / 2).toBeGreaterThan(8060);
});

test('in a corner that points inwards the sizes of the shorter wall give way', () => {
  // A house with a bay window, and a garage that steps back.
  const placesFor = (things: Box[], garage = 14.5) => {
    // Corners are in metres and wall n runs from corner n to the next one. Index 3 is therefore
    // the step at x 17, from the garage depth to 16, and index 5 is the bay's slanting side from
    // 12, 16 to 11, 17.2.
    const corners = [6, 8, 23, 8, 23, garage, 17, garage, 17, 16, 12, 16, 11, 17.2, 9, 17.2, 8, 16, 6, 16];
    const walls = wallsAround(through(...corners.map((metres) => metres * 1000)));
    const [level] = houseOf({ levels: [{ walls }] }).levels;
    // The distance off is counted in letter heights, here 300 mm, and 0 is the usual place. A
    // negative one leads back towards the wall: -1.2 - 200 / 300 is 560 mm, which puts the size of
    // a step only 500 mm long on the wall itself.
    const places = outerPlaces(level, archBox(level) as Box, 300, { things, words: [] }, () => false);
    // A place is usual if it is neither moved away nor turned indoors. The names are sorted as
    // text, which is why w10 comes right after w1.
    const usual = [...places].filter(([, { off, indoors }]) => off === 0 && !indoors);
    return {
      usual: usual.map(([{ id }]) => id).sort(),
      of: (at: number) => places.get(level.walls[at] as Wall),
    };
  };
  const free = placesFor([]);
  expect(free.usual).toEqual(['w1', 'w10', 'w2', 'w3', 'w5', 'w7', 'w9']);
  expect([free.of(3)?.indoors, free.of(5)?.indoors]).toEqual([expect.anything(), expect.anything()]);
  // The table fills the inside of the bay, so the slanting side can no longer have its size
  // indoors and must move farther out instead.
  const table = { x0: 9000, y0: 15_800, x1: 11_000, y1: 16_600 };
  expect(placesFor([table]).of(5)?.off).toBeGreaterThan(0);
  // A step that is shorter than its size has room on itself only.
  expect(placesFor([], 15.5).of(3)?.off).toBeCloseTo(-1.2 - 200 / 300);
});

test.each([120, 250, 300, 400])(
  'at %i mm a letter, the size of the wall behind a porch stands before the porch',
  (fs) => {
    const porch = through(4500, 9000, 4500, 11_000, 7500, 11_000, 7500, 9000);
    // Three walls are enough, because the porch's fourth side is the house wall w3 itself. That is
    // the wall whose size is looked up.
    const built = porch.slice(0, 3).map((a, n) => ({ id: `p${n}`, a, b: porch[n + 1], t: 200, ext: true }));
    const house = through(0, 0, 11_000, 0, 11_000, 9000, 0, 9000);
    const rooms = [porch, house].map((pts, n) => ({ id: `r${n}`, pts }));
    const [level] = houseOf({ levels: [{ walls: [...wallsAround(house), ...built], rooms }] }).levels;
    // The name inside the porch takes the ground right before the wall, so the usual place is not
    // free.
    const words = [{ x0: 5000, y0: 9900, x1: 7000, y1: 10_600 }];
    const places = outerPlaces(level, archBox(level) as Box, fs, { things: [], words }, () => false);
    const { off = 0, indoors } = places.get(wallIn(level, 'w3')) ?? {};
    // Multiplying by the letter height turns the distance into millimetres, so one pair of bounds
    // serves all four letter sizes. The porch is 2000 deep: less than 1900 would still be in it,
    // and more than 3500 would be needlessly far. A missing place gives 0 and fails.
    expect([indoors, off * fs > 1900, off * fs < 3500]).toEqual([undefined, true, true]);
  },
);

test("the size of a bay's slanting side beside a wing stands in the bay, even on a table, not in the wing", () => {
  // The wall at index 4 goes from 11.5, 21 to 12.2, 19.8 and is only about 1.39 m long. Outside it
  // the wing's wall at x 10 is near, and inside it the table takes up the bay.
  const corners = [5, 29, 5, 16, 10, 16, 10, 21, 11.5, 21, 12.2, 19.8, 14.2, 19.8, 14.9, 21, 16, 21, 16, 29];
  const walls = wallsAround(through(...corners.map((metres) => metres * 1000)));
  const [level] = houseOf({ levels: [{ walls }] }).levels;
  const things = [{ x0: 12_500, y0: 20_500, x1: 13_700, y1: 21_500 }];
  const places = outerPlaces(level, archBox(level) as Box, 400, { things, words: [] }, () => false);
  expect(places.get(level.walls[4] as Wall)?.indoors).toBeDefined();
});

test('the sizes of a wall between the house and its garage stand in the garage, also where a partition meets its middle', () => {
  const [level] = starter().levels;
  const garage = through(15_000, 7000, 19_000, 7000, 19_000, 13_000, 15_000, 13_000);
  // The first three sides are used, since the fourth would lie on the house's east wall. The
  // prefix keeps the names of the walls apart, which matters because they are looked up by name.
  level.walls.push(
    ...wallsAround(garage)
      .slice(0, 3)
      .map((wall) => ({ ...wall, id: `g${wall.id}` })),
  );
  // The room is drawn 200 mm inside the wall lines. Side -1 below is the side away from the
  // normal, so it is the garage, and an off of 0 means the size stands directly beside the wall.
  const pts = through(15_200, 7200, 18_800, 7200, 18_800, 12_800, 15_200, 12_800);
  level.rooms.push({ id: 'r9', name: 'Garage', pts });
  const places = outerPlaces(level, archBox(level) as Box, 300, { things: [], words: [] }, () => false);
  // The wall runs south, so that its normal points into the house.
  expect(places.get(level.walls[1] as Wall)).toEqual({ side: -1, off: 0 });
});

test("the size of a wall in the house's inner corner stands beside it, not in the garage across the yard", () => {
  const corners = [5, 9, 17, 9, 17, 16, 11, 16, 11, 20, 5, 20].map((metres) => metres * 1000);
  const garage = through(19_000, 17_500, 23_000, 17_500, 23_000, 24_000, 19_000, 24_000);
  const apart = wallsAround(garage, 250).map((wall) => ({ ...wall, id: `g${wall.id}` }));
  const walls = [...wallsAround(through(...corners)), ...apart];
  const [level] = houseOf({ levels: [{ walls, rooms: [{ id: 'r1', pts: garage }] }] }).levels;
  // The name fills most of the wing behind the wall at x 11, so its size cannot go indoors. The
  // garage starts at x 19, a full 8 m away, and the yard between has room even for letters of 600.
  const words = [{ x0: 6000, y0: 16_000, x1: 10_500, y1: 19_000 }];
  const places = outerPlaces(level, archBox(level) as Box, 600, { things: [], words }, () => false);
  expect(places.get(level.walls[3] as Wall)?.off).toBe(0);
});

test.each([
  ['a site plan', 600, false],
  ['a plan', 300, true],
])(
  'on %s the sizes of a house and of the garage in its corner stand beside their own walls',
  (_name, fs, hasRows) => {
    const house = through(3000, 5000, 13_500, 5000, 13_500, 9000, 9000, 9000, 9000, 13_000, 3000, 13_000);
    const garage = through(11_700, 11_200, 15_300, 11_200, 15_300, 15_800, 11_700, 15_800);
    const walls = [...wallsAround(house), ...shedAt('g', 11_500, 11_000)];
    const rooms = [house, garage].map((pts, at) => ({ id: `r${at}`, pts }));
    const [level] = houseOf({ levels: [{ walls, rooms }] }).levels;
    const words = [{ x0: 6350, y0: 10_400, x1: 8300, y1: 11_800 }];
    const frame = archBox(level) as Box;
    // The last argument answers, wall by wall, whether a row of sizes is there. On the plan w4 has
    // one, on the site plan no wall has. In both cases the yard between w4 at x 9 and the garage
    // at 11.5 must be enough.
    const places = outerPlaces(level, frame, fs, { things: [], words }, ({ id }) => hasRows && id === 'w4');
    expect([...places.values()].filter(({ off }) => off !== 0)).toEqual([]);
  },
);

test('the size of a wall with a garage right before it stands in the house, whose name gives way, or beyond the garage and its own size', () => {
  const house = through(0, 0, 9000, 0, 9000, 8000, 0, 8000);
  const garage = through(10_000, 1500, 14_000, 1500, 14_000, 6500, 10_000, 6500);
  const rooms = [house, garage].map((pts, at) => ({ id: `r${at}`, pts }));
  const partition = { id: 'p1', a: [4000, 4000], b: [9000, 4000], t: 120, ext: false };
  const words = [{ x0: 6000, y0: 3000, x1: 8700, y1: 5000 }];
  // The extra walls are added last, so w2 and gw2 stay the same walls in both runs. They are the
  // east walls of the house and of the garage.
  const placesWith = (...more: object[]) => {
    const walls = [...wallsAround(house), ...shedAt('g', 10_000, 1500), ...more];
    const [level] = houseOf({ levels: [{ walls, rooms }] }).levels;
    const places = outerPlaces(level, archBox(level) as Box, 600, { things: [], words }, () => false);
    return ['w2', 'gw2'].map((id) => places.get(wallIn(level, id)));
  };
  // Only 1000 mm lie between the house and the garage, too little for letters of 600. The size of
  // w2 goes to side 1, inside the house, although a name is there: names can still move, so they
  // count for less than walls.
  expect(placesWith()).toMatchObject([
    { side: 1, off: 0 },
    { side: -1, off: 0 },
  ]);
  // The partition meets w2 at y 4000, its exact middle, and closes the place indoors. The size
  // then goes 10.5 letters out, which is 6300 mm. The garage's far wall is 5000 mm away and its
  // own size stands just beyond that.
  expect(placesWith(partition)).toMatchObject([
    { side: -1, off: 10.5 },
    { side: -1, off: 0 },
  ]);
});

test('on a site plan the size of a garage stands in it, where no name is, not on the wall of the house beside it', () => {
  const house = starter();
  const [level] = house.levels;
  level.walls.push(...shedAt('g', 16_000, 8000));
  // The garage room borrows everything from the first room except its id and outline, so it has a
  // complete set of fields.
  level.rooms.push({
    ...(level.rooms[0] as Room),
    id: 'r9',
    pts: shedAt('g', 16_000, 8000).map(({ a }) => a),
  });
  const [plot] = archPrintSheets(house, archShow({ unit: 'm' }));
  const texts = [...(plot?.content[0]?.querySelectorAll('text') ?? [])];
  const places = texts
    .filter((text) => text.textContent === '5,00')
    .map((text) => Number(text.getAttribute('x')));
  // The garage's long walls are at x 16000 and 20000, and each size stands 845 mm to the right of
  // its wall. For the left wall that is inside the garage, not in the narrow gap to the house. The
  // set merges equal places.
  expect([...new Set(places)].sort()).toEqual([16_845, 20_845]);
  expect(texts.filter(({ textContent }) => /Гостиная|3,70/.test(textContent ?? ''))).toEqual([]);
});

test('the steps down from a door lie on the plans of the plot and of the ground floor alone', () => {
  const house = starter();
  Object.assign(house.site, { plinth: 1000 });
  archStackLevel(house, () => '');
  // The first three sheets are the plot, the ground floor and the level stacked on it. A plinth of
  // 1000 mm gives the door its steps, and the upper level must not repeat them.
  const plans = archPrintSheets(house, archShow()).slice(0, 3);
  expect(plans.map(({ content }) => content[0]?.querySelectorAll('.fp-stair').length)).toEqual([6, 6, 0]);
});

test('what stands in the way of a door is taken hold of before the door', () => {
  const house = starter();
  archAddItem(house.levels[0], 'wardrobe', [10_000, 13_000]);
  const plan = archPrintSheets(house, archShow())[1]?.content[0];
  const parts = [...(plan?.querySelectorAll('.catch, .fp-item, .fp-door') ?? [])];
  // The query returns elements in document order, which is also the order of painting in SVG. The
  // pattern therefore puts the wardrobe above every catch element and below every door drawing.
  expect(parts.map((part) => part.classList[0]).join()).toMatch(/^(catch,)+fp-item,(fp-door,?)+$/);
});

test('on a small scale the sizes of a window in an inner corner stand in the room, and its name beside them', () => {
  const walls = wallsAround(through(0, 0, 18_000, 0, 18_000, 7000, 6000, 7000, 6000, 11_000, 0, 11_000));
  // The window is in w4, the wall of 4 m from 6, 7 to 6, 11 that forms the inner corner. Its
  // height of 2200 and sill of 100 become the text 2,20 ↑0,10.
  const openings = [
    { id: 'o1', wall: 'w3', kind: 'door', at: 10_000, w: 1000, h: 2100 },
    { id: 'o2', wall: 'w4', kind: 'window', at: 2000, w: 2400, h: 2200, sill: 100 },
  ];
  const rooms = [
    { id: 'r1', name: 'Living room', pts: through(200, 5000, 5800, 5000, 5800, 10_800, 200, 10_800) },
  ];
  // A garden wall keeps the garage on the plan of the house.
  const garden = { id: 'f', a: [0, 11_000], b: [0, 16_000], t: 200, ext: true };
  const house = houseOf({
    levels: [{ walls: [...walls, garden, ...shedAt('g', 0, 16_000)], openings, rooms }],
  });
  const plan = archPrintSheets(house, archShow({ unit: 'm' }))[1];
  // A text that is not found gives NaN, and every comparison with NaN is false, so a lost size
  // fails the test instead of passing unnoticed.
  const xOf = (words: string) => {
    const texts = [...(plan?.content[0]?.querySelectorAll('text') ?? [])];
    return Number(texts.find(({ textContent }) => textContent === words)?.getAttribute('x'));
  };
  // The room's inner edge is x 5800, so a smaller x proves that the window's size stands indoors.
  // The name is then allowed 1700 mm from its centre before the wall's length begins.
  expect([plan?.scale, xOf('2,20 ↑0,10') < 5800]).toEqual([200, true]);
  expect(xOf('Living room') + 1700).toBeLessThan(xOf('4,00'));
});

test.each([
  ['a porch', 2000, 10.5],
  ['a conservatory', 3000, 13.5],
])('the sizes of a wall with %s before it stand beyond it and its own sizes', (_name, depth, off) => {
  const end = 8000 + depth;
  const porch = through(5000, 8000, 5000, end, 8000, end, 8000, 8000);
  const walls = [
    ...wallsAround(through(0, 0, 12_000, 0, 12_000, 8000, 0, 8000)),
    ...wallsAround(porch)
      .slice(0, 3)
      .map((wall) => ({ ...wall, id: `p${wall.id}` })),
  ];
  const [level] = houseOf({ levels: [{ walls }] }).levels;
  // One name lies in the porch and one in the house, both close to the shared wall, and a thing
  // stands beside the second. Neither side of the wall has its usual place free.
  const words = [
    { x0: 5500, y0: 8500, x1: 7500, y1: end - 500 },
    { x0: 6000, y0: 6500, x1: 8000, y1: 7700 },
  ];
  const things = [{ x0: 3000, y0: 6500, x1: 4000, y1: 7700 }];
  const places = outerPlaces(level, archBox(level) as Box, 300, { things, words }, () => true);
  // At 300 mm a letter, 10.5 is 3150 mm for a porch 2000 deep, and 13.5 is 4050 mm for one of
  // 3000. Both leave room for the porch's own sizes, whose front wall at index 5 keeps an off of
  // 0.
  expect(places.get(level.walls[2] as Wall)?.off).toBe(off);
  expect([0, 5].map((at) => places.get(level.walls[at] as Wall)?.off)).toEqual([0, 0]);
});

test('where a garage joins the house its sizes stop, and no height lies across the fence', () => {
  const house = starter();
  const [level] = house.levels;
  const garage = through(15_000, 8500, 19_000, 8500, 19_000, 14_000, 15_000, 14_000);
  level.walls.push(
    ...wallsAround(garage)
      .slice(0, 3)
      .map((wall) => ({ ...wall, id: `g${wall.id}` })),
  );
  // A fall towards the east puts heights near the right boundary, where the fence is. The lawn of
  // 20 by 25 m then lies under them, and must not push them away as a building would.
  Object.assign(house.site, { fall: 900, fallDir: 'e' });
  // They can be read on a lawn.
  Object.assign(archAddItem(level, 'lawn', [10_000, 12_500]), { w: 20_000, d: 25_000 });
  const [plot, plan] = archPrintSheets(house, archShow({ unit: 'mm' })).map(({ content }) => [
    ...(content[0]?.querySelectorAll('text') ?? []),
  ]);
  expect(plan?.map((text) => text.textContent)).toContain(archFmtLen(archShow(), 2500));
  const heights = plot?.filter((text) => text.textContent?.startsWith('−')) ?? [];
  // A text of the class from-left starts at its x, so 1800 mm is added for its width to get its
  // right end. The plot is 20000 wide, and the fixed count of 18 keeps an empty list from passing.
  const ends = heights.map(
    (text) => Number(text.getAttribute('x')) + (text.matches('.from-left') ? 1800 : 0),
  );
  expect([heights.length, Math.max(...ends) <= 20_000]).toEqual([18, true]);
});

test('a pavilion without a bathroom and a tap has no pipes on its site plan and in its estimate', () => {
  const house = starter();
  Object.assign(house.build.util, { water: 'central', baths: 0 });
  house.levels[0].rooms.pop();
  // Drawing and estimate are read from the same house on every call, so the two have to agree. A
  // quantity that is absent becomes NaN and counts as no pipe.
  const pipes = () => [
    archPrintSheets(house, archShow({ unit: 'm' }))[0]?.content[0]?.querySelectorAll('.pipe').length,
    Number(archQuantities(house).waterPipe) > 0,
  ];
  expect(pipes()).toEqual([0, false]);
  // A single tap is reason enough for water, even with no bathrooms: the pipes return to the
  // drawing and to the estimate together.
  archAddItem(house.levels[0], 'sink', [8000, 9000]);
  expect(pipes()).toEqual([2, true]);
});

test('the site plan names the street where the gate stands, and writes no sizes there', () => {
  const house = starter();
  archAddItem(house.levels[0], 'gate', [house.site.w, 9000]);
  const [plot] = archPrintSheets(house, archShow({ unit: 'm' }));
  const texts = [...(plot?.content[0]?.querySelectorAll('text') ?? [])];
  // The gate is on the right boundary, so everything beyond the plot's width is on the street
  // side. The exact list below says two things at once: the street is named there, and no size of
  // the plot is.
  const outside = texts.filter((text) => Number(text.getAttribute('x')) > house.site.w);
  expect(outside.map((text) => text.textContent)).toEqual(['Улица']);
});

test('no height of the ground lies under the pipe from the well', () => {
  const house = starter();
  Object.assign(house.site, { fall: 900, fallDir: 's' });
  const [plot] = archPrintSheets(house, archShow({ unit: 'm' }));
  const texts = [...(plot?.content[0]?.querySelectorAll('text') ?? [])].map((text) => text.textContent);
  // The point in each pattern stands for whichever decimal mark is used, and the anchors keep
  // longer texts out. The heights begin with a real minus sign, not with a hyphen.
  expect(
    [/^−0.500$/, /^−0.600$/].map((height) => texts.filter((text) => height.test(text ?? '')).length),
  ).toEqual([1, 2]);
});

test("a house on the boundary has the plot's sizes on the other side of the plot, or farther out, not over its own", () => {
  const house = starter();
  const leftmost = (size: string) => {
    const [plot] = archPrintSheets(house, archShow({ unit: 'm' }));
    const texts = [...(plot?.content[0]?.querySelectorAll('text') ?? [])];
    const own = texts.filter((text) => text.textContent === size);
    return Math.min(...own.map((text) => Number(text.getAttribute('x'))));
  };
  expect(leftmost('25,00')).toBeLessThan(0);
  // The house starts 4800 mm from the left boundary, so this shift puts it exactly on the
  // boundary. Its own sizes then take the left side, and the plot's 25,00 has to go to the right.
  archHouseShift(house.levels)(-4800, 0);
  expect(leftmost('25,00')).toBeGreaterThan(house.site.w);
  // Now the plot is as wide as the house, 10.4 m, so both sides are taken. The outer size 8,40
  // must then stand more than 600 mm farther left than the house's own 8,00.
  house.site.w = 10_400;
  expect(leftmost('8,40')).toBeLessThan(leftmost('8,00') - 600);
});

test('the name of the septic tank keeps off a parking space, the pipe and the boundary', () => {
  const house = starter();
  house.site.septic = [10_000, 20_000];
  const [level] = house.levels;
  // The name is the last child of the first sewer figure, and its class tells which end of the
  // text is tied to its place. With neither class the answer is undefined, as for a name above or
  // below the tank.
  const side = () =>
    /from-(left|right)/.exec(
      JSON.stringify(archUtilsDraw(house, level, 'sewer', 20).at(0)?.kids.at(-1)),
    )?.[1];
  expect(side()).toBe('left');
  // From-left text runs to the right of its place, where the parking space now stands 3 m from the
  // tank, so the name has to change sides.
  archAddItem(level, 'parking', [13_000, 20_000]);
  expect(side()).toBe('right');
  // Close to the left boundary there is no room for a name on that side, so it goes back to the
  // right. The garage added afterwards reaches down to y 19500 and makes both sides unfit.
  house.site.septic = [3000, 21_000];
  expect(side()).toBe('left');
  level.walls.push(...shedAt('g', 0, 14_500));
  // Below or above it.
  expect(side()).toBe(undefined);
});

test('the north arrow lies above what stands in its corner of the plot', () => {
  const house = starter();
  house.levels[0].walls.push(...shedAt('g', house.site.w - 3000, 500));
  const [plot] = archPrintSheets(house, archShow({ unit: 'm' }));
  const figures = [...(plot?.content[0]?.querySelectorAll('.fp-wall, .fp-north') ?? [])];
  // The last element in the document is painted on top, so the arrow has to come after the walls.
  // The length check proves that there were walls to cover it.
  expect([figures.length > 1, figures.at(-1)?.getAttribute('class')]).toEqual([true, 'fp-north']);
});

test('on a narrow plot the names of the pipes to the street keep apart, and within the boundary', () => {
  const house = starter();
  house.site.w = 14_000;
  Object.assign(house.build.util, { water: 'central', sewer: 'central' });
  // Each pipe is drawn by a separate call that gets the same house, and still the two names must
  // choose opposite sides.
  const names = (['water', 'sewer'] as const).map((kind) =>
    JSON.stringify(archUtilsDraw(house, house.levels[0], kind, 40)),
  );
  expect(names.map((name) => /from-(left|right)/.exec(name)?.[1])).toEqual(['left', 'right']);
});

test('no height of the ground lies under the name of a pipe to the street', () => {
  const house = starter();
  Object.assign(house.site, { fall: 1100, w: 15_600 });
  Object.assign(house.build.util, { water: 'central', sewer: 'central' });
  const [plot] = archPrintSheets(house, archShow({ unit: 'm' }));
  const texts = [...(plot?.content[0]?.querySelectorAll('text') ?? [])];
  const at = (text?: Element) => ['x', 'y'].map((axis) => Number(text?.getAttribute(axis)));
  const [x = 0, y = 0] = at(texts.find((text) => text.textContent === 'Выпуск канализации'));
  // The name runs to the right from its x, so any text starting beyond it and within 300 mm of its
  // height would be crossed. If the name is not found, x is NaN and the first check fails.
  const near = texts.map(at).filter(([left = 0, down = 0]) => left > x && Math.abs(down - y) < 300);
  expect([x > 0, near]).toEqual([true, []]);
});

test("on paper a door's size stands beside a small room, whose name needs all the place", () => {
  const wall = { id: 'p', a: [0, 0], b: [3000, 0], t: 100, ext: false };
  const door = { id: 'd', wall: 'p', kind: 'door', at: 1500, w: 900, h: 2100, sill: 0 };
  const heightsBeside = (depth: number) => {
    // The sign of the depth picks the side of the wall: the small room lies at positive y and the
    // hall at negative y. The sign of a text's y thus tells which of them it stands in.
    const room = (id: string, to: number) => ({ id, name: id, pts: through(0, 0, 3000, 0, 3000, to, 0, to) });
    const rooms = [room('wc', depth), room('hall', -6000)];
    const { levels } = houseOf({ levels: [{ walls: [wall], openings: [door], rooms }] });
    const [words] = partitionSizes(levels[0], archShow({ unit: 'm' }), 300);
    return words?.kids.map((kid) => typeof kid !== 'string' && Number(kid.attrs.y) > 0);
  };
  // With 4 m of depth both texts of the door fit in the small room. With 1 m its name needs the
  // space, and both go over to the hall together.
  expect([heightsBeside(4000), heightsBeside(1000)]).toEqual([
    [true, true],
    [false, false],
  ]);
});

test('the printed set picks its scales and cuts the estimate into sheets', () => {
  // Extents are given in metres. Height is tighter than width: 44 m at 1:200 is 220 mm across and
  // fits, while 46 m would be 230 mm high and needs 1:250. The coarsest scale is 1:1000, used even
  // for 904 m, which is then 904 mm.
  const scaleOf = ([x1 = 0, y1 = 0]: number[]) =>
    archPrintScale({ x0: 0, y0: 0, x1: x1 * 1000, y1: y1 * 1000 });
  expect(
    [
      [16, 14],
      [44, 34],
      [20, 46],
      [104, 64],
      [904, 104],
    ].map(scaleOf),
  ).toEqual([100, 200, 250, 500, 1000]);
  const house = starter('ru');
  archStackLevel(house, () => '');
  // The upper level keeps a single room, so part of its floor belongs to no room. That is what the
  // last note has to report.
  (house.levels[1] as Level).rooms = house.levels[0].rooms.slice(0, 1);
  house.build.off = ['site'];
  const sheets = archPrintSheets(house, archShow({ unit: 'm' }));
  // The plot is at 1:200 and nine drawings at 1:100. A scale of 0 marks the two sheets of the
  // estimate, which are tables and not drawings.
  expect(sheets.map(({ scale }) => scale)).toEqual([200, ...Array(9).fill(100), 0, 0]);
  expect([sheets[2]?.title, sheets[9]?.title]).toEqual(['План: 2 этаж', 'Развёртка стен: Гостиная']);
  const textsOn = (at: number) =>
    [...(sheets[at]?.content[0]?.querySelectorAll('text') ?? [])].map((text) => text.textContent);
  // The plot and the house on it; each window's width, height and sill; the section's letters.
  expect(textsOn(0)).toEqual(expect.arrayContaining(['20,00', '4,80', '10,40']));
  expect(textsOn(1)).toEqual(expect.arrayContaining(['1,20', '1,40 ↑0,90', 'А', '5,70 × 7,60']));
  expect(sheets[1]?.note).toContain('Толщина стен: 0,40; 0,20; 0,12.');
  expect(sheets[5]?.note).toMatch(/в метрах.*Глубина заложения: 1,50 м.*Уклон: 30°/s);
  // The first row is the table's head. The stage for the plot is switched off, so the next row is
  // stage 2, and the dash shows that it has no price.
  const rows = sheets[10]?.content[0]?.querySelectorAll('tr');
  expect([rows?.length, rows?.[1]?.textContent]).toEqual([45, '2. Фундамент—']);
  expect(sheets.at(-1)?.content[0]?.textContent).toMatch(/Итого: 0 ₽ · строк без цены: \d+$/);
  expect(sheets.at(-1)?.note).toContain('В смету не входят: Участок.');
  expect(sheets.at(-1)?.note).toMatch(/ни в одной комнате: 2 этаж — \d/);
});

test('on paper the sizes of a short wall with a window stand beside each other, not on each other', () => {
  const openings = [{ id: 'o1', wall: 'w1', kind: 'window', at: 600, w: 600 }];
  const [level] = houseOf({
    levels: [{ walls: [{ id: 'w1', a: [0, 0], b: [1200, 0], t: 300 }], openings }],
  }).levels;
  // The window covers 300 to 900 of a wall 1200 long, so the middles of the three pieces are 150,
  // 600 and 1050. Texts only 450 apart would touch, so the outer two move 102 mm outwards, to 48
  // and 1152.
  const row = openingRow(level, wallIn(level, 'w1'), { side: 1, off: 0 }, archShow({ unit: 'm' }), 300);
  const places = row.kids.flatMap((kid) =>
    typeof kid !== 'string' && kid.tag === 'text' && kid.attrs.y === 360 ? [Number(kid.attrs.x)] : [],
  );
  expect(places).toEqual([48, 600, 1152]);
});

test("the section's letter stands on no size, also beside a bay whose sizes have to stand outdoors", () => {
  const corners = [0, 0, 14, 0, 14, 8, 11, 8, 9.5, 9.5, 8.5, 9.5, 7, 8, 0, 8].map((metres) => metres * 1000);
  const pts = through(...corners);
  // The slanting sides are about 2121 long, so 1060 is their middle, as 500 is for the short front
  // w5. The same 1060 on w7 puts a window close to the bay, where sizes crowd.
  const openings = ['w4', 'w5', 'w6', 'w7'].map((wall) => ({
    ...{ id: wall, wall, kind: 'window', at: wall === 'w5' ? 500 : 1060, w: 900 },
  }));
  // The sofa and the table fill the bay from inside, which forces its sizes outdoors, to where the
  // section's letter stands.
  const items = [
    { id: 'f1', kind: 'sofa', x: 9000, y: 8000, w: 3000, d: 900 },
    { id: 'f2', kind: 'table', x: 9000, y: 7000, w: 4000, d: 900 },
  ];
  const house = houseOf({
    levels: [{ walls: wallsAround(pts), openings, items, rooms: [{ id: 'r1', pts }] }],
  });
  const plan = archPrintSheets(house, archShow({ unit: 'm' }))[1]?.content[0];
  const placesOf = (texts: string) =>
    [...(plan?.querySelectorAll(texts) ?? [])].map(
      (text): Pt => [Number(text.getAttribute('x')), Number(text.getAttribute('y'))],
    );
  const sizes = placesOf('.fp-dim text');
  // Every letter is compared with every size, and the smallest distance between their places has
  // to pass.
  const gaps = placesOf('.fp-cut text').flatMap((letter) => sizes.map((size) => distance(letter, size)));
  // The longest text is 1.3 m on the drawing.
  expect(Math.min(...gaps)).toBeGreaterThan(1000);
});

test('a garage apart is on the plan of the house, or on a sheet of its own where both would get too small', () => {
  const { x0 = 0, y0 = 0 } = archBox(starter().levels[0]) ?? {};
  const plans = (depth: number) => {
    const house = starter();
    // The garage is 5 m deep, so subtracting 5000 makes depth the distance from the house's top
    // edge to the garage's far wall. The two calls, 19.9 and 20.1 m, lie on either side of what
    // still fits at 1:100.
    house.levels[0].walls.push(...shedAt('g', x0 + 16_000, y0 + depth - 5000));
    return archPrintSheets(house, archShow({ unit: 'm' }))
      .slice(1)
      .filter(({ content }) => content[0]?.querySelector('.fp-wall'))
      .map(({ scale, content: [plan] }) => [
        scale,
        plan?.querySelectorAll('.fp-wall').length,
        plan?.querySelectorAll('.fp-cut').length,
      ]);
  };
  // Together there are 6 walls of the house and 4 of the garage, hence 10 on the shared sheet.
  // Apart, only the house keeps the two marks of the section.
  expect([plans(19_900), plans(20_100)]).toEqual([
    [[100, 10, 2]],
    [
      [100, 6, 2],
      [100, 4, 0],
    ],
  ]);
});

// Known kinds are translated, while free text such as Thatch comes back as typed. The code alone
// would give the wrong name: cover_metal is called a clay tile here. Concrete keeps its own name
// and has the kind of foundation added.
test.each([
  ['roof.cover', 'ceramicTile', 'cover_metal', 'Clay tile'],
  ['roof.cover', 'Thatch', 'cover_metal', 'Thatch'],
  ['build.facade.finish', 'Slate', 'facadePlaster', 'Slate'],
  ['build.util.heat', 'heatPump', 'boiler_electric', 'Heat pump'],
  ['foundation.type', 'screw', 'concrete', 'Foundation concrete C20/25 — Screw piles'],
])('in the estimate %s of the kind %s is called what it is', (path, variant, code, name) => {
  setUiLang('en');
  expect(archItemName(houseOf({ variants: { [path]: variant } }), code)).toBe(name);
});

test('no sheet of the estimate ends on the name of a stage', () => {
  const house = starter();
  // Leaving out these two stages moves the rows so that a stage's name would come last on the
  // first sheet. That sheet then ends one row early, at 44 instead of 45, and the name opens the
  // next one below the table's head.
  house.build.off = ['walls', 'roof'];
  const bills = archPrintSheets(house, archShow()).filter(({ scale }) => scale === 0);
  const rows = bills.map(({ content }) => [...(content[0]?.querySelectorAll('tr') ?? [])]);
  expect([rows[0]?.length, rows[1]?.[1]?.className]).toEqual([44, 'is-stage']);
});

test('a set in feet is in feet on every sheet', () => {
  setUiLang('en');
  for (const { scale, content, note } of archPrintSheets(starter(), archShow({ unit: 'ft' }))) {
    const texts = content.flatMap((drawing) => [...drawing.querySelectorAll('text')]);
    // A number ending in decimals is taken as metric, since feet and inches are written without
    // them. Notes are checked only on drawings, because the estimate's sheets have a scale of 0.
    const metric = texts.map((text) => text.textContent ?? '').filter((text) => /\d[.,]\d+$/.test(text));
    expect([metric, scale > 0 && /metres| mm?\b/.test(note ?? '')]).toEqual([[], false]);
  }
});

test.each([
  ['ft', 394],
  ['m', 1001],
] as const)('the sizes along a wall in %s add up to its length', (unit, length) => {
  // Three windows of 1.17 m, which is 46.06 inches, in a wall of 10.006 m.
  const stops = [0, 914, 2084, 3615, 4785, 6316, 7486, 10_006];
  // Odd pieces are the windows, since the stops alternate between wall and window.
  const row = stops.slice(1).map((to, n) => ({ from: stops[n] ?? 0, to, isOpening: n % 2 === 1 }));
  const step = unit === 'ft' ? 25.4 : 10;
  // Rounding each piece by itself would give 36, 46, 60, 46, 60, 46 and 99 inches, which is 393,
  // while the wall of 393.94 is written as 394. In centimetres it would be 1000 against 1001. The
  // missing unit must go to a piece of wall, so that the three equal windows still read the same.
  const sizes = archRowSizes(unit, row).map((size) => Math.round(size / step));
  expect([sum(sizes, Number), new Set([1, 3, 5].map((n) => sizes[n])).size]).toEqual([length, 1]);
});
