/*
 * Exercises the control graph from admission through rule compilation to route selection. One
 * compiled bundle, built while the module loads, feeds the link and selection tests, and failure
 * cases work on derived state with chosen registry values replaced. The selection tests obtain one
 * answer from the selector and one from the verifier, then change either the selection or the
 * registries so that the two part. Expected refusals are matched by code, by detail field or by a
 * piece of the message.
 */
import { describe, expect, test } from 'vitest';
import { hashAdmissionPin } from '../records/control-hash-recipes.ts';
import { ZERO_DIGEST } from '../records/digests.ts';
import { testGraph } from '../testing/graph.ts';
import { altered, refusalOf, refusedCode } from '../testing/refusal.ts';
import { G11_CODE_FILES, rawFileEntry } from '../trust/projection/registry-projector.ts';
import { compileRuleBundle, consumeCompiledRuleBundle, EVIDENCE_CHECKS } from './compiled-rule-bundle.ts';
import { admitControlGraph, consumeControlGraphState } from './control-graph-admission.ts';
import { verifySelection } from './selection-verifier.ts';
import { selectRoute, selectRuleRefs } from './selector.ts';
import { admitShippedFiles } from './shipped-files.ts';

/**
 * Keys are dotted paths below a registry root, or plain field names where a selection is altered.
 * Cases that need an entry gone give it the value undefined.
 */
type Changes = Record<string, unknown>;
const LOOP = 'CHECK-G09-LOOP-CONTROL';
const GUARDS = 'TRUST-TARGET-GUARD-REGISTRY.guards';
const RULES = 'TRUST-TARGET-RULE-REGISTRY.universalRules';
const G11 = `${GUARDS}.G11_COMMUNICATION`;
const LOOP_POLICY = `TRUST-TARGET-CHECK-SEMANTICS.checks.${LOOP}.semanticContract.executionPolicy`;
const LOOP_BINDING = `TRUST-TARGET-CHECK-BINDINGS.bindings.BINDING-${LOOP}`;

/**
 * Only the registry values change; every other field is carried over. A bundle treated this way
 * keeps its compiled `g11Links` while its registries say something else, which is the disagreement
 * the verifier tests need. The result is frozen because the verifier refuses an unsealed bundle.
 */
const withRegistries = <State extends { valuesByRootId: object }>(state: State, changes: Changes): State =>
  Object.freeze({ ...state, valuesByRootId: altered(state.valuesByRootId, changes) });
/**
 * This runs at load time, so a bundle that cannot be compiled fails the whole file and not just
 * one test.
 */
const bundle = consumeCompiledRuleBundle(compileRuleBundle(testGraph()));

describe('admission', () => {
  test('a malformed list spends nothing; an admission spends both receipts and hands over once', () => {
    const [foundation, source, extensions, targets] = admitShippedFiles();
    // Returns a function so that the refusal helper can make the call itself. The same two
    // receipts are captured each time, which is why the order of the calls below matters.
    const admit = (entries: typeof targets) => () =>
      admitControlGraph(foundation, source, extensions, entries);
    // Both malformed lists must come before the good one: the admission after them succeeds only
    // if these refusals left the receipts unspent.
    expect(refusedCode(admit(targets.slice(1)))).toBe('ADMISSION_CONTROL_GRAPH_SET_MISMATCH');
    expect(refusedCode(admit([...targets, ...targets]))).toBe('ADMISSION_CONTROL_GRAPH_INPUT_INVALID');
    // The reversed list is admitted, so the order of the entries carries no meaning.
    const receipt = admit(targets.toReversed())();
    expect(hashAdmissionPin(consumeControlGraphState(receipt).admissionPin)).toBe(receipt.admissionPinHash);
    expect(refusedCode(() => consumeControlGraphState(receipt))).toBe(
      'ADMISSION_CONTROL_GRAPH_RECEIPT_INVALID',
    );
    // This list is well formed, so the refusal comes from the foundation receipt that the
    // successful admission used up.
    expect(refusedCode(admit(targets))).toBe('ADMISSION_FOUNDATION_RECEIPT_INVALID');
  });

  test('measures the word lists and all that is imported, but neither the pins nor a test', () => {
    const measured = [
      'data/control/order-words.json',
      'src/control-core/records/raw-json-scanner.ts',
      'src/shared/errors.ts',
    ];
    expect(G11_CODE_FILES).toEqual(expect.arrayContaining(measured));
    // Comparing the filtered list with an empty one, and not just its length, makes a failure
    // print the offending paths.
    expect(G11_CODE_FILES.filter((file) => /trust-root-specs|generated|\.test\.|testing/.test(file))).toEqual(
      [],
    );
    expect(refusalOf(() => rawFileEntry('src/gone.ts'))).toMatchObject({
      relativePath: 'src/gone.ts',
      causeCode: 'ENOENT',
    });
  });
});

describe('the bundle', () => {
  test('links every evidence check to its guard, and a rule stands behind each', () => {
    // Sorting both sides leaves the link order open, yet a missing or doubled check still shows
    // because the lists are compared whole.
    expect(bundle.evidenceLinks.map(({ checkId }) => checkId).sort()).toEqual(
      Object.values(EVIDENCE_CHECKS).sort(),
    );
    expect(bundle.evidenceLinks.filter(({ ruleRefs }) => ruleRefs.length === 0)).toEqual([]);
    // Picking index 1 does depend on the order of the links. The check reference has the form
    // id@version#hash, with 64 hex digits after the hash sign.
    expect(bundle.evidenceLinks[1]).toMatchObject({
      guardId: 'G01_INTENT_TASK_STATE',
      checkRef: expect.stringMatching(/^CHECK-G01-ANSWER-BEFORE-STEP@5#[0-9a-f]{64}$/),
      slotNames: ['INTENT_REPORT', 'STEP_EFFECT_REPORT', 'TASK_STATE_REPORT'],
    });
  });

  test.each([
    ['ANSWER_USER', 'G01 G02 G04 G06 G07 G08 G09 G10 G12'],
    ['CREATE', 'G01 G02 G03 G04 G05 G06 G07 G09 G10'],
    ['MODIFY', 'G01 G02 G03 G04 G05 G06 G07 G09 G10'],
    ['EXECUTE', 'G01 G05 G07 G08 G09 G12'],
  ])('asks these guards for evidence at %s: %s', (actionType, guards) => {
    // A guard with several checks yields several links; the Set keeps its first occurrence, and
    // `G01_INTENT_TASK_STATE` shortens to `G01`. Since insertion order survives, a row also fixes
    // the order in which guards appear.
    const asked = bundle.evidenceLinks.filter(({ actionTypes }) => actionTypes.includes(actionType));
    expect([...new Set(asked.map(({ guardId }) => guardId.slice(0, 3)))].join(' ')).toBe(guards);
  });

  // Gives all bindings the same digest in one field. They still agree with one another on it, so
  // comparing that field from binding to binding could not produce the refusal.
  const everyBinding = (field: string) =>
    Object.keys(bundle.valuesByRootId['TRUST-TARGET-CHECK-BINDINGS'].bindings).map(
      (ref) => [`TRUST-TARGET-CHECK-BINDINGS.bindings.${ref}.${field}`, ZERO_DIGEST] as const,
    );
  // The first column is the middle of the refusal code: `CHECK_LINK` expects
  // `CONTROL_BUNDLE_CHECK_LINK_MISMATCH`. The reversed `requiredCheckRefs` row shows that order
  // counts there, although the set of references is unchanged.
  test.each<[string, Changes]>([
    ['TARGET_SET', { 'TRUST-TARGET-RULE-REGISTRY': undefined }],
    ['CHECK_SET', { [`TRUST-TARGET-CHECK-REGISTRY.checks.${LOOP}`]: undefined }],
    ['BINDING_SET', { [LOOP_BINDING]: undefined }],
    ['CHECK_LINK', { [`${LOOP_BINDING}.bindingHash`]: ZERO_DIGEST }],
    ['CLOSURE', { [`${LOOP_BINDING}.runtimeAbiHash`]: ZERO_DIGEST }],
    ['CLOSURE', Object.fromEntries(everyBinding('codeClosureManifestHash'))],
    ['RULE_SET', { [`${RULES}.CORE-NO-SECRETS`]: undefined }],
    ['RULE_LINK', { [`${G11}.guardSemanticHash`]: ZERO_DIGEST }],
    [
      'G11_LINK',
      { [`${G11}.semanticContract.requiredCheckRefs`]: bundle.g11Links.blockingCheckRefs.toReversed() },
    ],
    ['EVIDENCE_LINK', { [`${LOOP_POLICY}.enforcement`]: 'ADVISORY_ONLY' }],
    ['EVIDENCE_LINK', { [`${GUARDS}.G09_LOOP_ROOT_CAUSE.semanticContract.actionTypes`]: ['READ'] }],
  ])('refuses registries that disagree: %s', (what, changes) => {
    expect(refusedCode(() => compileRuleBundle(withRegistries(testGraph(), changes)))).toBe(
      `CONTROL_BUNDLE_${what}_MISMATCH`,
    );
  });
});

describe('selection', () => {
  // Frozen because the selector and the verifier both refuse an unsealed route.
  const routeOf = (actionType: string) =>
    Object.freeze({ routeBindingId: 'R', actionType, targetRef: 'T', engineId: null });
  const answer = routeOf('ANSWER_USER');
  const selection = selectRoute(bundle, answer);
  const rules = selectRuleRefs(bundle, answer);

  // The last two columns count guards and checks. For `ANSWER_USER` the three checks are two
  // blocking ones and the single style check; the other actions get empty lists.
  test.each([
    ['ANSWER_USER', 'G11_TEXT_ACTION', 1, 3],
    ['MODIFY', 'MUTATION_NOT_G11_TEXT', 0, 0],
    ['EXECUTE', 'MEDIA_BOUNDARY_NOT_G11_TEXT', 0, 0],
  ])('of %s is %s by both hands', (actionType, applicability, guards, checks) => {
    const route = routeOf(actionType);
    const verified = verifySelection(
      bundle,
      route,
      selectRoute(bundle, route),
      selectRuleRefs(bundle, route),
    );
    expect([verified.applicability, verified.guardRefs.length, verified.checkRefs.length]).toEqual([
      applicability,
      guards,
      checks,
    ]);
  });

  // The reversed rules are frozen and so reach the comparison, while the plain copy has the right
  // content but fails earlier for not being sealed. `DELIVER` passes the scalar comparison, which
  // leaves the authority field out, and meets its own check at the end.
  test.each<[Changes, readonly string[], object]>([
    [{ checkRefs: selection.checkRefs.slice(1) }, rules, { field: 'checkRefs' }],
    [{ engineId: 'claude' }, rules, { field: 'engineId' }],
    [{}, Object.freeze(rules.toReversed()), { field: 'ruleRefs' }],
    [{}, [...rules], { code: 'CONTROL_SELECTION_EVALUATED_INVALID' }],
    [{ authorityPolicy: 'DELIVER' }, rules, { code: 'CONTROL_SELECTION_AUTHORITY_INVALID' }],
  ])('that was tampered with is caught (%#)', (changes, ruleRefs, refusal) => {
    expect(
      refusalOf(() => verifySelection(bundle, answer, altered(selection, changes), ruleRefs)),
    ).toMatchObject(refusal);
  });

  // The selection and rules stay those of the unaltered bundle. With `SEND` as the only action
  // type, the verifier expects no judges for `ANSWER_USER`, so `applicability` is the first field
  // to differ. The third row turns the loop check into a second advisory one, where exactly one is
  // allowed.
  test.each<[Changes, string]>([
    [{ [`${G11}.semanticContract.actionTypes`]: ['SEND'] }, 'differs from independent expectation'],
    [{ [`${G11}.semanticContract.actionTypes`]: [] }, 'exact action types'],
    [
      { [LOOP_POLICY]: { phase: 'POST_DELIVERY', enforcement: 'ADVISORY_ONLY' } },
      'exactly one post-delivery',
    ],
    [{ [RULES]: {} }, 'at least one admitted rule'],
  ])('is verified against the registries themselves: %j', (changes, words) => {
    expect(
      refusalOf(() => verifySelection(withRegistries(bundle, changes), answer, selection, rules)).message,
    ).toContain(words);
  });
});
