// What fails in the middle of its writing leaves files half done. Whether it wrote at all is told by the times of the files.
import { dirname, join } from 'node:path';
import { listOf } from '../../../../shared/values.ts';
import { isFolder } from '../../../core/look-up.ts';
import { disk } from '../../../core/safe/index.ts';
import type { RunTime } from '../../evidence/turn/run-codes.ts';
import type { CommandRunResult } from '../sandbox/job-types.ts';
import type { Found } from './open-project.ts';

/** Of a deleted file only its folder can tell. */
function folderOf(changesAt: string, name: string): string {
  const folder = dirname(name);
  return folder === '.' || isFolder(join(changesAt, folder)) ? folder : folderOf(changesAt, folder);
}

/** Whether any of the changes was made while one of the failed parts of the line ran. */
export function isHalfDone(changesAt: string, found: Found, { summary }: CommandRunResult): boolean {
  const failedDuring = listOf(summary.failedDuring) as readonly RunTime[];
  if ('code' in found || failedDuring.length === 0) return false;
  const places = found.changes.map(({ relative, made }) =>
    made?.isGone ? folderOf(changesAt, relative) : relative,
  );
  return [...places, ...found.directories.map(({ relative }) => relative)].some((place) => {
    const changed = (disk().lstat(join(changesAt, place))?.ctimeMs ?? 0) / 1000;
    return failedDuring.some(({ from, to }) => changed > from && changed <= to);
  });
}
