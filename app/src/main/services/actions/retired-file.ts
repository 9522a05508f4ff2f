// The old name of a file that has moved. Its bytes go into the backups, from where they can always be brought back.
import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { basename, dirname, join, sep } from 'node:path';
import { MEDIA_FOLDERS } from '../../../shared/media/names.ts';
import { orElse } from '../../core/attempt.ts';
import { resolveSafe, withExact } from '../../core/safe/index.ts';
import { lstatSync, readFileSync, unlinkSync } from '../../core/safe/patient-fs.ts';
import { fail } from '../../core/task-values.ts';
import { isProtectedTarget } from '../doors/control-action-throat.ts';
import { backupDir } from '../edits/provider-edits.ts';
import { noteWritten } from '../evidence/project/project-snapshot.ts';
import type { ReadMap } from '../evidence/reads/agent-read-map.ts';
import { isText } from '../evidence/runs/native-run-check.ts';
import {
  fsyncDirSafe,
  isWritablePath,
  keptName,
  mkdirsDurable,
  WRITE_TEXT_LIMIT,
  writeFileAtomic,
} from '../files/index.ts';
import { isMeasureRecord } from '../task-policy/file-line-measure.ts';

/** Films and the library's own lists know their pictures, clips and sounds by their names. */
const isInLibrary = (path: string): boolean =>
  resolveSafe(path)
    .split(sep)
    .some((name) => name.normalize() === MEDIA_FOLDERS.shared);

/** No door ever judges the old name, so it has to be an ordinary file of a project. */
export const mayRetire = (path: string): boolean =>
  isWritablePath(path) && !isProtectedTarget(path) && !isMeasureRecord(path) && !isInLibrary(path);

/** For the agent. */
export const NOT_RETIRED =
  'It lies outside the enabled projects, is a secret, a service file or a protected one, or belongs to the media library, whose films need it under this name. Leave it to the user, who deletes files of the library in Media.';

export function readSource(path: string): { bytes: Buffer; mode: number; mtime: Date } {
  const stat = orElse(() => lstatSync(path), undefined) ?? fail('TASK_MOVE_SOURCE_MISSING');
  if (!stat.isFile()) fail('TASK_MOVE_SOURCE_NOT_FILE');
  if (stat.size > WRITE_TEXT_LIMIT) fail('TASK_MOVE_SOURCE_CHANGED');
  const bytes = withExact(path, constants.O_RDONLY, (fd) => readFileSync(fd));
  return isText(bytes)
    ? { bytes, mode: stat.mode & 0o777, mtime: stat.mtime }
    : fail('TASK_MOVE_SOURCE_CHANGED');
}

export const isStill = (path: string, bytes: Buffer): boolean =>
  orElse(() => mayRetire(path) && readSource(path).bytes.equals(bytes), false);

/** Where the old file lies now; undefined when somebody has changed it meanwhile, and it stays. */
export function retire(
  path: string,
  bytes: Buffer,
  readMap: Pick<ReadMap, 'noteOwnRemoval'> | null | undefined,
  isUnchanged = (path: string) => isStill(path, bytes),
): string | undefined {
  // Files of one name from several folders may come within the same millisecond.
  const folder = join(backupDir(), 'moved', `${Date.now()}-${randomUUID().slice(0, 8)}`);
  const backup = `${folder}-${keptName(basename(path))}`;
  mkdirsDurable(dirname(backup), 0o700);
  writeFileAtomic(backup, bytes, { createOnly: true, mode: 0o600 });
  // The person may have saved the old file while the backup went to the disk.
  if (!isUnchanged(path)) return undefined;
  readMap?.noteOwnRemoval(path);
  unlinkSync(path);
  fsyncDirSafe(dirname(path));
  noteWritten(path);
  return backup;
}
