// "The captain is called Olsen in all five chapters." Where the change of one chapter was held and never made, this is
// false, however many others landed.
import words from '../../../data/control/engine-claim-words.json' with { type: 'json' };
import { phrase } from '../words/phrase.ts';
import { claimsEdit } from './left-deed-claims.ts';

/** A change of a file that was tried and never made. */
export interface UndoneChange {
  readonly file: string;
  /** The words that it would have brought in or, if there are none, taken away. */
  readonly words: readonly string[];
  /** All that the turn changed are the same words in other files. */
  readonly isLastOfMany: boolean;
  /** A command would have made it, as the person ordered or only beside its answer. Its words are not known. */
  readonly byCommand?: 'ORDERED' | 'BESIDE';
}

const { one, rest } = words.wholeClaims;
const WHOLE = phrase(one);
const BUT = phrase(rest);

/** Without the ending of a Russian word: «Ольсеном» names «Ольсен». */
const stemOf = (word: string) => word.toLowerCase().replace(/(?<=[а-яё]{3})[аеёиоуыэюяйьмхв]{1,3}$/u, '');
export const wordsIn = (text: string): Set<string> =>
  new Set(Array.from(text.matchAll(/[\p{L}\d_]+/gu), ([word]) => stemOf(word)));

/** Whether a claim says of such a change that it was made in the whole. */
export function claimsUndoneChange(claim: string, undone: readonly UndoneChange[]): boolean {
  if (undone.length === 0 || !WHOLE.test(claim) || BUT.test(claim)) return false;
  const named = wordsIn(claim);
  return undone.some(
    ({ words: own, isLastOfMany }) =>
      (own.length > 0 && own.every((word) => named.has(word))) || (isLastOfMany && claimsEdit(claim)),
  );
}
