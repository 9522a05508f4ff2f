/*
 * Runs every report kind in one table through the same three checks: sealing, refusal of bad
 * facts, and detection of forgeries. A row brings its own seal, verify and schema functions, one
 * set of valid facts, and small changes that are laid over those facts one at a time. The tests
 * after the table cover what it can't show: how references are derived from an action, how the
 * state of a call is worked out from counts, and how many task states agree. The rows share a few
 * constants, so altering one of these shifts the starting point of several kinds.
 */
import { describe, expect, test } from 'vitest';
import { hashWithProfile } from '../records/hash-profiles.ts';
import { testCapability } from '../testing/graph.ts';
import * as schemas from '../trust/schema-capability-state.ts';
import { derivedRefForAction, recordBelongsToAction } from './action-derived-ref.ts';
import * as attempt from './attempt-report.ts';
import * as dispatch from './command-dispatch-report.ts';
import * as move from './document-move-report.ts';
import * as impact from './impact-report.ts';
import * as intent from './intent-report.ts';
import * as redaction from './redaction-report.ts';
import * as completion from './task-completion-report.ts';
import * as mutation from './task-mutation-report.ts';
import * as taskState from './task-state-report.ts';
import * as duplicate from './turn-duplicate-report.ts';
import * as quality from './turn-quality-report.ts';
import * as plan from './verification-plan-report.ts';

/**
 * The identity that the table's reports are sealed to. The suffix `7F-2` shows that digits and
 * single hyphens are allowed within a reference.
 */
const action = { actionRef: 'ACTION-7F-2', actionRevision: 3 };
/**
 * 64 lowercase hex characters, the form that `isDigest` accepts. The dispatch row shows that the
 * same digest in upper case is refused.
 */
const digest = 'ab'.repeat(32);
/**
 * Turns a list of names parted by single spaces into an object of zeros: `zeros('a b')` gives `{
 * a: 0, b: 0 }`. A doubled space would add a field with an empty name.
 */
const zeros = (names: string) => Object.fromEntries(names.split(' ').map((name) => [name, 0]));
/**
 * The counts have to fit each other: 2 earlier attempts lie within 5 steps, and 1 earlier failure
 * lies within the 2 failures of the turn. The derivation test further down breaks these relations
 * one by one.
 */
const turn = {
  priorAttempts: 2,
  priorFailures: 1,
  stepsInTurn: 5,
  failuresInTurn: 2,
  rootCauseState: 'WRITTEN',
  budgetState: 'WITHIN',
};
/**
 * Since `turn` has an earlier failure, the reader also demands the number of changes made since
 * then. `turn` alone is read only where `priorFailures` is set to 0.
 */
const repeat = { ...turn, changesSinceLastFailure: 1 };

/** Facts that seal; changes of them that still do; changes that are refused. */
const KINDS = [
  {
    kind: 'INTENT_REPORT',
    codec: [intent.sealIntentReport, intent.verifyIntentReportIdentity, schemas.assertIntentReport],
    facts: intent.readIntentSignals('Fix it, will you?'),
    accepted: [{ messageByteLength: 8_388_608, orderWords: 8_388_608 }],
    refused: [{ orderWords: 18 }, { messageByteLength: 8_388_609 }, { sendWords: '1' }],
  },
  {
    kind: 'REDACTION_REPORT',
    codec: [
      redaction.sealRedactionReport,
      redaction.verifyRedactionReportIdentity,
      schemas.assertRedactionReport,
    ],
    facts: {
      contentRef: `CONTENT-SHA256-${digest}`,
      contentHash: digest,
      sourceByteLength: 9,
      deliveredByteLength: 0,
      secretFoundInSource: true,
      secretSurvivedInDelivery: false,
    },
    accepted: [{ deliveredByteLength: 8_388_608 }],
    refused: [{ contentHash: 'cd'.repeat(32) }, { sourceByteLength: 8_388_609 }, { secretFoundInSource: 1 }],
  },
  {
    kind: 'ATTEMPT_REPORT',
    codec: [attempt.sealAttemptReport, attempt.verifyAttemptReportIdentity, schemas.assertAttemptReport],
    facts: attempt.readAttemptSignals(repeat),
    accepted: [
      attempt.readAttemptSignals({ ...turn, priorFailures: 0, stepsInTurn: 512 }),
      { budgetState: 'SUMMARY_READ', callEffect: 'READ' },
    ],
    refused: [
      { callState: 'FIRST_CALL' },
      { changesSinceLastFailure: null },
      { changesSinceLastFailure: 6 },
      { budgetState: 'SUMMARY_READ' },
      { stepsInTurn: 513 },
    ],
  },
  {
    kind: 'TASK_STATE_REPORT',
    codec: [
      taskState.sealTaskStateReport,
      taskState.verifyTaskStateReportIdentity,
      schemas.assertTaskStateReport,
    ],
    facts: { taskState: 'CONFIRMED', approvalState: 'CURRENT', scopeState: 'EXCLUDED', phaseState: 'ACTIVE' },
    accepted: [{ taskState: 'UNCONFIRMED', approvalState: 'REVOKED', phaseState: 'INACTIVE' }],
    refused: [{ taskState: 'UNCONFIRMED' }, { phaseState: 'INACTIVE' }, { scopeState: 'NO_TASK' }],
  },
  {
    kind: 'DOCUMENT_MOVE_REPORT',
    codec: [
      move.sealDocumentMoveReport,
      move.verifyDocumentMoveReportIdentity,
      schemas.assertDocumentMoveReport,
    ],
    facts: {
      ...zeros('unindexedArchives unplacedMoves danglingLinks readsInTurn'),
      moves: 3,
      deletions: 1,
      archiveMoves: 1,
      misplacedMoves: 1,
      linkScanState: 'SCAN_LIMIT',
    },
    accepted: [{ unindexedArchives: 1, danglingLinks: 512 }],
    refused: [
      { deletions: 2 },
      { unindexedArchives: 2 },
      zeros('moves deletions archiveMoves misplacedMoves'),
      { linkScanState: 'NOT_APPLICABLE' },
    ],
  },
  {
    kind: 'COMMAND_DISPATCH_REPORT',
    codec: [
      dispatch.sealCommandDispatchReport,
      dispatch.verifyCommandDispatchReportIdentity,
      schemas.assertCommandDispatchReport,
    ],
    facts: {
      ...dispatch.MISSING,
      commandHash: digest,
      policyHash: digest,
      preparedBroker: true,
      workingCopyOnly: true,
      nothingPublished: true,
      permissionBound: true,
      networkDenied: true,
    },
    accepted: [
      dispatch.MISSING,
      {
        nothingPublished: false,
        confirmedSource: true,
        taskIdHash: digest,
        contractHash: digest,
        sourceHash: digest,
      },
    ],
    refused: [
      { networkGranted: true },
      { preparedBroker: false },
      { nothingPublished: false },
      { nothingPublished: false, confirmedSource: true },
      { workingCopyOnly: false },
      { commandHash: null },
      { policyHash: digest.toUpperCase() },
    ],
  },
  {
    kind: 'VERIFICATION_PLAN_REPORT',
    codec: [
      plan.sealVerificationPlanReport,
      plan.verifyVerificationPlanReportIdentity,
      schemas.assertVerificationPlanReport,
    ],
    facts: {
      runClass: 'TEST',
      verificationSigns: 1,
      planState: 'CONFIRMED',
      runAdmission: 'ADMITTED',
      budgetState: 'SUMMARY_READS',
      runBudgetState: 'AVAILABLE',
      exactPermission: 'REPLAYED',
      costClass: 'PAID',
      paidPolicy: 'FORBIDDEN',
    },
    accepted: [{ runClass: 'NONE', verificationSigns: 0 }],
    refused: [
      { verificationSigns: 0 },
      { runBudgetState: 'SUMMARY_READS' },
      { paidPolicy: 'NOT_APPLICABLE' },
      { planState: 'UNCONFIRMED' },
    ],
  },
  {
    kind: 'TASK_MUTATION_REPORT',
    codec: [
      mutation.sealTaskMutationReport,
      mutation.verifyTaskMutationReportIdentity,
      schemas.assertTaskMutationReport,
    ],
    facts: {
      ...zeros('linkedRequirementCount matchingImpactCount declaredOwnerCount declaredCheckCount'),
      ...zeros('uncoveredSourceCount uncoveredRequirementCount hiddenConflictCount unclearRequirementCount'),
      ...{ taskIdHash: digest, contractHash: digest, targetHash: null, confirmed: true, requirementCount: 2 },
    },
    accepted: [{ confirmed: false, requirementCount: 0 }, { hiddenConflictCount: 65_536 }],
    refused: [
      { confirmed: false },
      { requirementCount: 0 },
      { unclearRequirementCount: 3 },
      { declaredOwnerCount: 1 },
      { contractHash: null },
      { hiddenConflictCount: 65_537 },
    ],
  },
  {
    kind: 'IMPACT_REPORT',
    codec: [impact.sealImpactReport, impact.verifyImpactReportIdentity, schemas.assertImpactReport],
    facts: {
      ...impact.MISSING,
      profileHash: digest,
      snapshotHash: digest,
      inventoryHash: digest,
      resultHash: digest,
      decision: 'GREEN',
      reasons: [],
      changedPaths: ['a.ts'],
    },
    accepted: [
      impact.MISSING,
      {
        decision: 'RED',
        reasons: [{ code: 'LAYER_2', path: 'a.ts', target: 'b.ts' }],
        preexistingViolationCount: 262_144,
      },
    ],
    refused: [
      { resultHash: null },
      { decision: 'RED' },
      { changedPaths: [] },
      { affectedPaths: ['b', 'b'] },
      { decisionLimitCount: 2 },
      { decision: 'RED', reasons: [{ code: 'A', note: 'free text' }] },
    ],
  },
  {
    kind: 'TASK_COMPLETION_REPORT',
    codec: [
      completion.sealTaskCompletionReport,
      completion.verifyTaskCompletionReportIdentity,
      schemas.assertTaskCompletionReport,
    ],
    facts: {
      taskState: 'CONFIRMED',
      requirementCount: 3,
      openRequirementCount: 1,
      blockedRequirementCount: 2,
      completionClaims: 1_000_000,
      checkState: 'PASSED',
      acceptanceState: 'LAPSED',
      actionState: 'SETTLED',
      findingState: 'NONE',
      reviewState: 'NOT_REQUIRED',
    },
    accepted: [
      { openRequirementCount: 0, acceptanceState: 'GIVEN', findingState: 'OPEN' },
      {
        ...zeros('requirementCount openRequirementCount blockedRequirementCount'),
        taskState: 'NONE',
        checkState: 'NOT_REQUIRED',
        acceptanceState: 'NOT_REQUIRED',
      },
    ],
    refused: [
      { openRequirementCount: 2 },
      { openRequirementCount: 0 },
      { acceptanceState: 'GIVEN' },
      { taskState: 'UNCONFIRMED' },
    ],
  },
  {
    kind: 'TURN_DUPLICATE_REPORT',
    codec: [
      duplicate.sealTurnDuplicateReport,
      duplicate.verifyTurnDuplicateReportIdentity,
      schemas.assertTurnDuplicateReport,
    ],
    facts: {
      ...zeros('addedSecondDefinitions addedOverlapCandidates meaningOpinions excessOpinions'),
      changedFiles: 1,
      opinionState: 'SILENT',
    },
    accepted: [{ opinionState: 'ANSWERED', excessOpinions: 1 }],
    refused: [{ changedFiles: 0 }, { meaningOpinions: 1 }],
  },
  {
    kind: 'TURN_QUALITY_REPORT',
    codec: [
      quality.sealTurnQualityReport,
      quality.verifyTurnQualityReportIdentity,
      schemas.assertTurnQualityReport,
    ],
    facts: {
      changedFiles: 2,
      createdFiles: 1,
      orphanFiles: 1,
      unparsedFiles: 2,
      unusedNames: 3,
      referenceScanState: 'SCAN_FAILED',
    },
    accepted: [{ referenceScanState: 'NOT_APPLICABLE', orphanFiles: 0 }],
    refused: [{ createdFiles: 3 }, { orphanFiles: 2 }, { referenceScanState: 'NOT_APPLICABLE' }],
  },
] as const;

// The position of entries matters in two lists: the forgery test takes `accepted[0]` and
// `refused[0]`. The first accepted change must really differ from the facts, or the altered report
// would equal the genuine one and verify.
describe.each(KINDS)('$kind', ({ kind, codec: [seal, verify, assertSchema], facts, accepted, refused }) => {
  // Matches the error by its code, not its message, so the wording of a refusal can change without
  // breaking the table.
  const refusal = expect.objectContaining({ code: `${kind}_INPUT_INVALID` });

  test('is sealed to its action, frozen, and fits its schema, which takes nothing more', () => {
    // The empty change tests the bare facts. The other changes are each applied to the original
    // facts and don't build on one another.
    for (const change of [{}, ...accepted]) {
      // The extra `note` must not stop the sealing. It has to be left out of the result, so free
      // text handed in with the facts never reaches a report.
      const report = seal({ ...action, ...facts, ...change, note: 'free text' });
      expect(report).toMatchObject({ kind, ...action, ...facts, ...change });
      expect([verify(report), Object.isFrozen(report), 'note' in report]).toEqual([true, true, false]);
      // Needs no `expect`: the assertion throws when the report doesn't fit, and that fails the
      // test.
      assertSchema(testCapability(), report);
      // The copy is frozen again because spreading yields an unfrozen object. The added key is
      // then the only difference, so it must be the cause of the refusal.
      expect(() => assertSchema(testCapability(), Object.freeze({ ...report, note: 1 }))).toThrow();
    }
  });

  test('refuses words that disagree, and an action without an exact identity', () => {
    // One fault in each: a lowercase letter in the reference, a revision below 1, and a revision
    // given as a string.
    const identities = [{ actionRef: 'ACTION-a1' }, { actionRevision: 0 }, { actionRevision: '1' }];
    for (const change of [...refused, ...identities]) {
      // The change is passed as the message, so a failure inside the loop tells which case was let
      // through.
      expect(() => seal({ ...action, ...facts, ...change }), JSON.stringify(change)).toThrow(refusal);
    }
    // Even input that is no object at all must end in the coded refusal, not in a plain
    // `TypeError` from reading a property of null.
    expect(() => seal(null)).toThrow(refusal);
  });

  test('is not proven once anything in it is changed, even under a fresh hash', () => {
    const report = seal({ ...action, ...facts });
    // Lays a change over a sealed report and computes a new hash for the result, as someone who
    // knows the hash profile could. Verification must therefore rest on more than a matching hash.
    const rehashed = (change: object) => {
      const forged = { ...report, ...change };
      return { ...forged, reportHash: hashWithProfile(`VARNOLT_${kind}_V1`, [forged.reportRef, 1], forged) };
    };
    // The control case: with nothing changed, the recomputed hash must verify. Without this line,
    // a mistake in the helper would make the forgeries below fail for the wrong reason.
    expect(verify(rehashed({}))).toBe(true);
    // The first group keeps the old hash, has a malformed one or is no report at all. The second
    // group carries a fresh hash over facts that disagree, over an action that no longer matches
    // `reportRef`, or over another authority policy.
    const forgeries = [
      ...[null, [], { ...report, ...accepted[0] }, { ...report, reportHash: 'not hex' }],
      ...[refused[0], { actionRef: 'ACTION-OTHER' }, { authorityPolicy: 'ALL' }].map(rehashed),
    ];
    // `verify` has to answer false for these, null included, and not throw. Comparing the filtered
    // list with an empty one prints any forgery that got through.
    expect(forgeries.filter((forged) => verify(forged))).toEqual([]);
  });
});

test('a record is named after its action and belongs to one revision of it', () => {
  expect(derivedRefForAction('REPORT-INTENT-', 'ACTION-ROUTE-7')).toBe('REPORT-INTENT-ROUTE-7');
  // The longest reference that fits: 193 characters less the 7 of `ACTION-` leave 186, and the 14
  // of `REPORT-INTENT-` bring the result to 200.
  expect(derivedRefForAction('REPORT-INTENT-', 'ACTION-'.padEnd(193, 'A'))).toHaveLength(200);
  // Refused in turn: nothing after the prefix, an empty part between hyphens, a hyphen at the end,
  // a result of 201 characters, and a value that is no string. The answer is null, not an error.
  for (const ref of ['ACTION-', 'ACTION-A--B', 'ACTION-A-', 'ACTION-'.padEnd(194, 'A'), 7]) {
    expect(derivedRefForAction('REPORT-INTENT-', ref)).toBeNull();
  }
  // The reference is the same in both cases, so the revision alone decides: 3 matches the action
  // and 4 doesn't.
  expect(
    [3, 4].map((actionRevision) => recordBelongsToAction(action, { ...action, actionRevision })),
  ).toEqual([true, false]);
});

test('the state of a call is derived from its counts, whatever the caller calls it', () => {
  // Each reading claims `FIRST_CALL` although the counts show 2 earlier attempts, so a reader that
  // trusted the caller's word would fail here.
  const read = (change: object) =>
    attempt.readAttemptSignals({ ...repeat, callState: 'FIRST_CALL', ...change });
  // One earlier failure makes this a repeat after failure. The odd values `yes` and `ANY` are not
  // refused but fall back to false and `NONE`, and a call without a stated effect counts as an
  // `ACTION`.
  expect(read({ progressSinceLastFailure: 'yes', retryPermission: 'ANY' })).toMatchObject({
    callState: 'REPEATED_AFTER_FAILURE',
    progressSinceLastFailure: false,
    retryPermission: 'NONE',
    callEffect: 'ACTION',
  });
  // Without an earlier failure there is nothing to count changes from, so the 1 that `repeat`
  // brings along is replaced by null.
  expect(read({ priorFailures: 0 })).toMatchObject({
    callState: 'REPEATED_AFTER_SUCCESS',
    changesSinceLastFailure: null,
  });
  // Each breaks one relation: a missing count of changes after a failure, fewer failures in the
  // turn (0) than earlier failures (1), and more earlier attempts (6) than steps in the turn (5).
  for (const change of [
    { changesSinceLastFailure: undefined },
    { failuresInTurn: 0 },
    { priorAttempts: 6 },
  ]) {
    expect(() => read(change)).toThrow();
  }
});

test('exactly 36 states of a task agree, and a reader takes no fifth word', () => {
  // The reader reports disagreement by throwing, so the error is turned into false to let `filter`
  // count the states.
  const agrees = (facts: object) => {
    try {
      return Boolean(taskState.readTaskStateSignals(facts));
    } catch {
      return false;
    }
  };
  // Builds every combination of the exported lists: 3 × 4 × 6 × 3 = 216. A word added to one of
  // them enters here by itself and may change the expected number.
  const all = taskState.TASK_STATES.flatMap((task) =>
    taskState.APPROVAL_STATES.flatMap((approvalState) =>
      taskState.SCOPE_STATES.flatMap((scopeState) =>
        taskState.PHASE_STATES.map((phaseState) => ({
          taskState: task,
          approvalState,
          scopeState,
          phaseState,
        })),
      ),
    ),
  );
  // Without a task 1 state agrees. A confirmed one allows 5 scopes, and an unconfirmed one allows
  // 3 approvals × 5 scopes × 2 phases = 30, which makes 36.
  expect(all.filter(agrees)).toHaveLength(36);
  // An extra key must sink even the 36 good states. The reader is stricter here than `seal`, which
  // drops an unknown key.
  expect(all.filter((facts) => agrees({ ...facts, more: 1 }))).toEqual([]);
});
