/*
 * Builds small houses, runs the estimate on them and compares the outcome with sums that can be
 * redone by hand. Many tests take archQuantities first, change the same house and look at the
 * difference, so whatever both runs share has to be set before the first one. archQuantities gives
 * raw figures, while archEstimate rounds them, adds prices and drops what comes to nothing. Plans
 * are drawn in millimetres, but areas and volumes are billed in metres. The factor 1.08 that
 * recurs in the expectations is the allowance on finishes.
 */
import { expect, test } from 'vitest';
import { through } from '../drawings/figure.ts';
import { archAddItem } from '../elements.ts';
import { parseArch } from '../file.ts';
import { archArea, times } from '../geometry.ts';
import { archStackLevel } from '../layouts.ts';
import type { HouseModel, Level, Pt } from '../model.ts';
import { archAddRadiators } from '../radiators.ts';
import { archFields } from '../setup.ts';
import { hostileText, houseOf, shedAt, starter, uShaped, wallsAround } from '../testing/houses.ts';
import { archChoose } from '../variants.ts';
import { archEstimate, archEstShown, archQuantities, archRoundQty } from './estimate.ts';
import { ARCH_ITEMS } from './item-codes.ts';
import { archLeftOut, archMeasure } from './measure.ts';

/**
 * Takes the rows of switched-off stages too. A quantity of zero has no row, so looking up its key
 * gives undefined.
 */
const rowsOf = (house: HouseModel) => archEstimate(house).stages.flatMap(({ rows }) => rows);

test('the starter needs what a builder counts by hand, with an allowance of at most 15 %', () => {
  const house = starter();
  const { area, extA, massV } = archMeasure(house);
  expect([area, extA, massV].map((figure) => figure.toFixed(3))).toEqual(['70.996', '97.740', '43.224']);
  const byHand = {
    concrete: 44,
    block: 50.6,
    belt: 4,
    partition: 12,
    cover_metal: 114.3,
    window_pvc: 8.16,
    floor_laminate: 66,
    floor_tile: 5,
  };
  const counted = Object.fromEntries(rowsOf(house).map(({ key, qty }) => [key, qty]));
  // The net amount is the lower bound and 15 % more the upper one: 44 of concrete may be billed as
  // up to 50.6. A code without a row fails as well, since undefined can't be compared.
  for (const [code, net] of Object.entries(byHand)) {
    expect(counted[code], code).toBeGreaterThanOrEqual(net);
    expect(counted[code], code).toBeLessThanOrEqual(net * 1.15);
  }
  // The rooms' walls inside are 56.36 m long and 3 m high, less 16.98 m² of doors and windows.
  expect(counted).toMatchObject({ doorExt: 1, doorInt: 2, radiator: 4, floorHeat: 5, plaster: 152.1 });
});

test.each([
  // 12 × 5 m and 5 × 6 m, with half a metre of eaves all round: 114 m² seen from above.
  ['an L', through(0, 0, 12_000, 0, 12_000, 5000, 5000, 5000, 5000, 11_000, 0, 11_000), 90, 114, 32],
  // 12 × 4 m and two legs of 4 × 6 m: 13 × 5 and twice 5 × 6 m. The four gables have no gutter.
  ['a U', uShaped().levels[0].walls.map(({ a }) => a), 96, 125, 40],
])('%s is billed for its wings, and not for its yard', (_what, outline, floor, roof, gutter) => {
  const house = houseOf({ levels: [{ walls: wallsAround(outline) }], foundation: { type: 'slab' } });
  const counted = archQuantities(house);
  expect([counted.w_slab, counted.gutter]).toEqual([floor, gutter]);
  // The roof is billed along its slope, and the cosine of its 30° pitch turns that into the area
  // seen from above: about 131.6 m² for the L become 114.
  expect((counted.w_roof ?? 0) * Math.cos(Math.PI / 6)).toBeCloseTo(roof);
});

test('a terrace that is drawn as a room gets no ceiling, light or heat, and only a floor of its own', () => {
  const house = starter();
  const before = archQuantities(house);
  // 3 × 8 m, so 24 m², outside the outer walls.
  const pts = through(15_200, 6000, 18_200, 6000, 18_200, 14_000, 15_200, 14_000);
  const terrace = { id: 'r9', name: 'Terrace', pts };
  house.levels[0].rooms.push(terrace);
  expect(archQuantities(house)).toEqual(before);
  // This changes the very object that was pushed into the level, so the house sees the new floor
  // without another push.
  Object.assign(terrace, { floor: 'tile' });
  const { w_intFloor = 0, w_intCeil, floor_laminate } = archQuantities(house);
  expect(w_intFloor - (before.w_intFloor ?? 0)).toBeCloseTo(24);
  expect([w_intCeil, floor_laminate]).toEqual([before.w_intCeil, before.floor_laminate]);
  // Walled in, it is a part of the house.
  house.levels[0].walls.push(
    ...wallsAround(pts, 120).map((wall) => ({ ...wall, id: `t${wall.id}`, ext: false })),
  );
  // The walls around it are inner ones, yet they close a space, and the ceiling grows by the same
  // 3 × 8 m.
  expect((archQuantities(house).w_intCeil ?? 0) - (before.w_intCeil ?? 0)).toBeCloseTo(24);
});

test('what lies between the walls and in no room is known, since only rooms count once there are some', () => {
  const [level] = starter().levels;
  const [hall, ...others] = level.rooms;
  // Works on a copy of the level, so the rooms can be swapped for one call while the starter keeps
  // its own.
  const leftOut = (rooms: Level['rooms']) => archLeftOut({ ...level, rooms });
  // Without any rooms the whole floor counts.
  expect([leftOut(level.rooms), leftOut([])]).toEqual([0, 0]);
  // Without the hall, exactly its area is left over, converted from square millimetres.
  expect(leftOut(others)).toBeCloseTo(archArea(hall?.pts ?? []) / 1e6);
});

test('nothing is laid, and no ceiling hung, where a stair goes up', () => {
  const house = starter();
  const [first] = house.levels;
  archStackLevel(house, String);
  Object.assign(house.build.floors, { type: 'hollow' });
  Object.assign(house.build.util, { floorHeat: 'all' });
  // Upstairs gets parquet and downstairs keeps its laminate, so the two floors can be told apart:
  // the opening must shrink the upper finish only.
  const rooms = first.rooms.map((room) => ({ ...room, floor: 'parquet' }));
  Object.assign(house.levels[1] as Level, { rooms });
  // Taken after the settings and the second level, so that the stair is the only difference
  // between the two runs.
  const before = archQuantities(house);
  first.stairs = [{ id: 's1', kind: 'u', x: 5500, y: 7000, w: 900, l: 3000, l2: 3000, rot: 0 }];
  const now = archQuantities(house);
  const less = (code: string) => ((before[code] ?? 0) - (now[code] ?? 0)).toFixed(2);
  const codes = [
    'screed',
    'w_intFloor',
    'w_intCeil',
    'floorHeat',
    'hollow',
    'w_slab',
    'floor_laminate',
    'area',
  ];
  // In the order of the codes: the first six lose the 5.70 m² of the opening, while the laminate
  // below and the house's area stay as they were.
  expect(codes.map(less)).toEqual([...times(6, () => '5.70'), '0.00', '0.00']);
  expect(Number(less('floor_parquet'))).toBeCloseTo(5.7 * 1.08);
});

test.each([
  ['without rooms', [], 0.85 * 5.7],
  [
    'whose only room is the stairwell',
    [{ name: 'Stairs', pts: through(6000, 7500, 7000, 7500, 7000, 8500, 6000, 8500) }],
    1,
  ],
])('nothing is laid where a stair comes up on a floor %s', (_which, rooms, opened) => {
  const house = starter();
  archStackLevel(house, String);
  Object.assign(house.levels[1] as Level, { rooms });
  const before = archQuantities(house).w_intFloor ?? 0;
  house.levels[0].stairs = [{ id: 's1', kind: 'u', x: 5500, y: 7000, w: 900, l: 3000, l2: 3000, rot: 0 }];
  expect(before - (archQuantities(house).w_intFloor ?? 0)).toBeCloseTo(opened);
});

test('a floor is billed up to its outer walls, also where one roof covers more', () => {
  // 10 × 9 m without a corner of 2 × 2 m and half a square of 1 m.
  const outline = through(0, 0, 10_000, 0, 10_000, 7000, 8000, 7000, 8000, 9000, 1000, 9000, 0, 8000);
  const house = houseOf({ levels: [{ walls: wallsAround(outline) }], foundation: { type: 'slab' } });
  expect(archQuantities(house).w_slab).toBeCloseTo(85.5);
  // With one wall gone the outline no longer closes, so archFloorArea falls back on the rectangle
  // around the walls, 10 × 9 m, and the missing corners count again.
  house.levels[0].walls.pop();
  expect(archQuantities(house).w_slab).toBeCloseTo(90);
});

test('a garage beside a house of two floors has its own flat roof, also where its walls end in those of the house', () => {
  const upper = wallsAround(through(0, 0, 10_000, 0, 10_000, 8000, 0, 8000));
  const outline = wallsAround(
    through(0, 0, 10_000, 0, 10_000, 2000, 14_000, 2000, 14_000, 8000, 10_000, 8000, 0, 8000),
  );
  // Drawn by hand, they may end anywhere in its thickness.
  const inWall = ([x, y]: Pt): Pt => [x === 10_000 ? 10_150 : x, y];
  // The same garage drawn the other way: the house keeps its four walls, and only the three free
  // sides of the garage are added, with their ends 150 mm inside the house's wall.
  const added = [
    ...upper,
    ...outline
      .slice(2, 5)
      .map(({ a, b, ...wall }) => ({ ...wall, id: `g${wall.id}`, a: inWall(a), b: inWall(b) })),
  ];
  // The first house has no garage and is the measure for the other two, which must agree with each
  // other although they are drawn differently.
  const [plain, ...wide] = [upper, outline, added].map((walls) =>
    archQuantities(houseOf({ levels: [{ walls }, { walls: upper }], foundation: { type: 'slab' } })),
  );
  for (const { w_roof, roofDrain, w_slab, w_fnd, w_facade } of wide) {
    // 8 m more of the lower floor's outline: what the garage covers of the house is no facade.
    expect((w_facade ?? 0) - (plain?.w_facade ?? 0)).toBeCloseTo(8 * 3);
    // The garage is 4 × 6 m under a flat roof, so its 24 m² are added without any increase for a
    // slope.
    expect((w_roof ?? 0) - (plain?.w_roof ?? 0)).toBeCloseTo(24);
    expect([roofDrain, w_slab]).toEqual([2, 80 + 104]);
    // 104 m² with a rim of 300 mm, 300 mm thick.
    expect(w_fnd).toBeCloseTo(0.3 * (104 + 44 * 0.3 + 0.36));
  }
});

test('bathrooms on the plan count, whatever the setting says', () => {
  const house = starter();
  const suites = () => archQuantities(house).plumbing;
  const [level] = house.levels;
  for (const x of [7000, 13_000]) archAddItem(level, 'toilet', [x, 12_000]);
  expect(suites()).toBe(2);
  // The larger number wins: two bathrooms on the plan beat a lower setting, and a setting of three
  // beats the two on the plan.
  house.build.util.baths = 3;
  expect(suites()).toBe(3);
});

// Bathhouse and Душанбе begin with the same letters as words for a bath and a shower, so matching
// the start of a name would not be enough.
test.each([
  ['en', 'Shower and WC', 'Bathhouse'],
  ['ru', 'Гостевой санузел', 'Душанбе'],
  ['hy', 'Զուգարան', 'Խոհանոց'],
])('a second bathroom counts by its name before it has a bath (%s)', (lang, bathroom, other) => {
  const house = starter(lang);
  const [level] = house.levels;
  const upper = archAddItem(level, 'bath', [7000, 12_000]);
  const counted = () => {
    const { plumbing, floorHeat, wallTile = 0 } = archQuantities(house);
    return [plumbing, floorHeat, Math.round(wallTile / 1.08)];
  };
  // Each bathroom brings 5 m² of heated floor and 25 m² of wall tiles, so a second one doubles
  // both.
  expect(counted()).toEqual([2, 10, 50]);
  level.items.splice(level.items.indexOf(upper), 1);
  expect(counted()).toEqual([1, 5, 25]);
  Object.assign(level.rooms[1] ?? {}, { name: bathroom });
  expect(counted()).toEqual([2, 10, 50]);
  Object.assign(level.rooms[1] ?? {}, { name: other });
  expect(counted()).toEqual([1, 5, 25]);
});

test('the tiled walls of a kitchen take none from the bathroom', () => {
  const house = starter();
  const before = archQuantities(house).wallTile ?? 0;
  // The kitchen's tiles must come on top of the 25 m² the bathroom has already; sharing them out
  // would leave the difference below 69.54.
  Object.assign(house.levels[0].rooms[0] ?? {}, { name: 'Kitchen', walls: 'tile' });
  // 26.6 m of wall, 3 m high, less three doors and two windows.
  expect(((archQuantities(house).wallTile ?? 0) - before) / 1.08).toBeCloseTo(69.54);
});

test('plumbers are paid for a kitchen only where the plan has one, once it shows where water is used', () => {
  const house = starter();
  const [level] = house.levels;
  const wetRooms = () => archQuantities(house).w_plumb;
  // With nothing placed, a bathroom and a kitchen are assumed. A toilet and a sink then show where
  // water is used, and the assumed kitchen goes.
  expect(wetRooms()).toBe(2);
  for (const kind of ['toilet', 'sink'] as const) archAddItem(level, kind, [13_000, 12_000]);
  expect(wetRooms()).toBe(1);
  archAddItem(level, 'kitchen', [7000, 12_000]);
  expect(wetRooms()).toBe(2);
  // The kitchen was added last, so this removes it, and from here on only the room's name can tell
  // that there is one.
  level.items.pop();
  Object.assign(level.rooms[0] ?? {}, { name: 'Кухня-гостиная' });
  expect(wetRooms()).toBe(2);
});

test.each([
  ['a well and a tank', 'well', 'septic'],
  ['the street', 'central', 'central'],
])('a garage and a sauna beside the house make no pipe from %s shorter', (_what, water, sewer) => {
  const house = starter();
  Object.assign(house.build.util, { water, sewer });
  Object.assign(house.site, { w: 28_000, well: [1000, 2000], septic: [12_000, 20_000] });
  const pipes = () => {
    const { waterPipe, sewerPipe } = archQuantities(house);
    return [waterPipe, sewerPipe];
  };
  const before = pipes();
  // Both stand apart from the house, from x = 20 m on. Pipes measured to the nearest wall of the
  // plan would end at them and come out shorter.
  house.levels[0].walls.push(...shedAt('g', 20_000, 500), ...shedAt('s', 20_000, 17_000));
  expect(pipes()).toEqual(before);
});

test('every code is reached by some choice, and no choice counts an unknown one', () => {
  const reached = new Set<string>();
  for (const field of archFields()) {
    for (const kind of 'opt' in field ? field.opt : []) {
      // A fresh house for each option keeps the choices apart, so a code that needed two of them
      // at once would not be reached. The second level is there for items that a single floor
      // doesn't use.
      const house = starter();
      archStackLevel(house, String);
      archChoose(house, field.p, kind);
      for (const [code, quantity] of Object.entries(archQuantities(house)))
        if (quantity > 0) reached.add(code);
    }
  }
  // Comparing the whole lists works both ways: a code that no option reaches fails, and so does a
  // quantity that ARCH_ITEMS doesn't know. The last two are sizes that archQuantities returns
  // beside the codes.
  expect([...reached].sort()).toEqual(
    [...Object.values(ARCH_ITEMS).flatMap(Object.keys), 'area', 'footprint'].sort(),
  );
});

test('a house of thin outer walls has walls and a foundation', () => {
  const house = starter();
  for (const wall of house.levels[0].walls) wall.t = 150;
  house.build.walls.material = 'timber';
  // By archMeasure's default rule, walls of 150 mm bear nothing. archQuantities passes archBears
  // instead, and the same house gets its concrete and timber.
  expect(archMeasure(house)).toMatchObject({ loadL: 0, massV: 0, lintels: 0 });
  const { concrete, timber } = archQuantities(house);
  expect([Math.round(concrete ?? 0), Math.round(timber ?? 0)]).toEqual([38, 18]);
});

test('the steps before a door take concrete, and none where the ground reaches up to it', () => {
  const concreteOf = (plinth: number, kind: 'door' | 'window') => {
    const house = starter();
    house.site.plinth = plinth;
    // Turning doors into windows leaves the holes in the walls as they are, so the difference in
    // concrete is that of the steps alone.
    for (const opening of house.levels[0].openings) if (opening.kind === 'door') opening.kind = kind;
    return archQuantities(house).concrete ?? 0;
  };
  // 1.6 m wide, a landing of 1.2 m and two treads of 0.3 m, cast 0.2 m thick.
  expect(concreteOf(500, 'door') - concreteOf(500, 'window')).toBeCloseTo(1.6 * 1.8 * 0.2 * 1.03);
  // With the floor level with the ground there is nothing to climb, and both must match exactly.
  expect(concreteOf(0, 'door')).toBe(concreteOf(0, 'window'));
});

test('a slope, placed fittings and a room of its own finish show in the quantities', () => {
  const flat = archQuantities(starter());
  const house = starter();
  house.site.fall = 2500;
  house.levels[0].items.push({ id: 'f1', kind: 'socket', x: 0, y: 0, w: 250, d: 250, rot: 0 });
  Object.assign(house.levels[0].rooms[0] ?? {}, { floor: 'parquet', walls: 'wallpaper', warm: true });
  const changed = archQuantities(house);
  expect((changed.concrete ?? 0) / (flat.concrete ?? 1)).toBeCloseTo(1.21);
  expect(changed.w_grade).toBeGreaterThan(flat.w_grade ?? 0);
  // The one placed socket replaces the estimated number. The heated floor is the bathroom's usual
  // 5 m² and the 43.32 m² of the room that is now warm.
  expect([changed.socket, changed.floorHeat]).toEqual([1, 48.32]);
  // The parquet is taken out of the laminate, so together they still cover what the laminate did
  // alone.
  expect((changed.floor_parquet ?? 0) + (changed.floor_laminate ?? 0)).toBeCloseTo(flat.floor_laminate ?? 0);
  // 26.6 m of wall, 3 m high, less three doors and two windows.
  expect((changed.wallpaper ?? 0) / 1.08).toBeCloseTo(69.54);
});

test('a bathroom with finishes of its own is counted once, by its true size', () => {
  const house = starter();
  const bathroom = house.levels[0].rooms[2] ?? {};
  // Takes the allowance of 8 % off again, to compare with sizes on the plan.
  const net = (code: string) => ((archQuantities(house)[code] ?? 0) / 1.08).toFixed(2);
  Object.assign(bathroom, { floor: 'tile', warm: true });
  archAddItem(house.levels[0], 'bath', [13_000, 11_000]);
  // Tiles and laminate share the floor without overlap: 13.84 and 57.16 make up the starter's 71
  // m². The walls still have the usual 25 m² of a bathroom.
  expect(['floor_tile', 'floor_laminate', 'wallTile'].map(net)).toEqual(['13.84', '57.16', '25.00']);
  // The room's own area replaces the usual 5 m²; added to it, this would be 18.838.
  expect(archQuantities(house).floorHeat).toBe(13.838);
  // 14.88 m of wall, 3 m high, less a door and a window.
  Object.assign(bathroom, { walls: 'tile' });
  expect(net('wallTile')).toBe('41.28');
});

test('a small toilet has no more heated floor than it is large, whether that is its own setting or the usual one', () => {
  const house = starter();
  const toilet = house.levels[0].rooms[2] ?? {};
  // 1.8 × 2 m, so 3.6 m², which is less than the 5 m² otherwise heated in a bathroom.
  Object.assign(toilet, { pts: through(11_100, 10_060, 12_900, 10_060, 12_900, 12_060, 11_100, 12_060) });
  const heated = () => archQuantities(house).floorHeat;
  const usual = heated();
  Object.assign(toilet, { warm: true });
  expect([usual, heated()]).toEqual([3.6, 3.6]);
});

test('a garage gets screed and plaster, and a finish only where one was chosen for it', () => {
  const house = starter();
  const [level] = house.levels;
  const before = archQuantities(house);
  const garage = wallsAround(through(15_000, 7000, 19_000, 7000, 19_000, 13_000, 15_000, 13_000));
  // Three walls are enough, since the house's own closes the fourth side. The prefix keeps their
  // ids apart from the starter's, and the door below refers to gw3.
  level.walls.push(...garage.slice(0, 3).map((wall) => ({ ...wall, id: `g${wall.id}` })));
  level.openings.push({ id: 'og', wall: 'gw3', kind: 'door', at: 2000, w: 2500, h: 2200, sill: 0 });
  const pts = through(15_200, 7200, 18_800, 7200, 18_800, 12_800, 15_200, 12_800);
  const paved = through(15_000, 13_200, 19_000, 13_200, 19_000, 18_000, 15_000, 18_000);
  level.rooms.push({ id: 'rt', name: 'Terrace', pts: paved }, { id: 'rg', name: 'Garage', pts });
  // Counts anew at each call, so it includes whatever has been changed in the house since the last
  // one.
  const more = (...codes: string[]) => {
    const now = archQuantities(house);
    return codes.map((code) => Math.round(10 * ((now[code] ?? 0) - (before[code] ?? 0))) / 10);
  };
  // Inside, the garage is 3.6 × 5.6 m, which gives 20.16 m² of screed. The paved terrace adds
  // nothing to it.
  expect(more('screed', 'floor_laminate', 'ceil_stretch', 'wallPaint', 'w_heat', 'w_vent')).toEqual([
    20.2, 0, 0, 0, 0, 0,
  ]);
  expect(more('plaster')[0]).toBeGreaterThan(40);
  Object.assign(level.rooms.at(-1) ?? {}, { floor: 'tile' });
  // Its 20.16 m² with 8 % more are 21.8 of tiles, and none of that comes off the laminate.
  expect(more('floor_laminate', 'floor_tile')).toEqual([0, 21.8]);
});

test('fittings placed on one level take none from another', () => {
  const house = starter();
  archStackLevel(house, String);
  archAddRadiators(house.levels[0]);
  archAddItem(house.levels[0], 'socket', [6000, 7000]);
  // The first number of each sum was placed on the lower level, the second is still estimated for
  // the upper one.
  expect(archQuantities(house)).toMatchObject({ radiator: 4 + 4, socket: 1 + 17 });
  // A glass door has none in its way, as on the plan.
  Object.assign(house.levels[1]?.openings.find(({ kind }) => kind === 'window') ?? {}, { sill: 0 });
  expect(archQuantities(house)).toMatchObject({ radiator: 4 + 3 });
});

test.each([
  [2000, 18 + 3],
  // The inner wall now ends between two piles of the outer ones, and has its own there.
  [2500, 14 + 4],
])('every %i mm the starter stands on %i piles', (pileStep, piles) => {
  const house = starter();
  Object.assign(house.foundation, { type: 'piles', pileStep });
  expect(archQuantities(house).pile).toBe(piles);
});

test('totals count priced rows of the stages that are on', () => {
  const house = starter();
  house.prices = {
    doorInt: { price: 100.3, note: '' },
    w_part: { price: 10, note: '' },
    sand: { price: 0, note: '' },
  };
  const all = rowsOf(house).length;
  // Two inner doors at 100.3 make 200.6, rounded to 201, and the works add 120. Sand at a price of
  // 0 counts as priced, so three rows are not missing.
  expect(archEstimate(house)).toMatchObject({ total: 321, works: 120, missing: all - 3 });
  house.build.off = ['walls'];
  const { stages, total, works, missing } = archEstimate(house);
  // The stage that is off keeps its own total of 120, but neither that nor its unpriced rows reach
  // the house's figures.
  expect([total, works, stages[2]?.total, missing]).toEqual([
    201,
    0,
    120,
    all - 3 - (stages[2]?.missing ?? 0),
  ]);
});

test('rounding, and feet', () => {
  expect([archRoundQty(2.0000000001, 'pcs'), archRoundQty(2.01, 'bag'), archRoundQty(2.006, 'm2')]).toEqual([
    2, 3, 2.01,
  ]);
  const row = {
    key: 'screed',
    unit: 'm2',
    qty: 10,
    work: false,
    price: 1000,
    note: '',
    sum: 10_000,
  } as const;
  // The sum stays out of the result: 107.64 × 92.9 is 9999.76, so working it out from the rounded
  // figures would miss the true 10,000.
  expect(archEstShown(row, true)).toEqual({ unit: 'ft2', k: 10.7639, qty: 107.64, price: 92.9 });
});

test('an empty layout costs nothing, and a hostile one counts numbers', () => {
  for (const type of ['strip', 'slab', 'piles'])
    expect(rowsOf(houseOf({ foundation: { type } }))).toEqual([]);
  const quantities = archQuantities(parseArch(hostileText()) as HouseModel);
  // The condition is negated as a whole because NaN fails every comparison; asking for quantities
  // below zero would let it through.
  expect(
    Object.entries(quantities).filter(([, quantity]) => !(quantity >= 0 && quantity < Infinity)),
  ).toEqual([]);
});
