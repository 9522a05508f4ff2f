// The fields of a house file. The reader drops any other, so an agent would report as done what nobody sees.
import type { ListName } from '../../../shared/house/dropped.ts';
import { ARCH_LISTS, type HouseModel, type Level } from '../../../shared/house/model.ts';
import { archFields } from '../../../shared/house/setup.ts';
import { isRecord, listOf, recordOf } from '../../../shared/values.ts';
import { said } from './level-check.ts';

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
  'variants',
  'layoutName',
  'alts',
];
const LEVEL: readonly (keyof Level)[] = ['id', 'name', 'height', ...Object.values(ARCH_LISTS)];
const ELEMENTS: { readonly [List in ListName]: readonly (keyof Level[List][number])[] } = {
  walls: ['id', 'a', 'b', 't', 'ext'],
  openings: ['id', 'wall', 'kind', 'at', 'w', 'h', 'sill'],
  rooms: ['id', 'name', 'pts', 'floor', 'ceiling', 'walls', 'warm'],
  stairs: ['id', 'kind', 'x', 'y', 'w', 'l', 'l2', 'rot'],
  items: ['id', 'kind', 'x', 'y', 'w', 'd', 'rot'],
};
const SETTINGS = [...archFields().map(({ p }) => p), 'site.well', 'site.septic', 'build.off'];

function strangers(where: string, given: unknown, known: readonly string[]): string[] {
  const names = Object.keys(recordOf(given)).filter((name) => !known.includes(name));
  return names.map(
    (name) =>
      `"${said(name)}" of ${where} is dropped by the app, so don't report it as done: there is only ${known.join(', ')}`,
  );
}

function strangersOfSettings(section: string, given: unknown): string[] {
  const inside = SETTINGS.filter((path) => path.startsWith(`${section}.`));
  if (inside.length === 0 || given === undefined) return [];
  const names = [...new Set(inside.map((path) => path.slice(section.length + 1).replace(/\..*/, '')))];
  if (!isRecord(given))
    return [`"${section}" is dropped by the app: it must be an object with ${names.join(', ')}`];
  return [
    ...strangers(`"${section}"`, given, names),
    ...names.flatMap((name) => strangersOfSettings(`${section}.${name}`, given[name])),
  ];
}

const strangersOfLevel = (level: unknown): string[] => [
  ...strangers('levels', level, LEVEL),
  ...Object.values(ARCH_LISTS).flatMap((list) =>
    listOf(recordOf(level)[list]).flatMap((entry) => strangers(list, entry, ELEMENTS[list])),
  ),
];

/** Each unknown field once, however many walls have it. */
export function archUnknownFields(house: Readonly<Record<string, unknown>>): string[] {
  const layouts = [house, ...listOf(house.alts).map(recordOf)];
  return [
    ...new Set([
      ...strangers('the house', house, TOP),
      ...['site', 'foundation', 'roof', 'build'].flatMap((name) => strangersOfSettings(name, house[name])),
      ...layouts.flatMap(({ levels }) => listOf(levels).flatMap(strangersOfLevel)),
    ]),
  ];
}
