// What the window gets of a judgement: the judged bytes, the caller's own, or the line that the answer was held.
// The result is read before any byte moves, and every way ends in one record.
import {
  acknowledgeSink,
  openDeliveryLedger,
  readDeliveryLedger,
} from '../../../../control-adapters/communication-door.ts';
import type { CommitResult, ResultDelivery } from '../../../../control-core/gate/gate-types.ts';
import type { ExecutionTrace } from '../../../../control-core/reports/execution-trace.ts';
import { orElse } from '../../../core/attempt.ts';
import { t } from '../../../core/i18n.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { type DeliveryFields, type DeliveryRecord, remember } from '../control-delivery-journal.ts';
import { type HeldQuote, heldLineForHuman } from '../control-door-word.ts';
import { errorCode } from '../control-graph-lease.ts';
import { heldQuoteFor } from '../control-held-quote.ts';
import { isHeldByVerdict, type NotJudged } from './judge-answer.ts';
import { failsClosed } from './wire-door.ts';

/** True when the window was alive and the event went out. */
export type Send<Type> = (event: {
  readonly type: Type;
  readonly text: string;
  readonly aside?: true;
}) => unknown;
type Show = (text: string) => 'HANDED_TO_LIVE_WINDOW' | 'WINDOW_GONE';

/** A note of the wire speaks of the answer, so it stands under it and never folds away with the work. */
export const showing =
  <const Type>(send: Send<Type>, type: Type): Show =>
  (text) =>
    orElse(() => send({ type, text, ...(type === 'note' && { aside: true }) }), false) === true
      ? 'HANDED_TO_LIVE_WINDOW'
      : 'WINDOW_GONE';

type Judged = Readonly<{ result: CommitResult; fields: DeliveryFields; trace?: ExecutionTrace | null }>;

/** The one text that the door never judges. */
function handDoorWord(show: Show, fields: DeliveryFields, retryable: boolean, held?: HeldQuote | null) {
  const lines = [
    t('main.control.answerHeld'),
    retryable && t('main.control.answerRetry'),
    heldLineForHuman(fields, held),
  ];
  const handoff = show(lines.filter(Boolean).join('\n'));
  return remember({ journalReason: 'HELD_DOOR_WORD', ...fields, handoff, doorWord: true });
}

function sinksAfter(
  result: CommitResult,
  { contentRef, authorizedSinkRefs }: ResultDelivery,
  handed: boolean,
): DeliveryFields {
  if (!result.authorization) return {};
  const ledger = openDeliveryLedger(result);
  if (handed) for (const sinkRef of authorizedSinkRefs ?? []) acknowledgeSink(ledger, sinkRef, contentRef);
  const { pendingSinkRefs, acknowledgedSinkRefs } = readDeliveryLedger(ledger);
  return { pendingSinkRefs, acknowledgedSinkRefs };
}

function handDelivery(show: Show, { result, fields }: Judged, delivery: ResultDelivery) {
  const { deliveryPolicy } = delivery;
  const handed = { ...fields, deliveryPolicy, handoff: show(delivery.text) };
  try {
    const journalReason = deliveryPolicy === 'DELIVERED_AS_JUDGED' ? deliveryPolicy : 'DELIVERED_FAIL_OPEN';
    return remember({
      ...handed,
      ...sinksAfter(result, delivery, handed.handoff !== 'WINDOW_GONE'),
      journalReason,
    });
  } catch (cause) {
    // The bytes have moved: the window never gets a second copy.
    return remember({ ...handed, journalReason: 'WIRE_FAILURE', wireErrorCode: errorCode(cause) });
  }
}

/** `rawText` is an engine's own answer. A status of the workspace has none: it is shown as judged or not at all. */
export function handResult(
  show: Show,
  judged: Judged | NotJudged,
  rawText: string | null,
): DeliveryRecord | null {
  const { result, fields } = judged;
  if (result?.delivery) return handDelivery(show, judged, result.delivery);
  if (result && isHeldByVerdict(result)) {
    const isRed = Object.values(result.packet?.checkOutcomes ?? {}).some((row) => row.decision === 'RED');
    if (isRed || rawText === null)
      return handDoorWord(show, fields, false, heldQuoteFor(rawText, result.factualOutcome, judged.trace));
    // A yellow speaks of the turn's past, which no new answer could change.
    return remember({
      ...fields,
      journalReason: 'DELIVERED_AFTER_YELLOW_VERDICT',
      handoff: show(redactSecrets(rawText)),
    });
  }
  if (rawText !== null && !failsClosed())
    return remember({ journalReason: 'DELIVERED_UNJUDGED', ...fields, handoff: show(rawText) });
  // Trying again can't make a route known.
  return handDoorWord(show, fields, fields.journalReason !== 'CONTROL_ROUTE_UNKNOWN');
}
