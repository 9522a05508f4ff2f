import { basename, dirname } from 'node:path';
import { foldName, MOST_NAMED } from '../../../../control-core/words/names.ts';
import { namesIn } from '../../../core/look-up.ts';
import { isRenaming, oldLines } from './changed-part.ts';
import { recordFor } from './enabled-projects.ts';
import { excludedFile, isLivePlace } from './left-out.ts';
import { type FileFacts, fileFacts, isCode, isDocument, keyOf } from './project-snapshot-facts.ts';
import {
  below,
  contentStateOf,
  type Index,
  MAX_MATCHES,
  namesIndex,
  pathsUnder,
  runsIndex,
  type ScanState,
  type SnapshotRecord,
} from './snapshot-record.ts';

/** Proven by equal bytes: a rule number or a whole body that another file has too. */
export interface SecondDefinition {
  readonly kind: 'RULE' | 'BODY';
  readonly name: string;
  readonly line: number;
  readonly path: string;
  readonly otherLine: number | null;
}

/** Lines shared with another file: a candidate to read, no proof. */
export interface OverlapPlace {
  readonly line: number;
  readonly endLine: number;
  readonly path: string;
  readonly otherLine: number | null;
}

export interface DuplicateFindings {
  readonly state: ScanState;
  /** Other files that export a name which the text newly declares: none where more do than a word can name. */
  readonly symbols: readonly string[];
  readonly secondDefinitions: readonly SecondDefinition[];
  readonly overlaps: readonly OverlapPlace[];
}

interface Change {
  readonly record: SnapshotRecord;
  readonly real: string;
  readonly before: FileFacts | null;
  readonly after: FileFacts;
  readonly areOld: ReturnType<typeof oldLines>;
}

export const noFindings = (state: ScanState): DuplicateFindings => ({
  state,
  symbols: [],
  secondDefinitions: [],
  overlaps: [],
});

/**
 * What a change newly brings that the project already has, with at most `most` places of each kind. Null when the text
 * after it isn't known.
 */
export function duplicateFacts(
  real: string,
  before: string | null | undefined,
  after: string | null | undefined,
  most = MOST_NAMED,
): DuplicateFindings | null {
  // A plain text is a letter or a list, and may well begin like last month's.
  if (!(isCode(real) || isDocument(real)) || /\.txt$/i.test(real)) return noFindings('NOT_APPLICABLE');
  if (typeof after !== 'string') return null;
  const record = recordFor(real);
  if (!record) return noFindings('SCAN_FAILED');
  if (!mayOwn(record, real)) return noFindings('NOT_APPLICABLE');
  const state = contentStateOf(record);
  if (state !== 'SCANNED') return noFindings(state);

  const facts = factsOf(record, real, after);
  if (!facts) return null;
  const change = {
    ...{ record, real, after: facts },
    before: before ? factsOf(record, real, before) : null,
    areOld: oldLines(before, after),
  };
  const symbols = exportersOfNewNames(change);
  const definitions = [...secondRules(change), ...secondBodies(change)];
  const overlaps = overlapsOf(change, new Set(definitions.map(({ path }) => path)), most);
  return {
    state,
    symbols: symbols.length > most ? [] : symbols,
    secondDefinitions: definitions.slice(0, most),
    overlaps: overlaps.length > 0 && isRenaming(before, after) ? [] : overlaps,
  };
}

/** The findings of a file's whole text, to be compared before and after a turn. Null when it can't be weighed. */
export function turnFindings(real: string, text: string | null): DuplicateFindings | null {
  const record = recordFor(real);
  if (!record || contentStateOf(record) !== 'SCANNED') return null;
  return text === null ? noFindings('SCANNED') : duplicateFacts(real, null, text, MAX_MATCHES);
}

/** How many other entries of the same name stand beside a file just created; null when its folder can't be listed. */
export function postCreationScan(real: string): { sameNameSiblings: number } | null {
  const own = foldName(basename(real));
  const count = namesIn(dirname(real)).filter((name) => foldName(name) === own).length;
  return count > 0 ? { sameNameSiblings: count - 1 } : null;
}

/** What the index has read already needs no second reading. */
function factsOf({ files }: SnapshotRecord, real: string, text: string): FileFacts | null {
  const known = files.get(real);
  return known?.textKey === keyOf(text) ? known.facts : fileFacts(real, text);
}

function mayOwn(record: SnapshotRecord, real: string): boolean {
  const relative = below(record, real);
  return (
    !excludedFile(record.ignore, relative) && isLivePlace(relative) && record.files.get(real)?.live !== false
  );
}

function othersUnder<Key>({ record, real }: Change, index: Index<Key>, key: Key) {
  return [...pathsUnder(index, key)]
    .filter((path) => path !== real)
    .map((path) => ({ path, facts: record.files.get(path)?.facts }));
}

function exportersOfNewNames(change: Change): string[] {
  const had = new Set(change.before?.own.map(({ name }) => name));
  const index = namesIndex(change.record, change.after);
  const found = change.after.own
    .filter(({ name }) => !had.has(name))
    .flatMap(({ name }) => othersUnder(change, index, name));
  return [...new Set(found.map(({ path }) => path))];
}

function secondRules(change: Change): SecondDefinition[] {
  const seen = new Set(change.before?.rules.map(({ id }) => id));
  return change.after.rules.flatMap(({ id, line }) => {
    if (seen.has(id)) return [];
    seen.add(id);
    return othersUnder(change, change.record.rules, id).map(({ path, facts }) => {
      const otherLine = facts?.rules.find((rule) => rule.id === id)?.line ?? null;
      return { kind: 'RULE' as const, name: id, line, path, otherLine };
    });
  });
}

function secondBodies(change: Change): SecondDefinition[] {
  const hadKeys = new Set(change.before?.bodies.map(({ key }) => key));
  const hadNames = new Set(change.before?.bodies.map(({ name }) => name));
  return change.after.bodies.flatMap(({ name, line, key }) => {
    if (hadKeys.has(key)) return [];
    return othersUnder(change, change.record.bodies, key).flatMap(({ path, facts }) => {
      if (change.areOld(line)) return [];
      const same = facts?.bodies.filter((body) => body.key === key) ?? [];
      // Two old twins of one name that get the same mend are no new duplicate.
      if (hadNames.has(name) && same.some((body) => body.name === name)) return [];
      return { kind: 'BODY' as const, name, line, path, otherLine: same[0]?.line ?? null };
    });
  });
}

/** Lines that more files share than a word can name are a habit of the project, which one of the files shows. */
function overlapsOf(
  { record, real, before, after, areOld }: Change,
  named: Set<string>,
  most: number,
): OverlapPlace[] {
  const seen = new Set(before?.runs.keys);
  const { keys, starts, ends } = after.runs;
  const overlaps: OverlapPlace[] = [];
  for (const [at, key] of keys.entries()) {
    if (seen.has(key)) continue;
    seen.add(key);
    const others = [...pathsUnder(runsIndex(record, after), key)].filter((path) => path !== real);
    const [line, endLine] = [starts[at] as number, ends[at] as number];
    if (others.every((path) => named.has(path)) || areOld(line, endLine)) continue;
    const isHabit = others.length > most;
    for (const path of isHabit ? others.slice(0, 1) : others) {
      if (named.has(path)) continue;
      named.add(path);
      const runs = record.files.get(path)?.facts?.runs;
      const otherLine = runs?.starts[runs.keys.indexOf(key)] ?? null;
      overlaps.push({ line, endLine, path, otherLine });
      if (overlaps.length === most) return overlaps;
    }
  }
  return overlaps;
}
