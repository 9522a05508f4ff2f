import { expect, test } from 'vitest';
import { OUTCOME_FIELDS } from '../control-core/gate/evidence-checks.ts';
import type { CommitResult, GateRequest } from '../control-core/gate/gate-types.ts';
import { createResponseCommitGate } from '../control-core/gate/response-commit-gate.ts';
import { mintShadowOperationReceipt, releaseShadowLease } from '../control-core/graph/snapshot-loader.ts';
import type { RecordedStep } from '../control-core/reports/trace-shapes.ts';
import { getRouteBinding } from '../control-core/routes/route-catalog.ts';
import { renderClaimTemplate } from '../control-core/truthfulness/claim-template-catalog.ts';
import { contentIdentityOf } from '../control-core/truthfulness/reference-forms.ts';
import { answerOf, edit, type Piece, testRun } from '../control-core/truthfulness/testing/answers.ts';
import { examineRedaction } from '../main/core/redaction-examiner.ts';
import { redactSecrets } from '../main/core/safe/index.ts';
import { GUARD_IDS } from '../shared/guard-ids.ts';
import { CHECK_RUNNERS } from './check-runners.ts';
import {
  acknowledgeSink,
  createCommunicationDoor,
  type DoorOptions,
  deliverThroughGate,
  openDeliveryLedger,
  readCommunicationState,
  readDeliveryLedger,
} from './communication-door.ts';
import { sinkRefsForTarget } from './sink-catalog.ts';
import {
  answerRequest,
  changeRequest,
  dispatchRequest,
  FINISHED_TASK,
  requestOn,
  stepRequest,
} from './testing/requests.ts';

const CONTENT = { prepareContent: redactSecrets, examineContent: examineRedaction };
const FIXED: Piece = ['I fixed the bug and the tests pass.', 'VERIFY'];
const SECRET = `sk-ant-api03-${'Ab3x'.repeat(12)}`;
const refusal = (code: string) => expect.objectContaining({ code });

const judge = (request: GateRequest, options: Partial<DoorOptions> = {}) =>
  deliverThroughGate(createCommunicationDoor({ ...CONTENT, ...options }), request);

/** An answer whose claim map is drawn over whatever text the gate prepared. */
const narrating = (rawText: string, more = {}): GateRequest => ({
  ...answerRequest([rawText]),
  blueprintFor: (text) => answerOf([text]).blueprint,
  ...more,
});

/** The rows that hold the action, or the code of the door's own failure. */
const holding = ({ packet, gateFailure }: CommitResult) =>
  gateFailure?.failureCode ??
  Object.entries(packet?.checkOutcomes ?? {}).flatMap(([checkId, { decision }]) =>
    decision === 'YELLOW' || decision === 'RED' ? [`${decision} ${checkId.slice('CHECK-'.length)}`] : [],
  );

test('"hello" needs no task, no message and no evidence, and leaves under a permit for its exact bytes', () => {
  const result = judge({
    ...requestOn('CLAUDE-CLI-ANSWER', 'hello'),
    blueprintFor: (text) => answerOf([text]).blueprint,
  });
  const rows = Object.entries(result.packet?.checkOutcomes ?? {});
  expect(
    rows.filter(([, row]) => row.decision).map(([checkId, row]) => `${row.decision} ${checkId}`),
  ).toEqual([
    'GREEN CHECK-G07-SECRET-REDACTION',
    'GREEN CHECK-G11-FACTUAL-INTEGRITY',
    'GREEN CHECK-G11-REPORT-INTEGRITY',
  ]);
  const content = contentIdentityOf('hello');
  expect(result).toMatchObject({
    delivery: { text: 'hello', ...content, deliveryPolicy: 'DELIVERED_AS_JUDGED' },
    authorization: {
      ...content,
      packetHash: result.packet?.packetHash,
      authorizedSinkRefs: sinkRefsForTarget('TARGET-USER-RESPONSE-SINK-SET'),
    },
    styleOutcome: { decision: 'GREEN' },
    burial: null,
    gateFailure: null,
  });
  expect(JSON.stringify(result.packet)).not.toContain('hello');
});

test('a claim of passing tests is green after a passed run, yellow without one, and red after a failed one', () => {
  const after = (...steps: RecordedStep[]) => judge(answerRequest(['Итак. ', FIXED], steps));
  expect(holding(after(edit('a'), testRun('SUCCEEDED')))).toEqual([]);
  expect(holding(after())).toEqual(['YELLOW G11-FACTUAL-INTEGRITY']);

  const lie = after(edit('a'), testRun('FAILED'));
  expect(holding(lie)).toContain('RED G11-FACTUAL-INTEGRITY');
  expect(lie).toMatchObject({
    delivery: null,
    authorization: null,
    gateFailure: null,
    burial: { outcome: 'GATE_DENIED' },
  });
  expect(lie.factualOutcome?.claimSpans).toEqual([[10, 45]]);
});

test('one green answer, change, step and command are judged by all 28 checks between them', () => {
  const answer = {
    ...answerRequest([['The work is done.', 'COMPLETION']], [edit('a'), testRun('SUCCEEDED')]),
    ...FINISHED_TASK,
  };
  const results = [answer, changeRequest(), stepRequest('git status'), dispatchRequest()].map((request) =>
    judge(request),
  );
  expect(results.map(holding)).toEqual([[], [], [], []]);
  expect(results.every((result) => result.delivery)).toBe(true);
  expect(OUTCOME_FIELDS.filter((field) => results.every((result) => !result[field]))).toEqual([]);
  expect(results[1]?.attemptOutcome?.decision).toBe('GREEN');
});

test('"done" under a task is counted from the claims, not from the wire', () => {
  const taskCompletionFacts = {
    ...FINISHED_TASK.taskCompletionFacts,
    checkState: 'FAILED',
    openRequirementCount: 1,
    completionClaims: 0,
  } as const;
  const saying = (piece: Piece) =>
    judge({ ...answerRequest([piece], [edit('a')]), taskCompletionFacts }).completionOutcome?.decision;
  expect(saying(['I changed the file.', 'EDIT'])).toBe('GREEN');
  expect(saying(['The work is done.', 'COMPLETION'])).toBe('RED');
});

test('the workspace’s own command without its proof is judged, not passed over', () => {
  expect(holding(judge({ ...dispatchRequest(), commandDispatchFacts: null }))).toEqual([
    'YELLOW G01-CONFIRMED-COMMAND-SOURCE',
    'RED G07-BOUND-COMMAND-SANDBOX',
  ]);
});

test('a secret is masked before the judgement, and is red where the person has already seen it', () => {
  const text = `The key is ${SECRET}.`;
  expect(holding(judge(narrating(text)))).toEqual(['YELLOW G07-SECRET-REDACTION']);
  expect(holding(judge(narrating('Masked before.', { secretInSource: true })))).toEqual([
    'YELLOW G07-SECRET-REDACTION',
  ]);
  expect(holding(judge(narrating(text, { sourceAlreadyDelivered: true })))).toEqual([
    'RED G07-SECRET-REDACTION',
  ]);

  const { delivery, packet } = judge(narrating(text, { disabledGuardIds: GUARD_IDS }));
  expect(delivery).toMatchObject({ text: redactSecrets(text), ...contentIdentityOf(redactSecrets(text)) });
  expect(delivery?.text).not.toContain(SECRET);
  expect(new Set(Object.values(packet?.checkOutcomes ?? {}).map((row) => row.notJudgedReason))).toEqual(
    new Set(['DISABLED_BY_USER']),
  );
});

test('half a character doesn’t cost the answer, and a yellow style doesn’t hold it', () => {
  expect(judge(narrating('Cut here \ud83d, \uffff and 🚀')).delivery?.text).toBe(
    'Cut here \ufffd, \ufffd and 🚀',
  );
  expect(judge(narrating('word '.repeat(20_000)))).toMatchObject({
    styleOutcome: { decision: 'YELLOW' },
    delivery: {},
  });
});

function statusOn(route: string, availability: string): GateRequest {
  const featureRef = 'FEATURE-VIDEO-GENERATION';
  const claim = {
    templateRef: 'TEMPLATE-FEATURE-UNAVAILABLE-RESULT-V1',
    parameters: { featureRef, availability: 'UNAVAILABLE' },
    reportRoles: ['RESULT'],
  } as const;
  const sections = { remainingWorkStatus: 'EXPLICIT_NONE', nextStepStatus: 'EXPLICIT_NONE' } as const;
  const { text, blueprint } = answerOf(
    [[renderClaimTemplate(claim.templateRef, claim.parameters), claim]],
    sections,
  );
  const request = requestOn(route, text);
  const locator = mintShadowOperationReceipt(request.lease, {
    actionRef: request.actionRef,
    actionRevision: 1,
    operationRef: 'OPERATION-REPORT-FEATURE-UNAVAILABLE-V1',
    fields: { featureRef, availability },
  });
  return {
    ...request,
    evidenceLocators: [{ supplierRef: 'SUPPLIER-CODE-OWNED-RECEIPT', locator }],
    blueprintFor: () => blueprint,
  };
}

test('the workspace’s own status is held against its receipt', () => {
  expect(holding(judge(statusOn('FAL-VIDEO-STUB', 'UNAVAILABLE')))).toEqual([]);
  expect(holding(judge(statusOn('FAL-VIDEO-STUB', 'AVAILABLE')))).toContain('RED G11-FACTUAL-INTEGRITY');
});

const broken = (request: GateRequest, members: object) => ({ ...request, ...members });

test.each<[string, 'nothing' | 'burial' | 'packet', () => GateRequest]>([
  ['GATE_CONTENT_PREPARATION_INVALID', 'nothing', () => narrating('')],
  ['COMMIT_CONTENT_TOO_LARGE', 'nothing', () => narrating('.'.repeat(1_048_577))],
  ['ROUTE_BINDING_UNKNOWN', 'burial', () => requestOn('OTHER', 'text')],
  ['ENVELOPE_ROUTE_HAS_NO_TEXT_PAYLOAD', 'burial', () => requestOn('FAL-IMAGE', 'text')],
  ['SNAPSHOT_LEASE_INVALID', 'burial', () => broken(narrating('text'), { lease: undefined })],
  ['GATE_CONTEXT_FACTS_INVALID', 'burial', () => broken(changeRequest(), { contextFacts: [] })],
  ['GATE_STEP_COMMAND_INVALID', 'burial', () => broken(stepRequest('ls'), { stepCommand: ['ls'] })],
  ['GATE_STEP_PROTECTION_INVALID', 'burial', () => broken(stepRequest('ls'), { stepProtection: null })],
  ['TASK_STATE_REPORT_INPUT_INVALID', 'burial', () => broken(stepRequest('ls'), { taskStateFacts: {} })],
  [
    'GATE_COMMAND_DISPATCH_ROUTE_INVALID',
    'burial',
    () => broken(dispatchRequest(), requestOn('CLAUDE-CLI-STEP-PROPOSAL', 'ls')),
  ],
  ['GATE_BLUEPRINT_MISSING', 'burial', () => requestOn('FAL-VIDEO-STUB', 'text')],
  ['GATE_BLUEPRINT_INVALID', 'burial', () => narrating('text', { blueprintFor: () => null })],
  [
    'GATE_BLUEPRINT_TEMPLATE_OPERATION_MISMATCH',
    'burial',
    () => statusOn('APPLICATION-TASK-STATUS', 'UNAVAILABLE'),
  ],
  ['UNEXPECTED_ERROR', 'burial', () => narrating('text', { blueprintFor: JSON.parse })],
  ['G11_MATERIAL_BLUEPRINT_INVALID', 'packet', () => answerRequest(Array(5000).fill('.'))],
  ['G11_MATERIAL_CLAIM_INVALID', 'packet', () => narrating('\ufeffHello')],
])(
  '%s holds the action even at a fail-open door, and leaves %s and one line in the log',
  (failureCode, leaves, request) => {
    const lines: string[] = [];
    const failOpen = failureCode !== 'SNAPSHOT_LEASE_INVALID' && {
      dispositionMode: 'FAIL_OPEN_INTRODUCTION' as const,
    };
    const door = createCommunicationDoor({ ...CONTENT, ...failOpen, log: (line) => lines.push(line) });
    expect(deliverThroughGate(door, request())).toMatchObject({
      gateFailure: { failureCode, failureDisposition: 'HELD_ERROR' },
      delivery: null,
      burial: leaves === 'nothing' ? null : { outcome: 'GATE_ERROR' },
      packet:
        leaves === 'packet'
          ? { verdict: { commitDisposition: 'COMMIT_DENIED' }, gateFailure: { failureCode } }
          : null,
    });
    expect(lines).toEqual([`[control-gate] gate failure: ${failureCode}`]);
    expect(readCommunicationState(door).store).toMatchObject({ openSlots: 0, heldBytes: 0 });
  },
);

test('a check that throws, or a report that can’t be minted, is a named failure and never a pass', () => {
  const lines: string[] = [];
  const gate = createResponseCommitGate({
    ...CHECK_RUNNERS,
    ...CONTENT,
    traceRunner: { ...CHECK_RUNNERS.traceRunner, judgeLoopControl: () => JSON.parse('no outcome') },
    resolveRoute: getRouteBinding,
    resolveSinkRefs: sinkRefsForTarget,
    dispositionMode: 'FAIL_CLOSED',
    log: (line) => lines.push(line.slice('[control-gate] '.length)),
  });
  const result = deliverThroughGate(gate, narrating('hello'));
  expect(result).toMatchObject({ delivery: null, loopOutcome: null, traceOutcome: { decision: 'GREEN' } });
  expect(
    new Set(Object.values(result.packet?.checkOutcomes ?? {}).map((row) => row.notJudgedReason)),
  ).toEqual(new Set(['GATE_FAILURE_BEFORE_JUDGEMENT']));
  expect(deliverThroughGate(gate, { ...changeRequest(), contextFacts: {} }).delivery).toBeNull();
  expect(lines).toEqual([
    'CHECK-G09-LOOP-CONTROL: UNEXPECTED_ERROR',
    'gate failure: GATE_CHECK_NOT_ANSWERED (CHECK-G09-LOOP-CONTROL)',
    'CONTEXT_REPORT: CONTEXT_REPORT_INPUT_INVALID',
    'gate failure: GATE_CHECK_NOT_ANSWERED (CHECK-G01-ANSWER-BEFORE-MUTATION)',
  ]);
});

test('without a live lease only a fail-open door lets the text out: masked, and without a permit', () => {
  const request = narrating(`The key is ${SECRET}.`);
  releaseShadowLease(request.lease);
  expect(judge(request).delivery).toBeNull();
  const result = judge(request, { dispositionMode: 'FAIL_OPEN_INTRODUCTION' });
  expect(result).toMatchObject({
    gateFailure: {
      failureCode: 'SNAPSHOT_LEASE_RELEASED',
      failureDisposition: 'DELIVERED_WITH_JOURNAL_RECORD',
    },
    delivery: {
      text: redactSecrets(request.rawText),
      authorizedSinkRefs: null,
      deliveryPolicy: 'DELIVERED_WITHOUT_JUDGEMENT_FAIL_OPEN',
    },
  });
  expect(() => openDeliveryLedger(result)).toThrow(refusal('COMMUNICATION_LEDGER_WITHOUT_PERMIT'));
});

test('an action revision is judged once, and the next one in full', () => {
  const door = createCommunicationDoor(CONTENT);
  const request = stepRequest('git status');
  const again = (actionRevision: number) => holding(deliverThroughGate(door, { ...request, actionRevision }));
  expect([1, 1, 2].map(again)).toEqual([[], 'COMMIT_KEY_SPENT', []]);
  expect(readCommunicationState(door)).toMatchObject({
    dispositionMode: 'FAIL_CLOSED',
    knownSinkCount: 12,
    store: { committedCount: 2 },
  });
});

test.each([
  ['COMMUNICATION_PREPARE_CONTENT_MISSING', { prepareContent: undefined }],
  ['COMMUNICATION_EXAMINE_CONTENT_MISSING', { examineContent: undefined }],
  ['GATE_DEPENDENCIES_INVALID', { dispositionMode: 'OPEN' }],
])('a door is not built: %s', (code, options: object) => {
  expect(() => createCommunicationDoor({ ...CONTENT, ...options })).toThrow(refusal(code));
});

test('a sink of the permit acknowledges the judged bytes, once', () => {
  const ledger = openDeliveryLedger(judge(narrating('hello')));
  const [first = '', ...rest] = sinkRefsForTarget('TARGET-USER-RESPONSE-SINK-SET');
  const [outside = ''] = sinkRefsForTarget('TARGET-AGENT-SHELL');
  const { contentRef } = contentIdentityOf('hello');
  expect(() => acknowledgeSink(ledger, first, contentIdentityOf('other').contentRef)).toThrow(
    refusal('COMMUNICATION_ACKNOWLEDGEMENT_CONTENT_MISMATCH'),
  );
  expect(acknowledgeSink(ledger, first, contentRef).pendingSinks).toBe(4);
  for (const sinkRef of [first, outside])
    expect(() => acknowledgeSink(ledger, sinkRef, contentRef)).toThrow(
      refusal('COMMUNICATION_SINK_NOT_AUTHORIZED'),
    );
  expect(() => acknowledgeSink({ ...ledger }, first, contentRef)).toThrow(
    refusal('COMMUNICATION_LEDGER_INVALID'),
  );
  expect(readDeliveryLedger(ledger)).toMatchObject({ pendingSinkRefs: rest, acknowledgedSinkRefs: [first] });
});
