import { codeOf, isNoSpace, messageOf } from '../../shared/errors.ts';
import { t } from './i18n.ts';

const READ_ONLY = ['EROFS', 'EACCES', 'EPERM'];

/** Tells the person why a file was not written, and what to do about it. */
export function whyNotSaved(error: unknown): string {
  if (isNoSpace(error)) return t('main.files.diskFull');
  return READ_ONLY.includes(codeOf(error)) ? t('main.files.readOnly') : messageOf(error);
}
