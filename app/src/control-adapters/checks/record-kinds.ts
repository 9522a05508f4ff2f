// The kinds of sealed evidence that the checks read, each with its pinned schema and its proof of identity.

import {
  type StepEffectReport,
  verifyStepEffectReportIdentity,
} from '../../control-core/commands/step-effect-report.ts';
import { type ActionIdentity, recordBelongsToAction } from '../../control-core/reports/action-derived-ref.ts';
import {
  type AttemptReport,
  verifyAttemptReportIdentity,
} from '../../control-core/reports/attempt-report.ts';
import {
  type CommandDispatchReport,
  verifyCommandDispatchReportIdentity,
} from '../../control-core/reports/command-dispatch-report.ts';
import {
  type ContextReport,
  verifyContextReportIdentity,
} from '../../control-core/reports/context-report.ts';
import {
  type DocumentMoveReport,
  verifyDocumentMoveReportIdentity,
} from '../../control-core/reports/document-move-report.ts';
import {
  type ExecutionTrace,
  traceBelongsToAction,
  traceSelfIdentityIsValid,
} from '../../control-core/reports/execution-trace.ts';
import { type ImpactReport, verifyImpactReportIdentity } from '../../control-core/reports/impact-report.ts';
import { type IntentReport, verifyIntentReportIdentity } from '../../control-core/reports/intent-report.ts';
import {
  type TaskCompletionReport,
  verifyTaskCompletionReportIdentity,
} from '../../control-core/reports/task-completion-report.ts';
import {
  type TaskMutationReport,
  verifyTaskMutationReportIdentity,
} from '../../control-core/reports/task-mutation-report.ts';
import {
  type TaskStateReport,
  verifyTaskStateReportIdentity,
} from '../../control-core/reports/task-state-report.ts';
import {
  type TurnDuplicateReport,
  verifyTurnDuplicateReportIdentity,
} from '../../control-core/reports/turn-duplicate-report.ts';
import {
  type TurnQualityReport,
  verifyTurnQualityReportIdentity,
} from '../../control-core/reports/turn-quality-report.ts';
import {
  type VerificationPlanReport,
  verifyVerificationPlanReportIdentity,
} from '../../control-core/reports/verification-plan-report.ts';
import {
  assertAttemptReport,
  assertCommandDispatchReport,
  assertContextReport,
  assertDocumentMoveReport,
  assertExecutionTrace,
  assertImpactReport,
  assertIntentReport,
  assertStepEffectReport,
  assertTaskCompletionReport,
  assertTaskMutationReport,
  assertTaskStateReport,
  assertTurnDuplicateReport,
  assertTurnQualityReport,
  assertVerificationPlanReport,
  type SchemaCapability,
} from '../../control-core/trust/schema-capability-state.ts';

/**
 * The frame runs the three tests in the order they are listed: admit on each record, then
 * isItself, then belongsTo. The last two take a value already typed as Sealed, so they may only
 * see what admit has let through. Because admit returns nothing, a kind can refuse a value only by
 * throwing.
 */
export interface RecordKind<Sealed> {
  /** Where the record stands in a check's input. */
  readonly key: string;
  /** Refuses a value that its pinned schema does not describe. */
  admit(capability: SchemaCapability, value: unknown): void;
  /** Whether the record is what it says it is: its words agree and its hash recomputes. */
  isItself(record: Sealed): boolean;
  /**
   * A false here leads to another row than a false from isItself. The frame reports a foreign
   * record as a finished red with the foreignAction reason, while a record that fails its own
   * identity leaves the check INCOMPLETE.
   */
  belongsTo(record: Sealed, action: ActionIdentity): boolean;
}

/**
 * Serves the kinds whose records carry the action's own fields, which the bound on Sealed demands
 * and recordBelongsToAction compares. They share the key 'report', so two of them in one check
 * would read the same input; the second has to be renamed with under.
 */
const reportKind = <Sealed extends ActionIdentity>(
  admit: RecordKind<Sealed>['admit'],
  isItself: RecordKind<Sealed>['isItself'],
): RecordKind<Sealed> => ({ key: 'report', admit, isItself, belongsTo: recordBelongsToAction });

/** The same kind under another key, where it stands beside a second report. */
export const under = <Sealed>(key: string, kind: RecordKind<Sealed>): RecordKind<Sealed> => ({
  ...kind,
  key,
});

/**
 * Written out because a trace has its own ownership test and its own key. Since the key is
 * 'trace', it can stand beside an unrenamed report, as it does in createAnswerIntentCheck.
 */
export const EXECUTION_TRACE: RecordKind<ExecutionTrace> = {
  key: 'trace',
  admit: assertExecutionTrace,
  isItself: traceSelfIdentityIsValid,
  belongsTo: traceBelongsToAction,
};
/**
 * The type argument becomes the type of the record that a check's readColours receives. The two
 * functions must belong to that same report: admit takes an unknown value, so the compiler does
 * not notice an assertion meant for another one.
 */
export const ATTEMPT_REPORT = reportKind<AttemptReport>(assertAttemptReport, verifyAttemptReportIdentity);
export const COMMAND_DISPATCH_REPORT = reportKind<CommandDispatchReport>(
  assertCommandDispatchReport,
  verifyCommandDispatchReportIdentity,
);
export const CONTEXT_REPORT = reportKind<ContextReport>(assertContextReport, verifyContextReportIdentity);
export const DOCUMENT_MOVE_REPORT = reportKind<DocumentMoveReport>(
  assertDocumentMoveReport,
  verifyDocumentMoveReportIdentity,
);
export const IMPACT_REPORT = reportKind<ImpactReport>(assertImpactReport, verifyImpactReportIdentity);
/**
 * Read under two keys: as 'report' in createAnswerIntentCheck, and as 'intent' where a context or
 * step report already holds 'report'.
 */
export const INTENT_REPORT = reportKind<IntentReport>(assertIntentReport, verifyIntentReportIdentity);
export const STEP_EFFECT_REPORT = reportKind<StepEffectReport>(
  assertStepEffectReport,
  verifyStepEffectReportIdentity,
);
export const TASK_COMPLETION_REPORT = reportKind<TaskCompletionReport>(
  assertTaskCompletionReport,
  verifyTaskCompletionReportIdentity,
);
export const TASK_MUTATION_REPORT = reportKind<TaskMutationReport>(
  assertTaskMutationReport,
  verifyTaskMutationReportIdentity,
);
/**
 * The checks of the frame read this kind under the key 'taskState', beside the report that the
 * check is mainly about.
 */
export const TASK_STATE_REPORT = reportKind<TaskStateReport>(
  assertTaskStateReport,
  verifyTaskStateReportIdentity,
);
export const TURN_DUPLICATE_REPORT = reportKind<TurnDuplicateReport>(
  assertTurnDuplicateReport,
  verifyTurnDuplicateReportIdentity,
);
export const TURN_QUALITY_REPORT = reportKind<TurnQualityReport>(
  assertTurnQualityReport,
  verifyTurnQualityReportIdentity,
);
/**
 * Stands alone as 'report' in createVerificationPlanCheck and as 'verification' in
 * createScopeStepCheck. Admission and identity proof are the same in both, because under replaces
 * nothing but the key.
 */
export const VERIFICATION_PLAN_REPORT = reportKind<VerificationPlanReport>(
  assertVerificationPlanReport,
  verifyVerificationPlanReportIdentity,
);
