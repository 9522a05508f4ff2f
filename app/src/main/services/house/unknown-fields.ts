// The fields of a house file. The reader drops any other, and a value that a field can't have, so an agent would report
// as done what nobody sees.
import type { Entry, ListName } from '../../../shared/house/dropped.ts';
import { archHouseOf } from '../../../shared/house/file.ts';
import { archKindOf } from '../../../shared/house/furniture.ts';
import {
  ARCH_LISTS,
  ARCH_ROOM_FIN,
  ARCH_TURNS,
  archNum,
  type HouseModel,
  type Level,
} from '../../../shared/house/model.ts';
import { ARCH_BOUNDS } from '../../../shared/house/read-levels.ts';
import { archFields, archGet } from '../../../shared/house/setup.ts';
import { isRecord, listOf, recordOf } from '../../../shared/values.ts';
import { entriesOf, said } from './level-check.ts';

/**
 * The type catches a misspelt name, but not a missing one: a field added to the model has to be
 * added here too, or it is reported as dropped.
 */
const TOP: readonly (keyof HouseModel)[] = [
  'app',
  'version',
  'name',
  'region',
  'currency',
  'site',
  'levels',
  'foundation',
  'roof',
  'build',
  'prices',
  'otherPrices',
  'variants',
  'layoutName',
  'alts',
];
const LEVEL: readonly (keyof Level)[] = ['id', 'name', 'height', ...Object.values(ARCH_LISTS)];
/**
 * A list missing here doesn't compile, but a missing field does, and would be reported as dropped.
 */
const ELEMENTS: { readonly [List in ListName]: readonly (keyof Level[List][number])[] } = {
  walls: ['id', 'a', 'b', 't', 'ext'],
  openings: ['id', 'wall', 'kind', 'at', 'w', 'h', 'sill'],
  rooms: ['id', 'name', 'pts', 'floor', 'ceiling', 'walls', 'warm'],
  stairs: ['id', 'kind', 'x', 'y', 'w', 'l', 'l2', 'rot'],
  items: ['id', 'kind', 'x', 'y', 'w', 'd', 'rot'],
};
/**
 * Least and most of each size that has bounds. They come from the reader's own table, so that both
 * judge alike.
 */
const SIZES: Readonly<Record<ListName | 'levels', Readonly<Record<string, readonly [number, number]>>>> = {
  levels: { height: ARCH_BOUNDS.height },
  walls: { t: ARCH_BOUNDS.thickness },
  openings: { w: ARCH_BOUNDS.openingW, h: ARCH_BOUNDS.openingH, sill: ARCH_BOUNDS.sill },
  rooms: {},
  stairs: { w: ARCH_BOUNDS.stairW, l: ARCH_BOUNDS.stairL, l2: ARCH_BOUNDS.stairL },
  items: { w: ARCH_BOUNDS.item, d: ARCH_BOUNDS.item },
};
/**
 * Dotted paths of the known settings. The three at the end are added by hand; strangersOfSettings
 * would report them otherwise.
 */
const SETTINGS = [...archFields().map(({ p }) => p), 'site.well', 'site.septic', 'build.off'];

/**
 * By field name, not by list. untakenChoices looks in ELEMENTS to see whether a list has the field
 * at all.
 */
const CHOICES: Readonly<Record<string, readonly unknown[]>> = { ...ARCH_ROOM_FIN, rot: ARCH_TURNS };

const untaken = (what: string, value: unknown, taken: string) =>
  `${what} can't be ${said(value)}, and the app shows its default, so don't report it as done: it takes ${taken}`;

const untakenChoices = (list: ListName, entry: Entry): string[] =>
  Object.entries(CHOICES).flatMap(([name, kinds]) => {
    // A field that the list doesn't know, or that is missing or empty, falls back to the first
    // choice and so passes. An unknown one is left to strangers().
    const value = (ELEMENTS[list].some((known) => known === name) && entry[name]) || kinds[0];
    return kinds.includes(value) ? [] : untaken(`"${name}" of ${list}`, value, kinds.join(', '));
  });

const untakenSizes = (list: keyof typeof SIZES, entry: Entry): string[] =>
  Object.entries(SIZES[list]).flatMap(([name, [least, most]]) => {
    // A missing size or a 0 is replaced by the smallest one, so it isn't reported.
    const value = entry[name] || least;
    // A radiator is less deep than an item may be made, and is shown so.
    const isUsual = value === recordOf(archKindOf(entry.kind))[name];
    if (isUsual || archNum(value, least, most)) return [];
    return untaken(`"${name}" of ${list}`, value, `${least} to ${most}`);
  });

function untakenNumbers(house: Entry): string[] {
  // Reads the house as the app does, to compare each number in the file with what became of it.
  const read = archHouseOf(house, []);
  return archFields().flatMap((field) => {
    // A setting that doesn't apply to this house isn't shown, so its number is not worth a
    // complaint.
    const isShown = field.when?.(read) ?? true;
    // A number that isn't in the file is taken from the read house, equals itself below and gives
    // no report. What remains are numbers that the reader has changed.
    const value = archGet(house, field.p) ?? archGet(read, field.p);
    if (!('num' in field) || !isShown || value === archGet(read, field.p)) return [];
    return untaken(`"${field.p}"`, value, `${field.num[0]} to ${field.num[1]}`);
  });
}

function strangers(where: string, given: unknown, known: readonly string[]): string[] {
  const names = Object.keys(recordOf(given)).filter((name) => !known.includes(name));
  return names.map(
    (name) =>
      `"${said(name)}" of ${where} is dropped by the app, so don't report it as done: there is only ${known.join(', ')}`,
  );
}

function strangersOfSettings(section: string, given: unknown): string[] {
  // The dot keeps a section from matching another whose name merely starts the same way.
  const inside = SETTINGS.filter((path) => path.startsWith(`${section}.`));
  // Ends the descent: a setting with nothing below it in SETTINGS is not looked into, whatever it
  // holds.
  if (inside.length === 0 || given === undefined) return [];
  // Keeps the next part of each path: for "build", "build.off" gives "off". Deeper paths may share
  // that part, hence the set.
  const names = [...new Set(inside.map((path) => path.slice(section.length + 1).replace(/\..*/, '')))];
  if (!isRecord(given))
    return [`"${section}" is dropped by the app: it must be an object with ${names.join(', ')}`];
  // Unknown names at this depth first, then the same test one step further down for each known
  // name.
  return [
    ...strangers(`"${section}"`, given, names),
    ...names.flatMap((name) => strangersOfSettings(`${section}.${name}`, given[name])),
  ];
}

/**
 * Takes the raw level, so wrong types may turn up; entriesOf skips list entries that are no
 * objects.
 */
const strangersOfLevel = (level: unknown): string[] => [
  ...strangers('levels', level, LEVEL),
  ...untakenSizes('levels', recordOf(level)),
  ...Object.values(ARCH_LISTS).flatMap((list) =>
    entriesOf(recordOf(level)[list]).flatMap((entry) => [
      ...strangers(list, entry, ELEMENTS[list]),
      ...untakenChoices(list, entry),
      ...untakenSizes(list, entry),
    ]),
  ),
];

/** Each unknown field or value once, however many walls have it. */
export function archUnknownFields(house: Entry): string[] {
  // The alternative layouts bring levels of their own, which are checked like the main ones.
  // Settings are read from the house alone.
  const layouts = [house, ...listOf(house.alts).map(recordOf)];
  // The messages name the list and not the single entry, so equal mistakes give equal texts and
  // the set keeps one. An id in the text would undo that.
  return [
    ...new Set([
      ...strangers('the house', house, TOP),
      ...['site', 'foundation', 'roof', 'build'].flatMap((name) => strangersOfSettings(name, house[name])),
      ...untakenNumbers(house),
      ...layouts.flatMap(({ levels }) => listOf(levels).flatMap(strangersOfLevel)),
    ]),
  ];
}
