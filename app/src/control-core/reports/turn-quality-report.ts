// What a finished turn left behind: new files and names that nothing uses, changed files that nobody could parse.
import { SCAN_STATES } from '../words/scan-states.ts';
import { createActionReportCodec, type ReportOf } from './action-report-codec.ts';
import { isCount, MAX_STEPS } from './counts.ts';
import { createFactsReader, type FactsOf, oneOf, wholeNumber } from './facts.ts';

const KIND = 'TURN_QUALITY_REPORT';

const RULES = {
  changedFiles: wholeNumber(1, MAX_STEPS),
  createdFiles: isCount,
  orphanFiles: isCount,
  unparsedFiles: isCount,
  unusedNames: isCount,
  referenceScanState: oneOf(SCAN_STATES),
};
export type TurnQualitySignals = FactsOf<typeof RULES>;

export const readTurnQualitySignals = createFactsReader({
  kind: KIND,
  rules: RULES,
  // Orphans are bounded by the created files, not by the changed ones. With 5 changed and 2
  // created, 3 orphans disagree. Under 'NOT_APPLICABLE' the bound drops to 0, so even 1 orphan
  // disagrees whatever was created. `unusedNames` is compared with nothing here.
  agree: (words) =>
    words.createdFiles <= words.changedFiles &&
    words.unparsedFiles <= words.changedFiles &&
    words.orphanFiles <= (words.referenceScanState === 'NOT_APPLICABLE' ? 0 : words.createdFiles),
  message: 'What a finished turn left behind is exactly six agreeing words.',
});

/**
 * Field names come from the keys of the rule table, so the codec and the reader can't drift apart
 * when a word is added or renamed there.
 */
const codec = createActionReportCodec({
  kind: KIND,
  prefix: 'REPORT-TURN-QUALITY-',
  fields: Object.keys(RULES),
  readSignals: readTurnQualitySignals,
});
export type TurnQualityReport = ReportOf<typeof codec>;
export const sealTurnQualityReport = codec.seal;
export const verifyTurnQualityReportIdentity = codec.verify;
