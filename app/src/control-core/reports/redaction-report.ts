// What the redactor found in one answer. The report names the bytes, so a clean answer can't lend it to another.
import { createActionReportCodec, type ReportOf } from './action-report-codec.ts';
import {
  createFactsReader,
  type FactsOf,
  isBoolean,
  isDigest,
  isText,
  refuseInput,
  wholeNumber,
} from './facts.ts';

const KIND = 'REDACTION_REPORT';
const MAX_BYTES = 8_388_608;

/**
 * These rules look at one field at a time. No rule compares the two lengths, so a delivery may be
 * longer than its source: 9 bytes in and 8_388_608 out is accepted.
 */
const RULES = {
  contentRef: isText,
  contentHash: isDigest,
  sourceByteLength: wholeNumber(0, MAX_BYTES),
  deliveredByteLength: wholeNumber(0, MAX_BYTES),
  secretFoundInSource: isBoolean,
  secretSurvivedInDelivery: isBoolean,
};
export type RedactionSignals = FactsOf<typeof RULES>;

const readFindings = createFactsReader({
  kind: KIND,
  rules: RULES,
  message: 'A report carries two lengths and two findings, nothing else.',
});

function readRedactionSignals(facts: Record<string, unknown>): RedactionSignals {
  // The reference has to be the prefix followed by this very hash, so changing either one alone is
  // refused. The field rules can't see such a link between two fields, which is why it is checked
  // here before `readFindings` takes the rest. The digest test stands first, so no malformed hash
  // is ever built into a reference.
  if (!isDigest(facts.contentHash) || facts.contentRef !== `CONTENT-SHA256-${facts.contentHash}`) {
    refuseInput(KIND, 'A report names the exact bytes it examined.');
  }
  return readFindings(facts);
}

const codec = createActionReportCodec({
  kind: KIND,
  prefix: 'REPORT-REDACTION-',
  origin: {
    redactorRef: 'REDACTOR-MAIN-PROCESS-SAFE',
    examinationPolicy: 'REDACTOR_APPLIED_TWICE_OUTPUT_COMPARED',
  },
  fields: Object.keys(RULES),
  readSignals: readRedactionSignals,
});
export type RedactionReport = ReportOf<typeof codec>;
export const sealRedactionReport = codec.seal;
export const verifyRedactionReportIdentity = codec.verify;
