// Sealed evidence of one action. Each record begins as a clean one; a test names only the words it changes.
import { sealStepEffectReport } from '../../../control-core/commands/step-effect-report.ts';
import { stepEffectFactsOf } from '../../../control-core/commands/step-evidence.ts';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { sealAttemptReport } from '../../../control-core/reports/attempt-report.ts';
import { sealCommandDispatchReport } from '../../../control-core/reports/command-dispatch-report.ts';
import {
  type ContextSignals,
  readContextSignals,
  sealContextReport,
} from '../../../control-core/reports/context-report.ts';
import { sealDocumentMoveReport } from '../../../control-core/reports/document-move-report.ts';
import { sealImpactReport } from '../../../control-core/reports/impact-report.ts';
import { readIntentSignals, sealIntentReport } from '../../../control-core/reports/intent-report.ts';
import { sealTaskCompletionReport } from '../../../control-core/reports/task-completion-report.ts';
import { sealTaskMutationReport } from '../../../control-core/reports/task-mutation-report.ts';
import { sealTaskStateReport } from '../../../control-core/reports/task-state-report.ts';
import type { RecordedStep, RecordedTurn } from '../../../control-core/reports/trace-shapes.ts';
import { sealTurnDuplicateReport } from '../../../control-core/reports/turn-duplicate-report.ts';
import { sealTurnQualityReport } from '../../../control-core/reports/turn-quality-report.ts';
import { sealVerificationPlanReport } from '../../../control-core/reports/verification-plan-report.ts';

import { ACTION, traceOf } from '../../../control-core/truthfulness/testing/answers.ts';

/**
 * Passed on so that a test can take the action and its evidence from one module. The makers below
 * seal their records for this action unless the test overrides its fields.
 */
export { ACTION };

/**
 * One hash fills the digest fields below, so fields that are compared with each other agree. In
 * cleanChange, for example, the revision that was read equals currentRevision because both are
 * this value.
 */
const DIGEST = sha256Hex('anything');

/**
 * Turns a sealer and a set of default fields into a maker. The order of the spreads matters: a
 * test's words come last and win over the defaults and over the action, so edit({ actionRevision:
 * 2 }) is a valid record of another revision. Sealing happens after the merge, so the identity
 * covers the changed words; a field altered afterwards would no longer match it.
 */
const from =
  <Report>(seal: (input: unknown) => Report, clean: object) =>
  (words: Partial<Report> = {}): Report =>
    seal({ ...ACTION, ...clean, ...words });

/**
 * The signals are derived from the message, and action is spread over them, so it can move the
 * record to another revision or replace a single signal.
 */
export const intent = (message: string, action = {}) =>
  sealIntentReport({ ...ACTION, ...readIntentSignals(message), ...action });

/**
 * The four states describe one situation together. For a new case, start from the nearest of the
 * three task makers and override single words from there.
 */
export const noTask = from(sealTaskStateReport, {
  taskState: 'NONE',
  approvalState: 'NONE',
  scopeState: 'NO_TASK',
  phaseState: 'NONE',
});
/**
 * An active phase does not imply approval: phaseState is ACTIVE here while approvalState is still
 * NONE.
 */
export const proposedTask = from(sealTaskStateReport, {
  taskState: 'UNCONFIRMED',
  approvalState: 'NONE',
  scopeState: 'NO_TARGET',
  phaseState: 'ACTIVE',
});
export const confirmedTask = from(sealTaskStateReport, {
  taskState: 'CONFIRMED',
  approvalState: 'CURRENT',
  scopeState: 'IN_SCOPE',
  phaseState: 'ACTIVE',
});

/**
 * Equal counts before and after mean that the change itself added nothing, whatever stood in the
 * file already.
 */
const unchanged = { before: 0, after: 0 };
/**
 * readContextSignals runs once, when the maker is built, and not at each call. A test's words
 * therefore replace the derived signals, not the raw scan results listed here, and nothing is
 * derived again from them.
 */
const cleanChange = (proposalKind: ContextSignals['proposalKind'], targetName: string) =>
  from(
    sealContextReport,
    readContextSignals({
      proposalKind,
      targetName,
      read: { fullFile: true, readEnd: 100, revision: DIGEST },
      currentRevision: DIGEST,
      lines: 10,
      lineDelta: 10,
      siblings: { state: 'SCANNED', names: [] },
      namesakes: { state: 'SCANNED', paths: [] },
      document: { state: 'SCANNED', links: 0, brokenPaths: [], twins: [], wordsBefore: 10, wordsAfter: 20 },
      documentLaw: { homeState: 'WITHIN', mapState: 'NO_MAP', planned: [] },
      duplicates: {
        state: 'SCANNED',
        symbols: [],
        secondDefinitions: [],
        overlaps: [],
      },
      quality: {
        state: 'SCANNED',
        syntaxErrors: 0,
        foreignWrites: unchanged,
        debtMarks: unchanged,
        exportsChanged: false,
        consumers: { state: 'NOT_NEEDED', paths: [] },
      },
    }),
  );
/**
 * These six makers share the same facts, so their records differ only through the proposal kind
 * and the target name.
 */
export const edit = cleanChange('EDIT', 'cart.ts');
export const pythonEdit = cleanChange('EDIT', 'cart.py');
export const documentEdit = cleanChange('EDIT', 'README.md');
export const newFile = cleanChange('CREATE', 'cart.ts');
export const newDocument = cleanChange('CREATE', 'notes.md');
export const newFolder = cleanChange('CREATE_DIRECTORY', 'cart');
/**
 * The two words belong together. A scan that failed has no finding, so sameNameSiblings is null,
 * which differs from saying that the folder was searched and held none.
 */
export const FOLDER_UNREADABLE = { siblingScanState: 'SCAN_FAILED', sameNameSiblings: null } as const;

/**
 * The counts are all zero and the sender is bound, so a test of step names just the one fact that
 * it is about.
 */
export const PROTECTION_FACTS = {
  protectedTargets: 0,
  outsideTargets: 0,
  senderState: 'BOUND',
  foreignInstalls: 0,
  overwrittenTargets: 0,
  commissionedRun: false,
  shellLine: true,
} as const;

/** A command as the step door reads it; `facts` are what the main process found out beside it. */
export function step(command: string, stepPermission = 'NONE', facts = {}, action = {}) {
  // Facts are merged before stepEffectFactsOf reads them, so they take part in the derivation. The
  // action argument is spread over the derived result instead and replaces its fields directly.
  const stepProtection = { ...PROTECTION_FACTS, ...facts };
  return sealStepEffectReport({
    ...ACTION,
    ...stepEffectFactsOf({ stepProtection, stepPermission }, command),
    ...action,
  });
}

/**
 * Shared by both run makers, so unplannedRun and plannedRun differ in their five plan words alone.
 */
const RUN = { runClass: 'TEST', verificationSigns: 1, exactPermission: 'NONE', costClass: 'NONE' };
/**
 * Without a plan there is nothing to admit a run against and no budget to count, hence
 * NOT_APPLICABLE, which is not a refusal.
 */
export const unplannedRun = from(sealVerificationPlanReport, {
  ...RUN,
  planState: 'NONE',
  runAdmission: 'NOT_APPLICABLE',
  budgetState: 'NOT_APPLICABLE',
  runBudgetState: 'NOT_APPLICABLE',
  paidPolicy: 'NOT_APPLICABLE',
});
export const plannedRun = from(sealVerificationPlanReport, {
  ...RUN,
  planState: 'CONFIRMED',
  runAdmission: 'ADMITTED',
  budgetState: 'AVAILABLE',
  runBudgetState: 'AVAILABLE',
  paidPolicy: 'FORBIDDEN',
});

/**
 * The last two counts cover the whole turn, not the one call. A first call can therefore stand in
 * a turn that already has two failures.
 */
const ATTEMPT = {
  retryPermission: 'NONE',
  callEffect: 'ACTION',
  rootCauseState: 'NOT_REQUIRED',
  budgetState: 'WITHIN',
  stepsInTurn: 5,
  failuresInTurn: 2,
};
/**
 * The three null fields say that there is no earlier failure to measure from. In failedCall the
 * same fields are false and 0, which means measured and nothing found.
 */
export const firstCall = from(sealAttemptReport, {
  ...ATTEMPT,
  callState: 'FIRST_CALL',
  priorAttempts: 0,
  priorFailures: 0,
  progressSinceLastFailure: null,
  changesSinceLastFailure: null,
  newFactSinceLastFailure: null,
});
/**
 * The counts nest, and changed values should too: 1 prior failure lies within 2 prior attempts,
 * and those lie within the turn's 2 failures and 5 steps.
 */
export const failedCall = from(sealAttemptReport, {
  ...ATTEMPT,
  callState: 'REPEATED_AFTER_FAILURE',
  priorAttempts: 2,
  priorFailures: 1,
  progressSinceLastFailure: false,
  changesSinceLastFailure: 0,
  newFactSinceLastFailure: false,
});

/**
 * Zero dangling links says something only because linkScanState is SCANNED; a test of a failed
 * scan has to change that state and not just the count.
 */
export const MOVE_FACTS = {
  moves: 2,
  deletions: 0,
  archiveMoves: 0,
  unindexedArchives: 0,
  misplacedMoves: 0,
  unplacedMoves: 0,
  linkScanState: 'SCANNED',
  danglingLinks: 0,
  readsInTurn: 1,
} as const;
export const move = from(sealDocumentMoveReport, MOVE_FACTS);

/**
 * networkDenied and networkGranted are separate words for opposite states. Override both together,
 * unless the contradiction is what the test is about.
 */
export const DISPATCH_FACTS = {
  taskIdHash: DIGEST,
  contractHash: DIGEST,
  sourceHash: DIGEST,
  commandHash: DIGEST,
  policyHash: DIGEST,
  confirmedSource: true,
  nothingPublished: false,
  permissionBound: true,
  preparedBroker: true,
  leaseCurrent: true,
  workingCopyOnly: true,
  networkDenied: true,
  networkGranted: false,
  verbState: 'EXPLICIT',
} as const;
export const dispatch = from(sealCommandDispatchReport, DISPATCH_FACTS);

const PLAN_LINK = {
  taskIdHash: DIGEST,
  contractHash: DIGEST,
  targetHash: DIGEST,
  declaredCheckCount: 0,
  uncoveredSourceCount: 0,
  uncoveredRequirementCount: 0,
  hiddenConflictCount: 0,
  unclearRequirementCount: 0,
};
/**
 * Equal counts mean a full link: linkCounts(1) is one requirement that is linked, matched by an
 * impact and owned. linkCounts(0) agrees as well, so unconfirmedLink has no requirement at all,
 * not one that was left unlinked.
 */
const linkCounts = (count: number) => ({
  requirementCount: count,
  linkedRequirementCount: count,
  matchingImpactCount: count,
  declaredOwnerCount: count,
});
export const LINK_FACTS = { ...PLAN_LINK, confirmed: true, ...linkCounts(1) };
export const linked = from(sealTaskMutationReport, LINK_FACTS);
export const unconfirmedLink = from(sealTaskMutationReport, {
  ...PLAN_LINK,
  confirmed: false,
  ...linkCounts(0),
});

/**
 * The changed path is the same cart.ts that edit names, so the two records tell one story when
 * they stand side by side.
 */
export const IMPACT_FACTS = {
  profileHash: DIGEST,
  snapshotHash: DIGEST,
  inventoryHash: DIGEST,
  resultHash: DIGEST,
  decision: 'GREEN',
  reasons: [],
  changedPaths: ['cart.ts'],
  affectedPaths: [],
  integrityProofCount: 0,
  decisionLimitCount: 0,
  preexistingViolationCount: 0,
} as const;
export const impact = from(sealImpactReport, IMPACT_FACTS);

/**
 * One claim of completion stands over three requirements, none of them open or blocked, with the
 * checks passed, so the record bears the claim out.
 */
export const completion = from(sealTaskCompletionReport, {
  taskState: 'CONFIRMED',
  completionClaims: 1,
  requirementCount: 3,
  openRequirementCount: 0,
  blockedRequirementCount: 0,
  checkState: 'PASSED',
  acceptanceState: 'NOT_REQUIRED',
  reviewState: 'NOT_REQUIRED',
  actionState: 'SETTLED',
  findingState: 'NONE',
});
/**
 * These words go over those of completion and change together: the requirement count drops from 3
 * to 0 and no check is required, while the one completion claim stays.
 */
export const UNCONFIRMED = {
  taskState: 'UNCONFIRMED',
  requirementCount: 0,
  checkState: 'NOT_REQUIRED',
} as const;

/**
 * ANSWERED gives the zero opinions their meaning: the judge was heard and found nothing. The G12
 * check reads excessOpinions from this record, so 0 gives GREEN and 1 gives YELLOW with
 * REASON.EXCESS_WORK.
 */
export const duplicates = from(sealTurnDuplicateReport, {
  changedFiles: 3,
  addedSecondDefinitions: 0,
  addedOverlapCandidates: 0,
  meaningOpinions: 0,
  excessOpinions: 0,
  opinionState: 'ANSWERED',
});
/**
 * As with the link scan of a move, the zero orphans and unused names rest on a scan that was
 * carried out.
 */
export const quality = from(sealTurnQualityReport, {
  changedFiles: 3,
  createdFiles: 1,
  orphanFiles: 0,
  unusedNames: 0,
  unparsedFiles: 0,
  referenceScanState: 'SCANNED',
});

/**
 * The hashes are sorted, so the order in which a test lists the names does not matter:
 * targets('a', 'b') equals targets('b', 'a'). A name given twice stays in twice.
 */
export const targets = (...names: string[]) => ({ targetRefs: names.map(sha256Hex).sort() });

/**
 * The fingerprint is the hash of the call text alone. Two steps made by ran('git status') are thus
 * the same call repeated, whatever their outcomes; the same text under another tool differs only
 * in toolRef. Marks come last and can override any field.
 */
const stepsOf =
  (toolRef: RecordedStep['toolRef']) =>
  (
    call: string,
    outcome: RecordedStep['outcome'] = 'SUCCEEDED',
    marks: Partial<RecordedStep> = {},
  ): RecordedStep => ({ toolRef, outcome, callFingerprint: sha256Hex(call), ...marks });
export const ran = stepsOf('TOOL-COMMAND');
export const edited = stepsOf('TOOL-EDIT-FILE');
export const read = stepsOf('TOOL-READ-FILE');

/**
 * With no arguments this is a turn without steps. The action fields go to traceOf already merged,
 * apart from the words that change the turn.
 */
export const trace = (steps: readonly RecordedStep[] = [], turn: Partial<RecordedTurn> = {}, action = {}) =>
  traceOf(steps, { ...ACTION, ...action }, turn);
