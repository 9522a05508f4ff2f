// The judgement of an engine's answer, the same before it is shown and after. Route, lease and door are taken
// in one synchronous step, and nothing is thrown into the turn.
import { buildEngineClaimsBlueprint } from '../../../../control-adapters/claims/engine-claims-blueprint.ts';
import type { CommitResult } from '../../../../control-core/gate/gate-types.ts';
import type { ActionIdentity } from '../../../../control-core/reports/action-derived-ref.ts';
import { type ExecutionTrace, sealExecutionTrace } from '../../../../control-core/reports/execution-trace.ts';
import type { EvidenceLocator } from '../../../../control-core/truthfulness/evidence-supply.ts';
import { attempt, orElse } from '../../../core/attempt.ts';
import type { DeliveryFields } from '../control-delivery-journal.ts';
import { judgedFields, onlyAdvice } from '../control-delivery-record.ts';
import { answerWordAllowed, blockingFirst, type DoorScope, doorWordFor } from '../control-door-word.ts';
import { currentLease, errorCode } from '../control-graph-lease.ts';
import { readDisabledGuardIds } from '../control-guards.ts';
import { heldQuoteFor } from '../control-held-quote.ts';
import { actionRefFor, nextActionRevision } from './action-refs.ts';
import { type EngineAnswer, neighbours, type TurnLooks } from './answer-neighbours.ts';
import {
  claimRefs,
  failedChecks,
  failingElsewhere,
  falseSentences,
  rememberFalse,
  repeatedClaims,
  undoneClaims,
  unmadeClaims,
  unrunClaims,
} from './known-falsehoods.ts';
import { judgeAtDoor } from './wire-door.ts';

export type JudgedAnswer = Readonly<{
  result: CommitResult;
  /** The record of the decision, so far without what became of the bytes. */
  fields: DeliveryFields;
  trace: ExecutionTrace | null;
  looks: TurnLooks | undefined;
}>;

/** The door was never reached, or threw: `fields` name the reason and the code. */
export type NotJudged = Readonly<{ result: null; fields: DeliveryFields }>;

export const notJudged = (
  meta: DeliveryFields,
  journalReason: 'CONTROL_ROUTE_UNKNOWN' | 'CONTROL_GRAPH_UNAVAILABLE' | 'WIRE_FAILURE',
  cause: unknown,
): NotJudged => ({ result: null, fields: { ...meta, journalReason, wireErrorCode: errorCode(cause) } });

/** Tells a lease that can't be had from a failure of the step that uses it. */
export function underLease<Judged>(
  meta: DeliveryFields,
  judge: (lease: ReturnType<typeof currentLease>) => Judged,
): Judged | NotJudged {
  let lease: ReturnType<typeof currentLease> | undefined;
  try {
    lease = currentLease();
    return judge(lease);
  } catch (cause) {
    return notJudged(meta, lease ? 'WIRE_FAILURE' : 'CONTROL_GRAPH_UNAVAILABLE', cause);
  }
}

/** An answer and its revisions in one turn are one action, and share one word. */
const turnKeyOf = ({ providerId, requestId }: EngineAnswer) => `${providerId}:${requestId}`;

/** Such a held change is no proposal under a mere question, even if the agent gave it up. */
function recordedTurnOf({ executionTrace, isChangeSettled }: EngineAnswer) {
  if (!executionTrace || !orElse(() => isChangeSettled?.(), false)) return executionTrace;
  const steps = executionTrace.steps.map((step) =>
    step.outcome === 'HELD_BY_DOOR' ? ({ ...step, taskAuthorization: 'CONFIRMED_ACTION' } as const) : step,
  );
  return { ...executionTrace, steps };
}

function sealTurnTrace(action: ActionIdentity, answer: EngineAnswer, sure: readonly string[]) {
  try {
    const turn = recordedTurnOf(answer);
    if (!turn) return { trace: null, traceSealReason: null };
    const untouched = orElse(() => neighbours.untouchedFiles?.(answer.text, turn, answer), []);
    const others = [
      repeatedClaims,
      undoneClaims,
      unmadeClaims,
      unrunClaims,
      failingElsewhere,
      failedChecks,
    ].flatMap((read) => orElse(() => read(answer), []));
    const known = [...sure, ...others];
    const recorded = {
      ...turn,
      ...(untouched?.length && { untouchedFiles: untouched }),
      ...(known.length > 0 && { falseClaims: claimRefs(known) }),
    };
    return { trace: sealExecutionTrace({ ...action, recorded }), traceSealReason: null };
  } catch {
    return { trace: null, traceSealReason: 'REASON-G08-TRACE-NOT-SEALED' };
  }
}

function evidenceOf(trace: ExecutionTrace | null, { readTaskChanges }: EngineAnswer) {
  const count = orElse(() => readTaskChanges?.(), null);
  const taskChangeCount = Number.isSafeInteger(count) && Number(count) >= 0 ? count : null;
  const evidenceLocators: EvidenceLocator[] = [];
  if (trace)
    evidenceLocators.push({ supplierRef: 'SUPPLIER-EXECUTION-TRACE', locator: { traceRef: trace.traceRef } });
  if (taskChangeCount !== null)
    evidenceLocators.push({ supplierRef: 'SUPPLIER-TASK-HISTORY', locator: { scope: 'CURRENT_TASK' } });
  return { executionTrace: trace, evidenceLocators, taskChangeCount };
}

/** These turns have no hands, and must not take the changes of another turn of the same window. */
const PHASES_WITHOUT_CHANGES = ['SEARCH_FINAL', 'CHAT_STREAM'];

export function judgeAnswer(
  answer: EngineAnswer,
  phase: string,
  routeBindingId: string,
): JudgedAnswer | NotJudged {
  const { providerId, requestId, text } = answer;
  const disabledGuardIds = readDisabledGuardIds();
  const { actionRef, fallback } = actionRefFor(routeBindingId, requestId);
  const action = { actionRef, actionRevision: nextActionRevision(turnKeyOf(answer)) };
  const { isFalse, claims } = falseSentences(answer);
  const { trace, traceSealReason } = sealTurnTrace(action, answer, claims);
  const meta = {
    providerId,
    phase,
    requestId,
    routeBindingId,
    actionRef,
    actionRefFallback: fallback,
    traceHanded: trace !== null,
    traceSealReason,
    disabledGuardIds,
  };

  return underLease(meta, (lease): JudgedAnswer => {
    const looks = PHASES_WITHOUT_CHANGES.includes(phase)
      ? undefined
      : neighbours.turnLooks?.(providerId, answer.instanceId, text);
    const result = judgeAtDoor({
      lease,
      routeBindingId,
      rawText: text,
      ...action,
      ...evidenceOf(trace, answer),
      blueprintFor: (prepared) =>
        buildEngineClaimsBlueprint(prepared, {
          materialRevision: action.actionRevision,
          isFalse,
        }),
      disabledGuardIds,
      userText: typeof answer.userText === 'string' ? answer.userText : null,
      secretInSource: answer.secretInSource === true,
      // The agent programs' text is masked before it is shown; a provider's stream is judged as it was seen.
      sourceAlreadyDelivered: phase === 'CHAT_STREAM',
      taskCompletionFacts: neighbours.taskCompletionFactsOf?.(answer),
      turnDuplicateFacts: looks?.duplicateLook?.words,
      turnQualityFacts: looks?.qualityLook?.words,
    });
    attempt('[control] false claims', () => rememberFalse(answer, result.factualOutcome?.claimSpans));
    return { result, fields: judgedFields(result, meta), trace, looks };
  });
}

export const isHeldByVerdict = ({ packet, gateFailure }: CommitResult): boolean =>
  !gateFailure && packet?.verdict.commitDisposition === 'COMMIT_DENIED';

/** The word for a held answer, or null when it gets none. Asking spends the turn's one word. */
export function takeWordFor(
  scope: DoorScope,
  answer: EngineAnswer,
  { result, fields, trace, looks }: JudgedAnswer,
): string | null {
  if (!isHeldByVerdict(result) || onlyAdvice(result.packet) || !answerWordAllowed(turnKeyOf(answer)))
    return null;
  return doorWordFor(scope, blockingFirst(fields), false, {
    ...heldQuoteFor(answer.text, result.factualOutcome, trace),
    duplicates: looks?.duplicateLook?.names,
    quality: { ...looks?.qualityLook?.params, ...neighbours.partialReadParams?.(answer.partialReads) },
  });
}
