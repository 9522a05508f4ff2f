/*
 * Checks the words that houseInWords finds for a change, by editing a ready-made house and
 * comparing its text from before with the one from after. The rows of the table run through
 * told(); the tests after it cover waiting layouts, nameless floors, feet and unreadable text.
 * Edits change the house in place, so the text from before has to be taken first. Language and
 * unit are settings outside the house, so they are set again before each test.
 */
import { beforeEach, expect, test } from 'vitest';
import { setCurrentLang } from '../ui-lang.ts';
import { archAddItem, archRemove } from './elements.ts';
import { archSerialize } from './file.ts';
import { houseInWords } from './in-words.ts';
import { archLayoutPick, archStackLevel } from './layouts.ts';
import { setArchUnit } from './lengths.ts';
import type { Level, Wall } from './model.ts';
import { archHouseShift, archShift, archWallRefs } from './move.ts';
import { starter } from './testing/houses.ts';

type House = ReturnType<typeof starter>;

beforeEach(() => {
  setCurrentLang('en');
  setArchUnit('m');
});

/**
 * The three chairs stand there before the first text is taken, so no row sees them as new, and the
 * row that moves them gets one line for all, "3 × Chair".
 */
function told(edit: (house: House) => unknown): string[] {
  const house = starter();
  for (const x of [7000, 7500, 8000]) archAddItem(house.levels[0], 'chair', [x, 9000]);
  const before = archSerialize(house);
  edit(house);
  return houseInWords(before, archSerialize(house));
}

const movePartition = ({ levels: [level] }: House) =>
  archShift(archWallRefs(level, level.walls[4] as Wall), 400, 0);

test.each([
  [
    'a wall takes from one room and gives to others',
    movePartition,
    [
      'Wall (Living room, Bedroom, Bathroom): moves 0.40 m east',
      'Wall between Bedroom and Bathroom: length 4.00 m → 3.60 m',
      'Living room: area 43.3 m² → 46.4 m²',
      'Bedroom: area 13.8 m² → 12.3 m²',
      'Bathroom: area 13.8 m² → 12.3 m²',
    ],
  ],
  [
    'the whole house is moved, and nothing in it',
    ({ levels }: House) => archHouseShift(levels)(1000, -500),
    ['House: moves 0.50 m north, 1.00 m east'],
  ],
  [
    'the walls are moved, and the rooms and their furniture come with the next edit',
    ({ levels: [level] }: House) => {
      // Only the wall ends move here. The old house is shifted along with them, and what has the
      // same place in both texts is put back, so no line tells that rooms or chairs went 1.00 m
      // west.
      for (const { a, b } of level.walls) for (const end of [a, b]) end[0] += 1000;
    },
    ['House: moves 1.00 m east'],
  ],
  [
    'a room and its furniture follow',
    ({ levels: [level] }: House) => {
      // Every corner goes the same way, so stepOf sees a move and not another shape, and no area
      // is told.
      for (const p of level.rooms[0]?.pts ?? []) p[0] += 1000;
      for (const item of level.items) item.x += 1000;
    },
    ['Living room: moves 1.00 m east', '3 × Chair (Living room): moves 1.00 m east'],
  ],
  [
    'windows and furniture',
    ({ levels: [level] }: House) => {
      level.openings.push({ id: 'o9', wall: 'w3', kind: 'window', at: 2000, w: 1200, h: 1400, sill: 900 });
      for (const kind of ['bed', 'chair', 'chair']) archAddItem(level, kind, [12_000, 8000]);
      archRemove(level, 'open', 'o6');
      Object.assign(level.openings[1] ?? {}, { at: 3500 });
      Object.assign(level.openings[3] ?? {}, { kind: 'door' });
    },
    [
      'Window (Living room, north wall): moves 0.50 m east',
      'Window (Bathroom, east wall): kind Window → Door',
      'New: Window 1.20 × 1.40 m (Bathroom, south wall)',
      'New: Bed, 2 × Chair (Bedroom)',
      'Removed: Door 0.80 × 2.10 m between Living room and Bedroom',
    ],
  ],
  [
    'settings and prices',
    ({ roof, prices, build, variants }: House) => {
      Object.assign(roof, { type: 'hip' });
      // The price below is kept under cover_metal, but archItemName calls a covering by the chosen
      // variant, hence "Clay tile 34 ₽".
      variants['roof.cover'] = 'ceramicTile';
      Object.assign(prices, { block: { price: 5200, note: 'shop' }, cover_metal: { price: 34, note: '' } });
      build.off = ['interior'];
    },
    [
      'Roof: roof shape Gable → Hip, covering Metal tile → Clay tile',
      'Interior finishes: in the estimate Yes → No',
      'New: Unit price (Aerated concrete block or similar 5,200 ₽ / m³, Clay tile 34 ₽ / m²)',
    ],
  ],
  [
    'the layouts that wait beside the open one',
    (house: House) => {
      // The open layout counts as the first, so the nameless one here is "Layout 3". "Layout B"
      // already begins with the word and doesn't get it twice.
      house.alts = ['With a workshop', '', 'Layout B'].map((name) => ({ name, levels: house.levels }));
    },
    [
      'New: Layout With a workshop (Living room 43.3 m², Bedroom 13.8 m², Bathroom 13.8 m²), Layout 3 (Living room 43.3 m², Bedroom 13.8 m², Bathroom 13.8 m²), Layout B (Living room 43.3 m², Bedroom 13.8 m², Bathroom 13.8 m²)',
    ],
  ],
])('%s', (_what, edit, lines) => {
  expect(told(edit)).toEqual(lines);
});

test('what changes in a layout that waits is told as in the open one', () => {
  const house = starter();
  // A second starter() gives the waiting layout floors of its own; with shared ones the removal
  // would show in the open layout too.
  Object.assign(house, {
    layoutName: 'Plain',
    alts: [{ name: 'With a workshop', levels: starter().levels }],
  });
  const before = archSerialize(house);
  const [waiting] = house.alts?.[0]?.levels ?? [];
  if (waiting) archRemove(waiting, 'wall', 'w5');
  const gone = [
    'Removed: Wall 8.00 m (Living room, Bedroom, Bathroom)',
    'Removed: Door 0.80 × 2.10 m between Living room and Bedroom',
    'Removed: Door 0.80 × 2.10 m between Living room and Bathroom',
  ];
  expect(houseInWords(before, archSerialize(house))).toEqual(
    gone.map((line) => `Layout With a workshop · ${line}`),
  );
  // Now the changed layout is the open one. The old house is switched to the layout of the same
  // name before the comparison, so the same lines come without a prefix, and the switch itself
  // adds one more.
  archLayoutPick(house, 0, String);
  expect(houseInWords(before, archSerialize(house))).toEqual([
    ...gone,
    'House: layout Plain → With a workshop',
  ]);
});

test('a floor without a name is called as on the buttons of the plan', () => {
  const house = starter();
  const single = archSerialize(house);
  archStackLevel(house, () => '');
  const stacked = archSerialize(house);
  // The floor's own height is told under its name, while what stands on it gets "Floor 2 · " in
  // front, as the house now has two floors.
  Object.assign(house.levels[1] ?? {}, { height: 2700 });
  archAddItem(house.levels[1] as Level, 'bed', [12_000, 8000]);
  expect([houseInWords(single, stacked), houseInWords(stacked, archSerialize(house))]).toEqual([
    ['New: Floor 2'],
    ['Floor 2: floor height 3.00 m → 2.70 m', 'Floor 2 · New: Bed'],
  ]);
});

test('a new house names its rooms, and lengths are in the unit of the plans', () => {
  setArchUnit('ft');
  expect(houseInWords(undefined, archSerialize(starter()))).toEqual([
    'New: Floor 1 (Living room 466.3 ft², Bedroom 149.0 ft², Bathroom 149.0 ft²)',
    'House: name Test',
  ]);
  // 400 mm are 15.75 inches, told as 16.
  expect(told(movePartition)[0]).toContain('moves 1′ 4″ east');
});

test('what is no house, and what stays the same house, has no words', () => {
  const text = archSerialize(starter());
  expect([houseInWords(text, '{'), houseInWords(text, JSON.stringify(JSON.parse(text)))]).toEqual([[], []]);
});
