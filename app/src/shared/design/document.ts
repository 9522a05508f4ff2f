// A design system is the parsed file itself, edited in place and written back whole. People and agents write these
// files, so any field may hold anything: every reader takes what is sound and leaves the rest as it is.
import { mergeRecords } from '../merge-records.ts';
import { isRecord, listOf, parseRecord, recordOf, textOf } from '../values.ts';
import { isColour, isName, isSafeCss, plain, refName } from './form.ts';

export type Fields = Record<string, unknown>;
export type DesignSystemDoc = Fields;
export type Named = Fields & { name: string };

export interface Theme {
  readonly id: string;
  /** Empty for the one theme of a system that names none. */
  readonly name: string;
}

export const DS_SCALES = [
  'spacing',
  'radius',
  'border',
  'size',
  'shadow',
  'opacity',
  'motion',
  'layer',
  'layout',
] as const;
export type Scale = (typeof DS_SCALES)[number];
export type Group = 'color' | Scale;
const GROUPS: readonly Group[] = ['color', ...DS_SCALES];

export const DS_SUFFIX = /\.design\.json$/i;
const MAX_REFERENCE_STEPS = 8;

export const isDesignSystemFile = (name: string): boolean => DS_SUFFIX.test(name);

/** A longer file is read cut, and would not open again: indentation alone must not take it there. */
const READ_LIMIT = 200_000;
export function dsFileText(ds: unknown): string {
  const indented = `${JSON.stringify(ds, null, 2)}\n`;
  return indented.length > READ_LIMIT ? JSON.stringify(ds) : indented;
}

export const hasTokens = (ds: DesignSystemDoc, section: string): boolean =>
  Array.isArray(recordOf(ds[section]).tokens);

export function parseDesignSystem(text?: string | null): DesignSystemDoc | null {
  const ds = parseRecord(text ?? '');
  const isSystem =
    ds && (hasTokens(ds, 'color') || hasTokens(ds, 'spacing') || Array.isArray(recordOf(ds.type).groups));
  return isSystem ? ds : null;
}

/** The text with what the person and another program have changed in it, which both began from `before`. */
export function dsMerge(before: string, own: string, other: string): string | undefined {
  const [base, mine, theirs] = [before, own, other].map(parseDesignSystem);
  return base && mine && theirs ? dsFileText(mergeRecords(base, mine, theirs)) : undefined;
}

/** A key that comes from the file must not find what every object inherits. */
export const ownValue = (record: unknown, key: string): unknown =>
  isRecord(record) && Object.hasOwn(record, key) ? record[key] : undefined;

export const recordsOf = (list: unknown): Fields[] => listOf(list).filter(isRecord);
export const withTextName = (list: unknown): Named[] =>
  recordsOf(list).filter((item): item is Named => typeof item.name === 'string');

/** The entries of a section that have a valid name. */
export const dsTokens = (ds: DesignSystemDoc, section: string): Named[] =>
  withTextName(recordOf(ds[section]).tokens).filter(({ name }) => isName(name));

export const dsTokenGroups = (ds: DesignSystemDoc): { group: Group; tokens: Named[] }[] =>
  GROUPS.filter((group) => hasTokens(ds, group)).map((group) => ({ group, tokens: dsTokens(ds, group) }));

export const dsComponentList = (ds: DesignSystemDoc): Named[] => withTextName(recordOf(ds.components).tokens);
export const dsIconList = (ds: DesignSystemDoc): Named[] =>
  dsTokens(ds, 'icons').filter(({ paths }) => Array.isArray(paths));
export const dsPatternList = (ds: DesignSystemDoc): Named[] =>
  dsTokens(ds, 'patterns').filter(({ steps }) => Array.isArray(steps));

export function dsThemes(ds: DesignSystemDoc): [Theme, ...Theme[]] {
  const [first = { id: 'default', name: '' }, ...others] = recordsOf(recordOf(ds.color).themes).flatMap(
    ({ id, name }) => (typeof id === 'string' ? [{ id, name: textOf(name) || id }] : []),
  );
  return [first, ...others];
}

const tokenIn = (ds: DesignSystemDoc, section: string, name: string) =>
  listOf(recordOf(ds[section]).tokens).find((token) => isRecord(token) && token.name === name) as
    | Named
    | undefined;

/** The first token of that name, in the order of the groups. */
export function dsFindToken(ds: DesignSystemDoc, name: string): { group: Group; token: Named } | undefined {
  for (const group of isName(name) ? GROUPS : []) {
    const token = tokenIn(ds, group, name);
    if (token) return { group, token };
  }
  return undefined;
}

/** A colour or a reference, as the token holds it for a theme; else the empty text. */
export function dsColorValue({ value }: Fields, themeId: string, firstId: string): string {
  const text = textOf(isRecord(value) ? ownValue(value, themeId) || ownValue(value, firstId) : value).trim();
  return isColour(text) || refName(text) ? text : '';
}

/** The empty text for a loop, a missing target or a chain that is too long. */
function dsResolveColor(ds: DesignSystemDoc, value: string, themeId: string): string {
  let text = value;
  for (let step = 0; step < MAX_REFERENCE_STEPS && refName(text); step += 1) {
    const name = refName(text);
    const token = isName(name) && tokenIn(ds, 'color', name);
    text = token ? dsColorValue(token, themeId, dsThemes(ds)[0].id) : '';
  }
  return isColour(text) ? text : '';
}

export const dsTokenColor = (ds: DesignSystemDoc, token: Fields, themeId: string): string =>
  dsResolveColor(ds, dsColorValue(token, themeId, dsThemes(ds)[0].id), themeId);

export function dsScaleValue(ds: DesignSystemDoc, { value }: Fields, themeId: string): string {
  if (!isRecord(value)) return plain(value);
  return plain(ownValue(value, themeId) ?? ownValue(value, dsThemes(ds)[0].id) ?? Object.values(value)[0]);
}

export function dsTokenValue(ds: DesignSystemDoc, name: string, themeId: string): string {
  const found = dsFindToken(ds, name);
  if (!found) return '';
  return (found.group === 'color' ? dsTokenColor : dsScaleValue)(ds, found.token, themeId);
}

/** A property's own value or its token's, when it is safe to set as one style property; else the empty text. */
export function dsPropCss(ds: DesignSystemDoc, value: unknown, themeId: string): string {
  const own = plain(value).trim();
  const name = refName(own);
  const text = name ? dsTokenValue(ds, name, themeId) : own;
  return isSafeCss(text) ? text : '';
}

/** "{name}" for the first of the names that the system has. */
export function dsTokRef(ds: DesignSystemDoc, names: readonly unknown[]): string | undefined {
  const found = names.find((name) => dsFindToken(ds, textOf(name)));
  return found ? `{${found}}` : undefined;
}
