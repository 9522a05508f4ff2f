// What the person's message asks for, counted by code. Nothing of its text enters the report.
import { Buffer } from 'node:buffer';
import { countIntentSigns } from '../words/intent-words.ts';
import { createActionReportCodec, type ReportOf } from './action-report-codec.ts';
import { createFactsReader, type FactsOf, refuseInput, wholeNumber } from './facts.ts';

/**
 * Used for the input errors raised here as well as for both factories below, so one kind of report
 * fails under one name.
 */
const KIND = 'INTENT_REPORT';
export const MAX_BYTES = 8_388_608;

/**
 * Both ends are allowed: zero for an empty message, and exactly 8_388_608 for the largest one.
 */
const isSize = wholeNumber(0, MAX_BYTES);
const RULES = {
  messageByteLength: isSize,
  questionSigns: isSize,
  orderWords: isSize,
  sendWords: isSize,
  forbidWords: isSize,
};
type IntentSignals = FactsOf<typeof RULES>;

export function readIntentSignals(text: unknown): IntentSignals {
  if (typeof text !== 'string') refuseInput(KIND, 'The intent signals are read off one string.');
  const messageByteLength = Buffer.byteLength(text);
  // The limit is on UTF-8 bytes, not characters. It is checked before the signs are counted, so an
  // oversized message is refused without being searched.
  if (messageByteLength > MAX_BYTES) refuseInput(KIND, 'The message exceeds the code-owned byte limit.');
  return Object.freeze({ messageByteLength, ...countIntentSigns(text) });
}

const readCounts = createFactsReader({
  kind: KIND,
  rules: RULES,
  // The size is compared with itself too, which holds trivially. For the 17 bytes of `Fix it, will
  // you?` a count of 17 passes and 18 is refused.
  agree: (counts) => Object.values(counts).every((count) => count <= counts.messageByteLength),
  message: 'A report carries one size and four counts bounded by it, nothing else.',
});

const codec = createActionReportCodec({
  kind: KIND,
  prefix: 'REPORT-INTENT-',
  origin: {
    readerRef: 'READER-CONTROL-CORE-INTENT-SIGNALS',
    examinationPolicy: 'QUESTION_SIGNS_AND_ORDER_WORDS_COUNTED_BY_CODE',
  },
  fields: Object.keys(RULES),
  readSignals: readCounts,
});
export type IntentReport = ReportOf<typeof codec>;
export const sealIntentReport = codec.seal;
export const verifyIntentReportIdentity = codec.verify;
