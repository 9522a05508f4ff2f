// The one line that the workspace adds beside a final answer: how far the confirmed task is.

import {
  buildTaskStatus,
  OPERATION,
  ROUTE,
} from '../../../../control-adapters/claims/task-status-blueprint.ts';
import { mintShadowOperationReceipt } from '../../../../control-core/graph/snapshot-loader.ts';
import { orElse } from '../../../core/attempt.ts';
import { uiLang } from '../../../core/i18n.ts';
import {
  actionRefFor,
  type DeliveryRecord,
  deliverApplicationStatus,
  nextActionRevision,
  remember,
} from '../../control/control-delivery-runtime.ts';
import { currentLease, errorCode } from '../../control/control-graph-lease.ts';
import { readDisabledGuardIds } from '../../control/control-guards.ts';
import { observeControlShadowRoute } from '../../control/control-shadow-runtime.ts';
import { fail, hash } from '../contract/task-contract.ts';
import type { TaskAssessment } from '../proof/task-result.ts';
import type { TaskSession } from './task-session.ts';

const WHOLE_TASK = { claim: 'TASK_COMPLETE', requirementIds: [] };

/** Hands one event to the agent's window, and says whether it went out. */
export type StatusSend = (
  event:
    | { readonly type: 'note'; readonly text: string; readonly aside?: true }
    | { readonly type: 'undone'; readonly files: readonly string[]; readonly missing?: readonly string[] },
) => boolean;
export type StatusToken = object;

interface StatusAddress {
  readonly session: TaskSession | null | undefined;
  readonly providerId: string;
  readonly requestId: string;
  readonly send: StatusSend;
  isAlive(): boolean;
}

interface Captured {
  readonly session: TaskSession;
  readonly isAccepted: boolean;
  readonly acceptedBefore: number;
  assessment(): TaskAssessment;
}
const captured = new WeakMap<StatusToken, Captured>();

function statusFields(assessment: TaskAssessment, { isAccepted, acceptedBefore }: Captured) {
  const { claim, freeTextVerified, scope, reasons, requirementIds, supported } = assessment;
  if (claim !== 'TASK_COMPLETE' || freeTextVerified || scope !== 'DECLARED_REQUIREMENTS_ONLY')
    fail('TASK_STATUS_ASSESSMENT_INVALID');
  const isUnknown =
    reasons.includes('EVIDENCE_UNAVAILABLE') || reasons.includes('ACTION_RECORDING_INCOMPLETE');
  const isDoneBefore = reasons.length > 0 && reasons.every((reason) => reason === 'SOURCE_UNCONFIRMED');
  const known = supported || isDoneBefore ? 'EVIDENCED' : 'OPEN';
  // Unless the newest message led to its acceptance, its line would stand under an answer on something else.
  const hasPlan = !reasons.includes('PLAN_UNCONFIRMED') && (!isDoneBefore || isAccepted);
  const state = !hasPlan ? 'NO_PLAN' : isUnknown ? 'UNKNOWN' : known;
  const openCount = assessment.unsupportedRequirementIds.length - acceptedBefore;
  return Object.freeze({
    requirementCount: requirementIds.length,
    evidencedCount: state === known ? requirementIds.length - openCount : 0,
    blockedCount: state === known ? assessment.blockedRequirementIds.length : 0,
    state,
  });
}

/** Agents ask for no acceptance of what the studio shows anyway. Where nothing else is open, a line would only alarm. */
function isOnShow(session: TaskSession): boolean {
  if (!session.isAllShown()) return false;
  const { acceptanceState, checkState } = session.completionState();
  return acceptanceState === 'MISSING' && ['NOT_REQUIRED', 'PASSED'].includes(checkState);
}

const isAccepted = (session: TaskSession): boolean => session.resultState() === 'ACCEPTED';

/** Only a turn that worked on the task of its own message gets a line: any other would tell of an older task. */
const hasStatus = (session: TaskSession | null | undefined): session is TaskSession =>
  session?.actedThisTurn() === true &&
  session.resultState() !== 'LEFT' &&
  (isAccepted(session) || orElse(session.holdsMessage, true)) &&
  !orElse(session.messageTask, true) &&
  !orElse(session.messageDeclined, false) &&
  !orElse(session.isCalledOff, false) &&
  !orElse(session.isRestAccepted, false) &&
  !orElse(() => isOnShow(session), false);

/** Keeps a failure for the moment of delivery, where it is journalled. */
const failing = (error: unknown) => (): never => {
  throw error;
};

/** An engine may close its session before it knows that the answer ends the turn. The token dies with this step. */
export function captureTaskStatus(session: TaskSession | null | undefined): StatusToken | null {
  if (!hasStatus(session)) return null;
  const token = Object.freeze({});
  const acceptedBefore = orElse(session.acceptedBefore, 0);
  const held = { session, isAccepted: isAccepted(session), acceptedBefore };
  try {
    const assessment = session.assessResultSync(WHOLE_TASK);
    captured.set(token, { ...held, assessment: () => assessment });
  } catch (error) {
    captured.set(token, { ...held, assessment: failing(error) });
  }
  queueMicrotask(() => captured.delete(token));
  return token;
}

export function reportCapturedTaskStatus(
  token: StatusToken | null,
  address: StatusAddress,
): DeliveryRecord | null {
  const held = token && captured.get(token);
  if (!held || held.session !== address.session) return null;
  captured.delete(token);
  return deliver(address, held);
}

/** The line passes the answer door like any answer; its evidence is a receipt of its own five fields. Never throws. */
function deliver(
  { providerId, requestId, send, isAlive }: StatusAddress,
  held: Captured,
): DeliveryRecord | null {
  const meta = { providerId, requestId, phase: 'TASK_STATUS', routeBindingId: ROUTE } as const;
  try {
    if (!isAlive()) return null;
    const assessment = held.assessment();
    const fields = statusFields(assessment, held);
    if (fields.state === 'NO_PLAN') return null;
    const identity = hash([providerId, requestId, assessment.taskId, assessment.contractHash]);
    const { actionRef, fallback: actionRefFallback } = actionRefFor(ROUTE, identity);
    const actionRevision = nextActionRevision(`task-status:${identity}`);
    const lease = currentLease();
    const disabledGuardIds = readDisabledGuardIds();
    const receipt = mintShadowOperationReceipt(lease, {
      actionRef,
      actionRevision,
      operationRef: OPERATION,
      fields,
    });
    const { text, blueprint } = buildTaskStatus(
      fields,
      `G11-MATERIAL-TASK-${identity.toUpperCase()}`,
      actionRevision,
      uiLang(),
    );
    const request = {
      ...{
        lease,
        routeBindingId: ROUTE,
        rawText: text,
        actionRef,
        actionRevision,
        disabledGuardIds,
        blueprint,
      },
      evidenceLocators: [{ supplierRef: 'SUPPLIER-CODE-OWNED-RECEIPT', locator: receipt } as const],
      blueprintFor: () => blueprint,
    };
    const record = deliverApplicationStatus(request, (event) => isAlive() && send(event), {
      ...meta,
      actionRef,
      actionRefFallback,
      disabledGuardIds,
    });
    observeControlShadowRoute(ROUTE, record?.handoff === 'HANDED_TO_LIVE_WINDOW' ? 'DELIVERED' : 'ERROR');
    return record;
  } catch (error) {
    remember({
      ...meta,
      journalReason: 'WIRE_FAILURE',
      handoff: 'NOT_HANDED',
      wireErrorCode: errorCode(error),
    });
    return null;
  }
}
