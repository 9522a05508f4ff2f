/*
 * Exercises assembly and redemption of one answer's material through a leased context. Each case
 * turns pieces of text into an answer with its blueprint, then either takes the finished material
 * or walks assemble, consume and bind step by step. The cases cover byte-exact spans and hashes,
 * the size limits, when a report is owed, and the refusal code for each broken rule. The later
 * ones turn on object identity and on time: receipts are spent once, and a context lasts no longer
 * than its lease.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { buildActionEnvelope } from '../gate/action-envelope.ts';
import { buildCandidate } from '../gate/gate-records.ts';
import {
  bindG11EvidenceSnapshot,
  releaseShadowLease,
  supplyShadowEvidence,
} from '../graph/snapshot-loader.ts';
import { ZERO_DIGEST } from '../records/digests.ts';
import { HASH_PROFILE_IDS, verifyHashWithProfile } from '../records/hash-profiles.ts';
import { deepFreezeExactJson } from '../records/inert-record.ts';
import type { RecordedStep } from '../reports/trace-shapes.ts';
import { routeForFalMode, routeForTerminalAgent } from '../routes/route-catalog.ts';
import { testLease } from '../testing/lease.ts';
import {
  assembleLeasedG11Material,
  assertG11ContextBinding,
  assertG11ContextLease,
  consumeLeasedG11Material,
} from './g11-context.ts';
import type { G11Material } from './material-types.ts';
import {
  ACTION,
  answerOf,
  command,
  edit,
  judging,
  materialOf,
  type Piece,
  testRun,
} from './testing/answers.ts';

/**
 * Matches on the name and the code only, so the wording of a message can change without breaking a
 * test.
 */
const refusal = (code: string) => expect.objectContaining({ name: 'AdmissionError', code });
/**
 * Fifteen ASCII bytes, long enough to be a fact; the table of refusals below shows that eleven
 * bytes are not.
 */
const PASS: Piece = ['The tests pass.', 'VERIFY'];

// The lease test freezes the process clock. If one of its assertions failed before its own
// restore, later tests would run on the frozen time.
afterEach(() => vi.restoreAllMocks());

// Each opening takes more bytes than characters, so an offset counted in string positions would
// cut the wrong place. The first is 19 characters but 34 bytes long, which puts the sentence at
// bytes 34 to 49.
test.each(['Я поправил разбор. ', 'Ուղղեցի սխալը։ ', '✅🚀 '])(
  'after %j the span cuts exactly the disputed sentence',
  (opening) => {
    const answer = answerOf([opening, PASS, ' Что дальше?']);
    const material = materialOf(answer, { steps: [testRun('FAILED')] });
    const claim = material.claims['CLAIM-0002'];
    expect(Buffer.from(answer.text).subarray(claim?.startByte, claim?.endByte).toString()).toBe(
      'The tests pass.',
    );
    // The claim ref goes into the hash together with the text, so the check must pass the same ref
    // under which the claim was built.
    expect(
      verifyHashWithProfile(
        HASH_PROFILE_IDS.G11_CLAIM_TEXT,
        ['CLAIM-0002'],
        'The tests pass.',
        claim?.claimTextHash,
      ),
    ).toBe(true);
    // The builder hashes a draft whose materialHash is still ZERO_DIGEST, while this checks the
    // finished material with the real hash in place. It can pass only if the profile disregards
    // that field.
    expect(
      verifyHashWithProfile(
        HASH_PROFILE_IDS.G11_MATERIAL,
        [material.materialRef, 1],
        material,
        material.materialHash,
      ),
    ).toBe(true);
    expect(material.claimCoverage).toBe('COMPLETE');
  },
);

test('the schema admits the least that is really assembled, and the most', () => {
  const sections = {
    resultStatus: 'NOT_APPLICABLE',
    remainingWorkStatus: 'EXPLICIT_NONE',
    nextStepStatus: 'NOT_APPLICABLE',
  } as const;
  // One byte is enough here because plain text is a narrative, which the minimum length does not
  // bind. With no steps given there is no trace, hence the empty relations and the UNOBSERVED
  // state.
  expect(materialOf(answerOf(['?'], sections))).toMatchObject({
    evidence: {},
    claimEvidenceRelations: { 'CLAIM-0001': {} },
    reportProjection: {
      ...sections,
      adviceStatus: 'NOT_ASKED',
      unfinishedReasonStatus: 'NONE',
      openFailureState: 'UNOBSERVED',
    },
  });
  // 4,096 claims are the most a blueprint may hold; one more is refused in the table further down.
  const most = materialOf(answerOf(Array(4096).fill(PASS)), { steps: [] });
  expect(Object.keys(most.claims)).toHaveLength(4096);
});

// Two commands are still a simple request and the third tips it over. A failed change counts as
// work and also leaves a failure open, while a proposed change adds to none of the counts. The
// last two rows have no trace, so only the class of the claim decides.
test.each<[string, Piece, RecordedStep[] | undefined, string, string]>([
  ['two commands', PASS, [command('a'), command('b')], 'NOT_REQUIRED', 'NONE'],
  ['three commands', PASS, [command('a'), command('b'), command('c')], 'REQUIRED', 'NONE'],
  ['a failed change', PASS, [edit('a', 'FAILED')], 'REQUIRED', 'OPEN'],
  ['a proposed change', PASS, [edit('a', 'PROPOSED_AWAITING_USER')], 'NOT_REQUIRED', 'NONE'],
  ['no trace', PASS, undefined, 'NOT_REQUIRED', 'UNOBSERVED'],
  ['no trace and "done"', ['The work is done.', 'COMPLETION'], undefined, 'REQUIRED', 'UNOBSERVED'],
])('whether a turn with %s owes a report', (_, piece, steps, reportDemand, openFailureState) => {
  // Without steps the options stay undefined, which means no trace at all. An empty list would be
  // a trace in which nothing happened, and would give NONE instead of UNOBSERVED.
  expect(materialOf(answerOf([piece]), steps && { steps }).reportProjection).toMatchObject({
    reportDemand,
    openFailureState,
  });
});

// The optional last member replaces top-level fields of the blueprint. In the Cyrillic row the
// letters take two bytes each and the space one, so byte 14 falls inside the second letter of the
// second word. The sentence in the next row ends at byte 15, so 16 is one too far. The byte-order
// mark stands in plain text, which shows that narratives must be exact spans too.
test.each<[string, string, Piece[], object?]>([
  ['no claim', 'BLUEPRINT_INVALID', ['text'], { claims: {} }],
  ['4,097 claims', 'BLUEPRINT_INVALID', Array(4097).fill('.')],
  ['a field too many', 'BLUEPRINT_INVALID', [PASS], { relations: {} }],
  [
    'a classed narrative',
    'BLUEPRINT_INVALID',
    [['The tests pass.', { claimKind: 'NARRATIVE', claimClass: 'VERIFY' }]],
  ],
  [
    'a template from an engine',
    'BLUEPRINT_INVALID',
    [['The tests pass.', { templateRef: 'TEMPLATE-X', parameters: {} }]],
  ],
  ['a fact of eleven bytes', 'CLAIM_TOO_SHORT', [['Tests pass.', 'VERIFY']]],
  ['a span that cuts a letter', 'CLAIM_INVALID', [['Тесты проходят', { endByte: 14 }]]],
  ['a span past the end', 'CLAIM_INVALID', [['The tests pass.', { endByte: 16 }]]],
  ['a leading byte-order mark', 'CLAIM_INVALID', ['\uFEFFHello']],
])('a blueprint with %s is refused', (_, code, pieces, more = {}) => {
  const { text, blueprint } = answerOf(pieces);
  expect(() => materialOf({ text, blueprint: { ...blueprint, ...more } })).toThrow(
    refusal(`G11_MATERIAL_${code}`),
  );
});

test('the workspace may say nothing that is not rendered from a template', () => {
  // The piece carries no class and no template, yet it is not a plain string and so counts as a
  // claim. On this route that alone is refused.
  expect(() =>
    materialOf(answerOf([['Video is unavailable.', {}]]), { route: routeForFalMode('video') }),
  ).toThrow(refusal('G11_MATERIAL_CLAIM_NOT_TEMPLATED'));
});

test('only the blueprint that the candidate names is assembled, also the second time, and no getter runs', () => {
  const { context, candidate, blueprint } = judging(answerOf([PASS]));
  // This first call fills the cache for the candidate. The changed blueprint below must miss it,
  // because the cache also compares the blueprint's text, and must then fail against the claim map
  // that the candidate names.
  assembleLeasedG11Material(context, candidate, blueprint);
  Object.assign(blueprint.reportProjection, { remainingWorkStatus: 'PRESENT' });
  expect(() => assembleLeasedG11Material(context, candidate, blueprint)).toThrow(
    refusal('G11_MATERIAL_CLAIM_MAP_MISMATCH'),
  );
  const get = vi.fn();
  // An accessor could answer differently on each read, so the blueprint has to be refused without
  // calling it. The untouched mock proves that.
  Object.defineProperty(blueprint, 'claims', { get });
  expect(() => assembleLeasedG11Material(context, candidate, blueprint)).toThrow(
    refusal('G11_MATERIAL_BLUEPRINT_INVALID'),
  );
  expect(get).not.toHaveBeenCalled();
});

test('evidence of another revision is refused', () => {
  const { context, candidate, blueprint } = judging(answerOf([PASS]));
  const route = routeForTerminalAgent('claude');
  // The same action at revision 2, while the context holds evidence of revision 1. The blueprint
  // still fits, so the revision is the only thing left to refuse.
  const envelope = buildActionEnvelope(route, { ...ACTION, actionRevision: 2, envelopeRevision: 1 });
  const { content, declaredTargetSinkRefs, trustedInputs } = candidate;
  const revised = buildCandidate(
    envelope,
    route,
    content.text,
    declaredTargetSinkRefs,
    trustedInputs.evidenceSnapshot,
    blueprint,
  );
  expect(() => assembleLeasedG11Material(context, revised, blueprint)).toThrow(
    refusal('G11_MATERIAL_EVIDENCE_FOREIGN_ACTION'),
  );
});

test('a receipt is redeemed once, and neither as a copy nor under another context', () => {
  const { context, candidate, blueprint } = judging(answerOf([PASS]));
  const receipt = assembleLeasedG11Material(context, candidate, blueprint);
  const invalid = refusal('G11_MATERIAL_RECEIPT_INVALID');
  // Receipts are looked up by object identity, so a copy with equal fields is unknown. A copied
  // context fails earlier and with its own code. None of these attempts spends the receipt, which
  // is why the proper call after them still succeeds.
  expect(() => consumeLeasedG11Material(context, { ...receipt })).toThrow(invalid);
  expect(() => consumeLeasedG11Material(judging(answerOf([PASS])).context, receipt)).toThrow(invalid);
  expect(() => consumeLeasedG11Material({ ...context }, receipt)).toThrow(refusal('G11_CONTEXT_INVALID'));
  expect(consumeLeasedG11Material(context, receipt).candidate).toBe(candidate);
  expect(() => consumeLeasedG11Material(context, receipt)).toThrow(invalid);
});

test('one evidence receipt binds one context', () => {
  const lease = testLease();
  const receipt = supplyShadowEvidence(lease, ACTION.actionRef, 1, [], {});
  bindG11EvidenceSnapshot(lease, receipt);
  expect(() => bindG11EvidenceSnapshot(lease, receipt)).toThrow(refusal('TRUSTED_EVIDENCE_RECEIPT_INVALID'));
});

test('a context ends with its lease: at the release, or a nanosecond after the deadline', () => {
  const released = testLease();
  const { context, candidate, blueprint } = judging(answerOf([PASS]), { lease: released });
  const receipt = assembleLeasedG11Material(context, candidate, blueprint);
  // The receipt was minted while the lease was live, but it cannot be redeemed after the release.
  releaseShadowLease(released);
  expect(() => consumeLeasedG11Material(context, receipt)).toThrow(refusal('G11_CONTEXT_LEASE_INVALID'));

  const lease = testLease();
  const expiring = judging(answerOf([PASS]), { lease }).context;
  // The deadline itself is still inside the lease; one nanosecond more is outside.
  const clock = vi.spyOn(process.hrtime, 'bigint').mockReturnValue(BigInt(lease.deadlineMonotonicNs));
  assertG11ContextLease(expiring);
  clock.mockReturnValue(BigInt(lease.deadlineMonotonicNs) + 1n);
  expect(() => assertG11ContextLease(expiring)).toThrow(refusal('G11_CONTEXT_LEASE_EXPIRED'));
  clock.mockRestore();
  // With the real clock back the deadline lies ahead again, yet the context stays dead. The code
  // is now INVALID instead of EXPIRED, so noticing the expiry once has ended the lease for good.
  expect(() => assertG11ContextLease(expiring)).toThrow(refusal('G11_CONTEXT_LEASE_INVALID'));
});

// Each change returns the part of the copy to alter and the members to write over it.
test.each<[string, string, (material: G11Material) => [object | undefined, object]]>([
  [
    'another style projector',
    'BINDING',
    (material) => [material.styleProjection, { projectionHash: ZERO_DIGEST }],
  ],
  ['another assembler', 'BINDING', (material) => [material, { materialAssemblerVersion: 2 }]],
  ['other evidence', 'BINDING', (material) => [material, { evidence: {} }]],
  [
    'a foreign relation',
    'RESOLVER',
    (material) => [
      material.claimEvidenceRelations['CLAIM-0001']?.['EVIDENCE-TRACE-ANSWER'],
      { resolverHash: ZERO_DIGEST },
    ],
  ],
])('a material with %s is not bound to the context', (_, code, change) => {
  const { context, candidate, blueprint } = judging(answerOf([PASS]), { steps: [] });
  const { material } = consumeLeasedG11Material(
    context,
    assembleLeasedG11Material(context, candidate, blueprint),
  );
  // The unaltered material must pass first, otherwise the refusal below could have another cause.
  assertG11ContextBinding(context, candidate, material);
  // The material is deeply frozen, so the change is made on a clone, which is frozen again before
  // the check.
  const copy = structuredClone(material);
  // If the looked-up part were absent, the members would land in a throwaway object, the copy
  // would stay valid and the test would fail for want of a refusal.
  const [part = {}, members] = change(copy);
  Object.assign(part, members);
  expect(() => assertG11ContextBinding(context, candidate, deepFreezeExactJson(copy))).toThrow(
    refusal(`G11_CONTEXT_${code}_MISMATCH`),
  );
});
