// A photo, a film or a long text isn't written anew to be moved. An empty file is judged and made under the new name, and
// then the old file takes its place: its bytes stay what they are, however many, so that they need no backup.
import { dirname } from 'node:path';
import { codeOf, isMissing } from '../../../shared/errors.ts';
import { lstatSync, renameSync, rmSync } from '../../core/safe/patient-fs.ts';
import { fail } from '../../core/task-values.ts';
import { noteWritten } from '../evidence/project/project-snapshot.ts';
import type { ReadMap } from '../evidence/reads/agent-read-map.ts';
import { fsyncDirSafe } from '../files/index.ts';
import { mayRetire } from './retired-file.ts';

export type MovingMap = Pick<ReadMap, 'ownMove' | 'noteOwnRemoval'>;

export function isEmptyFile(path: string): boolean {
  const stat = lstatSync(path, { throwIfNoEntry: false });
  return stat?.isFile() === true && stat.size === 0;
}

/** What a script has deleted is empty by now, unless the person has saved it anew: then it stays. */
export function removeEmptied(path: string, readMap?: Pick<MovingMap, 'noteOwnRemoval'> | null): boolean {
  if (!isEmptyFile(path)) return false;
  readMap?.noteOwnRemoval(path);
  rmSync(path);
  fsyncDirSafe(dirname(path));
  noteWritten(path);
  return true;
}

export function takePlace(from: string, to: string, readMap?: MovingMap | null): true {
  if (!isEmptyFile(to)) fail('TASK_MOVE_SOURCE_CHANGED');
  if (!mayRetire(from)) {
    rmSync(to, { force: true });
    fail('TASK_MOVE_SOURCE_CHANGED');
  }
  // The turn knows the old file's text there, not the empty one.
  readMap?.noteOwnRemoval(to);
  const noteMoved = readMap?.ownMove(from, to);
  readMap?.noteOwnRemoval(from);
  try {
    renameSync(from, to);
  } catch (error) {
    rmSync(to, { force: true });
    if (codeOf(error) === 'EXDEV') fail('TASK_MOVE_SOURCE_TOO_LARGE');
    throw isMissing(error) ? fail('TASK_MOVE_SOURCE_MISSING') : error;
  }
  for (const folder of new Set([dirname(to), dirname(from)])) fsyncDirSafe(folder);
  for (const path of [from, to]) noteWritten(path);
  noteMoved?.();
  return true;
}
