// What the door decided, written down once, whatever happens to the bytes next.
import type { CommitResult } from '../../../control-core/gate/gate-types.ts';
import type { CheckOutcomeRow, DecisionPacket } from '../../../control-core/gate/record-types.ts';
import type { DeliveryFields } from './control-delivery-journal.ts';

const codesOf = (rows: readonly CheckOutcomeRow[]) =>
  [...new Set(rows.flatMap(({ reasonCodes }) => reasonCodes))].sort();

function decisionFields({ packet, gateFailure, delivery }: CommitResult) {
  const rows = Object.entries(packet?.checkOutcomes ?? {});
  const outcomes = rows.map(([, row]) => row);
  return {
    commitDisposition: packet?.verdict.commitDisposition ?? null,
    heldReasonCodes: packet?.verdict.heldReasonCodes ?? [],
    checkDecisions: rows.map(([checkId, { decision }]) => `${checkId}=${decision ?? 'NOT_JUDGED'}`),
    checkReasonCodes: codesOf(outcomes),
    // A green note of a neighbouring check must not read as a reason of the hold.
    redReasonCodes: codesOf(outcomes.filter(({ decision }) => decision === 'RED')),
    gateFailureCode: gateFailure?.failureCode ?? null,
    gateFailureDisposition: gateFailure?.failureDisposition ?? null,
    contentRef: delivery?.contentRef ?? packet?.contentRef ?? null,
  };
}

function traceFields({ traceOutcome }: CommitResult, { traceSealReason, traceHanded }: DeliveryFields) {
  if (traceOutcome)
    return { traceDecision: traceOutcome.decision, traceReasonCodes: traceOutcome.reasonCodes };
  const reason = traceSealReason || (traceHanded && 'REASON-G08-TRACE-NOT-JUDGED');
  return { traceDecision: null, traceReasonCodes: reason ? [reason] : [] };
}

export const judgedFields = (result: CommitResult, meta: DeliveryFields): DeliveryFields => ({
  ...meta,
  ...decisionFields(result),
  ...traceFields(result, meta),
  styleReasonCodes: result.styleOutcome?.reasonCodes ?? [],
});

/** Says only that no reader of the workspace knows the language of a changed file. No answer can mend that. */
const NOT_PARSED = 'REASON-G06-TURN-FILE-NOT-PARSED';

const isAdvice = ([checkId, { decision, reasonCodes }]: [string, CheckOutcomeRow]): boolean =>
  decision === 'YELLOW' &&
  (checkId.startsWith('CHECK-G11-') || reasonCodes.every((code) => code === NOT_PARSED));

/** Held only by yellow rows that are worth no new answer, such as those on its form. */
export function onlyAdvice(packet: DecisionPacket | null): boolean {
  const holding = Object.entries(packet?.checkOutcomes ?? {}).filter(
    ([, { decision }]) => decision === 'YELLOW' || decision === 'RED',
  );
  return holding.length > 0 && holding.every(isAdvice);
}
