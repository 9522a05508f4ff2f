// What one turn did, step by step. Order, effects, identity and hashes are written here, never by the recorder.
import { HASH_PROFILE_IDS, hashWithProfile, verifyHashWithProfile } from '../records/hash-profiles.ts';
import { deepFreezeExactJson, isRecord, isRevision } from '../records/inert-record.ts';
import { derivedRefForAction, recordBelongsToAction } from './action-derived-ref.ts';
import { isCount, MAX_STEPS } from './counts.ts';
import { isBoolean, isDigest, listOf, oneOf, orAbsent, recordWith, refuseInput } from './facts.ts';
import {
  type ExecutionTrace,
  hasTurnMarks,
  isAttemptBudget,
  isRecordedStep,
  isScopeBoundary,
  type RecordedStep,
  type RecordedTurn,
} from './trace-shapes.ts';
import { effectKindForTool, TRACE_RECORDERS } from './trace-tools.ts';

export { isCount, MAX_STEPS } from './counts.ts';
export type {
  ExecutionTrace,
  PublishedChange,
  RecordedStep,
  RecordedTurn,
  RunMark,
  StepOutcome,
  TraceStep,
} from './trace-shapes.ts';
export {
  isTargetRefList,
  MAX_CALL_LIMIT,
  MAX_CALLS_MADE,
  MAX_TARGET_REFS,
  RUN_MARKS,
  STEP_OUTCOMES,
} from './trace-shapes.ts';
export * from './trace-tools.ts';

const KIND = 'EXECUTION_TRACE';
/**
 * These values are written into each trace and compared one by one when it is verified, so
 * changing one makes traces sealed earlier fail. The revision also goes into the identity under
 * which the trace is hashed.
 */
const CONSTANTS = {
  schemaVersion: '1',
  kind: KIND,
  traceRevision: 1,
  producerKind: 'ENGINE',
  traceHashProfile: 'VARNOLT:EXECUTION_TRACE:1',
  authorityPolicy: 'NO_ACTION_AUTHORITY',
} as const;

const isStepList = listOf(isRecordedStep, MAX_STEPS);
/**
 * The words must be keys of TRACE_RECORDERS, because a word that passes is used directly to look
 * up its catalog.
 */
const isRecorderKind = oneOf(['TOOL_RUNNER', 'STREAM_OBSERVER']);
/**
 * The same test serves two shapes: the flat turn of the recorder and the readCompleteness member
 * of a sealed trace. The disclosure may be absent because minting leaves out a false one.
 */
const hasReadCounts = recordWith({
  partialReadCount: isCount,
  failedReadCount: isCount,
  partialReadDisclosed: orAbsent(isBoolean),
});

/**
 * The result is null when no reference can be derived, and both sealing and verifying treat that
 * as a failure. ACTION-1 gives TRACE-EXECUTION-1.
 */
export const traceRefForAction = (actionRef: unknown) => derivedRefForAction('TRACE-EXECUTION-', actionRef);
export const traceBelongsToAction = recordBelongsToAction;

/**
 * Checks the turn from its steps outwards and returns the same object, not a copy. The copying
 * happens in mintTurn, so nothing may change the turn between the two.
 */
function readRecordedTurn(recorded: Readonly<Record<string, unknown>>): RecordedTurn {
  const { steps, recorder = 'TOOL_RUNNER' } = recorded;
  if (!isStepList(steps)) {
    const message =
      'A recorded turn is a bounded list of steps, each with a known tool, an outcome and a fingerprint.';
    refuseInput(KIND, message, { maxSteps: MAX_STEPS });
  }
  // The kind of recorder is tested first, since the catalog can't be looked up without it. A tool
  // known to one recorder is still refused in a turn of another whose catalog lacks it.
  if (
    !isRecorderKind(recorder) ||
    !steps.every((step) => TRACE_RECORDERS[recorder].toolRefs.includes(step.toolRef))
  ) {
    refuseInput(
      KIND,
      "A recorded turn names one recorder, and every step names a tool of that recorder's catalog.",
    );
  }
  // The mark test receives the whole turn, as it does a whole trace during verification, so both
  // are held to the same rule.
  if (!(isBoolean(recorded.truncated) && hasReadCounts(recorded) && hasTurnMarks(recorded))) {
    refuseInput(KIND, 'A recorded turn carries two counts of reads, its marks and whether it was truncated.');
  }
  if (!isAttemptBudget(recorded.attemptBudget)) {
    refuseInput(KIND, 'A recorded turn carries one attempt budget: a call limit and the calls made.');
  }
  if (!isScopeBoundary(recorded.scopeBoundary)) {
    refuseInput(
      KIND,
      'A recorded turn carries one scope boundary: two counts of targets outside the approved scope.',
    );
  }
  return recorded as unknown as RecordedTurn;
}

/** Exact JSON has no `undefined`: a member without a value is left out. */
const present = (record: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined));

/**
 * Members are named one by one, so whatever else the recorder put on a step stays out of the
 * trace. The index comes from the place in the list and the effect from the tool, so a recorder
 * can't state either. Lists are copied because the finished trace is frozen deeply; runRefs holds
 * lists within a list, so its inner lists are copied too.
 */
const mintStep = (step: RecordedStep, stepIndex: number) =>
  present({
    stepIndex,
    toolRef: step.toolRef,
    effectKind: effectKindForTool(step.toolRef),
    outcome: step.outcome,
    callFingerprint: step.callFingerprint,
    taskAuthorization: step.taskAuthorization,
    targetRefs: step.targetRefs?.slice(),
    callEffect: step.callEffect,
    runClass: step.runClass,
    alsoRuns: step.alsoRuns,
    sourceWord: step.sourceWord,
    leftDeeds: step.leftDeeds?.slice(),
    operandRefs: step.operandRefs?.slice(),
    runRefs: step.runRefs?.map((names) => names.slice()),
  });

function mintTurn(turn: RecordedTurn) {
  // The default is needed again here, because readRecordedTurn applies it to a local name and
  // doesn't write it into the turn.
  const { recorderRef, toolAuthority } = TRACE_RECORDERS[turn.recorder ?? 'TOOL_RUNNER'];
  // The rows are minted before hashing, so the step hash covers the derived indexes and effects,
  // which are what verification sees.
  const steps = turn.steps.map(mintStep);
  // `|| undefined` turns false or 0 into an absent member, which present then removes. It is used
  // only for the disclosure and the unknown count; a plain count of 0 stays in the record and is
  // hashed with it.
  return present({
    recorderRef,
    toolAuthority,
    steps,
    stepSetHash: hashWithProfile(HASH_PROFILE_IDS.EXECUTION_STEP_SET, [], steps),
    readCompleteness: present({
      partialReadCount: turn.partialReadCount,
      failedReadCount: turn.failedReadCount,
      partialReadDisclosed: turn.partialReadDisclosed || undefined,
    }),
    attemptBudget: { callLimit: turn.attemptBudget.callLimit, callsMade: turn.attemptBudget.callsMade },
    rootCauseMarks: turn.rootCauseMarks?.slice(),
    externalFactMarks: turn.externalFactMarks?.slice(),
    publishedChanges: turn.publishedChanges?.map(({ afterSteps, targetRefs }) =>
      present({ afterSteps, targetRefs: targetRefs?.slice() }),
    ),
    untouchedFiles: turn.untouchedFiles?.slice(),
    falseClaims: turn.falseClaims?.slice(),
    scopeBoundary: present({
      refusedOutsideScope: turn.scopeBoundary.refusedOutsideScope,
      performedOutsideScope: turn.scopeBoundary.performedOutsideScope,
      unknownOutsideScope: turn.scopeBoundary.unknownOutsideScope || undefined,
    }),
    traceCompleteness: turn.truncated ? 'TRUNCATED_BY_STEP_LIMIT' : 'COMPLETE',
  });
}

/** Seals `recorded` (a `RecordedTurn`) to the action named by `actionRef` and `actionRevision`. */
export function sealExecutionTrace(input: unknown): ExecutionTrace {
  if (!isRecord(input) || !isRecord(input.recorded)) {
    refuseInput(KIND, 'Minting a trace requires one action and one recorded turn.');
  }
  const { actionRef, actionRevision } = input;
  const traceRef = traceRefForAction(actionRef);
  // Both halves of the identity are needed before anything is hashed: a reference that can be
  // derived and a valid revision.
  if (traceRef === null || !isRevision(actionRevision)) {
    refuseInput(KIND, 'A trace belongs to one exact action identity.');
  }
  // The turn is checked before it is minted, so a malformed one is refused before any hash is
  // computed.
  const trace = {
    ...CONSTANTS,
    traceRef,
    actionRef,
    actionRevision,
    ...mintTurn(readRecordedTurn(input.recorded)),
  };
  // The record is hashed while it has no traceHash yet, since a hash can't cover itself. It does
  // cover stepSetHash, which ties the rows to the action.
  const traceHash = hashWithProfile(HASH_PROFILE_IDS.EXECUTION_TRACE, [traceRef, trace.traceRevision], trace);
  return deepFreezeExactJson({ ...trace, traceHash }, 'EXECUTION_TRACE_NOT_EXACT_JSON') as ExecutionTrace;
}

/**
 * Repeats the derivations of sealing on a finished record and compares the results. The steps hold
 * only if the reference, the recorder, the constants, each row and both hashes do.
 */
function holdsTraceIdentity(trace: Readonly<Record<string, unknown>>): boolean {
  const { steps, stepSetHash, traceHash } = trace;
  const traceRef = traceRefForAction(trace.actionRef);
  // Both members must match the same row. A recorderRef of one recorder beside a toolAuthority
  // that only another has finds nothing, and the trace fails.
  const recorder = Object.values(TRACE_RECORDERS).find(
    (row) => row.recorderRef === trace.recorderRef && row.toolAuthority === trace.toolAuthority,
  );
  // A gap or a repeat in the numbers means that the record was assembled, not recorded.
  const standsAt = (
    step: { toolRef: RecordedStep['toolRef']; stepIndex?: unknown; effectKind?: unknown },
    index: number,
  ) =>
    step.stepIndex === index &&
    step.effectKind === effectKindForTool(step.toolRef) &&
    recorder?.toolRefs.includes(step.toolRef);
  // The order matters: isStepList comes before the rows are walked, and isDigest before each
  // comparison of hashes, so later tests meet only values of the right shape. The costly hashing
  // comes last. The hash of the whole trace also covers members without a test of their own here,
  // such as actionRevision.
  return (
    recorder !== undefined &&
    Object.entries(CONSTANTS).every(([name, value]) => trace[name] === value) &&
    traceRef !== null &&
    trace.traceRef === traceRef &&
    hasReadCounts(trace.readCompleteness) &&
    isAttemptBudget(trace.attemptBudget) &&
    isScopeBoundary(trace.scopeBoundary) &&
    hasTurnMarks(trace) &&
    isStepList(steps) &&
    steps.every(standsAt) &&
    isDigest(stepSetHash) &&
    verifyHashWithProfile(HASH_PROFILE_IDS.EXECUTION_STEP_SET, [], steps, stepSetHash) &&
    isDigest(traceHash) &&
    verifyHashWithProfile(
      HASH_PROFILE_IDS.EXECUTION_TRACE,
      [traceRef, CONSTANTS.traceRevision],
      trace,
      traceHash,
    )
  );
}

/** Derives every step row and both hashes again: no member is trusted because another agrees. Never raises. */
export function traceSelfIdentityIsValid(trace: unknown): trace is ExecutionTrace {
  // Any value may be passed in, and reading or hashing it can throw. A record that can't be
  // examined counts as not proven, so callers need no handling of their own.
  try {
    return isRecord(trace) && holdsTraceIdentity(trace);
  } catch {
    return false;
  }
}
