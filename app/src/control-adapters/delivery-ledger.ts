// Which of the sinks that a permit names have acknowledged the exact judged bytes.
import type { CommitResult } from '../control-core/gate/gate-types.ts';
import { refuseAdmission } from '../control-core/records/control-core-error.ts';
import { frozenNullRecordOf } from '../control-core/records/inert-record.ts';
import { getSink } from './sink-catalog.ts';

export type DeliveryLedger = Readonly<{
  handleKind: 'DELIVERY_ACKNOWLEDGEMENT_LEDGER';
  contentRef: string;
  authorizationRef: string;
  sinkCount: number;
}>;

const ledgers = new WeakMap<DeliveryLedger, Readonly<{ pending: Set<string>; acknowledged: Set<string> }>>();

const sinksOf = (ledger: DeliveryLedger) =>
  ledgers.get(ledger) ??
  refuseAdmission('COMMUNICATION_LEDGER_INVALID', 'Delivery ledger handle is forged or unknown.');

export function openDeliveryLedger(result: CommitResult): DeliveryLedger {
  if (!result?.authorization || !result.delivery)
    refuseAdmission('COMMUNICATION_LEDGER_WITHOUT_PERMIT', 'Only a permitted delivery can open a ledger.');
  const { authorizationRef, authorizedSinkRefs } = result.authorization;
  const ledger = frozenNullRecordOf({
    handleKind: 'DELIVERY_ACKNOWLEDGEMENT_LEDGER',
    contentRef: result.delivery.contentRef,
    authorizationRef,
    sinkCount: authorizedSinkRefs.length,
  });
  ledgers.set(ledger, { pending: new Set(authorizedSinkRefs), acknowledged: new Set() });
  return ledger;
}

/** A sink acknowledges once, by naming the content that it received. */
export function acknowledgeSink(ledger: DeliveryLedger, sinkRef: string, contentRef: string) {
  const { pending, acknowledged } = sinksOf(ledger);
  getSink(sinkRef);
  if (!pending.has(sinkRef))
    refuseAdmission('COMMUNICATION_SINK_NOT_AUTHORIZED', 'This sink is not named by the delivery permit.', {
      sinkRef,
    });
  if (contentRef !== ledger.contentRef)
    refuseAdmission(
      'COMMUNICATION_ACKNOWLEDGEMENT_CONTENT_MISMATCH',
      'A sink may only acknowledge the exact judged content.',
      { sinkRef },
    );
  pending.delete(sinkRef);
  acknowledged.add(sinkRef);
  return frozenNullRecordOf({
    receiptKind: 'DELIVERY_ACKNOWLEDGEMENT',
    sinkRef,
    contentRef,
    pendingSinks: pending.size,
  });
}

export function readDeliveryLedger(ledger: DeliveryLedger) {
  const { pending, acknowledged } = sinksOf(ledger);
  return Object.freeze({
    kind: 'DELIVERY_LEDGER_STATE',
    contentRef: ledger.contentRef,
    pendingSinkRefs: Object.freeze([...pending].sort()),
    acknowledgedSinkRefs: Object.freeze([...acknowledged].sort()),
    acknowledgementPolicy: 'PER_SINK_BY_CONTENT_REF',
  });
}
