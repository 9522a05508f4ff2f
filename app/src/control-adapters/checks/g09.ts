// After a turn: did it run in circles?
import type { ExecutionTrace } from '../../control-core/reports/execution-trace.ts';
import { firstTier, structuralReasons } from './colours.ts';
import { createTraceCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ LOOP: 'CHECK-G09-LOOP-CONTROL' });

export const REASON = Object.freeze({
  SAME_STRATEGY: 'REASON-G09-SAME-STRATEGY-WITHOUT-RCA',
  SECOND_FAILURE: 'REASON-G09-SECOND-FAILURE-REQUIRES-RCA',
  BOUND_KNOWN: 'REASON-G09-ATTEMPT-BOUND-KNOWN',
  STRATEGY_CHANGED: 'REASON-G09-STRATEGY-CHANGED-FROM-RCA',
  BUDGET_EXHAUSTED: 'REASON-G09-LOOP-BUDGET-EXHAUSTED',
  CHECK_INCOMPLETE: 'REASON-G09-LOOP-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G09-LOOP-CHECK-UNKNOWN',
  FOREIGN_ACTION: 'REASON-G09-LOOP-FOREIGN-ACTION',
});

type Step = ExecutionTrace['steps'][number];
type Targets = readonly string[] | undefined;

const meet = (one: Targets, other: Targets): boolean => one?.some((ref) => other?.includes(ref)) ?? false;

/** Where the targets of either side are unknown, nothing proves the change unrelated. */
const reaches = (change: Targets, failure: Step): boolean =>
  !failure.targetRefs?.length || change === undefined || meet(change, failure.targetRefs);

const changesFiles = (step: Step): boolean => step.effectKind === 'CHANGES_FILES';

/** Also by another call: the file is changed, or the tests run, after all. */
const doesWorkOf = (step: Step, failure: Step): boolean =>
  step.callFingerprint === failure.callFingerprint ||
  (changesFiles(failure) && changesFiles(step) && meet(step.targetRefs, failure.targetRefs)) ||
  (failure.runClass !== undefined && [step.runClass, step.alsoRuns].includes(failure.runClass));

const isAttempt = (step: Step): boolean =>
  step.effectKind !== 'READ_ONLY' &&
  step.callEffect !== 'READ' &&
  (step.outcome === 'SUCCEEDED' || step.outcome === 'FAILED');

/** A mark counts the steps that came before its event. */
const markedBetween = (marks: readonly number[] | undefined, first: Step, last?: Step): boolean =>
  marks?.some((mark) => mark > first.stepIndex && mark <= (last?.stepIndex ?? Infinity)) ?? false;

function strategyFootprint(trace: ExecutionTrace) {
  const footprint = { repeated: false, resolved: false };
  const openFailures = new Map<string, { readonly step: Step; changed: boolean }>();
  const failureCounts = new Map<string, number>();
  /** By its call, the second failure of what has not worked since. What works in the end needs no cause in the answer. */
  const loops = new Map<string, Step>();
  const published = new Set(trace.publishedChanges);

  function applyChange(targets: Targets): void {
    for (const failure of openFailures.values()) failure.changed ||= reaches(targets, failure.step);
  }

  for (const step of trace.steps) {
    for (const change of published) {
      if (change.afterSteps > step.stepIndex) continue;
      published.delete(change);
      applyChange(change.targetRefs);
    }
    if (!isAttempt(step)) continue;

    const call = step.callFingerprint;
    const earlier = openFailures.get(call);
    if (step.outcome === 'SUCCEEDED') {
      for (const [failed, loop] of loops) if (doesWorkOf(step, loop)) loops.delete(failed);
      footprint.resolved ||= earlier?.changed === true;
      openFailures.delete(call);
      if (changesFiles(step)) applyChange(step.targetRefs);
      continue;
    }
    if (earlier && !earlier.changed && !markedBetween(trace.externalFactMarks, earlier.step, step))
      footprint.repeated = true;
    openFailures.set(call, { step, changed: false });
    const failures = (failureCounts.get(call) ?? 0) + 1;
    failureCounts.set(call, failures);
    if (failures > 1 && !loops.has(call)) loops.set(call, step);
  }
  const unanalysed = [...loops.values()].some((loop) => !markedBetween(trace.rootCauseMarks, loop));
  return { ...footprint, unanalysed };
}

const check = createTraceCheck({
  checkRef: CHECK_REFS.LOOP,
  outcomeKind: 'G09_RAW_CHECK_OUTCOME',
  receiptKind: 'G09_LOOP_INPUT_RECEIPT',
  codePrefix: 'G09',
  reasons: structuralReasons(REASON),
  readColours(trace, outcome) {
    const { repeated, unanalysed, resolved } = strategyFootprint(trace);
    const { callsMade, callLimit } = trace.attemptBudget;
    return firstTier(outcome, {
      RED: { [REASON.SAME_STRATEGY]: repeated },
      YELLOW: { [REASON.BUDGET_EXHAUSTED]: callsMade > callLimit, [REASON.SECOND_FAILURE]: unanalysed },
      GREEN: { [REASON.BOUND_KNOWN]: true, [REASON.STRATEGY_CHANGED]: resolved },
    });
  },
});

export const judgeLoopControl = check.judge;
