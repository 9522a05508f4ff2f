// The reader refuses only what is no house at all. Everything else becomes the nearest valid house.
import { listOf, parseRecord, recordOf, textOf } from '../values.ts';
import { archPriceDropReason, type Entry } from './dropped.ts';
import {
  ARCH_CURRENCY,
  ARCH_LISTS,
  ARCH_MAX,
  archPt,
  archText,
  type HouseModel,
  type Level,
  type Prices,
} from './model.ts';
import { archLevelsParse } from './read-levels.ts';
import { ARCH_STAGES, archFields, archGet, archPut, archSetupValue } from './setup.ts';
import { archChoiceParse, archKeepPrices } from './variants.ts';

/** The most that the viewer gives of a house file. */
export const ARCH_FILE_BYTES = 2 * 1024 * 1024;

function readPrices(raw: unknown): Prices {
  // The index is the entry's place in the raw record, so entries refused earlier count towards it.
  // The cast of the price below relies on this filter.
  const kept = Object.entries(recordOf(raw)).filter(
    ([code, entry], index) => !archPriceDropReason(code, entry, index),
  );
  return Object.fromEntries(
    kept.map(([code, entry]) => {
      const { price, note } = recordOf(entry);
      return [code, { price: price as number, note: archText(note, 120) }];
    }),
  );
}

/**
 * Fills the house in place. A field with options hands over its raw value together with its raw
 * variant, since the variant alone can settle the kind: no material with the variant log gives
 * timber.
 */
function archBuildParse(raw: Entry, house: HouseModel): void {
  house.variants = {};
  for (const field of archFields()) {
    const value = archGet(raw, field.p);
    if ('opt' in field) archChoiceParse(field, value, recordOf(raw.variants)[field.p], house);
    else archPut(house, field.p, archSetupValue(field, value));
  }
  const off = listOf(archGet(raw, 'build.off'));
  // Going through the stages, not the raw list, puts them in order and drops repeats and unknown
  // names: roof, site, roof, cellar becomes site, roof.
  house.build.off = ARCH_STAGES.filter((stage) => off.includes(stage));
}

function readLayouts(raw: Entry, house: HouseModel): void {
  const name = textOf(raw.layoutName).trim().slice(0, 40);
  if (name) house.layoutName = name;
  // The cut comes before the costly reading of levels, so a layout whose levels all prove invalid
  // still takes up one of the places.
  const alts = listOf(raw.alts)
    .map(recordOf)
    .filter(({ levels }) => listOf(levels).length > 0)
    .slice(0, ARCH_MAX.alts)
    .map((layout) => ({ name: archText(layout.name, 40), levels: archLevelsParse(layout.levels) }))
    .filter(({ levels }) => levels.length > 0);
  if (alts.length > 0) house.alts = alts;
}

/** A house of these levels, with everything else from the file's record or at its default. */
export function archHouseOf(raw: Entry, levels: Level[]): HouseModel {
  // The order of these keys is the order in the written file. The cast is needed because site,
  // roof, foundation and build stay empty until archBuildParse fills them.
  const house = {
    app: 'varnolt-arch',
    version: 1,
    name: archText(raw.name, 60),
    region: archText(raw.region, 80),
    currency: archText(raw.currency, 8) || ARCH_CURRENCY,
    site: {},
    levels,
    roof: {},
    foundation: {},
    build: {},
    prices: readPrices(raw.prices),
  } as HouseModel;
  archBuildParse(raw, house);
  const others = Object.entries(recordOf(raw.otherPrices)).slice(0, ARCH_MAX.prices);
  archKeepPrices(
    house,
    others.map(([variant, prices]) => [variant, readPrices(prices)]),
  );
  readLayouts(raw, house);
  // A point that archPt refuses, such as one of three numbers, is left out and gets no default.
  for (const place of ['well', 'septic'] as const) {
    const point = recordOf(raw.site)[place];
    if (archPt(point)) house.site[place] = point;
  }
  return house;
}

/**
 * Undefined means no record, another app tag, or no level that can be read. archHouseOf doesn't
 * check for an empty level list itself, so that check has to come first.
 */
export function parseArch(text: string): HouseModel | undefined {
  const raw = parseRecord(text);
  if (raw?.app !== 'varnolt-arch') return undefined;
  const levels = archLevelsParse(raw.levels);
  return levels.length > 0 ? archHouseOf(raw, levels) : undefined;
}

export const archSerialize = (house: HouseModel): string => `${JSON.stringify(house, null, 2)}\n`;

type Limit = 'walls' | 'openings' | 'rooms' | 'stairs' | 'items' | 'pts' | 'reach';

/** The limit that an edited house has passed: its next reading would lose something. */
export function archPassedLimit({ levels, site }: HouseModel): Limit | undefined {
  // The first limit found ends the search. Within a level the list lengths come before the corners
  // of rooms, and those before the reach. A list of exactly the maximum length still passes.
  for (const level of levels) {
    const full = Object.values(ARCH_LISTS).find((list) => level[list].length > ARCH_MAX[list]);
    if (full) return full;
    if (level.rooms.some(({ pts }) => pts.length > ARCH_MAX.pts)) return 'pts';
    const points = [
      ...level.walls.flatMap(({ a, b }) => [a, b]),
      ...level.rooms.flatMap(({ pts }) => pts),
      ...[...level.stairs, ...level.items].map(({ x, y }) => [x, y]),
    ];
    if (!points.every(archPt)) return 'reach';
  }
  return [site.well, site.septic].some((place) => place && !archPt(place)) ? 'reach' : undefined;
}
