/*
 * Seals small and maximal turns, then checks them against the schema and against the trace's own
 * proof of identity. The helpers build one valid turn, and each test changes only the members it
 * is about. Malformed turns must be refused while sealing, whereas altered traces are given to the
 * identity check, which must answer false. The last test computes the hashes anew, to show that
 * matching hashes alone prove nothing about the step rows.
 */
import { expect, test } from 'vitest';
import { HASH_PROFILE_IDS, hashWithProfile } from '../records/hash-profiles.ts';
import { testCapability } from '../testing/graph.ts';
import { assertExecutionTrace } from '../trust/schema-capability-state.ts';
import {
  MAX_CALL_LIMIT,
  MAX_CALLS_MADE,
  MAX_STEPS,
  MAX_TARGET_REFS,
  sealExecutionTrace,
  TRACE_RECORDERS,
  traceSelfIdentityIsValid,
} from './execution-trace.ts';

/**
 * Padding to 64 digits gives the length of a digest and makes text order follow number order:
 * digestOf(2) sorts before digestOf(10). The lists of target refs below depend on that order.
 */
const digestOf = (number: number) => String(number).padStart(64, '0');
const step = (more = {}) => ({
  toolRef: 'TOOL-READ-FILE',
  outcome: 'SUCCEEDED',
  callFingerprint: digestOf(1),
  ...more,
});
/**
 * The change replaces whole members and does not merge into them, so `scopeBoundary: {}` really
 * leaves an empty boundary.
 */
const seal = (change: object) =>
  sealExecutionTrace({
    actionRef: 'ACTION-1',
    actionRevision: 2,
    recorded: {
      steps: [],
      partialReadCount: 0,
      failedReadCount: 0,
      partialReadDisclosed: false,
      truncated: false,
      attemptBudget: { callLimit: 1, callsMade: 0 },
      scopeBoundary: { refusedOutsideScope: 0, performedOutsideScope: 0, unknownOutsideScope: 0 },
      ...change,
    },
  });

test('an empty turn seals, and what says nothing leaves no member', () => {
  const trace = seal({});
  assertExecutionTrace(testCapability(), trace);
  expect(trace).toMatchObject({ traceRef: 'TRACE-EXECUTION-1', traceCompleteness: 'COMPLETE' });
  // A false partialReadDisclosed and an unknownOutsideScope of 0 are dropped on minting, while the
  // other counts stay even at 0.
  expect({ ...trace.readCompleteness, ...trace.scopeBoundary }).toEqual({
    partialReadCount: 0,
    failedReadCount: 0,
    refusedOutsideScope: 0,
    performedOutsideScope: 0,
  });
});

test.each(Object.entries(TRACE_RECORDERS))(
  'every tool of %s and every bound fits the schema',
  (recorder, { toolRefs }) => {
    const targetRefs = Array.from({ length: MAX_TARGET_REFS }, (_, index) => digestOf(index));
    const marks = {
      targetRefs,
      callEffect: 'READ',
      runClass: 'BUILD',
      alsoRuns: 'TEST',
      sourceWord: 'OFFICIAL',
      taskAuthorization: 'CONFIRMED_ACTION',
    };
    // The index wraps around the catalog, so each tool gets its turn while all 512 places are
    // filled. The path is an extra member that minting doesn't copy. The marks run from 0 to 512,
    // one more than there are steps, and afterSteps is tried at both ends of the same range.
    const trace = seal({
      recorder,
      steps: Array.from({ length: MAX_STEPS }, (_, index) =>
        step({ toolRef: toolRefs[index % toolRefs.length], ...marks, path: '/p' }),
      ),
      truncated: true,
      partialReadDisclosed: true,
      attemptBudget: { callLimit: MAX_CALL_LIMIT, callsMade: MAX_CALLS_MADE },
      rootCauseMarks: Array.from({ length: MAX_STEPS + 1 }, (_, mark) => mark),
      publishedChanges: [{ afterSteps: 0 }, { afterSteps: MAX_STEPS, targetRefs }],
      untouchedFiles: targetRefs,
      falseClaims: targetRefs,
    });
    assertExecutionTrace(testCapability(), trace);
    expect(traceSelfIdentityIsValid(trace)).toBe(true);
    expect(trace.traceCompleteness).toBe('TRUNCATED_BY_STEP_LIMIT');
    // Sealing freezes deeply, so this holds only because the trace keeps copies of the caller's
    // lists.
    expect(Object.isFrozen(targetRefs)).toBe(false);
  },
);

// Each row breaks one rule of a turn that would otherwise seal. A null recorder is refused because
// the default stands in only for undefined, and 513 is one above the shared ceiling of 512.
test.each([
  { steps: [step({ toolRef: 'TOOL-ENGINE-READ' })] },
  { steps: [step({ outcome: 'DECLINED' })] },
  { steps: [step({ runClass: 'APP_LAUNCH' })] },
  { steps: [step({ targetRefs: [digestOf(2), digestOf(1)] })] },
  { steps: Array.from({ length: MAX_STEPS + 1 }, () => step()) },
  { recorder: null },
  { failedReadCount: 513 },
  { attemptBudget: { callLimit: 0, callsMade: 0 } },
  { scopeBoundary: {} },
])('a malformed turn is refused (%#)', (change) => {
  expect(() => seal(change)).toThrow(expect.objectContaining({ code: 'EXECUTION_TRACE_INPUT_INVALID' }));
});

test('a trace that was assembled is not proven, even with both hashes computed anew', () => {
  const trace = seal({ steps: [step(), step({ toolRef: 'TOOL-EDIT-FILE' })] });
  // The step hash has to be renewed first, because the trace hash covers it.
  const withSteps = (steps: readonly object[]) => {
    const forged = {
      ...trace,
      steps,
      stepSetHash: hashWithProfile(HASH_PROFILE_IDS.EXECUTION_STEP_SET, [], steps),
    };
    return {
      ...forged,
      traceHash: hashWithProfile(HASH_PROFILE_IDS.EXECUTION_TRACE, [trace.traceRef, 1], forged),
    };
  };
  // The control case: rebuilding with the same steps still holds, so the forgeries below fail
  // because of their rows and not because of the helper.
  expect(traceSelfIdentityIsValid(withSteps(trace.steps))).toBe(true);
  // Reversed rows carry the indexes 1 and 0 at places 0 and 1. One effect for all rows contradicts
  // the effect derived for the edit tool. The last two keep their rows: a changed revision no
  // longer matches the trace hash, and 7 is no digest at all.
  const forgeries = [
    withSteps(trace.steps.toReversed()),
    withSteps(trace.steps.map((each) => ({ ...each, effectKind: 'READ_ONLY' }))),
    { ...trace, actionRevision: 3 },
    { ...trace, traceHash: 7 },
  ];
  expect(forgeries.filter(traceSelfIdentityIsValid)).toEqual([]);
});
