import {
  type CommunicationDoor,
  createCommunicationDoor,
  deliverThroughGate,
  GATE_DISPOSITION_MODE,
  readCommunicationState,
} from '../../../../control-adapters/communication-door.ts';
import type { CommitResult, GateRequest } from '../../../../control-core/gate/gate-types.ts';
import { warn } from '../../../core/log.ts';
import { examineRedaction } from '../../../core/redaction-examiner.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { readDeliveryJournal } from '../control-delivery-journal.ts';

let door: CommunicationDoor | undefined;

/** Replaces the door. The workspace never does; a test may want one in the other mode. */
export function buildWireDoor(dispositionMode = GATE_DISPOSITION_MODE): CommunicationDoor {
  door = createCommunicationDoor({
    prepareContent: redactSecrets,
    examineContent: examineRedaction,
    dispositionMode,
    log: warn,
  });
  return door;
}

/** The process's one door, made at its first use. */
const wireDoor = (): CommunicationDoor => door ?? buildWireDoor();

export const failsClosed = (): boolean => wireDoor().dispositionMode === 'FAIL_CLOSED';

/** Answers, changes and steps alike. Take the lease in the same synchronous step. */
export const judgeAtDoor = (request: GateRequest): CommitResult => deliverThroughGate(wireDoor(), request);

export const readControlDeliverySummary = () => readDeliveryJournal(readCommunicationState(wireDoor()));
