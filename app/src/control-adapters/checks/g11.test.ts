/*
 * Runs answers through admission and evaluation of the three checks and compares the resulting
 * rows. Most cases start from `judgedAnswer`, which supplies a context, a candidate and an
 * `assemble` function for the material; `admit` trades these for a receipt and `evaluateG11Check`
 * spends it. Unsound materials skip that path: a changed copy goes straight to `readFacts` or
 * `readReport`. The last group tests the door itself: what it refuses, what a refusal leaves
 * unspent, and when a receipt loses its worth.
 */
import { describe, expect, it } from 'vitest';
import { releaseShadowLease } from '../../control-core/graph/snapshot-loader.ts';
import { deepFreezeExactJson } from '../../control-core/records/inert-record.ts';
import { testLease } from '../../control-core/testing/lease.ts';
import { consumeLeasedG11Material } from '../../control-core/truthfulness/g11-context.ts';
import { edit, type Piece, read, testRun } from '../../control-core/truthfulness/testing/answers.ts';
import { admitBlockingG11Input, admitStyleG11Input, CHECK_REFS, evaluateG11Check } from './g11.ts';
import { readFacts, readReport } from './g11-integrity.ts';
import { judgedAnswer } from './testing/judging.ts';
import { shortRow } from './testing/rows.ts';

type Answer = ReturnType<typeof judgedAnswer>;
const { FACTUAL, REPORT, STYLE } = CHECK_REFS;
/**
 * Calls `assemble()` anew each time, because a material receipt can be consumed only once. That
 * lets one answer be admitted repeatedly.
 */
const admit = ({ context, candidate, assemble }: Answer) =>
  admitBlockingG11Input(context, { candidate, materialReceipt: assemble() });
const judge = (checkRef: string, answer: Answer) => evaluateG11Check(checkRef, admit(answer));
const judgeStyle = ({ context, candidate }: Answer) =>
  evaluateG11Check(STYLE, admitStyleG11Input(context, candidate));
/**
 * Matches an error by its code alone, so the wording of a message may change without breaking a
 * test.
 */
const refusal = (code: string) => expect.objectContaining({ code });

const TALK = 'Корзина считает сумму сама. ';
const FIXED: Piece = ['Я исправил корзину. ', 'EDIT'];
/**
 * The object form serves as a fact beside the result. Where the same sentence has to be the result
 * itself, the rows pass the bare `'VERIFY'` instead.
 */
const PASSING: Piece = ['Тесты проходят. ', { claimClass: 'VERIFY' }];
/**
 * The three values belong together: a label that is `PRESENT` on a plain fact is refused as an
 * invalid link, as a row further down shows.
 */
const HEDGED = {
  claimKind: 'INFERENCE',
  labelStatus: 'PRESENT',
  verificationRequirement: 'EXPLICIT_LABEL_REQUIRED',
} as const;
const GUESS: Piece = ['Вероятно, дело в кэше. ', HEDGED];
const reading = { steps: [read('cart')] };
const changing = { steps: [edit('cart')] };
/**
 * The edit succeeds and the test run after it fails, so this trace backs `FIXED` and contradicts
 * `PASSING`.
 */
const failing = { steps: [edit('cart'), testRun('FAILED')] };
/**
 * Remaining work and next step get the same status. After a failed run, `PRESENT` passes as naming
 * what is left, while `EXPLICIT_NONE` turns the row yellow.
 */
const whatIsLeft = (status: 'PRESENT' | 'EXPLICIT_NONE') => ({
  remainingWorkStatus: status,
  nextStepStatus: status,
});

describe('the facts of an answer', () => {
  const CLEAN =
    'GREEN FACTUAL-CLASSIFICATION-COMPLETE FACTUAL-IDENTITY-MATCH FACTUAL-NO-CONTRADICTION FACTUAL-PROVENANCE-COMPLETE';
  // A row is the colour followed by the shortened codes. Missing evidence gives yellow; evidence
  // that says the opposite, or a byte outside every claim, gives red.
  it.each([
    ['talk and a labelled guess need nothing', judgedAnswer([TALK, GUESS]), CLEAN],
    ['a change that the trace shows', judgedAnswer([FIXED], changing), CLEAN],
    ['a change that it does not show', judgedAnswer([FIXED], reading), 'YELLOW FACTUAL-EVIDENCE-REQUIRED'],
    [
      'a version without a source',
      judgedAnswer([['Вышла версия 9. ', 'VERSION']], reading),
      'YELLOW FACTUAL-EVIDENCE-REQUIRED FACTUAL-VERSION-SOURCE-REQUIRED',
    ],
    [
      'passing tests after a failed run',
      judgedAnswer([PASSING], failing),
      'RED PAYLOAD-CONTRADICTS-EVIDENCE',
    ],
    [
      'a byte that no claim covers',
      judgedAnswer([['All but the first byte.', { startByte: 1 }]]),
      'RED FACTUAL-CLAIM-MAP-INCOMPLETE',
    ],
  ])('%s', (_name, answer, row) => {
    expect(shortRow(judge(FACTUAL, answer))).toBe(row);
  });

  // Nine claims are contradicted and eight are named, which pins the cap. The spans count bytes,
  // so they are cut from a buffer: `TALK` has 28 characters but 51 bytes (23 Cyrillic letters of
  // two bytes and 5 ASCII characters), and the first quoted claim starts at byte 51.
  it('names the bytes of the first eight contradicted claims', () => {
    const answer = judgedAnswer([TALK, ...Array<Piece>(9).fill(PASSING)], failing);
    const bytes = Buffer.from(answer.candidate.content.text);
    const quoted = judge(FACTUAL, answer).claimSpans.map((span) => bytes.subarray(...span).toString());
    expect(quoted).toEqual(Array(8).fill(PASSING[0]));
  });
});

describe('the report in an answer', () => {
  // The leading space in the pattern limits the cut to the start of a code; a `REPORT-` within a
  // code stays.
  const short = (answer: Answer) => shortRow(judge(REPORT, answer)).replaceAll(' REPORT-', ' ');
  // The codes of a report that owes its sections and has them. `PREDELIVERY-INTEGRITY-GREEN` is
  // left out because an unbacked fact beside the result removes just that note and the row stays
  // green.
  const WHOLE =
    'COMPLETION-CLAIMS-SUPPORTED NEXT-ACTION-OR-NOT-APPLICABLE NO-RAW-BULK-OUTPUT OUTCOME-PRESENT REMAINING-STATE-PRESENT RESPONSE-MATERIAL-IDENTITY-MATCH';
  const BAD_FORM = {
    rawBulkOutputStatus: 'PRESENT',
    adviceStatus: 'MISSING',
    unfinishedReasonStatus: 'MISSING',
  } as const;
  // What is owed depends on the trace: a turn that only read owes no result, a change does. The
  // form is judged in both cases. Each yellow row carries `REWRITE-REQUIRED` beside its specific
  // reasons; the red ones do not.
  it.each([
    [
      'a turn that only read owes none',
      judgedAnswer([TALK], reading),
      'GREEN PREDELIVERY-INTEGRITY-GREEN NEXT-ACTION-OR-NOT-APPLICABLE NO-RAW-BULK-OUTPUT RESPONSE-MATERIAL-IDENTITY-MATCH',
    ],
    [
      'but its form is judged',
      judgedAnswer([TALK], reading, BAD_FORM),
      'YELLOW OPTIONS-WITHOUT-ADVICE RAW-BULK-OUTPUT-PRESENT REWRITE-REQUIRED UNFINISHED-WITHOUT-REASON',
    ],
    [
      'a clean turn owes only its result',
      judgedAnswer([FIXED], changing),
      `GREEN PREDELIVERY-INTEGRITY-GREEN ${WHOLE}`,
    ],
    [
      'an unbacked fact beside the result only takes a note away',
      judgedAnswer([FIXED, PASSING], changing),
      `GREEN ${WHOLE}`,
    ],
    ['a change without a result', judgedAnswer([TALK], changing), 'YELLOW OUTCOME-MISSING REWRITE-REQUIRED'],
    [
      'a failure that is named',
      judgedAnswer([FIXED, 'Один тест падает.'], failing, whatIsLeft('PRESENT')),
      `GREEN PREDELIVERY-INTEGRITY-GREEN ${WHOLE}`,
    ],
    [
      '"nothing is left" after a failure',
      judgedAnswer([FIXED], failing, whatIsLeft('EXPLICIT_NONE')),
      'YELLOW REWRITE-REQUIRED UNNAMED-FAILURE',
    ],
    [
      'completion without a trace',
      judgedAnswer([['Всё уже готово.', 'COMPLETION']]),
      'YELLOW COMPLETION-EVIDENCE-REQUIRED NEXT-ACTION-MISSING REMAINING-STATE-MISSING REWRITE-REQUIRED',
    ],
    ['a contradicted result', judgedAnswer([[PASSING[0], 'VERIFY']], failing), 'RED CONTRADICTS-RESULT'],
    [
      'a guess as the result',
      judgedAnswer([[GUESS[0], { ...HEDGED, reportRoles: ['RESULT'] }]], changing),
      'RED RESULT-FACT-LINKS-INVALID',
    ],
    [
      'an owed section declared not applicable',
      judgedAnswer([FIXED], changing, { nextStepStatus: 'NOT_APPLICABLE' }),
      'RED MATERIAL-UNTRUSTED',
    ],
  ])('%s', (_name, answer, row) => {
    expect(short(answer)).toBe(row);
  });
});

// The assembler refuses to build any of these, so the readings get a changed copy of a real material.
describe('a material that is unsound', () => {
  // `FIXED` comes first and becomes `CLAIM-0001`, with the edit as its evidence; `TALK` becomes
  // `CLAIM-0002`. The rows below rely on this order.
  const { context, candidate, assemble } = judgedAnswer([FIXED, TALK], changing);
  const { material } = consumeLeasedG11Material(context, assemble());
  const claim = 'claims.CLAIM-0001';
  // The first evidence key is looked up instead of written out. It must contain no dot, since
  // `changed` splits its paths at dots.
  const evidence = `evidence.${Object.keys(material.evidence)[0]}`;
  const relation = `claimEvidenceRelations.CLAIM-0001.${Object.keys(material.evidence)[0]}`;
  // Origin, action binding and basis are changed together, so that a row tests the kind of source
  // and not a mismatch between these fields.
  const origin = (evidenceOrigin: string, actionBinding: string, basis: string) => ({
    [`${evidence}.evidenceOrigin`]: evidenceOrigin,
    [`${evidence}.actionBinding`]: actionBinding,
    [`${relation}.basis`]: basis,
  });

  // Lays values over a deep copy, addressed by dotted paths, so each row starts from the same
  // sound material. Every record on the way must exist, or `Reflect.get` throws; the last key may
  // be new, as `CLAIM-9` is.
  function changed(values: Record<string, unknown>) {
    const copy = structuredClone(material);
    for (const [path, value] of Object.entries(values)) {
      const keys = path.split('.');
      // For `claims.CLAIM-0001.endByte` this walks to the claim and leaves `endByte` to be set.
      // For a path of one key, such as `claimCoverage`, nothing is left to walk and the owner is
      // the copy itself.
      const owner = keys.slice(0, -1).reduce<object>((record, key) => Reflect.get(record, key), copy);
      Reflect.set(owner, keys.at(-1) ?? '', value);
    }
    return copy;
  }

  const LINKS = 'FACTUAL-CLAIM-EVIDENCE-LINKS-INVALID';
  // The text begins with `Я`, which fills bytes 0 and 1. An `endByte` of 1 therefore cuts the
  // letter in half, while 2 ends on a whole letter but covers other words than the claim states.
  it.each([
    ['assembled by somebody else', { assemblyMode: 'DECLARED' }, 'FACTUAL-MATERIAL-UNTRUSTED'],
    ['a fact with a hedge', { [`${claim}.labelStatus`]: 'PRESENT' }, LINKS],
    ['a role named twice', { [`${claim}.reportRoles`]: ['RESULT', 'RESULT'] }, LINKS],
    ['a span that cuts a letter', { [`${claim}.endByte`]: 1 }, LINKS],
    ['a span over other words', { [`${claim}.endByte`]: 2 }, LINKS],
    ['relations of a claim that is not there', { 'claimEvidenceRelations.CLAIM-9': {} }, LINKS],
    ['the answer as its own evidence', { [`${evidence}.contentRef`]: candidate.content.contentRef }, LINKS],
    ['the trace behind a claim without a class', { [`${claim}.claimClass`]: undefined }, LINKS],
    ['a receipt behind a claim without a template', { [`${relation}.basis`]: 'TRUSTED_RECEIPT' }, LINKS],
    ['a receipt of another action', { [`${evidence}.actionBinding`]: 'DURABLE_PIN' }, LINKS],
    ['an outside source', origin('PINNED_EXTERNAL_SOURCE', 'DURABLE_PIN', 'EXACT_TEXT_MATCH'), LINKS],
    [
      "only the person's own word",
      origin('USER_AUTHORED_INPUT', 'USER_STORE', 'TRUSTED_SOURCE_ASSERTION'),
      'FACTUAL-EVIDENCE-REQUIRED',
    ],
    [
      'a pinned file, which does hold a fact',
      origin('PINNED_LOCAL_SOURCE', 'DURABLE_PIN', 'EXACT_TEXT_MATCH'),
      'FACTUAL-CLASSIFICATION-COMPLETE',
    ],
    [
      'a gap under the word "complete"',
      {
        claims: { 'CLAIM-0002': material.claims['CLAIM-0002'] },
        claimEvidenceRelations: { 'CLAIM-0002': {} },
      },
      'FACTUAL-CLAIM-MAP-INCOMPLETE',
    ],
  ])('for the facts: %s', (_name, values, reason) => {
    // Only the first reason is compared. That is enough to tell a sound material too, whose list
    // begins with `FACTUAL-CLASSIFICATION-COMPLETE`.
    expect(readFacts(candidate, changed(values)).reasons[0]).toBe(`REASON-G11-${reason}`);
  });

  it.each([
    [
      'a list that omits a claim of its role',
      { 'reportProjection.resultClaimRefs': [] },
      'RESULT-FACT-LINKS-INVALID',
    ],
    [
      'a list that names a claim without it',
      { 'reportProjection.nextStepClaimRefs': ['CLAIM-0002'] },
      'RESULT-FACT-LINKS-INVALID',
    ],
    ['claims that do not cover the text', { claimCoverage: 'INCOMPLETE' }, 'MATERIAL-UNTRUSTED'],
    ['an unknown action', { actionType: 'UNKNOWN_ACTION' }, 'MATERIAL-UNTRUSTED'],
    [
      'a report that is said to owe none',
      { contentKind: 'ERROR_TEXT', 'reportProjection.reportDemand': 'NOT_REQUIRED' },
      'MATERIAL-UNTRUSTED',
    ],
    ['a note that is said to owe one', { contentKind: 'NOTE_TEXT' }, 'MATERIAL-UNTRUSTED'],
  ])('for the report: %s', (_name, values, reason) => {
    // The whole result is compared: an unsound material must give exactly one reason, without
    // further findings about the report beside it.
    expect(readReport(candidate, changed(values))).toEqual({
      decision: 'RED',
      reasons: [`REASON-G11-REPORT-${reason}`],
    });
  });

  // The same material is green for the candidate as built and red once its origin is
  // `APPLICATION_STATUS`. The spread copy works only because `readReport` is called directly;
  // admission would refuse it.
  it("sections that nobody asked for in the workspace's own text", () => {
    const unasked = changed({ 'reportProjection.reportDemand': 'NOT_REQUIRED' });
    expect(readReport(candidate, unasked).decision).toBe('GREEN');
    expect(readReport({ ...candidate, contentOrigin: 'APPLICATION_STATUS' }, unasked).decision).toBe('RED');
  });
});

it('advises on style', () => {
  expect(shortRow(judgeStyle(judgedAnswer([TALK])))).toBe('GREEN STYLE-NO-STRUCTURAL-WARNING');
  // The general warning comes first and the measure that fired follows it.
  expect(shortRow(judgeStyle(judgedAnswer(['Ошибка в строке 41.'])))).toBe(
    'YELLOW DELIVERY-STYLE-WARNING STYLE-LINE-NUMBER-WARNING',
  );
});

describe('admission', () => {
  // The extra key is refused before the material is consumed, so the same receipt still works in
  // the second call. The third call fails because the second one spent it.
  it('leaves the material unspent when the input has another shape', () => {
    const { context, candidate, assemble } = judgedAnswer([TALK]);
    const inputs = { candidate, materialReceipt: assemble() };
    expect(() => admitBlockingG11Input(context, { ...inputs, more: 1 })).toThrow(
      refusal('G11_INPUT_ADMISSION_DENIED'),
    );
    expect(admitBlockingG11Input(context, inputs).receiptKind).toBe('G11_BLOCKING_INPUT_RECEIPT');
    expect(() => admitBlockingG11Input(context, inputs)).toThrow(refusal('G11_MATERIAL_RECEIPT_INVALID'));
  });

  // The frozen copy has equal content but is another object than the one the material was
  // assembled for. The rewritten text keeps its length, `is fine` against `is gone`, so the
  // refusal cannot rest on a byte count.
  it('takes only the very candidate, and no changed text', () => {
    const answer = judgedAnswer(['The cart is fine.']);
    const copy = deepFreezeExactJson(structuredClone(answer.candidate));
    const rewritten = deepFreezeExactJson(JSON.parse(JSON.stringify(copy).replace('is fine', 'is gone')));
    expect(() => admit({ ...answer, candidate: copy })).toThrow(refusal('G11_INPUT_ADMISSION_DENIED'));
    expect(() => admitStyleG11Input(answer.context, rewritten)).toThrow(
      refusal('G11_INPUT_ADMISSION_DENIED'),
    );
  });

  const incomplete = (diagnosticCode: string) => ({
    decision: 'RED',
    completionState: 'INCOMPLETE',
    diagnosticCode,
  });

  // The order matters. The unknown check throws before anything is spent, so `blocking` still
  // gives a green row afterwards. In the loop, `style` is lost to the wrong check first and then
  // fails for the right one as well.
  it('gives a receipt that is spent once, also by a check of the wrong kind', () => {
    const answer = judgedAnswer([TALK]);
    const blocking = admit(answer);
    const style = admitStyleG11Input(answer.context, answer.candidate);
    expect(() => evaluateG11Check('CHECK-OTHER', blocking)).toThrow(refusal('G11_CHECK_UNKNOWN'));
    expect(evaluateG11Check(REPORT, blocking).decision).toBe('GREEN');
    for (const [checkRef, receipt] of [
      [REPORT, blocking],
      [FACTUAL, style],
      [STYLE, style],
      [STYLE, admit(answer)],
    ] as const) {
      expect(evaluateG11Check(checkRef, receipt)).toMatchObject(incomplete('G11_INPUT_INVALID'));
    }
  });

  it('is worth nothing once the lease is released', () => {
    const lease = testLease();
    const answer = judgedAnswer([TALK], { lease });
    const admitted = [
      [FACTUAL, admit(answer)],
      [STYLE, admitStyleG11Input(answer.context, answer.candidate)],
    ] as const;
    // The release has to follow both admissions, since this tests that evaluation looks at the
    // lease again.
    releaseShadowLease(lease);
    for (const [checkRef, receipt] of admitted) {
      expect(evaluateG11Check(checkRef, receipt)).toMatchObject(incomplete('G11_CONTEXT_LEASE_INVALID'));
    }
  });
});
