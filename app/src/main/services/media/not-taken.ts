// Of many files that the person chose or dropped, some may not come into the library.
import { basename } from 'node:path';
import type { MediaRefusal } from '../../../shared/media/runs.ts';
import { CUT_MAX } from '../../../shared/montage/limits.ts';
import { firstNames } from '../../core/first-names.ts';
import { t } from '../../core/i18n.ts';

/** As many as a film holds. */
export const IMPORT_MAX = CUT_MAX.clips;
/** A camera's folder holds a small file beside each video. */
const NAMED = 10;

/** What to say of the chosen files that are not among the `taken`, or lack their end; nothing when all came whole. `kinds` would do. */
export function notTaken(
  chosen: readonly string[],
  taken: readonly string[],
  kinds: string,
  why = '',
  cutOff: readonly string[] = [],
): { notTaken?: string } {
  const refused = chosen.slice(0, IMPORT_MAX).filter((file) => !taken.includes(file));
  const rest = chosen.length - IMPORT_MAX;
  const namesOf = (files: readonly string[]) =>
    firstNames(
      files.map((file) => basename(file)),
      NAMED,
    );
  const names = namesOf(refused);
  const words = [
    names && t('main.mstudio.notTaken', { names, why: why || t('main.mstudio.unfit', { kinds }) }),
    cutOff.length > 0 && t('main.mstudio.cutOff', { names: namesOf(cutOff) }),
    rest > 0 && t('main.mstudio.atOnce', { n: IMPORT_MAX, rest }),
  ].filter(Boolean);
  return words.length ? { notTaken: words.join(' ') } : {};
}

/** The `words`, where all that did not come are of another kind: the person can do something about that. */
export const ofOtherKind = (away: readonly string[], isKnown: (path: string) => boolean, words: string) =>
  away.length > 0 && !away.some(isKnown) ? words : '';

/** When none came for no known reason, each of several is named. Of a single one `alone` says enough. */
export const noneTaken = (
  chosen: readonly string[],
  kinds: string,
  why: string,
  alone: string,
): MediaRefusal => ({
  ok: false,
  error: why || (chosen.length > 1 && notTaken(chosen, [], kinds).notTaken) || t(alone),
});
