// Changes of a system that reach further than one field.
import { isRecord, listOf, recordOf, textOf } from '../values.ts';
import {
  type DesignSystemDoc,
  dsComponentList,
  dsFindToken,
  dsTokens,
  type Fields,
  type Named,
  recordsOf,
  withTextName,
} from './document.ts';
import { isName, plain } from './form.ts';
import { dsFamilies, dsStyleNames } from './text-styles.ts';

export function ensureRecord(owner: Fields, key: string): Fields {
  if (!isRecord(owner[key])) owner[key] = {};
  return owner[key] as Fields;
}

export function ensureList(owner: Fields, key: string): unknown[] {
  if (!Array.isArray(owner[key])) owner[key] = [];
  return owner[key] as unknown[];
}

export const ensureTokens = (ds: DesignSystemDoc, section: string): unknown[] =>
  ensureList(ensureRecord(ds, section), 'tokens');

/** Removes that very item. */
export function dsDrop(list: unknown, item: unknown): void {
  if (Array.isArray(list) && list.includes(item)) list.splice(list.indexOf(item), 1);
}

export const dsDropToken = (ds: DesignSystemDoc, section: string, item: unknown): void =>
  dsDrop(recordOf(ds[section]).tokens, item);

/** Without the entries that are missing or empty. */
export const dsDefined = (record: Fields): Fields =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value != null && value !== ''));

/** Tokens of the ten groups and glass materials share one room of names. */
export const dsNameFree = (ds: DesignSystemDoc, name: string): boolean =>
  isName(name) && !dsFindToken(ds, name) && !dsTokens(ds, 'glass').some((glass) => glass.name === name);

export const isFreeIn = (ds: DesignSystemDoc, section: string, name: string): boolean =>
  isName(name) && !withTextName(recordOf(ds[section]).tokens).some((item) => item.name === name);

/** The first free of "base-1", "base-2" and so on. */
export function dsNewName(base: string, isFree: (name: string) => boolean, from = 1): string {
  let n = from;
  while (!isFree(`${base}-${n}`)) n += 1;
  return `${base}-${n}`;
}

/** Appends a copy under its own name, or under the next free one. */
export function dsAppend(ds: DesignSystemDoc, section: string, item: Named): Named {
  const isFree = (name: string) => (section === 'glass' ? dsNameFree(ds, name) : isFreeIn(ds, section, name));
  const base = isName(item.name) ? item.name.slice(0, 56).trim() : section;
  const name = isFree(item.name) ? item.name : dsNewName(base, isFree);
  const added = { ...JSON.parse(JSON.stringify(item)), name };
  ensureTokens(ds, section).push(added);
  return added;
}

/** No chains form: a to b and b to c leave a to c, and a name that is given back leaves nothing. */
function dsLogRename(ds: DesignSystemDoc, from: string, to: string): void {
  if (!ds.color || !isRecord(ds.meta)) return;
  const renames = ensureList(ds.meta, 'renames');
  const earlier = recordsOf(renames).find((entry) => entry.to === from);
  if (!earlier) renames.push({ from, to, version: plain(ds.meta.version) });
  else if (earlier.from === to) dsDrop(renames, earlier);
  else earlier.to = to;
}

/** Of a token or a glass. False when the name is taken or malformed. */
export function dsRenameToken(ds: DesignSystemDoc, token: Named, to: string): boolean {
  if (!dsNameFree(ds, to)) return false;
  dsLogRename(ds, token.name, to);
  const open: Fields[] = [ds];
  for (const holder of open)
    for (const [key, value] of Object.entries(holder)) {
      // A `font` names a text style, which may be called like a token.
      if (value === `{${token.name}}` && key !== 'font') holder[key] = `{${to}}`;
      else if (typeof value === 'object' && value) open.push(value as Fields);
    }
  token.name = to;
  return true;
}

export function dsRenameStyle(ds: DesignSystemDoc, style: Named, to: string): boolean {
  if (to.length > 64 || /[{}<>]/.test(to) || dsStyleNames(ds).includes(to)) return false;
  dsLogRename(ds, style.name, to);
  for (const { props, states } of dsComponentList(ds))
    for (const own of recordsOf([props, ...Object.values(recordOf(states))])) {
      if (own.font === style.name) own.font = to;
      else if (own.font === `{${style.name}}`) own.font = `{${to}}`;
    }
  style.name = to;
  return true;
}

/** The family keeps its place. */
export function dsRenameFamily(ds: DesignSystemDoc, from: string, to: string): boolean {
  const families = dsFamilies(ds);
  if (!isName(to) || families.some(([key]) => key === to)) return false;
  const type = ensureRecord(ds, 'type');
  type.families = Object.fromEntries(families.map(([key, value]) => [key === from ? to : key, value]));
  for (const group of recordsOf(type.groups))
    for (const user of [group, ...recordsOf(group.styles)]) if (user.family === from) user.family = to;
  return true;
}

/** Of what nothing else refers to: a component, a scheme, a scenario. */
export function dsRenameItem(ds: DesignSystemDoc, section: string, item: Named, to: string): boolean {
  if (!isFreeIn(ds, section, to)) return false;
  item.name = to;
  return true;
}

export const dsToday = (): string => new Date().toISOString().slice(0, 10);

/** Puts a change on top of the log, under the next version. */
export function dsLogChange(meta: Fields, text: string): void {
  const parts = /^(\d+\.\d+)\.(\d+)$/.exec(textOf(meta.version) || '0.1.0');
  meta.version = parts ? `${parts[1]}.${Number(parts[2]) + 1}` : '0.1.0';
  ensureList(meta, 'changelog').unshift({ version: meta.version, date: dsToday(), text });
}

/** Takes from the library's guide what the system lacks. */
export function dsFillGuide(ds: DesignSystemDoc, ready: Readonly<Fields>): void {
  const guide = ensureRecord(ds, 'guide');
  for (const part of ['a11y', 'texts']) guide[part] = { ...recordOf(ready[part]), ...recordOf(guide[part]) };
  if (!Array.isArray(guide.glossary)) guide.glossary = JSON.parse(JSON.stringify(listOf(ready.glossary)));
}
