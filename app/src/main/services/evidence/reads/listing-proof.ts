// A listing counts only when every name of the folder reached the model as a line of its own.
import { basename, dirname, isAbsolute, join } from 'node:path';
import { isSurelySecret, resolveSafe } from '../../../core/safe/index.ts';
import { bareName, entriesOf, isUncounted } from './disk-snapshots.ts';

const LS_LONG_LINE =
  /^[-bcdlps][-rwxsStT]{9}[@+.]?\s+\d+\s+\S+\s+\S+\s+[\d,]+\s+\S+\s+\d{1,2}\s+[\d:]{4,5}\s(.+)$/;
const EMPTY_LINE = /^(?:total \d+|\.\.?\/?)?$/;

const linesOf = (text: string) => text.split('\n').map((line) => line.replace(/\r$/, ''));
const longFormName = (line: string) => LS_LONG_LINE.exec(line)?.[1]?.split(' -> ')[0];

/** The parent is resolved, the name is not: a listed link must not be followed out of the folder. */
function underRealParent(line: string, parents: Map<string, string>): string {
  const parent = dirname(line);
  const real = parents.get(parent) ?? resolveSafe(parent);
  parents.set(parent, real);
  return join(real, basename(line));
}

/** A search for files can't name a folder without any, and Claude's leaves out files of secrets. */
const isFindable = (dir: string, name: string, isFolder: boolean): boolean =>
  isFolder
    ? (entriesOf(join(dir, name)) ?? []).some(
        (entry) => !entry.isSymbolicLink() && isFindable(join(dir, name), entry.name, entry.isDirectory()),
      )
    : !isSurelySecret(name);

/** Of a search for files only the names count that it can find. */
export function outputListsFolder(
  dir: string,
  names: readonly string[],
  output: string,
  isFileSearch = false,
): boolean {
  const lines = linesOf(output);
  // The text of an error must not pass for the listing of an empty folder.
  if (names.length === 0)
    return lines
      .map((line) => longFormName(line) ?? line.trim())
      .every((name) => EMPTY_LINE.test(name) || isUncounted(bareName(name)));
  const parents = new Map<string, string>();
  const shown = new Set(
    lines.flatMap((line) => [line, isAbsolute(line) ? underRealParent(line, parents) : longFormName(line)]),
  );
  // A name may hold a line end: macOS keeps a folder's own icon in "Icon\r".
  return names.every(
    (name) =>
      [name, bareName(name), join(dir, bareName(name))].some((form) =>
        linesOf(form).every((line) => shown.has(line)),
      ) ||
      (isFileSearch && !isFindable(dir, name, name.endsWith('/'))),
  );
}
