/*
 * Puts every check in CHECK_BY_OUTCOME through the same cases: good evidence, input of the wrong
 * shape, and records that are missing, forged or foreign. CLEAN has a maker for each evidence slot
 * and JUDGES finds the judging function by name, so the table of checks alone decides what is
 * built and run. Single tests then fix what the table cannot show: which fault is named first,
 * what a throwing reading becomes, and how long a receipt lives.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { CHECK_BY_OUTCOME, type EvidenceSlot } from '../../control-core/gate/evidence-checks.ts';
import { releaseShadowLease } from '../../control-core/graph/snapshot-loader.ts';
import { deepFreezeExactJson } from '../../control-core/records/inert-record.ts';
import { testLease } from '../../control-core/testing/lease.ts';
import { CHECK_RUNNERS } from '../check-runners.ts';
import type { RawCheckOutcome } from './check-outcome.ts';
import { structuralReasons } from './colours.ts';
import { judgeAnswerBeforeMutation } from './g01-mutation.ts';
import { evaluateG07MutationCheck, CHECK_REFS as PROTECTION } from './g07-mutation.ts';
import { admitContextInput, CHECK_REFS, evaluateG10Check, REASON } from './g10.ts';
import * as evidence from './testing/evidence.ts';
import { judgedAnswer, judgingContext } from './testing/judging.ts';
import { shortRow } from './testing/rows.ts';
import { type Check, createContextCheck } from './trace-check-frame.ts';

const { ACTION } = evidence;
const NEXT_REVISION = { actionRevision: 2 };
/**
 * Made once for the module. The redaction maker describes this same candidate, so a check that
 * reads both finds them in agreement.
 */
const { candidate, redaction } = judgedAnswer(['An answer.']);
/**
 * The cast hides a name that neither runner table has; it would surface only as an undefined judge
 * inside the tests.
 */
const JUDGES = { ...CHECK_RUNNERS.traceRunner, ...CHECK_RUNNERS.redactionRunner } as Record<
  string,
  Check['judge']
>;

/**
 * The Record type makes the compiler demand a maker for each new slot. An empty argument gives a
 * record of ACTION, and NEXT_REVISION gives one that is properly sealed but belongs to another
 * revision.
 */
const CLEAN: Record<EvidenceSlot, (action: object) => object> = {
  ATTEMPT_REPORT: evidence.firstCall,
  CONTEXT_REPORT: evidence.edit,
  TASK_MUTATION_REPORT: evidence.linked,
  IMPACT_REPORT: evidence.impact,
  COMMAND_DISPATCH_REPORT: evidence.dispatch,
  EXECUTION_TRACE: (action) => evidence.trace([], {}, action),
  INTENT_REPORT: (action) => evidence.intent('Fix it.', action),
  REDACTION_REPORT: redaction,
  // Ignores the action, so it cannot yield a foreign record. That is why the loop over the slots
  // leaves this one after the null case.
  RESPONSE_CANDIDATE: () => candidate,
  STEP_EFFECT_REPORT: (action) => evidence.step('git status', 'NONE', {}, action),
  TASK_COMPLETION_REPORT: evidence.completion,
  TASK_STATE_REPORT: evidence.confirmedTask,
  DOCUMENT_MOVE_REPORT: evidence.move,
  TURN_DUPLICATE_REPORT: evidence.duplicates,
  TURN_QUALITY_REPORT: evidence.quality,
  VERIFICATION_PLAN_REPORT: evidence.plannedRun,
};

/** A record of the next revision that was rewritten to name this one: its schema holds, its hash does not. */
const forged = (record: object) => deepFreezeExactJson({ ...structuredClone(record), ...ACTION });

/**
 * The diagnostic code tells two failures apart: a thrown refusal leaves its code in the row, while
 * a record that fails its identity test leaves null.
 */
function expectIncomplete(row: RawCheckOutcome, diagnosticCode: unknown): void {
  expect(row).toMatchObject({
    decision: 'RED',
    completionState: 'INCOMPLETE',
    diagnosticCode,
    reasonCodes: [expect.stringMatching(/-CHECK-INCOMPLETE$/)],
  });
}

// Without this the faked clock of the last test would stay in place and expire the leases of
// whatever runs after it.
afterEach(() => vi.restoreAllMocks());

describe.each(Object.values(CHECK_BY_OUTCOME))('$checkId', ({ checkId, judge: name, inputs: slots }) => {
  const judge = JUDGES[name] as Check['judge'];
  // Has exactly the input keys that the check declares, plus the two action fields; one key more
  // or less is refused.
  const clean = {
    ...Object.fromEntries(Object.entries(slots).map(([key, slot]) => [key, CLEAN[slot]({})])),
    ...ACTION,
  };

  it('passes clean evidence, and only under a live lease', () => {
    const lease = testLease();
    const context = judgingContext({ lease });
    expect(judge(context, clean)).toMatchObject({ checkRef: checkId, decision: 'GREEN' });
    // The copy has equal fields and is still refused, because a context counts as the object it is
    // and not by its contents.
    expectIncomplete(judge({ ...context }, clean), 'G11_CONTEXT_INVALID');
    releaseShadowLease(lease);
    expectIncomplete(judge(context, clean), 'G11_CONTEXT_LEASE_INVALID');
  });

  it('is red for an input of another shape, and runs none of its code', () => {
    // One spy serves as the getter of actionRef and as the ownKeys trap of the proxy, so a single
    // assertion covers both ways of running the input's code.
    const getter = vi.fn();
    const computed = Object.defineProperty({ ...clean }, 'actionRef', { get: getter, enumerable: true });
    // ACTION lacks the records' keys and the fourth input has one key too many; both must fail
    // just like null and the array.
    for (const inputs of [
      null,
      [],
      ACTION,
      { ...clean, more: 1 },
      computed,
      new Proxy(clean, { ownKeys: getter }),
    ]) {
      expectIncomplete(
        judge(judgingContext(), inputs),
        expect.stringMatching(/^G\d\d\w*_INPUT_ADMISSION_DENIED$/),
      );
    }
    expect(getter).not.toHaveBeenCalled();
  });

  it('is red for each record that is missing, forged or of another revision', () => {
    const context = judgingContext();
    for (const [key, slot] of Object.entries(slots)) {
      const judgeWith = (record: unknown) => judge(context, { ...clean, [key]: record });
      expectIncomplete(judgeWith(null), 'ADMISSION_VALUE_SCHEMA_INVALID');
      if (slot === 'RESPONSE_CANDIDATE') continue;
      const foreign = CLEAN[slot](NEXT_REVISION);
      // The foreign record keeps its old hash when its action is rewritten, so it passes the
      // schema and fails its identity. Left as it is, it is a sound record of the wrong revision
      // and gives a finished red.
      expectIncomplete(judgeWith(forged(foreign)), null);
      expect(shortRow(judgeWith(foreign))).toMatch(/^RED \S*FOREIGN\S*$/);
    }
  });
});

it('names a forged record before a foreign one', () => {
  // The foreign report comes first and the forged task state last. The row is still the one for a
  // forgery, since all identities are tested before any ownership.
  const inputs = {
    report: evidence.edit(NEXT_REVISION),
    intent: evidence.intent('Fix it.'),
    taskState: forged(evidence.confirmedTask(NEXT_REVISION)),
    ...ACTION,
  };
  expectIncomplete(judgeAnswerBeforeMutation(judgingContext(), inputs), null);
});

it('turns a reading that throws into a red row', () => {
  const { judge } = createContextCheck({
    checkRef: 'CHECK',
    outcomeKind: 'KIND',
    receiptKind: 'RECEIPT',
    codePrefix: 'G10',
    reasons: structuralReasons(REASON),
    // A plain Error carries no code of its own, so the row shows the general UNEXPECTED_ERROR.
    readColours() {
      throw new Error('A fault in the reading.');
    },
  });
  expectIncomplete(judge(judgingContext(), { report: evidence.edit(), ...ACTION }), 'UNEXPECTED_ERROR');
});

describe('a receipt', () => {
  const ownRef = CHECK_REFS.CONTEXT_BEFORE_MUTATION;
  const admit = () => admitContextInput(judgingContext(), { ...ACTION, report: evidence.edit() });

  it('is spent once, by its own check under its own name', () => {
    const receipt = admit();
    // Asking under another name does not use the receipt up; the green row further down depends on
    // that.
    expect(evaluateG10Check('CHECK-OTHER', receipt)).toMatchObject({
      checkRef: 'CHECK-OTHER',
      decision: 'RED',
      completionState: 'INCOMPLETE',
      reasonCodes: [REASON.CHECK_UNKNOWN],
    });
    // Another check does not know this receipt, so it can neither read nor spend it.
    expectIncomplete(
      evaluateG07MutationCheck(PROTECTION.PROTECTED_BEFORE_MUTATION, receipt),
      'G07_MUTATION_INPUT_INVALID',
    );
    // A copy with the same fields is worthless, because receipts are looked up by object identity.
    expectIncomplete(evaluateG10Check(ownRef, { ...receipt }), 'G10_INPUT_INVALID');
    expect(evaluateG10Check(ownRef, receipt).decision).toBe('GREEN');
    expectIncomplete(evaluateG10Check(ownRef, receipt), 'G10_INPUT_INVALID');
  });

  it('does not outlive its lease', () => {
    const receipt = admit();
    // 301 seconds, written in the nanoseconds that process.hrtime.bigint returns. The receipt was
    // admitted under a live lease, so only the test at evaluation can refuse it.
    const later = process.hrtime.bigint() + 301_000_000_000n;
    vi.spyOn(process.hrtime, 'bigint').mockReturnValue(later);
    expectIncomplete(evaluateG10Check(ownRef, receipt), 'G11_CONTEXT_LEASE_EXPIRED');
  });
});
