// Reads the facts that come with a request. Facts in a shape that can't be read are refused by name: taking
// them for absent is exactly what would leave a guard unjudged.
import { isRecord } from '../../shared/values.ts';
import { stepProtectionOf } from '../commands/step-evidence.ts';
import { refuseAdmission } from '../records/control-core-error.ts';
import { readAttemptSignals } from '../reports/attempt-report.ts';
import {
  MISSING as NO_DISPATCH_PROOF,
  readCommandDispatchSignals,
} from '../reports/command-dispatch-report.ts';
import { readDocumentMoveSignals } from '../reports/document-move-report.ts';
import { isAbsent } from '../reports/facts.ts';
import { readImpactSignals } from '../reports/impact-report.ts';
import { readIntentSignals } from '../reports/intent-report.ts';
import { readTaskCompletionSignals } from '../reports/task-completion-report.ts';
import { readTaskMutationSignals } from '../reports/task-mutation-report.ts';
import { readTaskStateSignals } from '../reports/task-state-report.ts';
import { readTurnDuplicateSignals } from '../reports/turn-duplicate-report.ts';
import { readTurnQualitySignals } from '../reports/turn-quality-report.ts';
import { readVerificationPlanSignals } from '../reports/verification-plan-report.ts';
import { COMMAND_DISPATCH_ROUTE_ID } from '../routes/service-routes.ts';
import type { EvidenceSlot } from './evidence-checks.ts';
import type { GateRequest } from './gate-types.ts';

const given = <Signals>(facts: unknown, read: (facts: unknown) => Signals): Signals | null =>
  isAbsent(facts) ? null : read(facts);

const isControlledCommand = (request: GateRequest) => request.routeBindingId === COMMAND_DISPATCH_ROUTE_ID;

function contextFactsOf({ contextFacts }: GateRequest): object | null {
  if (isAbsent(contextFacts) || isRecord(contextFacts)) return contextFacts ?? null;
  return refuseAdmission(
    'GATE_CONTEXT_FACTS_INVALID',
    'The context facts of a proposal must be one record when they are given.',
  );
}

function stepCommandOf(request: GateRequest): string | null {
  const { stepCommand } = request;
  // The workspace's own command has a prepared executor, not a line that is read from words.
  if (isControlledCommand(request) || isAbsent(stepCommand)) return null;
  if (typeof stepCommand !== 'string')
    refuseAdmission('GATE_STEP_COMMAND_INVALID', 'The command of a step must be a string when it is given.');
  stepProtectionOf(request);
  return stepCommand;
}

function commandDispatchFactsOf(request: GateRequest) {
  const facts = request.commandDispatchFacts;
  // On this route absent facts are evidence against the command, never a reason not to judge it.
  if (isControlledCommand(request)) return readCommandDispatchSignals(facts ?? NO_DISPATCH_PROOF);
  if (isAbsent(facts)) return null;
  return refuseAdmission(
    'GATE_COMMAND_DISPATCH_ROUTE_INVALID',
    'Prepared command facts require the application executor route.',
  );
}

function taskCompletionFactsOf(request: GateRequest) {
  // The claims are counted later, from the blueprint; the wire's own count is never taken.
  const words = given(request.taskCompletionFacts, (facts) =>
    readTaskCompletionSignals(isRecord(facts) ? { ...facts, completionClaims: 0 } : facts),
  );
  return typeof request.blueprintFor === 'function' ? words : null;
}

/** By slot: what its record will be minted from, or null. The first unreadable fact in this order is named. */
export const readWireFacts = (request: GateRequest) =>
  ({
    ATTEMPT_REPORT: given(request.attemptFacts, readAttemptSignals),
    CONTEXT_REPORT: contextFactsOf(request),
    TASK_MUTATION_REPORT: given(request.taskMutationFacts, readTaskMutationSignals),
    IMPACT_REPORT: given(request.impactFacts, readImpactSignals),
    COMMAND_DISPATCH_REPORT: commandDispatchFactsOf(request),
    EXECUTION_TRACE: request.executionTrace ?? null,
    // An empty message counts: a turn that only brought attachments still answers to its task.
    INTENT_REPORT: given(request.userText, readIntentSignals),
    // These two the gate mints itself.
    REDACTION_REPORT: true,
    RESPONSE_CANDIDATE: true,
    STEP_EFFECT_REPORT: stepCommandOf(request),
    TASK_COMPLETION_REPORT: taskCompletionFactsOf(request),
    TASK_STATE_REPORT: given(request.taskStateFacts, readTaskStateSignals),
    DOCUMENT_MOVE_REPORT: given(request.documentMoveFacts, readDocumentMoveSignals),
    TURN_DUPLICATE_REPORT: given(request.turnDuplicateFacts, readTurnDuplicateSignals),
    TURN_QUALITY_REPORT: given(request.turnQualityFacts, readTurnQualitySignals),
    VERIFICATION_PLAN_REPORT: given(request.verificationFacts, readVerificationPlanSignals),
  }) satisfies Record<EvidenceSlot, unknown>;

export type SlotFacts = ReturnType<typeof readWireFacts>;

/** Which slots this judgement can fill. */
export const evidenceAvailability = (facts: SlotFacts): Readonly<Record<string, boolean>> =>
  Object.freeze(Object.fromEntries(Object.entries(facts).map(([slot, read]) => [slot, read !== null])));
