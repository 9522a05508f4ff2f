// Of a line that failed: whether its changes have to be left out, and by which names they are told then.
import { dirname, join } from 'node:path';
import { listOf } from '../../../../shared/values.ts';
import { isFolder } from '../../../core/look-up.ts';
import { disk } from '../../../core/safe/index.ts';
import { DELETED, ignoredOf, nameToTell } from '../../evidence/runs/native-run-check.ts';
import type { RunTime } from '../../evidence/turn/part-notes.ts';
import type { CommandRunResult } from '../sandbox/job-types.ts';
import type { Found } from './open-project.ts';
import { remadeIn } from './remade-files.ts';

type Written = Parameters<typeof nameToTell>[0];

/** All that a command wrote but its build: that is made anew, and whoever misses a source doesn't look for it. */
async function workIn(
  root: string,
  changesAt: string,
  { directories, changes }: Exclude<Found, { readonly code: unknown }>,
  line: string,
): Promise<readonly Written[]> {
  const names = changes.map(({ relative }) => relative);
  const ignored = await ignoredOf(root, [...names, ...directories.map(({ relative }) => `${relative}/`)]);
  const builds = await remadeIn(
    root,
    changesAt,
    names.filter((name) => ignored.has(name)),
    line,
  );
  return [
    ...directories.filter(({ relative }) => !ignored.has(`${relative}/`)),
    ...changes.filter(({ relative }) => !builds.has(relative)),
  ];
}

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
  line: string,
  { summary }: CommandRunResult,
): Promise<boolean> {
  const failedDuring = listOf(summary.failedDuring) as readonly RunTime[];
  if ('code' in found || failedDuring.length === 0) return false;
  const work = await workIn(root, changesAt, found, line);
  return work.some(({ relative, made }) => {
    const place = made?.isGone ? folderOf(changesAt, relative) : relative;
    const changed = (disk().lstat(join(changesAt, place))?.ctimeMs ?? 0) / 1000;
    return failedDuring.some(({ from, to }) => changed > from && changed <= to);
  });
}

export async function changedNames(
  root: string,
  changesAt: string,
  found: Found,
  line: string,
): Promise<readonly string[]> {
  // Of deletions, which come first, its agent would take all else for made.
  if ('code' in found)
    return found.code === 'TASK_WORKCOPY_DELETE_UNSUPPORTED'
      ? [...found.otherFiles, ...found.files.map((name) => name + DELETED)]
      : found.files;
  const work = await workIn(root, changesAt, found, line);
  return (work.length > 0 ? work : [...found.directories, ...found.changes]).map(nameToTell);
}
