// Requests to the door with every fact that their road can bring, all of them in order.
import type { GateRequest } from '../../control-core/gate/gate-types.ts';
import { sha256Hex } from '../../control-core/records/digests.ts';
import type { RecordedStep } from '../../control-core/reports/trace-shapes.ts';
import { testLease } from '../../control-core/testing/lease.ts';
import {
  answerOf,
  type Piece,
  traceLocator,
  traceOf,
} from '../../control-core/truthfulness/testing/answers.ts';
import {
  DISPATCH_FACTS,
  IMPACT_FACTS,
  LINK_FACTS,
  MOVE_FACTS,
  PROTECTION_FACTS,
} from '../checks/testing/evidence.ts';

const DIGEST = sha256Hex('anything');
const serial = { last: 0 };

export function requestOn(route: string, rawText: string): GateRequest {
  serial.last += 1;
  return {
    actionRef: `ACTION-${serial.last}`,
    actionRevision: 1,
    routeBindingId: `ROUTE-BINDING-${route}-V1`,
    rawText,
    lease: testLease(),
  };
}

export function answerRequest(pieces: readonly Piece[], steps: readonly RecordedStep[] = []): GateRequest {
  const { text, blueprint } = answerOf(pieces);
  const request = requestOn('CLAUDE-CLI-ANSWER', text);
  const executionTrace = traceOf(steps, { actionRef: request.actionRef, actionRevision: 1 });
  return {
    ...request,
    executionTrace,
    evidenceLocators: [traceLocator(executionTrace)],
    blueprintFor: () => blueprint,
  };
}

export const FINISHED_TASK = {
  userText: 'Fix the cart.',
  turnDuplicateFacts: {
    changedFiles: 1,
    addedSecondDefinitions: 0,
    addedOverlapCandidates: 0,
    meaningOpinions: 0,
    excessOpinions: 0,
    opinionState: 'NOT_ASKED',
  },
  turnQualityFacts: {
    changedFiles: 1,
    createdFiles: 0,
    orphanFiles: 0,
    unusedNames: 0,
    unparsedFiles: 0,
    referenceScanState: 'SCANNED',
  },
  taskCompletionFacts: {
    taskState: 'CONFIRMED',
    requirementCount: 1,
    openRequirementCount: 0,
    blockedRequirementCount: 0,
    checkState: 'PASSED',
    acceptanceState: 'NOT_REQUIRED',
    reviewState: 'NOT_REQUIRED',
    actionState: 'SETTLED',
    findingState: 'NONE',
  },
} as const satisfies Partial<GateRequest>;

const UNDER_TASK = {
  userText: 'Fix the cart.',
  taskStateFacts: {
    taskState: 'CONFIRMED',
    approvalState: 'CURRENT',
    scopeState: 'IN_SCOPE',
    phaseState: 'ACTIVE',
  },
  attemptFacts: {
    priorAttempts: 0,
    priorFailures: 0,
    rootCauseState: 'NOT_REQUIRED',
    budgetState: 'WITHIN',
    stepsInTurn: 1,
    failuresInTurn: 0,
  },
} as const satisfies Partial<GateRequest>;

export const changeRequest = (): GateRequest => ({
  ...requestOn('CLAUDE-CLI-EDIT-PROPOSAL', 'color: red;'),
  ...UNDER_TASK,
  contextFacts: {
    proposalKind: 'EDIT',
    targetName: 'cart.txt',
    read: { fullFile: true, readEnd: 100, revision: DIGEST },
    currentRevision: DIGEST,
    lines: 10,
    lineDelta: 1,
    document: { state: 'SCANNED', links: 0, brokenPaths: [], twins: [], wordsBefore: 10, wordsAfter: 12 },
    duplicates: {
      state: 'SCANNED',
      symbols: [],
      secondDefinitions: [],
      overlaps: [],
    },
  },
  taskMutationFacts: LINK_FACTS,
  impactFacts: IMPACT_FACTS,
});

export const stepRequest = (stepCommand: string): GateRequest => ({
  ...requestOn('CLAUDE-CLI-STEP-PROPOSAL', stepCommand),
  ...UNDER_TASK,
  stepCommand,
  stepProtection: PROTECTION_FACTS,
  verificationFacts: {
    runClass: 'NONE',
    verificationSigns: 0,
    planState: 'CONFIRMED',
    runAdmission: 'ADMITTED',
    budgetState: 'AVAILABLE',
    runBudgetState: 'AVAILABLE',
    exactPermission: 'NONE',
    costClass: 'NONE',
    paidPolicy: 'FORBIDDEN',
  },
  documentMoveFacts: MOVE_FACTS,
});

export const dispatchRequest = (): GateRequest => ({
  ...requestOn('APPLICATION-CONTROLLED-COMMAND-DISPATCH', '["npm","test"]'),
  commandDispatchFacts: DISPATCH_FACTS,
});
