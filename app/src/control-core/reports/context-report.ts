// One proposed change of a file, as the workspace itself saw it: what the turn had read, what stands beside the
// target, and what the change would leave. Paths and names go no further than the reader.
import { type ContextFacts, PROPOSAL_KINDS, refuseContext } from '../words/context-facts.ts';
import { NAVIGATION_RULES, navigationWords } from '../words/context-navigation-words.ts';
import { DOCUMENT_RULES, documentWords, documentWordsAreConsistent } from '../words/document-words.ts';
import { DUPLICATE_RULES, duplicateWords, duplicateWordsAreConsistent } from '../words/duplicate-words.ts';
import { MEASURE_RULES, measureWords, measureWordsAreConsistent } from '../words/measure-words.ts';
import { isDocumentName } from '../words/names.ts';
import { CHANGE_PERMISSION, changeProtectionWords, TARGET_PROTECTION } from '../words/protection-words.ts';
import { QUALITY_RULES, qualityWords, qualityWordsAreConsistent } from '../words/quality-report-words.ts';
import { READ_RULES, readWords, readWordsAreConsistent } from '../words/read-words.ts';
import { SIBLING_RULES, siblingWords, siblingWordsAreConsistent } from '../words/sibling-words.ts';
import { createActionReportCodec, type ReportOf } from './action-report-codec.ts';
import { closedList, createFactsReader, type FactsOf, isText, oneOf, recordWith } from './facts.ts';

const KIND = 'CONTEXT_REPORT';

const RECOVERY_STATES = closedList('NOT_APPLICABLE', 'COMPLETE', 'INCOMPLETE');
type RecoveryState = (typeof RECOVERY_STATES)[number];

/**
 * This one rule stands apart from the full table because hasKind tests it alone on the raw facts,
 * before there are any words to check. Spreading it first also makes proposalKind the first name
 * in the order of the table.
 */
const KIND_RULE = { proposalKind: oneOf(PROPOSAL_KINDS) };
/**
 * The table fixes the type, the run-time check and the order of the names at once. A name given
 * twice would keep its place but take the later rule, so the spread tables must not share names.
 */
const RULES = {
  ...KIND_RULE,
  ...READ_RULES,
  ...SIBLING_RULES,
  ...DOCUMENT_RULES,
  ...DUPLICATE_RULES,
  ...QUALITY_RULES,
  recoveryState: oneOf(RECOVERY_STATES),
  targetProtection: oneOf(TARGET_PROTECTION),
  changePermission: oneOf(CHANGE_PERMISSION),
  ...NAVIGATION_RULES,
  ...MEASURE_RULES,
};
export type ContextSignals = FactsOf<typeof RULES>;

/**
 * It tests the kind and lets every other member through, since the raw facts hold far more than a
 * report may carry.
 */
const hasKind = recordWith(KIND_RULE);

/**
 * A missing or null state becomes NOT_APPLICABLE, so facts without a recovery packet need no
 * special value. Any other value outside the list, such as 'DONE', is refused here and never falls
 * back to the default.
 */
function recoveryWord(facts: ContextFacts): RecoveryState {
  const word = facts.recoveryState ?? 'NOT_APPLICABLE';
  return RULES.recoveryState(word)
    ? word
    : refuseContext('The task memory speaks one of three words about the recovery packet.');
}

/** The protection and navigation words pass through unchecked: the seal refuses one that is outside its list. */
export function readContextSignals(facts: unknown): ContextSignals {
  if (!hasKind(facts)) refuseContext('The context signals are read off one record of a proposal kind.');
  const { proposalKind, targetName } = facts;
  // The members stand in another order than in RULES, which does no harm: readReportWords lays
  // them out again in the order of the table. The cast checks nothing at run time. A targetName
  // that is not text counts as no document name, so isDocumentName only ever receives a string.
  return Object.freeze({
    proposalKind,
    ...measureWords(facts),
    ...readWords(facts),
    ...siblingWords(facts),
    ...documentWords(facts, isText(targetName) && isDocumentName(targetName)),
    ...qualityWords(facts),
    ...duplicateWords(facts),
    recoveryState: recoveryWord(facts),
    ...changeProtectionWords(facts),
    ...navigationWords(facts),
  }) as ContextSignals;
}

/**
 * Each rule receives the whole record of words, not just its own group. A new group whose words
 * depend on each other needs an entry here, or contradictory words would pass as long as each is
 * in its own list.
 */
const CONSISTENCY_RULES = [
  readWordsAreConsistent,
  siblingWordsAreConsistent,
  measureWordsAreConsistent,
  documentWordsAreConsistent,
  qualityWordsAreConsistent,
  duplicateWordsAreConsistent,
];

const readReportWords = createFactsReader({
  kind: KIND,
  rules: RULES,
  // It runs only after every word has passed its own test, so the rules can rely on the types. The
  // first rule that fails ends the check.
  agree: (words) => CONSISTENCY_RULES.every((holds) => holds(words)),
  message: 'A report carries the agreeing words of one proposal, and nothing else.',
});

/**
 * The codec is handed the strict reader of finished words, not readContextSignals, which takes raw
 * facts. Its list of fields comes from RULES, so a new rule reaches both the reader and the codec.
 */
const codec = createActionReportCodec({
  kind: KIND,
  prefix: 'REPORT-CONTEXT-',
  origin: {
    readerRef: 'READER-CONTROL-CORE-CONTEXT-SIGNALS',
    examinationPolicy: 'TARGET_READ_STATE_AND_REVISION_COMPARED_BY_CODE',
  },
  fields: Object.keys(RULES),
  readSignals: readReportWords,
});
export type ContextReport = ReportOf<typeof codec>;
export const sealContextReport = codec.seal;
export const verifyContextReportIdentity = codec.verify;
