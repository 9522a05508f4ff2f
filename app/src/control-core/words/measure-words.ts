// The length of a file before and after a change, and the measure that stands over it. What is not known stays null.
import { type FactsOf, isText, orNull, wholeNumber } from '../reports/facts.ts';
import { allNull, type ContextFacts, type OfProposal } from './context-facts.ts';
import { nameKind } from './names.ts';
import { lineMeasureOf } from './quality-report-words.ts';

const MAX_LINES = 100_000_000;
const isLength = wholeNumber(0, MAX_LINES);
const isDelta = wholeNumber(-MAX_LINES, MAX_LINES);

export const MEASURE_RULES = {
  targetLines: orNull(isLength),
  proposedLines: orNull(isLength),
  lineMeasure: orNull(wholeNumber(1)),
};
type MeasureWords = FactsOf<typeof MEASURE_RULES>;

export function measureWords({
  proposalKind,
  targetName,
  lines,
  lineDelta,
  lineMeasure,
}: ContextFacts): MeasureWords {
  if (proposalKind === 'CREATE_DIRECTORY')
    return { targetLines: null, proposedLines: null, lineMeasure: null };
  // Only an edit has a length before the change. A count that `isLength` rejects becomes null, and
  // the length after it is then unknown as well.
  const targetLines = proposalKind === 'EDIT' && isLength(lines) ? lines : null;
  // A new file counts from 0 while its `targetLines` stays null, so a delta of 40 gives 40
  // proposed lines. An edit of 120 lines with a delta of -20 gives 100, and with -150 the floor
  // gives 0.
  const before = proposalKind === 'CREATE' ? 0 : targetLines;
  return {
    targetLines,
    proposedLines: before !== null && isDelta(lineDelta) ? Math.max(0, before + lineDelta) : null,
    lineMeasure: isText(targetName) ? lineMeasureOf(nameKind(targetName), lineMeasure) : null,
  };
}

/**
 * A folder carries three nulls, and a new file may not claim a length before the change.
 */
export const measureWordsAreConsistent = (words: MeasureWords & OfProposal): boolean =>
  words.proposalKind === 'CREATE_DIRECTORY'
    ? allNull(words.targetLines, words.proposedLines, words.lineMeasure)
    : words.proposalKind === 'EDIT' || words.targetLines === null;
