// What already stands in the folder of a new target. A look that was not handed in is a look that failed, never a clean one.
import { counted, isCount } from '../reports/counts.ts';
import { closedList, type FactsOf, isText, isTextList, oneOf, orNull, recordWith } from '../reports/facts.ts';
import { type ContextFacts, type OfProposal, refuseContext } from './context-facts.ts';
import { foldName } from './names.ts';

/** `PARENT_PREPARED`: the folder is missing too, but the same set of changes creates it. */
const LIVE_SCAN_STATES = closedList('SCANNED', 'PARENT_MISSING', 'PARENT_PREPARED', 'SCAN_FAILED');

/**
 * `NOT_APPLICABLE` is joined on here only: a look that was handed in is checked against the live
 * states alone and can't claim it.
 */
export const SIBLING_RULES = {
  siblingScanState: oneOf([...LIVE_SCAN_STATES, 'NOT_APPLICABLE']),
  sameNameSiblings: orNull(isCount),
};
type SiblingWords = FactsOf<typeof SIBLING_RULES>;

const isFolderLook = recordWith({ state: oneOf(LIVE_SCAN_STATES) });
const hasNames = recordWith({ names: isTextList });

/**
 * A blank target name or a look without a list of names is refused, since a count of 0 would claim
 * that no name clashes.
 */
function countSameNames({ targetName, siblings }: ContextFacts): number {
  if (!isText(targetName) || targetName.trim() === '' || !hasNames(siblings))
    refuseContext('The sibling scan of a new file names the file and lists the names of its folder.');
  return counted(siblings.names.filter((name) => foldName(name) === foldName(targetName)));
}

export function siblingWords(facts: ContextFacts): SiblingWords {
  if (facts.proposalKind === 'EDIT') return { siblingScanState: 'NOT_APPLICABLE', sameNameSiblings: null };
  const look = facts.siblings ?? { state: 'SCAN_FAILED' };
  if (!isFolderLook(look))
    refuseContext('The sibling scan of a new file names how its folder was looked at.');
  const { state: siblingScanState } = look;
  if (siblingScanState === 'SCANNED') return { siblingScanState, sameNameSiblings: countSameNames(facts) };
  // Null means that the number is unknown, 0 that there can be no namesake: a folder that is
  // missing or still to be made holds no names.
  return { siblingScanState, sameNameSiblings: siblingScanState === 'SCAN_FAILED' ? null : 0 };
}

/**
 * Accepts the pairs that `siblingWords` can give: PARENT_MISSING with 1 fails, and so does
 * SCAN_FAILED with 0.
 */
export function siblingWordsAreConsistent(words: SiblingWords & OfProposal): boolean {
  const { siblingScanState: state, sameNameSiblings: count } = words;
  // Compared in both directions: an edit with SCANNED fails, and so does another kind of proposal
  // with NOT_APPLICABLE.
  if ((words.proposalKind === 'EDIT') !== (state === 'NOT_APPLICABLE')) return false;
  if (state === 'NOT_APPLICABLE' || state === 'SCAN_FAILED') return count === null;
  return state === 'SCANNED' ? isCount(count) : count === 0;
}
