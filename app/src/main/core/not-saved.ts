import { dirname } from 'node:path';
import { codeOf, isMissing, isNoSpace, messageOf } from '../../shared/errors.ts';
import { t } from './i18n.ts';
import { isThere } from './safe/index.ts';

const READ_ONLY = ['EROFS', 'EACCES', 'EPERM'];

/** Tells the person why a file was not written, and what to do about it. */
export function whyNotSaved(error: unknown): string {
  if (isNoSpace(error)) return t('main.files.diskFull');
  if (isFolderGone(error)) return t('main.files.folderGone');
  return READ_ONLY.includes(codeOf(error)) ? t('main.files.readOnly') : messageOf(error);
}

/** As when a stick was pulled out. */
function isFolderGone(error: unknown): boolean {
  const { path = '' } = isMissing(error) ? (error as NodeJS.ErrnoException) : {};
  return path !== '' && !isThere(dirname(path));
}
