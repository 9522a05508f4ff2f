/*
 * Runs the house check over JSON text and compares the problems it tells, mostly word for word.
 * Two houses serve as the ground. In the example from the agents' rule a small text replacement
 * must give just the expected problems. The starter already lacks furniture, a gate and a path, so
 * most of its tests look for one line among others. Tests about an edit also pass the text from
 * before it and read in which of the two lists a problem lands. Lengths are in millimetres.
 */
import { expect, test } from 'vitest';
import { ARCH_AI_EXAMPLE, ARCH_AI_RULE } from '../../../shared/house/ai-rule.ts';
import { through } from '../../../shared/house/drawings/figure.ts';
import { archAddItem } from '../../../shared/house/elements.ts';
import { archSerialize } from '../../../shared/house/file.ts';
import { ARCH_FURN } from '../../../shared/house/furniture.ts';
import { archLayoutAdd, archLayoutPick, archStackLevel } from '../../../shared/house/layouts.ts';
import type { Level } from '../../../shared/house/model.ts';
import { archNewStair } from '../../../shared/house/stairs.ts';
import { archStretch } from '../../../shared/house/stretch.ts';
import { hostileText, houseOf, starter, wallIn, wallsAround } from '../../../shared/house/testing/houses.ts';
import { archCheckText } from './arch-check.ts';
import { archUnknownFields } from './unknown-fields.ts';

/**
 * The ending is in capitals, so each test that goes through here also needs the file name to be
 * matched without regard to case.
 */
const check = (text: string) => archCheckText('/studio/Home.ARCH.JSON', text);
/**
 * The first piece is the heading, or the OK line, and falls away, so a house without problems
 * gives an empty list. Beyond 14 problems the last entry is the "…and more" line.
 */
const problems = (text: string) => check(text).split('\n- ').slice(1);

test("the example in the agents' rule passes; other files are not checked", () => {
  expect(check(ARCH_AI_EXAMPLE)).toMatch(/^\nHouse check: OK/);
  expect(ARCH_AI_RULE.split('\n').every((line) => line.startsWith('- '))).toBe(true);
  // A shape that lost a brace, or a bound its number, would mislead every agent.
  const isWhole = (line: string) => line.split('{').length === line.split('}').length && !line.includes('$');
  expect(ARCH_AI_RULE.split('\n').filter((line) => !isWhole(line))).toEqual([]);
  // The name decides before the text is parsed: a lone brace in a plain .json file gives the empty
  // text, not a JSON error.
  expect(archCheckText('/studio/home.json', '{')).toBe('');
  expect(check('{')).toMatch(
    /^\nHouse check: the file is not valid JSON \(.+\)\. Fix it, the app cannot open it\.$/,
  );
  // `null` is valid JSON, so it gets past the parser and is then checked like a house without any
  // fields.
  expect(problems('null')).toEqual([
    'top level needs "app":"varnolt-arch" and "version":1',
    'no "levels"',
    '"site" needs "w" and "h"',
  ]);
});

// The greedy pattern cuts each line up to its last quote, and with it the room's name, which
// differs by language. What remains must be the same in all three: one line for each of the three
// empty rooms, and the plot's line, which has no quote and stays whole.
test.each(['ru', 'en', 'hy'])('the starter in %s lacks only furniture, a gate and a path', (lang) => {
  expect(problems(archSerialize(starter(lang))).map((line) => line.replace(/.*" /, ''))).toEqual([
    ...Array(3).fill('is empty, add its furniture or fixtures'),
    'plot is not laid out: missing gate, path',
  ]);
});

// One edit does two things: it takes the thickness of a wall, which is new, and renames an empty
// room, which isn't. The four known problems are the three empty rooms and the plot. The renamed
// room is among them although its line now says "Parts store", because the earlier house is
// checked under the new names, too.
test("what the person's house lacked before an edit is told apart from what the edit broke", () => {
  const before = archSerialize(starter());
  const after = before.replace('"t": 400', '"t": 0').replace('"name": "Bedroom"', '"name": "Parts store"');
  const [, broken, known] = archCheckText('/studio/home.arch.json', after, before).split('\nHouse check, ');
  expect([broken, known]).toEqual([
    'fix before you finish (1):\n- level Floor 1: wall w1 has no thickness "t"',
    expect.stringMatching(/^there before this edit.*\(4\):.*missing gate, path$/s),
  ]);
});

// For the third text the broken wall was there before, as the second text has it already. Only the
// shared set, filled by the first call, keeps it among the agent's own problems. With a new set
// for each call it would move to the other list.
test('what an agent broke with one edit is its own to mend after the next one, too', () => {
  const first = archSerialize(starter());
  const second = first.replace('"t": 400', '"t": 0');
  const third = second.replace('"name": "Bedroom"', '"name": "Nursery"');
  const broughtIn = new Set<string>();
  archCheckText('/studio/home.arch.json', second, first, broughtIn);
  const [, own] = archCheckText('/studio/home.arch.json', third, second, broughtIn).split('\nHouse check, ');
  expect(own).toBe('fix before you finish (1):\n- level Floor 1: wall w1 has no thickness "t"');
});

// Each row names a list of the first level, an entry to change or add, and the sentence that must
// follow. With the south wall on y = 14000, for example, a bbq put at 14200 has its middle just
// 200 from the wall's line, so the wall runs through it.
test.each([
  // The partition between the bedroom and the bath meets the east wall in its window.
  ['openings', { id: 'o4', at: 4200 }, 'wall w6 stands in front of window o4, move one of them'],
  ['openings', { id: 'o3', at: 4000 }, 'openings o2 and o3 overlap in wall w1'],
  [
    'walls',
    { id: 'w7', a: [15_000, 14_000], b: [15_000, 8000], t: 300, ext: true },
    'walls w2 and w7 stand in one place, leave one of them out there',
  ],
  [
    'walls',
    { id: 'w7', a: [5000, 10_500], b: [11_000, 10_500], t: 120, ext: false },
    'wall w7 runs through room "Living room", draw its "pts" along the walls again',
  ],
  [
    'rooms',
    { id: 'r3', pts: through(11_100, 9000, 14_800, 9000, 14_800, 13_800, 11_100, 13_800) },
    'rooms "Bedroom" and "Bathroom" overlap, their areas count twice',
  ],
  [
    'rooms',
    { id: 'r1', pts: through(5200, 6200, 10_900, 6200, 10_900, 12_800, 5200, 12_800) },
    'room "Living room" does not reach its walls, draw its "pts" along them again',
  ],
  // The house's south wall stands on y = 14 m.
  ['items', { id: 'b1', kind: 'bbq', x: 8000, y: 14_200 }, 'wall w3 runs through bbq b1, move one of them'],
  [
    'stairs',
    { id: 's1', x: 6000, y: 7000 },
    'stair s1 leads nowhere, it belongs on the lower of its two levels',
  ],
] as const)('in the %s %j is out of place', (list, change, problem) => {
  // An id that the starter has, such as o4, r1 or r3, is changed only in the given fields. An
  // unknown one, such as w7, b1 or s1, becomes a new entry.
  const house = starter();
  const entries: object[] = house.levels[0][list];
  const own = entries.find((entry) => 'id' in entry && entry.id === change.id);
  if (own) Object.assign(own, change);
  else entries.push(change);
  // Looks for one line only, since the starter's empty rooms and unfinished plot are told along
  // with it.
  expect(problems(archSerialize(house))).toContain(`level Floor 1: ${problem}`);
});

/**
 * Kind and place together pick out one window of the example. Turned into a door, it leaves the
 * Bedroom without a window.
 */
const WINDOW = '"kind":"window","at":2500';

// Several rows sit right at a limit: an opening 1000 wide needs 500 on each side of its middle, so
// 499 is one too few, and a gate at y = 25001 is one past a plot that ends at 25000. The row with
// a sill of 100 writes "kind" a second time into the same object. JSON.parse keeps the last one,
// so the door becomes a window.
test.each([
  [
    '"b":[7000,9000]',
    '"b":[7000,9500]',
    'exterior walls do not close: loose ends at [7000,9000] [7000,9500]',
  ],
  ['"t":400', '"t":0', 'wall w1 has no thickness "t"'],
  ['"id":"w4"', '"id":"w1"', 'two walls have the id w1, give the new one another'],
  ['"at":3000', '"at":499', 'opening o1 (w 1000, at 499) does not fit wall w3 of length 6000'],
  ['"sill":900', '"sill":1700', 'opening o2 is taller than the level (sill + h > 3000)'],
  ['"h":2100,"sill":0', '"h":2100,"sill":100,"kind":"window"', 'room "Bedroom" has no door on its boundary'],
  [WINDOW, '"kind":"door","at":2500', 'room "Bedroom" has no window'],
  ['"y":20500', '"y":12000', 'path f2 stands inside a room'],
  ['"y":24900', '"y":25001', 'gate f3 is outside the plot'],
  ['"x":10000,"y":20500', '"x":"1","y":20500', 'item f2 has no x/y'],
  ['"items":[', '"items":[{"id":"f0","kind":"sofa","x":1,"y":1},', 'sofa f0 stands outside every room'],
  [
    '"items":[',
    '"items":[{"id":"f0","kind":"radiator","x":8000,"y":10500},',
    'radiator f0 hangs on no wall, move it along with its wall',
  ],
  [
    '"items":[',
    '"items":[{"id":"f0","kind":"piano","x":1,"y":1},',
    expect.stringMatching(
      /^level Ground floor: item f0 is dropped by the app: unknown "kind" "piano".*washer/,
    ),
  ],
  [
    '"id":"w1"',
    '"id":1',
    'wall 1 is dropped by the app: "id" must be a string of 1 to 24 Latin letters, digits, "_" or "-"',
  ],
  ['"stairs":[]', '"stairs":[null]', 'stair number 1 is dropped by the app: it is not an object'],
])('%s written as %s', (right, wrong, problem) => {
  const named = typeof problem === 'string' ? `level Ground floor: ${problem}` : problem;
  // The whole list is compared, so one mistake must not draw a second complaint. The wall with a
  // numeric id, for instance, is told as dropped and nothing else. `replace` with a string changes
  // only its first occurrence.
  expect(problems(ARCH_AI_EXAMPLE.replace(right, wrong))).toEqual([named]);
});

// Without doors the loft's Bedroom can be entered by the stair alone. A stair at x = 7400 ends
// within the room. The house's east face is at 13200, so one at 14000 lies outside and leaves the
// room without a way in.
test.each([
  [7400, []],
  [14_000, ['level Loft: room "Bedroom" has no door on its boundary']],
])('a stair that ends in an upper room is its way in: from x = %i', (x, found) => {
  const house = JSON.parse(ARCH_AI_EXAMPLE);
  const [ground] = house.levels;
  const openings = ground.openings.filter(({ kind }: { kind: string }) => kind !== 'door');
  // Only the first item is taken upstairs. The gate and the path come later in the list and stay
  // on the ground floor.
  const items = ground.items.slice(0, 1);
  house.levels = [
    { ...ground, stairs: [{ id: 's1', kind: 'straight', x, y: 12_600, w: 900, l: 4000, rot: 0 }] },
    { ...ground, id: 'l9', name: 'Loft', openings, items },
  ];
  // Problems of the ground floor under the same stair are left out of the comparison.
  expect(problems(JSON.stringify(house)).filter((each) => each.includes('Loft'))).toEqual(found);
});

// The rooms' outlines end at x = 9000 and start again at 9120, which leaves just the 120 of a
// partition between them. As long as no wall stands in that gap, the kitchen shares the door and
// the window of the living room.
test('a kitchen without a wall towards the living room has its door and its window there', () => {
  const house = JSON.parse(ARCH_AI_EXAMPLE);
  const [level] = house.levels;
  const [kitchen, living] = [through(7200, 9200, 9000, 9200, 9000, 13_800, 7200, 13_800), level.rooms[0].pts];
  level.rooms = [
    { id: 'r1', name: 'Kitchen', pts: kitchen },
    { id: 'r2', name: 'Living room', pts: through(9120, 9200, ...living[1], ...living[2], 9120, 13_800) },
  ];
  level.openings[0].at = 1500;
  // Each of the two rooms needs something of its own, or it would be told as empty: the kitchen at
  // x = 8000 is in the first, the sofa at 11000 in the second.
  Object.assign(level.items[0], { kind: 'kitchen', x: 8000 });
  level.items.push({ id: 'f9', kind: 'sofa', x: 11_000, y: 12_000 });
  expect(problems(JSON.stringify(house))).toEqual([]);
  // Its middle line at 9060 with a thickness of 120 fills the gap from 9000 to 9120 exactly. The
  // living room keeps both openings, so only the kitchen complains.
  const partition = { id: 'w9', a: [9060, 9000], b: [9060, 14_000], t: 120, ext: false };
  level.walls.push(partition);
  expect(problems(JSON.stringify(house))).toEqual([
    expect.stringContaining('"Kitchen" has no door'),
    expect.stringContaining('"Kitchen" has no window'),
  ]);
});

// The name decides what a room must have. A hall needs neither furniture nor a window, a bathroom
// only its fixtures, a study both. "Вокзал" ends in the letters of "Зал" and still gets one
// problem instead of two, so a name inside a longer word must not count.
test.each([
  ['Прихожая', 0],
  ['Entrance hall', 0],
  ['Ванная', 1],
  ['Гостевой санузел', 1],
  ['Вокзал', 1],
  ['Зал', 2],
  ['КУХНЯ', 2],
  ['Study', 2],
])('an empty room without a window named %s has %i problems', (name, count) => {
  // A light alone doesn't furnish a room, so after these replacements the room is empty as well as
  // windowless.
  const text = ARCH_AI_EXAMPLE.replace('Bedroom', name)
    .replace(WINDOW, '"kind":"door","at":2500')
    .replace('"bed"', '"light"');
  expect(problems(text)).toHaveLength(count);
});

// One such item is enough for a room not to be told as empty, even though the room is still called
// Bedroom.
test.each(['bench', 'bbq'])('a sauna or a pavilion may have only a %s', (kind) => {
  expect(problems(ARCH_AI_EXAMPLE.replace('"bed"', `"${kind}"`))).toEqual([]);
});

// Covers the same mistake at four depths: on the house, in "build", in "build.facade" and on
// walls. The misplaced "facade" is answered with the fields that the house does have, "build"
// among them, where a facade belongs.
test('a field that no house has is told once, with what there is', () => {
  // Each exterior wall gets the field, yet the last expected line speaks for them all.
  const green = ARCH_AI_EXAMPLE.replaceAll('"ext":true', '"ext":true,"colour":"green"').replace(
    '"site"',
    '"facade":{"color":"green"},"roof":"flat","build":{"colour":"green","facade":{"color":"green"}},"site"',
  );
  const only = "is dropped by the app, so don't report it as done: there is only";
  expect(problems(green)).toEqual([
    expect.stringMatching(`^"facade" of the house ${only} app, .*, build, `),
    '"roof" is dropped by the app: it must be an object with type, ridge, pitch, overhang, cover, insulT',
    `"colour" of "build" ${only} walls, floors, openings, util, facade, interior, off`,
    `"color" of "build.facade" ${only} insul, insulT, finish`,
    `"colour" of walls ${only} id, a, b, t, ext`,
  ]);
});

// Numbers are held against a range and words against a set: 23000 is over the 20000 that "d"
// takes, and 45 is none of the four turns. The last row puts in both a roof and a build, but only
// the roof's pitch may be told, so an insulT of 0 is a permitted value.
test.each([
  ['"d":9000', '"d":23000', /^"d" of items can't be 23000, .*: it takes 200 to 20000$/],
  ['"height":3000', '"height":9000', /^"height" of levels can't be 9000, .*: it takes 2000 to 6000$/],
  ['"rot":0', '"rot":45', /^"rot" of items can't be 45, .*: it takes 0, 90, 180, 270$/],
  [
    '"name":"Bedroom"',
    '"name":"Bedroom","floor":"marble"',
    /^"floor" of rooms can't be marble, .* laminate, tile, parquet$/,
  ],
  [
    '"site"',
    '"roof":{"pitch":75},"build":{"facade":{"insulT":0}},"site"',
    /^"roof.pitch" can't be 75, .*: it takes 5 to 60$/,
  ],
])('%s written as %s shows the default, and the agent hears it', (right, wrong, problem) => {
  expect(problems(ARCH_AI_EXAMPLE.replace(right, wrong))).toEqual([expect.stringMatching(problem)]);
});

// Guards the list of known fields against falling behind. A field missing there would be told to
// agents as dropped although the app reads it.
test('every field and size that the app writes itself is known', () => {
  const room = {
    id: 'r1',
    pts: through(0, 0, 9, 0, 9, 9),
    floor: 'tile',
    ceiling: 'gkl',
    walls: 'tile',
    warm: true,
  };
  const place = { id: 'a1', kind: 'bed', x: 1, y: 1 };
  const [wall] = wallsAround(room.pts);
  const opening = { id: 'o1', wall: 'w1', kind: 'door' };
  // Takes the kinds from the furniture table itself, so a newly added kind is covered without a
  // change here.
  const items = Object.keys(ARCH_FURN).map((kind) => ({ ...place, id: kind, kind }));
  const levels = [{ walls: [wall], openings: [opening], rooms: [room], stairs: [place], items }];
  const site = { well: [1, 1], septic: [2, 2] };
  const whole = houseOf({ levels, site, layoutName: 'A', alts: [{ name: 'B', levels }] });
  // These entries are too incomplete for the house type, hence the cast. Only the names and values
  // of fields matter to this function.
  expect(archUnknownFields(whole as never)).toEqual([]);
});

// The three changes are a copy put in front of the person's layout, a new name for that layout,
// and a swap that opens it while the former house goes among the others.
test('what a layout lacks is not to be mended where an agent copies it, puts another in front, renames or opens it', () => {
  const house = starter();
  const [level] = house.levels;
  // The quotes in the name are on purpose: the check turns them into single ones, or the layout's
  // label couldn't be cut off when old and new problems are compared. Without items this layout
  // also lacks its own gate and path.
  const mine = { name: 'My "Bungalow"', levels: [{ ...level, name: 'Below', items: [] }] };
  const before = archSerialize({ ...house, alts: [mine] });
  for (const change of [
    { alts: [{ name: 'Copy', levels: house.levels }, mine] },
    { alts: [{ ...mine, name: 'Bungalow' }] },
    { ...mine, alts: [{ name: 'House', levels: house.levels }] },
  ]) {
    // Spreading the person's layout over the house would bring its name along, so the house's own
    // name is put back last.
    const after = archSerialize({ ...house, ...change, name: house.name } as typeof house);
    expect(archCheckText('/studio/home.arch.json', after, before)).not.toContain('fix before you finish');
  }
});

// The outer face of the east wall is at x = 13200, so a plot 15800 wide leaves 2600, which is 400
// less than the setback asks for.
test('an agent that makes the plot smaller than the house and its setback need hears how near the boundary is', () => {
  const smaller = JSON.parse(ARCH_AI_EXAMPLE);
  smaller.site.w = 15_800;
  expect(problems(JSON.stringify(smaller))).toContain(
    'the house stands 2600 mm from the plot\'s edge, nearer than "site.setback" 3000: move it, or tell the person',
  );
});

// The gate keeps its y of 24900. That was 100 from the edge at 25000 and is 5100 from the new one
// at 30000.
test('an agent that makes the plot longer hears of the gate that it leaves in the yard', () => {
  const longer = ARCH_AI_EXAMPLE.replace('"h":25000', '"h":30000');
  expect(problems(longer)).toEqual([expect.stringContaining('gate f3 stands in the yard')]);
});

test.each([
  ['walls', 1000, 'does not stand on the level below, move both by the same way'],
  ['stairs', undefined, 'no stair leads up to it, add one to the level below'],
  ['items', 18_000, 'tree f9 hangs in the air, move it to the first level'],
] as const)('the %s that an agent forgot on one of two floors are told', (list, by, problem) => {
  const house = JSON.parse(ARCH_AI_EXAMPLE);
  const [ground] = house.levels;
  // A deep copy, because the walls row shifts the corner points in place. With shared arrays the
  // ground floor would move along and the two levels would still match.
  const upper = structuredClone({ ...ground, id: 'l2', name: 'Loft', items: ground.items.slice(0, 1) });
  ground.stairs.push({ id: 's1', kind: 'straight', x: 8000, y: 12_600, w: 900, l: 4000, rot: 0 });
  house.levels.push(upper);
  // A function and not a value, so that the house is checked afresh after the change below.
  const loft = () => problems(JSON.stringify(house)).filter((each) => each.startsWith('level Loft'));
  // Shows first that the two stacked floors are in order, so what follows comes from the one
  // change.
  expect(loft()).toEqual([]);
  if (list === 'stairs') ground.stairs = [];
  if (list === 'items') upper.items.push({ id: 'f9', kind: 'tree', x: by, y: 3000 });
  if (list === 'walls') for (const { a, b } of upper.walls) for (const end of [a, b]) end[0] += by;
  expect(loft()).toContain(`level Loft: ${problem}`);
});

test('an agent that makes the house deeper hears of the kitchen that it leaves behind', () => {
  const house = starter();
  const [level] = house.levels;
  const kitchen = archAddItem(level, 'kitchen', [8000, 6500]);
  archAddItem(level, 'table', [8000, 9000]);
  const before = archSerialize(house);
  // The stretch carries the kitchen along with wall w1, which leaves it at y = 6000 with nothing
  // to tell. Put back to 6500 by hand, it is what an agent leaves behind that moves only the
  // walls. The table in the middle of the room is told in neither case.
  archStretch(house.levels, wallIn(level, 'w4'), 8500);
  const left = () =>
    archCheckText('/studio/home.arch.json', archSerialize(house), before)
      .split('\n')
      .filter((line) => line.includes('stood against'));
  expect([kitchen.y, left()]).toEqual([6000, []]);
  kitchen.y = 6500;
  expect(left()).toEqual([
    '- level Floor 1: kitchen f1 at [8000,6500] stood against wall w1, move it along with that wall',
  ]);
});

test('an agent that moves a stair hears what stands over it on the next floor', () => {
  const house = starter();
  const [level] = house.levels;
  archStackLevel(house, String);
  const wall = { id: 'p1', a: [5000, 9000], b: [12_000, 9000], t: 120, ext: false };
  // The loft keeps the four outer walls and gets a partition along y = 9000, with the desk close
  // by at 8400. A stair at y = 11000 passes clear of both, one at 9000 lies under both.
  Object.assign(house.levels[1] ?? {}, { name: 'Loft', walls: [...level.walls.slice(0, 4), wall] });
  archAddItem(house.levels[1] as Level, 'desk', [8000, 8400]);
  const over = (y: number) => {
    // Replaces the stair instead of adding one, so each call sees a single stair.
    level.stairs = [archNewStair('s1', 'straight', level, [8000, y], 100)];
    return problems(archSerialize(house)).filter((line) => line.includes('over the stairs'));
  };
  expect([over(11_000), over(9000)]).toEqual([
    [],
    ['wall p1', 'desk f1'].map(
      (what) => `level Loft: ${what} stands over the stairs of the level below, move one of them`,
    ),
  ]);
});

// The door of the example has a sill of 0, which is what lets it count as a way in after it
// becomes a window. With a sill of 100 the Bedroom would be without a door.
test('a glass door, a window without a sill, leads into a room', () => {
  expect(problems(ARCH_AI_EXAMPLE.replace('"kind":"door"', '"kind":"window"'))).toEqual([]);
});

test('another layout is checked like the open one, unless it is blank', () => {
  const house = starter();
  archLayoutAdd(house, String);
  archLayoutPick(house, 0, String);
  // Taken while the second layout is still blank, so anything more in the later list comes from
  // the walls drawn into it.
  const alone = problems(archSerialize(house));
  const [level] = house.alts?.[0]?.levels ?? [];
  // One of the four walls is left out, and its two ends, [0,0] and [9000,0], stay loose. The
  // others touch the plot's edge, so the distance is told as 0 and never as less. The fence isn't
  // among the missing things, as it belongs to the site that the layouts share.
  Object.assign(level ?? {}, { walls: wallsAround(through(0, 0, 9000, 0, 9000, 9000, 0, 9000)).slice(1) });
  expect(problems(archSerialize(house)).filter((line) => !alone.includes(line))).toEqual([
    '"alts" entry "2", level Floor 1: exterior walls do not close: loose ends at [9000,0] [0,0]',
    '"alts" entry "2", plot is not laid out: missing gate, path',
    '"alts" entry "2", the house stands 0 mm from the plot\'s edge, nearer than "site.setback" 3000: move it, or tell the person',
  ]);
});

test('a long list is cut, and a lost price is told', () => {
  const lines = check(hostileText()).split('\n');
  const count = Number(/\((\d+)\)/.exec(lines[1] ?? '')?.[1]);
  // 17 lines are the empty one before the heading, the heading, 14 problems and the closing line.
  // The heading counts all problems, so the rest is that count less 14.
  expect([lines.length, lines.at(-1)]).toEqual([17, `- …and ${count - 14} more`]);
  expect(problems(ARCH_AI_EXAMPLE.replace('"site"', '"prices":{"Block":{"price":1}},"site"'))).toEqual([
    'price "Block" is dropped by the app: it is no item code of the estimate',
  ]);
});
