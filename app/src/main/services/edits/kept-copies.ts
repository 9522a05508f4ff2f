// Of which file each kept copy is, also after a restart. So an agent may bring back what its own project has lost, and sees
// nothing of another one.
import { writeFileSync } from 'node:fs';
import { basename, dirname, join, parse, relative } from 'node:path';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { textOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { dropOldest } from '../../core/drop-oldest.ts';
import { isThere, isWithin } from '../../core/safe/index.ts';
import { userDataDir } from '../../core/user-data.ts';
import { isData, placeAfterMove, recordFile, writeInTheEnd } from '../files/index.ts';
import { isByProgram } from './backups.ts';

const COPIES = 10_000;
/** Each file beside its project takes a command longer to start than the one before. */
const SHOWN_MAX = 600;
const file = recordFile(() => join(userDataDir(), 'kept-copies.json'), { damaged: 'replace', mode: 0o600 });

/** By the copy, the file; the newest last. */
let files: Map<string, string> | undefined;
const known = () =>
  (files ??= new Map(Object.entries(file.read()).map(([copy, path]) => [copy, textOf(path)])));

export function noteCopies(copies: readonly (readonly [copy: string, path: string])[]): void {
  if (copies.length === 0) return;
  for (const [copy, path] of copies) known().set(copy, path);
  // Thousands of changed tables push out no letter.
  for (const [copy, path] of known()) if (known().size > COPIES && isData(path)) known().delete(copy);
  dropOldest(known(), COPIES);
  writeInTheEnd('[edits] kept copies are not noted', () => file.write(Object.fromEntries(known())));
}

/** By the file's real path. */
export const newestCopies = (): ReadonlyMap<string, string> =>
  new Map([...known()].map(([copy, path]) => [path, copy]));

export const copiesOf = (path: string): string[] =>
  [...known()].flatMap(([copy, file]) => (file === path ? copy : []));

/**
 * Those of the project's files, for a line that names their folder or the one above it, and a list of which file each one is:
 * many a folder has a file of the same name.
 */
export function copiesFor(line: string, project: string): string[] {
  const copies = [...known()].filter(
    ([copy, path]) => line.includes(dirname(dirname(copy))) && isWithin(path, project) && isThere(copy),
  );
  const [[first] = ['']] = copies;
  if (!first) return [];
  const list = join(dirname(first), `places-${sha256Hex(project).slice(0, 6)}.tsv`);
  const rows = copies.map(([copy, path]) => `${relative(project, path)}\t${basename(copy)}\n`);
  attempt('[edits] no list of the kept copies', () => writeFileSync(list, rows.join(''), { mode: 0o600 }));
  const newest = new Map(copies.map(([copy, path]) => [path, copy]));
  /** The first that is true weighs more than all behind it. A script replaces its own letters by the hundred. */
  const rankOf = ([copy, path]: readonly [string, string]) =>
    [
      line.includes(basename(copy)),
      line.includes(parse(path).name),
      !isByProgram(copy),
      newest.get(path) === copy,
      !isData(path),
    ].reduce((rank, isTrue) => rank * 2 + Number(isTrue), 0);
  const ranked = copies.map((each) => ({ copy: each[0], rank: rankOf(each) }));
  ranked.sort((one, other) => one.rank - other.rank);
  return [...ranked.slice(-SHOWN_MAX).map(({ copy }) => copy), list];
}

export function followProject(from: string, to: string): void {
  const placeOf = placeAfterMove(from, to);
  noteCopies([...known()].map(([copy, path]) => [copy, placeOf(path)]));
}
