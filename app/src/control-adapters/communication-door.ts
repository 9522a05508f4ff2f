// The single place to which an answer, a proposed change or a command line is handed. It wires the checks and
// the catalogues into the gate and adds no judgement of its own: a second opinion here would be a second door.
import type { CommitResult, GateDependencies, GateRequest } from '../control-core/gate/gate-types.ts';
import type { DispositionMode } from '../control-core/gate/record-types.ts';
import {
  createResponseCommitGate,
  judgeAndCommit,
  type ResponseCommitGate,
  readGateState,
} from '../control-core/gate/response-commit-gate.ts';
import { refuseAdmission } from '../control-core/records/control-core-error.ts';
import { getRouteBinding } from '../control-core/routes/route-catalog.ts';
import { CHECK_RUNNERS } from './check-runners.ts';
import { preparedText } from './prepared-text.ts';
import { listSinks, sinkRefsForTarget } from './sink-catalog.ts';

export {
  acknowledgeSink,
  type DeliveryLedger,
  openDeliveryLedger,
  readDeliveryLedger,
} from './delivery-ledger.ts';

/** A door that can't reach its control core holds the action: a broken core never means allowed. */
export const GATE_DISPOSITION_MODE: DispositionMode = 'FAIL_CLOSED';

export type CommunicationDoor = ResponseCommitGate;

export type DoorOptions = Pick<
  GateDependencies,
  'prepareContent' | 'examineContent' | 'readUserMessage' | 'log'
> &
  Readonly<{ dispositionMode?: DispositionMode }>;

export function createCommunicationDoor(options: DoorOptions): CommunicationDoor {
  const { prepareContent, examineContent, readUserMessage, dispositionMode, log } = { ...options };
  if (typeof prepareContent !== 'function')
    refuseAdmission(
      'COMMUNICATION_PREPARE_CONTENT_MISSING',
      'The delivery door requires content preparation.',
    );
  if (typeof examineContent !== 'function')
    refuseAdmission(
      'COMMUNICATION_EXAMINE_CONTENT_MISSING',
      'The delivery door requires redaction examination.',
    );
  return createResponseCommitGate({
    ...CHECK_RUNNERS,
    prepareContent: (rawText) => preparedText(rawText, prepareContent),
    examineContent,
    resolveRoute: getRouteBinding,
    resolveSinkRefs: sinkRefsForTarget,
    readUserMessage: typeof readUserMessage === 'function' ? readUserMessage : null,
    dispositionMode: typeof dispositionMode === 'string' ? dispositionMode : GATE_DISPOSITION_MODE,
    log,
  });
}

export const deliverThroughGate = (door: CommunicationDoor, request: GateRequest): CommitResult =>
  judgeAndCommit(door, request);

export const readCommunicationState = (door: CommunicationDoor) =>
  Object.freeze({ ...readGateState(door), knownSinkCount: listSinks().length });
