// The one shape in which every check answers.
import type { Decision, RawCheckOutcome } from '../../control-core/gate/record-types.ts';
import { AdmissionError } from '../../control-core/records/control-core-error.ts';

const MAX_CLAIM_SPANS = 8;

export type { Decision, RawCheckOutcome };

/** Byte offsets into the judged answer's UTF-8: from the first, up to but without the second. */
export type ClaimSpan = RawCheckOutcome['claimSpans'][number];

export type OutcomeMaker = ReturnType<typeof outcomeFactory>;

const NO_SPANS: readonly ClaimSpan[] = Object.freeze([]);

const isSpan = (span: unknown): span is ClaimSpan =>
  Array.isArray(span) &&
  span.length === 2 &&
  span.every(Number.isSafeInteger) &&
  span[0] >= 0 &&
  span[0] < span[1];

function keptSpans(spans: unknown): readonly ClaimSpan[] {
  const kept = Array.isArray(spans) ? spans.filter(isSpan).slice(0, MAX_CLAIM_SPANS) : [];
  return kept.length === 0
    ? NO_SPANS
    : Object.freeze(kept.map(([start, end]) => Object.freeze([start, end] as const)));
}

export const outcomeFactory =
  (kind: string) =>
  (
    checkRef: string,
    decision: Decision,
    reasonCodes: readonly string[],
    completionState: RawCheckOutcome['completionState'] = 'COMPLETE',
    diagnosticCode: string | null = null,
    claimSpans: unknown = NO_SPANS,
  ): RawCheckOutcome =>
    Object.freeze({
      kind,
      checkRef,
      completionState,
      decision,
      reasonCodes: Object.freeze([...new Set(reasonCodes)].sort()),
      diagnosticCode,
      claimSpans: keptSpans(claimSpans),
      authorityPolicy: 'NO_ACTION_AUTHORITY',
    });

/** Only the code of a refusal travels on: never a message, never a stack. */
export function diagnosticErrorCode(cause: unknown): string {
  try {
    const code = cause instanceof AdmissionError ? cause.code : undefined;
    return typeof code === 'string' ? code : 'UNEXPECTED_ERROR';
  } catch {
    return 'UNEXPECTED_ERROR';
  }
}
