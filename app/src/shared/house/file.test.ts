/*
 * Checks what the reader makes of house text, what the writer gives back, and which edits would
 * not outlive the next reading. Many tests hand a partial record to houseOf and compare the house
 * that comes out, so a case names only the fields it is about. The last test leaves reading aside
 * and looks up a name in STRINGS for the catalogue rows, stages, fields and choices.
 */
import { expect, test } from 'vitest';
import { STRINGS } from '../strings-dict.ts';
import { ARCH_ITEMS } from './estimate/item-codes.ts';
import { archPassedLimit, archSerialize, parseArch } from './file.ts';
import { ARCH_FURN } from './furniture.ts';
import { times } from './geometry.ts';
import { ARCH_STAGES, archFields, archGet } from './setup.ts';
import { hostileText, houseOf, houseText, starter } from './testing/houses.ts';
import { ARCH_MORE, archChoose, archKnownChoices } from './variants.ts';

const wall = { id: 'w1', a: [0, 0], b: [5000, 0] };

// The app tag has to match exactly: one trailing space is enough to refuse the text.
test.each([
  '',
  '[]',
  '7',
  houseText({ app: 'varnolt-arch ' }),
  houseText({ levels: [] }),
  houseText({ levels: [1, 'a'] }),
])('what is no house is refused: %s', (text) => expect(parseArch(text)).toBeUndefined());

test('an empty level becomes a whole house, and what was written reads back the same', () => {
  const house = houseOf({ unknown: 1, currency: '', layoutName: '  ', site: { well: [1, 2, 3], extra: 1 } });
  expect(Object.keys(house).join()).toBe(
    'app,version,name,region,currency,site,levels,roof,foundation,build,prices,variants',
  );
  expect(house).toEqual({ ...starter(), name: '', levels: house.levels });
  expect(house.levels).toEqual([
    { id: 'l1', name: '', height: 3000, walls: [], openings: [], rooms: [], stairs: [], items: [] },
  ]);
  for (const text of [archSerialize(starter()), archSerialize(parseArch(hostileText()) ?? house)]) {
    expect(archSerialize(parseArch(text) ?? house)).toBe(text);
  }
});

test('an element with the id of another one gets its own', () => {
  // The first f7 keeps its id. Its twin gets f9 and not f8, since an item further down the list
  // already has f8.
  const items = ['f7', 'f7', 'f8'].map((id, x) => ({ id, kind: 'bush', x, y: 0 }));
  const [level] = houseOf({ levels: [{ items }] }).levels;
  expect(level?.items.map(({ id }) => id)).toEqual(['f7', 'f9', 'f8']);
});

// The expected list must match in length, but an entry is compared only in the fields given. The
// radiator's width of 25,000 is over ARCH_FURN_MAX and falls back to the catalogue's 1000 instead
// of being cut to 20,000. Plain objects inherit the key 'constructor', so it must not pass for a
// catalogue row.
test.each<[object, string, unknown]>([
  [{ walls: [{ ...wall, t: '300', ext: 'yes' }] }, 'walls', [{ ...wall, t: 200, ext: true }]],
  [{ walls: [{ ...wall, id: 1 }], openings: [{ id: 'o', wall: 1, kind: 'door' }] }, 'openings', []],
  [
    { walls: [wall], openings: ['window', 'door', 'gate'].map((kind) => ({ id: 'o', wall: 'w1', kind })) },
    'openings',
    [
      { h: 1400, sill: 900 },
      { h: 2100, sill: 0 },
    ],
  ],
  [
    { rooms: [64, 65].map((n) => ({ id: `r${n}`, pts: times(n, (i) => [i, i * i]) })) },
    'rooms',
    [{ id: 'r64' }],
  ],
  [
    { stairs: [{ id: 's', kind: 'lift', x: 0, y: 0, w: 2500, rot: 45 }] },
    'stairs',
    [{ kind: 'straight', w: 1000, rot: 0 }],
  ],
  [
    {
      items: ['radiator', 'piano', 'constructor'].map((kind) => ({
        id: 'f',
        kind,
        x: 0,
        y: 0,
        w: 25_000,
        d: 150,
        rot: '90',
      })),
    },
    'items',
    [{ w: 1000, d: 150, rot: 0 }],
  ],
  [{ walls: [null, ...times(400, () => wall)] }, 'walls', times(399, (n) => ({ id: `w${n + 1}` }))],
])('a level is repaired, case %#', (level, list, expected) => {
  expect(archGet(houseOf({ levels: [level] }).levels[0], list)).toMatchObject(expected as object);
});

test('settings, prices and layouts keep only what is valid', () => {
  const house = houseOf({
    levels: times(7, () => ({})),
    site: { w: 4999, fall: 250.5, septic: [1, 2] },
    roof: { pitch: '45' },
    build: { off: ['roof', 'site', 'roof', 'cellar'] },
    prices: {
      block: { price: 5200 },
      Block: { price: 1 },
      glue: { price: -1 },
      sand: { price: '5' },
      constructor: { price: 1 },
    },
    alts: [null, { levels: [] }, { levels: [1] }, ...times(5, (i) => ({ name: `${i}`, levels: [{}] }))],
  });
  expect(house).toMatchObject({
    site: { w: 20_000, fall: 250.5, septic: [1, 2] },
    roof: { pitch: 30 },
    build: { off: ['site', 'roof'] },
  });
  // Compared exactly, because toMatchObject would overlook a price that should have been dropped.
  expect([house.levels.length, house.prices]).toEqual([6, { block: { price: 5200, note: '' } }]);
  // Null and the empty level list go before the cut to ARCH_MAX.alts, but the layout with levels
  // [1] goes after it and uses up a place. So layout 4 falls off although only four remain.
  expect(house.alts?.map(({ name }) => name)).toEqual(['0', '1', '2', '3']);
});

const MATERIAL = 'build.walls.material';

// A finer choice is kept as a variant beside the plain kind it belongs to: foamblock reads as
// gasblock, log as timber. The space is trimmed before the cut, so 60 letters stay and not 59.
test.each([
  ['foamblock', undefined, 'gasblock', 'foamblock'],
  ['brick', 'foamblock', 'brick', 'foamblock'],
  [undefined, 'log', 'timber', 'log'],
  ['brick', ` ${'x'.repeat(70)}`, 'brick', 'x'.repeat(60)],
  ['constructor', undefined, 'gasblock', 'constructor'],
  ['two\nlines', undefined, 'gasblock', undefined],
])('the choice %j with the variant %j', (material, variant, kind, kept) => {
  const { build, variants } = houseOf({ build: { walls: { material } }, variants: { [MATERIAL]: variant } });
  expect([build.walls.material, variants[MATERIAL]]).toEqual([kind, kept]);
});

test('a finer material starts without a price, and the one before has its own again when one goes back', () => {
  const price = (value: number) => ({ price: value, note: 'quote' });
  const [block, timber, work, sand] = [1, 2, 3, 4].map(price);
  let house = houseOf({ prices: { block, timber, w_masonry: work, sand } });
  // Each call goes on from the house that the one before left, so the order of the expectations
  // matters. Writing and reading in between shows that prices set aside survive in the file.
  const pricesAfter = (value: string) => {
    archChoose(house, MATERIAL, value);
    house = houseOf(JSON.parse(archSerialize(house)));
    return house.prices;
  };
  expect(pricesAfter('timber')).toEqual({ block, timber, w_masonry: work, sand });
  expect(pricesAfter('Siberian cedar')).toEqual({ w_masonry: work, sand });
  expect([house.build.walls.material, house.variants]).toEqual(['timber', { [MATERIAL]: 'Siberian cedar' }]);
  // This 5 belongs to the cedar. Going back to gasblock must bring back plain timber's 2, and
  // choosing cedar again the 5.
  house.prices.timber = price(5);
  expect(pricesAfter('foamblock')).toEqual({ w_masonry: work, sand });
  expect(pricesAfter('gasblock')).toEqual({ block, timber, w_masonry: work, sand });
  archChoose(house, MATERIAL, 'timber');
  expect(pricesAfter('Siberian cedar')).toEqual({ timber: price(5), w_masonry: work, sand });
});

test('an edit that the next reading would lose is named', () => {
  const house = starter();
  expect(archPassedLimit(house)).toBeUndefined();
  house.site.well = [1_000_001, 0];
  expect(archPassedLimit(house)).toBe('reach');
  // The well is still out of reach, but levels are looked at before the site, so the corners are
  // named first.
  house.levels[0].rooms.push({ id: 'r9', name: '', pts: times(65, (i) => [i, i]) });
  expect(archPassedLimit(house)).toBe('pts');
});

test('every row of the catalogues has its name', () => {
  const codes = Object.values(ARCH_ITEMS).flatMap(Object.keys);
  expect(
    [codes, Object.values(ARCH_MORE).flatMap(Object.keys), Object.keys(ARCH_FURN)].map(
      ({ length }) => length,
    ),
  ).toEqual([102, 81, 36]);
  const keys = [
    ...codes.map((code) => `arch.item.${code}`),
    ...Object.keys(ARCH_FURN).map((kind) => `arch.item.f.${kind}`),
    ...ARCH_STAGES.map((stage) => `arch.stage.${stage}`),
    ...archFields().flatMap(({ p }) => [
      `arch.f.${p}`,
      ...archKnownChoices(p).map((choice) => `arch.o.${p}.${choice}`),
    ]),
  ];
  // An empty string counts as no name, too.
  expect(keys.filter((key) => !STRINGS[key])).toEqual([]);
});
