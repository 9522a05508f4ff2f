import { join } from 'node:path';
import { t } from '../../core/i18n.ts';
import { isOpenElsewhere } from '../files/index.ts';

const NAMED_MAX = 3;

/** Whoever has a file open in Word still sees there what was taken back, and may save it so. */
export function stillOpen(root: string, names: readonly string[]): { stillOpen?: string } {
  const files = names.filter((name) => isOpenElsewhere(join(root, name))).slice(0, NAMED_MAX);
  return files.length > 0 ? { stillOpen: t('main.git.stillOpen', { files: files.join(', ') }) } : {};
}
