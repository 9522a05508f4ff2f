import { join } from 'node:path';
import { t } from '../../core/i18n.ts';
import { isOpenElsewhere } from '../files/index.ts';
import { filesInNotice } from './notice-parts.ts';

/** Whoever has a file open in Word still sees there what was taken back, and may save it so. */
export function stillOpen(root: string, names: readonly string[]): string | undefined {
  const files = names.filter((name) => isOpenElsewhere(join(root, name)));
  return files.length > 0 ? t('main.git.stillOpen', { files: filesInNotice(files) }) : undefined;
}
