/*
 * Builds the houses that the tests work on, and finds walls and openings in them. Most go as text
 * through parseArch, as a stored house would, so a test names only the fields that matter to it
 * and gets new objects back. Outlines become walls with ids in the order of their sides, which is
 * how tests know that w2 is the second side. The last two builders give a bare level and a text,
 * for the caller to pass on.
 */
import { pickString, STRINGS } from '../../strings-dict.ts';
import { through } from '../drawings/figure.ts';
import { parseArch } from '../file.ts';
import { ARCH_FURN } from '../furniture.ts';
import { archAlong, archSides, placedOpenings, times } from '../geometry.ts';
import type { HouseModel, Level, Pt, Wall } from '../model.ts';
import { archStarter } from '../starter.ts';

/**
 * The cast gives `levels` a certain first entry for the type checker, so tests can use `levels[0]`
 * without a check.
 */
export function starter(lang = 'en'): HouseModel & { levels: [Level, ...Level[]] } {
  return archStarter('Test', (key, params) => pickString(STRINGS, key, lang, params)) as never;
}

/**
 * Given fields come last and replace the defaults as a whole: a `levels` in them takes the place
 * of the single empty level.
 */
export const houseText = (fields: object): string =>
  JSON.stringify({ app: 'varnolt-arch', levels: [{}], ...fields });

/**
 * What comes back shares no object with `fields`. A test that wants to change or stretch a wall
 * has to look it up in the result, as with wallIn.
 */
export const houseOf = (fields: object) => parseArch(houseText(fields)) as ReturnType<typeof starter>;

export const wallsAround = (outline: Pt[], t = 400) =>
  archSides(outline).map(({ a, b }, index) => ({ id: `w${index + 1}`, a, b, t, ext: true }));

/** The walls of a building of 4 by 5 m that stands apart. */
export const shedAt = (id: string, x: number, y: number): Wall[] =>
  wallsAround(through(x, y, x + 4000, y, x + 4000, y + 5000, x, y + 5000), 250).map((wall) => ({
    ...wall,
    id: id + wall.id,
  }));

/**
 * The cast hides a miss: an id that is not in the level gives undefined.
 */
export const wallIn = (level: Level, id: string) => level.walls.find((wall) => wall.id === id) as Wall;

/** Where each opening stands on the ground, by its id. */
export const onGround = (level: Level) =>
  Object.fromEntries(
    placedOpenings(level).map(({ opening, wall }) => [opening.id, archAlong(wall, opening.at)]),
  );

/** Open to the south, with a window and a door that look into the yard, where the box's middle lies. */
export function uShaped() {
  // The yard lies between x 4000 and 8000, from y 4000 to the open end at 10,000. The box's
  // middle, 6000, 5000, is in it and so outside the house.
  const outline = through(
    0,
    0,
    12_000,
    0,
    12_000,
    10_000,
    8000,
    10_000,
    8000,
    4000,
    4000,
    4000,
    4000,
    10_000,
    0,
    10_000,
  );
  // w4 is drawn from y 10,000 back to 4000, so the window stands at 8000, 7000; the door in w5
  // stands at 6000, 4000.
  const openings = [
    { id: 'o1', wall: 'w4', kind: 'window', at: 3000, w: 1200 },
    { id: 'o2', wall: 'w5', kind: 'door', at: 2000, w: 1000 },
  ];
  return houseOf({
    levels: [{ walls: wallsAround(outline), openings, rooms: [{ id: 'r1', pts: outline }] }],
  });
}

/** A level of 100 walls, 25 rooms and 300 items. */
export function busyLevel() {
  const kinds = Object.keys(ARCH_FURN).slice(0, 22);
  // Five rows of five rooms, 3600 wide and 4000 apart, so neighbours share no wall.
  const cells = times(25, (i): Pt[] => {
    const [x, y] = [2000 + (i % 5) * 4000, 2000 + Math.floor(i / 5) * 4000];
    return through(x, y, x + 3600, y, x + 3600, y + 3600, x, y + 3600);
  });
  // wallsAround starts at w1 for each cell, so the ids are given anew from w1 to w100. The
  // openings count on that and take every second wall, up to w99.
  const walls = cells
    .flatMap((cell) => wallsAround(cell, 200))
    .map((wall, i) => ({ ...wall, id: `w${i + 1}` }));
  return {
    walls,
    openings: times(50, (i) => ({
      id: `o${i + 1}`,
      wall: `w${2 * i + 1}`,
      kind: i % 2 ? 'door' : 'window',
      at: 1800,
    })),
    rooms: cells.map((pts, i) => ({ id: `r${i + 1}`, name: `Room ${i + 1}`, pts, walls: 'tile' })),
    items: times(300, (i) => ({
      id: `f${i + 1}`,
      kind: kinds[i % kinds.length],
      x: 2500 + (i % 20) * 1000,
      y: 2500 + Math.floor(i / 20) * 1300,
    })),
  };
}

/** Everything that a careless or hostile writer could put into a house. */
export function hostileText(): string {
  // Written into a page as markup, this would change the document's title, which a test can
  // notice; as plain text it does nothing.
  const name = '<img src=x onerror="document.title=1">';
  // Broken shapes stand beside usable ones: a wall without length, an opening far past its wall's
  // end, a room whose sides cross, one that is a single point, and a U stair with l - w = 0 left
  // for its flights. `constructor` is a name that plain objects inherit, so a bare lookup in a
  // table would find something for it.
  const level = {
    name,
    walls: [
      null,
      { id: 'w0', a: [5, 5], b: [5, 5], ext: true },
      ...wallsAround(through(0, 0, 6000, 0, 6000, 4000, 0, 4000)),
    ],
    openings: [
      null,
      { id: 'o0', wall: 'w0', kind: 'window' },
      { id: 'o1', wall: 'w1', kind: 'constructor' },
      { id: 'o2', wall: 'w1', kind: 'door', at: 900_000, sill: 3000 },
    ],
    rooms: [
      null,
      {
        id: 'r1',
        name,
        floor: 'constructor',
        walls: 'tile',
        pts: through(0, 0, 4000, 4000, 4000, 0, 0, 4000),
      },
      { id: 'r2', pts: through(1, 1, 1, 1, 1, 1) },
    ],
    stairs: [
      null,
      { id: 's1', kind: 'constructor', x: 0, y: 0 },
      { id: 's2', kind: 'u', x: 0, y: 0, w: 2000, l: 2000 },
    ],
    items: [
      null,
      { id: 'f0', kind: 'constructor', x: 0, y: 0 },
      ...Object.keys(ARCH_FURN).map((kind) => ({ id: kind, kind, x: 300, y: 2000, w: 200, d: 200 })),
    ],
  };
  // The same kinds of values go into the fields outside the levels, with null in lists and where a
  // price belongs.
  return houseText({
    name,
    region: name,
    layoutName: name,
    site: { w: 20_000, h: 20_000, fence: 'wood', fall: 900 },
    levels: [null, level, {}],
    alts: [null, { name, levels: [null] }],
    build: { off: [null, 'constructor'], walls: { material: name } },
    prices: { constructor: { price: 1 }, block: { price: 5, note: name }, glue: null },
    variants: {
      'site.fence': 'constructor',
      'roof.cover': 'constructor',
      'build.facade.finish': '__proto__',
    },
  });
}
