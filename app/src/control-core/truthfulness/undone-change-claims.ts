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
  /** The turn did change the file, which stands now as before. */
  readonly isBack?: true;
}

const { one, rest } = words.wholeClaims;
const WHOLE = phrase(one);
const BUT = phrase(rest);

/** Without its ending: «Ольсеном» names «Ольсен», and an "allergy warning" what is "allergic". */
const stemOf = (word: string) =>
  word
    .toLowerCase()
    .replace(/(?<=[а-яё]{3})[аеёиоуыэюяйьмхв]{1,3}$|(?<=[a-z]{4})(?:i?es|ing|ed|ic|[esy])$/u, '');
/** Parted at single signs: a pattern for whole words runs out of room in a word of some millions of letters. */
export const stemsOf = (text: string): string[] =>
  text
    .split(/[^\p{L}\d_]/u)
    .filter(Boolean)
    .map(stemOf);
export const wordsIn = (text: string): Set<string> => new Set(stemsOf(text));

/** Whether a claim says of such a change that it was made in the whole. */
export function claimsUndoneChange(claim: string, undone: readonly UndoneChange[]): boolean {
  if (undone.length === 0 || !WHOLE.test(claim) || BUT.test(claim)) return false;
  const named = wordsIn(claim);
  return undone.some(
    ({ words: own, isLastOfMany }) =>
      (own.length > 0 && own.every((word) => named.has(word))) || (isLastOfMany && claimsEdit(claim)),
  );
}
