// What 28 of the checks share. A record is admitted under the live lease, must be what it says it is and must
// belong to the judged action; only then are its colours read. Whatever fails on the way is a red row.
import type { ActionIdentity } from '../../control-core/reports/action-derived-ref.ts';
import type { SchemaCapability } from '../../control-core/trust/schema-capability-state.ts';
import {
  assertG11ContextLease,
  type G11Context,
  getG11SchemaCapability,
} from '../../control-core/truthfulness/g11-context.ts';
import { type CheckInputs, readExactInputs, spendReceipt } from './check-inputs.ts';
import {
  diagnosticErrorCode,
  type OutcomeMaker,
  outcomeFactory,
  type RawCheckOutcome,
} from './check-outcome.ts';
import type { Colour } from './colours.ts';
import * as kinds from './record-kinds.ts';
import { type RecordKind, under } from './record-kinds.ts';

interface CheckNames {
  readonly checkRef: string;
  readonly outcomeKind: string;
  readonly receiptKind: string;
  /** What the codes of the frame's own refusals begin with. */
  readonly codePrefix: string;
  /**
   * Both go with INCOMPLETE rows: checkIncomplete when something failed on the way, checkUnknown
   * when the check was asked for under another name.
   */
  readonly reasons: { readonly checkIncomplete: string; readonly checkUnknown: string };
}

/**
 * What a receipt stands for. It is kept beside the receipt and not on it, so whoever holds the
 * receipt sees the action but not the records.
 */
interface Admitted<Records> {
  readonly context: G11Context;
  readonly records: Records;
  readonly action: ActionIdentity;
}

/**
 * admitInputs refuses by throwing, and what it returns comes back to evaluate later as
 * state.records. The two can lie apart in time, so evaluate gets everything it needs through that
 * state.
 */
interface CheckSpec<Records> extends CheckNames {
  readonly inputKeys: readonly string[];
  admitInputs(capability: SchemaCapability, inputs: CheckInputs): Records;
  evaluate(state: Admitted<Records>, outcome: OutcomeMaker): RawCheckOutcome;
}

/**
 * The tuple fixes how readColours is called: the records in the order of their kinds, then the
 * outcome maker as the last argument.
 */
interface RecordsSpec<Records extends readonly unknown[]> extends CheckNames {
  readonly reasons: CheckNames['reasons'] & { readonly foreignAction: string };
  readonly readColours: (...input: [...Records, outcome: Colour]) => RawCheckOutcome;
}

interface InputReceipt extends ActionIdentity {
  readonly receiptKind: string;
  readonly authorityPolicy: 'NO_ACTION_AUTHORITY';
}

export interface Check {
  /** Throws a coded refusal. */
  readonly admit: (context: G11Context, inputs: unknown) => InputReceipt;
  /** Spends the receipt. Never throws. */
  readonly evaluateCheck: (checkRef: string, receipt: InputReceipt) => RawCheckOutcome;
  /** Both in one call. Never throws. */
  readonly judge: (context: G11Context, inputs: unknown) => RawCheckOutcome;
}

/**
 * Builds one check around a private store of receipts. admit files the admitted state under a new
 * receipt, evaluateCheck takes it out and judges it, and judge does both. As the store belongs to
 * this closure, a receipt is of use only to the check that issued it.
 */
export function createCheck<Records>(spec: CheckSpec<Records>): Check {
  const { checkRef, codePrefix, reasons } = spec;
  const outcome = outcomeFactory(spec.outcomeKind);
  // Keyed by the receipt object, so an equal copy finds nothing. The weak keys let the state of a
  // receipt that is never evaluated be collected along with it.
  const admitted = new WeakMap<object, Admitted<Records>>();

  // Turns a throw into this check's own red row. Of the cause, only its diagnostic code survives.
  function orIncomplete(judgement: () => RawCheckOutcome): RawCheckOutcome {
    try {
      return judgement();
    } catch (cause) {
      return outcome(checkRef, 'RED', [reasons.checkIncomplete], 'INCOMPLETE', diagnosticErrorCode(cause));
    }
  }

  function admit(context: G11Context, given: unknown): InputReceipt {
    // The shape is settled before anything is read. From here on the values come from inputs and
    // not from given, whose getters or proxy traps must not run.
    const inputs = readExactInputs(given, spec.inputKeys, `${codePrefix}_INPUT_ADMISSION_DENIED`);
    const records = spec.admitInputs(getG11SchemaCapability(context), inputs);
    // The action's form needs no test: it is only ever compared with what the records say.
    const action = { actionRef: inputs.actionRef, actionRevision: inputs.actionRevision } as ActionIdentity;
    const receipt = Object.freeze({
      receiptKind: spec.receiptKind,
      ...action,
      authorityPolicy: 'NO_ACTION_AUTHORITY',
    } as const);
    // Reached only when no step above has thrown, so a receipt exists only for records that were
    // all admitted.
    admitted.set(receipt, { context, records, action });
    return receipt;
  }

  function evaluateCheck(askedRef: string, receipt: InputReceipt): RawCheckOutcome {
    // Compared before the receipt is touched, so a wrong name does not spend it. The row carries
    // the name that was asked for.
    if (askedRef !== checkRef) return outcome(askedRef, 'RED', [reasons.checkUnknown], 'INCOMPLETE');
    return orIncomplete(() => {
      // Spending comes before the lease test, so a receipt is used up even when the lease turns
      // out to have ended.
      const state = spendReceipt(admitted, receipt, `${codePrefix}_INPUT_INVALID`);
      // Evaluation can come long after admission, so a lease that was live then may have been
      // released or have expired since.
      assertG11ContextLease(state.context);
      return spec.evaluate(state, outcome);
    });
  }

  // admit throws, so it has to run inside the wrapper; evaluateCheck already guards itself.
  const judge: Check['judge'] = (context, inputs) =>
    orIncomplete(() => evaluateCheck(checkRef, admit(context, inputs)));
  return Object.freeze({ admit, evaluateCheck, judge });
}

/** A check over records of these kinds, which its reading receives in the same order. */
function createRecordsCheck<Records extends readonly unknown[]>(
  kindOfEach: { readonly [At in keyof Records]: RecordKind<Records[At]> },
  spec: RecordsSpec<NoInfer<Records>>,
): Check {
  const { checkRef, reasons } = spec;
  // Widened so that the loops can treat the kinds alike. The cast in admitInputs restores the
  // tuple type, which holds because the records are mapped in the order of this list.
  const list: readonly RecordKind<unknown>[] = kindOfEach;
  return createCheck({
    ...spec,
    inputKeys: [...list.map(({ key }) => key), 'actionRef', 'actionRevision'],
    admitInputs(capability, inputs) {
      // Stops at the first refusal, so the diagnostic code belongs to the earliest bad record in
      // the order of the kinds.
      for (const kind of list) kind.admit(capability, inputs[kind.key]);
      return list.map(({ key }) => inputs[key]) as unknown as Records;
    },
    evaluate({ records, action }, outcome) {
      // Identity goes first for all records: one whose hash does not recompute cannot be believed
      // about the action it names. Nothing is thrown, so the row has no diagnostic code.
      if (!list.every((kind, at) => kind.isItself(records[at])))
        return outcome(checkRef, 'RED', [reasons.checkIncomplete], 'INCOMPLETE');
      // This row is complete. The evidence is sound but speaks of another action or revision.
      if (!list.every((kind, at) => kind.belongsTo(records[at], action)))
        return outcome(checkRef, 'RED', [reasons.foreignAction]);
      // The check's name is filled in here, so a reading supplies just a colour and its reason
      // codes.
      return spec.readColours(...records, (decision, codes) => outcome(checkRef, decision, codes));
    },
  });
}

/**
 * Works in two steps so that the kinds fix the record types before the spec is checked against
 * them. For createMutationIntentCheck, readColours receives the context report, the intent, the
 * task state and then outcome.
 */
const checksOver =
  <Records extends readonly unknown[]>(...kindOfEach: { [At in keyof Records]: RecordKind<Records[At]> }) =>
  (spec: RecordsSpec<Records>): Check =>
    createRecordsCheck<Records>(kindOfEach, spec);

/**
 * These three would otherwise also claim the key 'report', which the main report holds in the
 * checks that combine them.
 */
const intent = under('intent', kinds.INTENT_REPORT);
const taskState = under('taskState', kinds.TASK_STATE_REPORT);
const verification = under('verification', kinds.VERIFICATION_PLAN_REPORT);

export const createTraceCheck = checksOver(kinds.EXECUTION_TRACE);
export const createContextCheck = checksOver(kinds.CONTEXT_REPORT);
export const createStepCheck = checksOver(kinds.STEP_EFFECT_REPORT);
export const createVerificationPlanCheck = checksOver(kinds.VERIFICATION_PLAN_REPORT);
export const createAttemptCheck = checksOver(kinds.ATTEMPT_REPORT);
export const createDocumentMoveCheck = checksOver(kinds.DOCUMENT_MOVE_REPORT);
export const createTaskCompletionCheck = checksOver(kinds.TASK_COMPLETION_REPORT);
export const createTaskMutationCheck = checksOver(kinds.TASK_MUTATION_REPORT);
export const createImpactCheck = checksOver(kinds.IMPACT_REPORT);
export const createTurnDuplicateCheck = checksOver(kinds.TURN_DUPLICATE_REPORT);
export const createTurnQualityCheck = checksOver(kinds.TURN_QUALITY_REPORT);
export const createCommandDispatchCheck = checksOver(kinds.COMMAND_DISPATCH_REPORT);
/**
 * The intent report keeps the key 'report' here, as the trace brings a key of its own. In the next
 * two checks it is the renamed intent.
 */
export const createAnswerIntentCheck = checksOver(kinds.INTENT_REPORT, kinds.EXECUTION_TRACE);
export const createMutationIntentCheck = checksOver(kinds.CONTEXT_REPORT, intent, taskState);
export const createStepIntentCheck = checksOver(kinds.STEP_EFFECT_REPORT, intent, taskState);
/**
 * Takes the run's verification plan in place of the intent, so its inputs are report, taskState,
 * verification and the two action fields.
 */
export const createScopeStepCheck = checksOver(kinds.STEP_EFFECT_REPORT, taskState, verification);
