import {
  type CommunicationDoor,
  createCommunicationDoor,
  deliverThroughGate,
  readCommunicationState,
} from '../../../../control-adapters/communication-door.ts';
import type { CommitResult, GateRequest } from '../../../../control-core/gate/gate-types.ts';
import { warn } from '../../../core/log.ts';
import { examineRedaction } from '../../../core/redaction-examiner.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { readDeliveryJournal } from '../control-delivery-journal.ts';

let door: CommunicationDoor | undefined;

/** The process's one door, made at its first use. */
function wireDoor(): CommunicationDoor {
  door ??= createCommunicationDoor({
    prepareContent: redactSecrets,
    examineContent: examineRedaction,
    log: warn,
  });
  return door;
}

/** Answers, changes and steps alike. Take the lease in the same synchronous step. */
export const judgeAtDoor = (request: GateRequest): CommitResult => deliverThroughGate(wireDoor(), request);

export const readControlDeliverySummary = () => readDeliveryJournal(readCommunicationState(wireDoor()));
