import { statfsSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname } from 'node:path';
import { codeOf, isMissing, isNoSpace, messageOf } from '../../shared/errors.ts';
import { orElse } from './attempt.ts';
import { t } from './i18n.ts';
import { isThere } from './safe/index.ts';
import { userDataDir } from './user-data.ts';

/** The disk takes no change, or none from this person. */
export const isReadOnly = (error: unknown): boolean => ['EROFS', 'EACCES', 'EPERM'].includes(codeOf(error));

/** A stick with FAT32 takes no file of more than 4 GB. */
export const isTooBig = (error: unknown): boolean => codeOf(error) === 'EFBIG';

/** Tells the person why a file was not written, and what to do about it. */
export function whyNotSaved(error: unknown): string {
  if (isNoSpace(error)) return whatIsFull();
  if (isTooBig(error)) return t('main.files.tooBigForDisk');
  if (isFolderGone(error)) return t('main.files.folderGone');
  return isReadOnly(error) ? t('main.files.readOnly') : messageOf(error);
}

const ROOM_BYTES = 2 ** 20;

function hasRoom(folder: string): boolean {
  const { bavail, bsize } = statfsSync(folder);
  return bavail * bsize >= ROOM_BYTES;
}

/** Many systems keep temporary files in memory, and that may be full while the disk isn't. */
export function whatIsFull(): string {
  const isOnlyTemp = orElse(() => !hasRoom(tmpdir()) && hasRoom(userDataDir()), false);
  return isOnlyTemp ? t('main.files.tempFull', { path: tmpdir() }) : t('main.files.diskFull');
}

/** As when a stick was pulled out. */
function isFolderGone(error: unknown): boolean {
  const { path = '' } = isMissing(error) ? (error as NodeJS.ErrnoException) : {};
  return path !== '' && !isThere(dirname(path));
}
