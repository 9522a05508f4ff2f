// What a change does to the quality of a file. Debt that the file already carried is told apart from what is added.
import { countFoundAndRead, isCount, pairAgrees } from '../reports/counts.ts';
import {
  closedList,
  type FactsOf,
  isBoolean,
  isText,
  isTextList,
  oneOf,
  orNull,
  recordWith,
  wholeNumber,
} from '../reports/facts.ts';
import { allNull, type ContextFacts, type OfProposal, readListOf, refuseContext } from './context-facts.ts';
import { MEASURE_LINES, MEASURE_LINES_BY_KIND, MEASURED_KINDS, QUALITY_KINDS } from './file-kinds.ts';
import { nameKind } from './names.ts';
import { LOOK_STATES, SCAN_STATES } from './scan-states.ts';

const QUALITY_SCAN_STATES = closedList('SCANNED', 'UNKNOWN', 'NOT_APPLICABLE');
const DEBT_STATES = closedList('NOT_DECLARED', 'DECLARED', 'EXPIRED');

/** The project's own record keeps this file without a ceiling. */
export const UNMEASURED = 'UNMEASURED';
const MAX_MEASURE = 100_000_000;
const isMeasure = wholeNumber(1, MAX_MEASURE);

/** The measure of length over a file of this kind, given the number that the project owns for the file. */
export function lineMeasureOf(kind: string, owned: unknown): number | null {
  // Null means that no measure applies, either by the kind of the file or because the project
  // exempts it. This comes first, so a number owned for an unmeasured kind has no effect.
  if (!MEASURED_KINDS.has(kind) || owned === UNMEASURED) return null;
  // The project's own number wins over the one for the kind, and that one over the general one. An
  // owned value outside 1 to `MAX_MEASURE`, such as 0, is not refused but falls through to the
  // next.
  return isMeasure(owned) ? owned : (MEASURE_LINES_BY_KIND[kind] ?? MEASURE_LINES);
}

export const QUALITY_RULES = {
  qualityScanState: oneOf(QUALITY_SCAN_STATES),
  syntaxErrors: orNull(isCount),
  newForeignStateWrites: orNull(isCount),
  newDebtMarks: orNull(isCount),
  exportsChanged: orNull(isBoolean),
  consumerScanState: oneOf(SCAN_STATES),
  consumerFiles: orNull(isCount),
  consumerFilesRead: orNull(isCount),
  debtState: oneOf(DEBT_STATES),
};
type QualityWords = FactsOf<typeof QUALITY_RULES>;

/**
 * The base of each result. It is spread first and later keys replace it, so a field that nobody
 * sets stays null, and the consumers stay NOT_APPLICABLE.
 */
const NO_QUALITY_COUNTS = {
  syntaxErrors: null,
  newForeignStateWrites: null,
  newDebtMarks: null,
  exportsChanged: null,
  consumerScanState: 'NOT_APPLICABLE',
  consumerFiles: null,
  consumerFilesRead: null,
} as const;

/**
 * Checks the state alone, because a look with TEXT_UNKNOWN has no findings to show. `hasFindings`
 * asks for the rest once the state is SCANNED.
 */
const isLook = recordWith({ state: oneOf(['SCANNED', 'TEXT_UNKNOWN']) });
const isBeforeAndAfter = recordWith({ before: isCount, after: isCount });
const WALK_RULES = { state: oneOf([...LOOK_STATES, 'NOT_NEEDED']), paths: isTextList };
const hasFindings = recordWith({
  syntaxErrors: isCount,
  foreignWrites: isBeforeAndAfter,
  debtMarks: isBeforeAndAfter,
  exportsChanged: isBoolean,
  consumers: recordWith(WALK_RULES),
});

/**
 * Only what is added counts: 5 before and 7 after give 2, while 7 before and 5 after give 0. Old
 * debt is not charged to the change, and a removal never gives a negative count.
 */
const growth = ({ before, after }: { before: number; after: number }) => Math.max(0, after - before);

function consumerWords(walk: FactsOf<typeof WALK_RULES>, readPaths: unknown): Partial<QualityWords> {
  // Exports changed and nobody looked: the consumers are unknown, which is not the same as none.
  if (walk.state === 'NOT_NEEDED') return { consumerScanState: 'SCAN_FAILED' };
  // A failed or partial result of this kind sets the state alone, and the file counts keep the
  // nulls of the base.
  if (walk.state !== 'SCANNED') return { consumerScanState: walk.state };
  const read = readListOf(readPaths, 'The consumers read are a list of paths.');
  const [consumerFiles, consumerFilesRead] = countFoundAndRead(walk.paths, read);
  return { consumerScanState: 'SCANNED', consumerFiles, consumerFilesRead };
}

export function qualityWords(facts: ContextFacts): QualityWords {
  const { proposalKind, targetName } = facts;
  if (
    proposalKind === 'CREATE_DIRECTORY' ||
    !isText(targetName) ||
    !QUALITY_KINDS.has(nameKind(targetName))
  ) {
    // The debt word is fixed here whatever the plan said, since the consistency check allows no
    // declared debt on a file without a quality scan.
    return { qualityScanState: 'NOT_APPLICABLE', ...NO_QUALITY_COUNTS, debtState: 'NOT_DECLARED' };
  }
  // Settled before the look is examined, so that agreed debt stays in the report even when the
  // text is unknown.
  const debtState = facts.debtState ?? 'NOT_DECLARED';
  if (!QUALITY_RULES.debtState(debtState)) {
    refuseContext('The plan speaks one of three words about agreed debt on a file.');
  }
  // A missing look is treated as unknown text: the scan state becomes UNKNOWN and the findings
  // null, never zeros.
  const look = facts.quality ?? { state: 'TEXT_UNKNOWN' };
  if (!isLook(look)) refuseContext('The look at a changed code file names how it was read.');
  if (look.state === 'TEXT_UNKNOWN') return { qualityScanState: 'UNKNOWN', ...NO_QUALITY_COUNTS, debtState };
  if (!hasFindings(look)) {
    refuseContext(
      'The look at a changed code file counts its findings before and after and names its consumers walk.',
    );
  }
  // The order of the spreads decides the outcome. The consumer words must come after the base to
  // replace it, and they are added only when exports changed; otherwise the walk is ignored.
  return {
    qualityScanState: 'SCANNED',
    ...NO_QUALITY_COUNTS,
    syntaxErrors: look.syntaxErrors,
    newForeignStateWrites: growth(look.foreignWrites),
    newDebtMarks: growth(look.debtMarks),
    exportsChanged: look.exportsChanged,
    ...(look.exportsChanged ? consumerWords(look.consumers, facts.readConsumerPaths) : {}),
    debtState,
  };
}

export function qualityWordsAreConsistent(words: QualityWords & OfProposal): boolean {
  const { qualityScanState: state, consumerScanState, exportsChanged } = words;
  // False and 0 are findings like others. Only null marks a missing one, so the check below looks
  // for null and not for falsy values.
  const findings = [words.syntaxErrors, words.newForeignStateWrites, words.newDebtMarks, exportsChanged];
  // A scanned file needs all four findings and any other state needs none. Consumers have a state
  // other than NOT_APPLICABLE exactly when exports changed, and a file count exactly when they
  // were scanned.
  return (
    (words.proposalKind !== 'CREATE_DIRECTORY' || state === 'NOT_APPLICABLE') &&
    (state !== 'NOT_APPLICABLE' || words.debtState === 'NOT_DECLARED') &&
    (state === 'SCANNED' ? !findings.includes(null) : allNull(...findings)) &&
    (exportsChanged === true) === (consumerScanState !== 'NOT_APPLICABLE') &&
    (consumerScanState === 'SCANNED') === (words.consumerFiles !== null) &&
    pairAgrees(words.consumerFiles, words.consumerFilesRead)
  );
}
