// Of a line that failed: whether its changes have to be left out, and by which names they are told then.
import { dirname, join } from 'node:path';
import { listOf } from '../../../../shared/values.ts';
import { isFolder } from '../../../core/look-up.ts';
import { disk } from '../../../core/safe/index.ts';
import { ignoredOf, nameToTell } from '../../evidence/runs/native-run-check.ts';
import type { RunTime } from '../../evidence/turn/part-notes.ts';
import { isBuiltKind } from '../../files/index.ts';
import type { CommandRunResult } from '../sandbox/job-types.ts';
import type { Found } from './open-project.ts';

const namesOf = (all: readonly { readonly relative: string }[]): string[] =>
  all.map(({ relative }) => relative);

/** Of a deleted file only its folder can tell. */
function folderOf(changesAt: string, name: string): string {
  const folder = dirname(name);
  return folder === '.' || isFolder(join(changesAt, folder)) ? folder : folderOf(changesAt, folder);
}

/**
 * What fails in the middle of its writing leaves files half done. Whether it wrote at all is told by the times of the files:
 * one of them was changed while a part ran that failed. A build is made anew: `tsc && node out/release.js` may refuse.
 */
export async function isHalfDone(
  root: string,
  changesAt: string,
  found: Found,
  { summary }: CommandRunResult,
): Promise<boolean> {
  const failedDuring = listOf(summary.failedDuring) as readonly RunTime[];
  if ('code' in found || failedDuring.length === 0) return false;
  const { changes, directories } = found;
  const folders = namesOf(directories).map((name) => `${name}/`);
  const ignored = await ignoredOf(root, [...namesOf(changes), ...folders]);
  const places = changes
    .filter(({ relative }) => !(ignored.has(relative) && isBuiltKind(relative)))
    .map(({ relative, made }) => (made?.isGone ? folderOf(changesAt, relative) : relative));
  return [...places, ...folders.filter((name) => !ignored.has(name))].some((place) => {
    const changed = (disk().lstat(join(changesAt, place))?.ctimeMs ?? 0) / 1000;
    return failedDuring.some(({ from, to }) => changed > from && changed <= to);
  });
}

/** Whoever misses a source doesn't look for its build. */
export async function changedNames(root: string, found: Found): Promise<readonly string[]> {
  if ('code' in found) return found.files;
  const all = [...found.directories, ...found.changes];
  const ignored = await ignoredOf(root, namesOf(all));
  const work = all.filter(({ relative }) => !(ignored.has(relative) && isBuiltKind(relative)));
  return (work.length > 0 ? work : all).map(nameToTell);
}
