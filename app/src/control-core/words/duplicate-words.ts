// What a change would duplicate, and whether the turn or the plan's search receipt has dealt with each candidate.
import { counted, countFoundAndRead, isCount, pairAgrees } from '../reports/counts.ts';
import {
  closedList,
  type FactsOf,
  isAbsent,
  isText,
  isTextList,
  listOf,
  oneOf,
  orAbsent,
  orNull,
  recordWith,
} from '../reports/facts.ts';
import { type ContextFacts, type OfProposal, readListOf, refuseContext } from './context-facts.ts';
import { baseName, foldName, lookAlikesOf } from './names.ts';
import { SCAN_STATES } from './scan-states.ts';

/**
 * `NOT_APPLICABLE` stands for no receipt facts at all, `ABSENT` for facts which say that the plan
 * has no receipt.
 */
const RECEIPT_STATES = closedList('NOT_APPLICABLE', 'ABSENT', 'PRESENT');

export const DUPLICATE_RULES = {
  definitionScanState: oneOf(SCAN_STATES),
  secondDefinitions: orNull(isCount),
  overlapCandidates: orNull(isCount),
  overlapCandidatesResolved: orNull(isCount),
  searchReceiptState: oneOf(RECEIPT_STATES),
  receiptCandidates: orNull(isCount),
  receiptCandidatesNamed: orNull(isCount),
};
type DuplicateWords = FactsOf<typeof DUPLICATE_RULES>;

const NO_DUPLICATE_WORDS: DuplicateWords = {
  definitionScanState: 'NOT_APPLICABLE',
  secondDefinitions: null,
  overlapCandidates: null,
  overlapCandidatesResolved: null,
  searchReceiptState: 'NOT_APPLICABLE',
  receiptCandidates: null,
  receiptCandidatesNamed: null,
};

/**
 * Tests the state alone, because a look that didn't finish has no findings to show. `hasFindings`
 * is asked only after `SCANNED`.
 */
const isLook = recordWith({ state: oneOf(SCAN_STATES) });
const hasFindings = recordWith({
  symbols: isTextList,
  // The members are counted and not read, so their shape isn't tested.
  secondDefinitions: (value): value is readonly unknown[] => Array.isArray(value),
  overlaps: listOf(recordWith({ path: isText })),
});
const isReceipt = recordWith({
  state: oneOf(['ABSENT', 'PRESENT']),
  paths: isTextList,
  names: isTextList,
  made: orAbsent(isTextList),
});

/** Many folders have a file of that name, so a search for it finds nothing that a plan should weigh. */
const isHabit = (look: unknown): boolean => isLook(look) && isText(look.oneOfMany);

/** A list of another look, when that look finished. */
function foundBy(look: unknown, member: string): readonly string[] {
  // An unfinished look, a missing member and a malformed list all give an empty list. These other
  // looks add candidates but can't make the report fail.
  const list = isLook(look) && look.state === 'SCANNED' && look[member];
  return isTextList(list) ? list : [];
}

/**
 * Whether a plan's search receipt names a place. A bare file name stands for all files of that name. What the turn has
 * `made` since, no search could find.
 */
export function placesNamedIn(receipt: {
  readonly paths: readonly string[];
  readonly names: readonly string[];
  readonly made?: readonly string[] | undefined;
}) {
  // Paths must match exactly, while bare names are folded first. The name `utils.ts` covers both
  // `a/utils.ts` and `b/utils.ts`; the path `a/utils.ts` covers itself alone.
  const paths = new Set([...receipt.paths, ...(receipt.made ?? [])]);
  const bareNames = new Set(receipt.names.map(foldName));
  return (path: string): boolean => paths.has(path) || bareNames.has(foldName(baseName(path)));
}

/** The receipt's words, and the test of whether it names a place; null without a confirmed plan. */
function readReceipt(facts: ContextFacts, duplicatePaths: readonly string[]) {
  const { searchReceipt: receipt, targetName } = facts;
  if (isAbsent(receipt)) return null;
  if (!isReceipt(receipt)) {
    refuseContext('The search receipt of a target names its state, the paths and the bare names it lists.');
  }
  // Look-alikes are known by name and not by path, so the base names of the listed paths count for
  // them as well.
  const allNames = new Set([...receipt.names, ...receipt.paths.map(baseName)].map(foldName));
  const namesPlace = placesNamedIn(receipt);

  const made = new Set(receipt.made);
  // Three looks feed the candidates: the duplicates handed in, files of the same name unless that
  // name is a habit, and documents with the same title. One path may come from several, hence the
  // set below.
  const found = [
    ...duplicatePaths,
    ...(isHabit(facts.namesakes) ? [] : foundBy(facts.namesakes, 'paths')),
    ...foundBy(facts.document, 'twins'),
  ];
  // Files that the turn made itself are dropped from the candidates, since a search before the
  // plan had no chance to list them.
  const places = [...new Set(found)].filter((path) => !made.has(path));
  // Names that resemble the target's matter for a new file only; an edit brings in no new name.
  const beside =
    facts.proposalKind === 'CREATE' && isText(targetName)
      ? lookAlikesOf(targetName, foundBy(facts.siblings, 'names'))
      : [];
  const lookAlikes = [...new Set(beside.filter((name) => !made.has(name)).map(foldName))];
  const named = [...places.filter(namesPlace), ...lookAlikes.filter((name) => allNames.has(name))];
  // With the places `a/x.ts` and `b/y.ts`, no look-alikes and a present receipt that lists the
  // name `x.ts`, there are two candidates and one is named. An absent receipt names none, whatever
  // its lists hold.
  const words = {
    searchReceiptState: receipt.state,
    receiptCandidates: counted([...places, ...lookAlikes]),
    receiptCandidatesNamed: receipt.state === 'PRESENT' ? counted(named) : 0,
  };
  return { words, namesPlace };
}

export function duplicateWords(facts: ContextFacts): DuplicateWords {
  if (facts.proposalKind === 'CREATE_DIRECTORY') return { ...NO_DUPLICATE_WORDS };
  // A missing look is a failed scan, not a clean result, so the counts stay null instead of zero.
  const look = facts.duplicates ?? { state: 'SCAN_FAILED' };
  if (!isLook(look)) refuseContext('The look at duplicates names how the project was searched.');
  // Leaves before the receipt is read: without finished findings the receipt words stay
  // `NOT_APPLICABLE`, as the consistency check demands.
  if (look.state !== 'SCANNED') return { ...NO_DUPLICATE_WORDS, definitionScanState: look.state };
  if (!hasFindings(look)) {
    refuseContext(
      'The look at duplicates lists the exporters of new names, the second definitions and the overlaps it found.',
    );
  }
  const read = readListOf(facts.readDuplicatePaths, 'The candidates read are a list of paths.');
  const overlaps = look.overlaps.map((overlap) => overlap.path);
  // Exporters of the new names and overlapping files both become candidates that the receipt has
  // to name. Second definitions are counted apart and don't enter here.
  const receipt = readReceipt(facts, [...look.symbols, ...overlaps]);
  // Under a confirmed plan only its receipt settles an overlap; without one, reading the other file does.
  const settled = receipt ? overlaps.filter(receipt.namesPlace) : read;
  const [overlapCandidates, overlapCandidatesResolved] = countFoundAndRead(overlaps, settled);
  // Without a receipt the last spread adds nothing, and the defaults for its three words remain.
  return {
    ...NO_DUPLICATE_WORDS,
    definitionScanState: 'SCANNED',
    secondDefinitions: counted(look.secondDefinitions),
    overlapCandidates,
    overlapCandidatesResolved,
    ...receipt?.words,
  };
}

/**
 * Counts must be present exactly when their state says so: the definition and overlap counts with
 * a finished scan, the receipt counts with a receipt. A receipt without a finished scan is
 * refused, and so is an absent receipt that names a candidate.
 */
export function duplicateWordsAreConsistent(words: DuplicateWords & OfProposal): boolean {
  const { definitionScanState, searchReceiptState } = words;
  const searched = definitionScanState === 'SCANNED';
  const hasReceipt = searchReceiptState !== 'NOT_APPLICABLE';
  return (
    (words.proposalKind !== 'CREATE_DIRECTORY' || definitionScanState === 'NOT_APPLICABLE') &&
    searched === (words.secondDefinitions !== null) &&
    searched === (words.overlapCandidates !== null) &&
    pairAgrees(words.overlapCandidates, words.overlapCandidatesResolved) &&
    (searched || !hasReceipt) &&
    hasReceipt === (words.receiptCandidates !== null) &&
    pairAgrees(words.receiptCandidates, words.receiptCandidatesNamed) &&
    (searchReceiptState !== 'ABSENT' || words.receiptCandidatesNamed === 0)
  );
}
