// The duplicates that a finished turn added to the project, and what the local judge thought of its changes.
import { createActionReportCodec, type ReportOf } from './action-report-codec.ts';
import { isCount, MAX_STEPS } from './counts.ts';
import { closedList, createFactsReader, type FactsOf, oneOf, wholeNumber } from './facts.ts';

const KIND = 'TURN_DUPLICATE_REPORT';

const OPINION_STATES = closedList('NOT_ASKED', 'ANSWERED', 'SILENT');

const RULES = {
  changedFiles: wholeNumber(1, MAX_STEPS),
  addedSecondDefinitions: isCount,
  addedOverlapCandidates: isCount,
  meaningOpinions: isCount,
  excessOpinions: isCount,
  opinionState: oneOf(OPINION_STATES),
};
export type TurnDuplicateSignals = FactsOf<typeof RULES>;

/**
 * The rules look at one word at a time, and `agree` then compares the words with each other. The
 * `satisfying` shape is taken from the same table that names the codec's fields below, so a
 * seventh rule would join the report by itself while the message still said six.
 */
export const readTurnDuplicateSignals = createFactsReader({
  kind: KIND,
  rules: RULES,
  // Opinions may be counted only after an answer: 'SILENT' with 1 meaning opinion and 0 excess
  // opinions sums to 1 and disagrees. 'ANSWERED' with both counts at 0 still agrees.
  agree: (words) => words.opinionState === 'ANSWERED' || words.meaningOpinions + words.excessOpinions === 0,
  message: 'What a finished turn added is exactly six agreeing words.',
});

const codec = createActionReportCodec({
  kind: KIND,
  prefix: 'REPORT-TURN-DUPLICATE-',
  origin: {
    readerRef: 'READER-MAIN-PROJECT-SNAPSHOT',
    examinationPolicy: 'FINDINGS_OF_CHANGED_FILES_COMPARED_BEFORE_AND_AFTER_BY_CODE',
  },
  fields: Object.keys(RULES),
  readSignals: readTurnDuplicateSignals,
});
export type TurnDuplicateReport = ReportOf<typeof codec>;
export const sealTurnDuplicateReport = codec.seal;
export const verifyTurnDuplicateReportIdentity = codec.verify;
