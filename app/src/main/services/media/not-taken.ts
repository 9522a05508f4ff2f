// Of many files that the person chose or dropped, some may not come into the library.
import { basename } from 'node:path';
import { t } from '../../core/i18n.ts';

export const IMPORT_MAX = 20;

/** What to say of the chosen files that are not among the `taken`; nothing when all came. */
export function notTaken(
  chosen: readonly string[],
  taken: readonly string[],
  why = '',
): { notTaken?: string } {
  const refused = chosen.slice(0, IMPORT_MAX).filter((file) => !taken.includes(file));
  const rest = chosen.length - IMPORT_MAX;
  const names = refused.map((file) => basename(file)).join(', ');
  const words = [
    names && t('main.mstudio.notTaken', { names, why: why || t('main.mstudio.unfit') }),
    rest > 0 && t('main.mstudio.atOnce', { n: IMPORT_MAX, rest }),
  ].filter(Boolean);
  return words.length ? { notTaken: words.join(' ') } : {};
}
