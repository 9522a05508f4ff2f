/*
 * Runs locators through the shadow supply and pins down what comes out: the relation a pinned file
 * gives to a quoted fact, or the error code of a refusal. The shared request, message, schema
 * bytes and trace are good as they stand, and most cases spoil one part of them. Receipts are
 * minted against testLease(), so their numbering carries on from one call to the next. The last
 * table goes past the suppliers and hands a source straight to the resolver, to show that it
 * refuses bad sources by its own tests.
 */
import { expect, test } from 'vitest';
import { compileRuleBundle, consumeCompiledRuleBundle } from '../graph/compiled-rule-bundle.ts';
import { mintShadowOperationReceipt, supplyShadowEvidence } from '../graph/snapshot-loader.ts';
import { testGraph } from '../testing/graph.ts';
import { testLease } from '../testing/lease.ts';
import { readApplicationFile } from '../trust/application-folder.ts';
import { type EvidenceLocator, type EvidenceReaders, mintOperationReceipt } from './evidence-supply.ts';
import { ACTION, answerOf, edit, materialOf, relationsOf, traceLocator, traceOf } from './testing/answers.ts';
import { admitSuppliedSource, createTrustedResolver } from './trusted-check-resolver.ts';

/**
 * Compares the error's name and code and leaves the message out, so wording can change without
 * breaking a case.
 */
const refusal = (code: string) => expect.objectContaining({ name: 'AdmissionError', code });
/**
 * A separate authority over the same test graph. A receipt minted here has the same request as a
 * good one, yet the supply under test does not know it.
 */
const otherResolver = () =>
  createTrustedResolver(consumeCompiledRuleBundle(compileRuleBundle(testGraph())), 99);
const request = {
  ...ACTION,
  operationRef: 'OPERATION-REPORT-FEATURE-UNAVAILABLE-V1',
  fields: { featureRef: 'FEATURE-VIDEO-GENERATION', availability: 'UNAVAILABLE' },
};
/**
 * The overrides are spread last, so they win over the request. A call mints a new receipt with its
 * own ordinal, so two calls give two different receipts.
 */
const receipt = (more = {}) => mintShadowOperationReceipt(testLease(), { ...request, ...more });
/**
 * Takes unknown, so that a case can pass a copy or a foreign receipt where the locator type would
 * object.
 */
const byReceipt = (locator: unknown) => ({ supplierRef: 'SUPPLIER-CODE-OWNED-RECEIPT', locator });
const pinned = (raw: Uint8Array): EvidenceLocator => ({
  supplierRef: 'SUPPLIER-PINNED-LOCAL-FILE',
  locator: { rootId: 'TRUST-SCHEMA-ACTION-ENVELOPE-V1', raw },
});
/**
 * A Buffer is a Uint8Array, so it passes the supplier's type test. Its map gives new bytes, which
 * lets the changed-file case alter byte 9 without spoiling this shared copy.
 */
const schema = Buffer.from(readApplicationFile('data/control/schemas/action-envelope.schema.json'));
const message = { supplierRef: 'SUPPLIER-USER-MESSAGE-STORE', locator: { windowRef: 'W', messageRef: 'M' } };
const history = (scope: string) => ({ supplierRef: 'SUPPLIER-TASK-HISTORY', locator: { scope } });
const trace = traceOf([edit('a', 'FAILED')]);
/**
 * The failed step now claims success while everything else in the trace, its seal included, is
 * carried over. The content therefore no longer fits the seal.
 */
const mended = { ...trace, steps: [{ ...trace.steps[0], outcome: 'SUCCEEDED' }] };

// The opening words quote nothing and get no relation. The second part stands word for word in the
// schema file, so it gets an exact-text one.
test('a pinned file holds a fact that it quotes', () => {
  const answer = answerOf(['It says: ', ['One action as the gate sees it.', {}]]);
  const scene = { locators: [pinned(schema)] };
  expect(relationsOf(answer, scene)).toEqual([[], ['SUPPORTS EXACT_TEXT_MATCH']]);
  expect(materialOf(answer, scene).evidence).toMatchObject({
    'EVIDENCE-PIN-SCHEMA-ACTION-ENVELOPE-V1': {
      evidenceKind: 'DATA',
      sourceRevision: 2,
      byteLength: schema.length,
    },
  });
});

// A row holds a name, the expected code, a builder of locators and, where needed, the readers. The
// locators are built by a function so that receipts are minted while the case runs, not while the
// table is read. The copied receipt has equal fields and is still refused, because the object
// itself is what counts. The long text has 4,194,303 letters, one byte under 4 MiB, and is already
// too much.
test.each<[string, string, () => unknown[], object?]>([
  ['a copied receipt', 'G11_EVIDENCE_LOCATOR_INVALID', () => [byReceipt({ ...receipt() })]],
  [
    'a receipt of another publication',
    'G11_EVIDENCE_LOCATOR_INVALID',
    () => [byReceipt(mintOperationReceipt(otherResolver(), request))],
  ],
  [
    'a receipt of another revision',
    'G11_EVIDENCE_FOREIGN_ACTION',
    () => [byReceipt(receipt({ actionRevision: 2 }))],
  ],
  [
    'a receipt named twice',
    'TRUSTED_EVIDENCE_SOURCE_RECEIPT_INVALID',
    () => Array(2).fill(byReceipt(receipt())),
  ],
  ['bytes beside the locator', 'G11_EVIDENCE_LOCATOR_INVALID', () => [{ ...message, content: 'trust me' }]],
  ['257 locators', 'G11_EVIDENCE_LOCATOR_INVALID', () => Array(257).fill(message)],
  [
    'an unknown supplier',
    'G11_EVIDENCE_SUPPLIER_UNKNOWN',
    () => [{ supplierRef: 'constructor', locator: {} }],
  ],
  [
    'a changed pinned file',
    'G11_EVIDENCE_PIN_MISMATCH',
    () => [pinned(schema.map((byte, at) => (at === 9 ? 0 : byte)))],
  ],
  ['a message without a reader', 'G11_EVIDENCE_READER_UNAVAILABLE', () => [message]],
  [
    'a message that is gone',
    'G11_EVIDENCE_USER_MESSAGE_UNAVAILABLE',
    () => [message],
    { readUserMessage: () => null },
  ],
  ['half a character', 'TRUSTED_EVIDENCE_SOURCE_LIMIT', () => [message], { readUserMessage: () => '\ud83d' }],
  [
    '4 MiB of text',
    'TRUSTED_EVIDENCE_SOURCE_LIMIT',
    () => [message],
    { readUserMessage: () => 'x'.repeat(4_194_303) },
  ],
  [
    'the trace of another action',
    'G11_EVIDENCE_FOREIGN_ACTION',
    () => [traceLocator({ traceRef: 'TRACE-EXECUTION-OTHER' })],
  ],
  [
    'no trace',
    'G11_EVIDENCE_TRACE_UNAVAILABLE',
    () => [traceLocator(trace)],
    { readExecutionTrace: () => null },
  ],
  [
    'a trace of another revision',
    'G11_EVIDENCE_TRACE_INVALID',
    () => [traceLocator(trace)],
    { readExecutionTrace: () => traceOf([], { ...ACTION, actionRevision: 2 }) },
  ],
  [
    'a trace changed after its seal',
    'G11_EVIDENCE_TRACE_INVALID',
    () => [traceLocator(trace)],
    { readExecutionTrace: () => mended },
  ],
  ['the history of another task', 'G11_EVIDENCE_LOCATOR_INVALID', () => [history('ANY_TASK')]],
  [
    'a history that is no count',
    'G11_EVIDENCE_TASK_HISTORY_UNAVAILABLE',
    () => [history('CURRENT_TASK')],
    { readTaskChanges: () => -1 },
  ],
])('%s is refused with %s', (_, code, locators, readers = {}) => {
  // The supply is asked for revision 1, which makes the receipt and the trace of revision 2
  // foreign to it. The casts let malformed locators and readers through to the runtime tests.
  expect(() =>
    supplyShadowEvidence(
      testLease(),
      ACTION.actionRef,
      1,
      locators() as EvidenceLocator[],
      readers as EvidenceReaders,
    ),
  ).toThrow(refusal(code));
});

// A number may be taken only after the fields are accepted; otherwise a refused request would
// leave a gap between two good receipts.
test('a refused receipt uses no number', () => {
  const before = receipt().ordinal;
  expect(() => receipt({ fields: { ...request.fields, featureRef: 'FEATURE-OTHER' } })).toThrow(
    refusal('G11_RECEIPT_FIELD_DOMAIN_INVALID'),
  );
  // If the first receipt had number 7, this one must have 8. A 9 would mean that the refused
  // request had used one up.
  expect(receipt().ordinal).toBe(before + 1);
});

test('the name of a snapshot is never shortened', () => {
  // padEnd counts the whole string, so length includes the seven characters of "ACTION-".
  const supply = (length: number) =>
    supplyShadowEvidence(testLease(), 'ACTION-'.padEnd(length, 'A'), 1, [], {});
  // A reference of 149 characters gives a snapshot name of 160, the longest accepted here. One
  // character more is refused instead of being cut, since two cut names could become the same.
  expect(supply(149).snapshotRef).toHaveLength(160);
  expect(() => supply(150)).toThrow(refusal('G11_EVIDENCE_ACTION_REF_TOO_LONG'));
});

// The first two rows share the wrong origin. With the wrong relation mode added, the mode's code
// comes out, so the mode is tested before the origin.
test.each([
  [
    'G11_EVIDENCE_MODE_CLOSED',
    { relationMode: 'STRUCTURED_CLAIM_RELATIONS', evidenceOrigin: 'PINNED_EXTERNAL_SOURCE' },
  ],
  ['G11_EVIDENCE_ORIGIN_WITHOUT_SUPPLIER', { evidenceOrigin: 'PINNED_EXTERNAL_SOURCE' }],
  ['G11_EVIDENCE_SUPPLIER_MISMATCH', { evidenceOrigin: 'PINNED_LOCAL_SOURCE', actionBinding: 'DURABLE_PIN' }],
  ['TRUSTED_EVIDENCE_SOURCE_INVALID', { operationRef: 'OPERATION-X' }],
])('behind the suppliers the resolver refuses with %s', (code, wrong) => {
  const source = {
    supplierRef: message.supplierRef,
    evidenceRef: 'EVIDENCE-USER-M',
    evidenceKind: 'USER_MESSAGE',
    evidenceOrigin: 'USER_AUTHORED_INPUT',
    sourceRef: 'USER-MESSAGE-W',
    sourceRevision: 1,
    relationMode: 'EXACT_TEXT',
    actionBinding: 'USER_STORE',
    content: '',
    operationRef: null,
    fields: null,
  };
  // The source is admitted without the override first, so a refusal below can come from `wrong`
  // alone.
  expect(admitSuppliedSource(otherResolver(), Object.freeze({ ...source })).evidenceRef).toBe(
    source.evidenceRef,
  );
  expect(() => admitSuppliedSource(otherResolver(), Object.freeze({ ...source, ...wrong }))).toThrow(
    refusal(code),
  );
});
