// Derives the five generated registries from their sources. `npm run pin` writes the files with it, and every
// admission derives them again and compares: no registry can differ from its sources unnoticed.
import { refuseAdmission } from '../../records/control-core-error.ts';
import * as recipes from '../../records/control-hash-recipes.ts';
import { ZERO_DIGEST } from '../../records/digests.ts';
import { HASH_PROFILE_IDS as IDS } from '../../records/hash-profiles.ts';
import { isSealedRecord } from '../../records/sealed-values.ts';
import type { CoreSourceIndex } from '../core-source-index.ts';
import type { CheckId, GuardId } from '../guard-tables.ts';
import type { SemanticSource } from '../semantic-source-shapes.ts';
import { getTrustRoot } from '../trust-root-catalog.ts';
import { CORE_ROOT_ID, type TARGETS } from '../trust-root-identities.ts';
import { projectCheckBindings, projectCheckRegistry, projectCheckSemantics } from './check-registries.ts';
import { conditionsOf, ownerManifest, ownerOf, projectRows, registryHead } from './projection-parts.ts';

export { bindingManifests, G11_CODE_FILES, rawFileEntry } from './binding-manifests.ts';

/**
 * Cited by the rule registry, by its source manifest and by each rule row.
 */
const EVIDENCE_RULE = 'EVIDENCE-M2-5B-CORE-RULE-PROJECTION-2026-08-31';
/**
 * Spread into the guard registry and into each guard row, so a row can't differ from its registry
 * in these two policies.
 */
const GUARD_POLICIES = {
  enginePolicy: 'ALL_REGISTERED_ENGINES',
  selectionPolicy: 'ACTION_ROUTED_ENGINE_INVARIANT',
};

/**
 * Maps a check id to its versioned reference. Guards and rules look ids up here instead of
 * composing references themselves.
 */
type CheckRefs = Readonly<Record<CheckId, string>>;
type GuardRefs = Readonly<Record<GuardId, string>>;

/** The exact reference of each check, or each guard, of a registry. */
export const checkRefsOf = (
  checks: Readonly<Record<CheckId, { checkVersion: number; checkSemanticHash: string }>>,
): CheckRefs =>
  projectRows(checks, (row, id) => recipes.versionedCheckRef(id, row.checkVersion, row.checkSemanticHash));
/**
 * Needs the computed `guardSemanticHash`, so it can run only on projected guards, not on the rows
 * of the source.
 */
export const guardRefsOf = (
  guards: Readonly<Record<GuardId, { guardVersion: number; guardSemanticHash: string }>>,
): GuardRefs =>
  projectRows(guards, (row, id) => recipes.versionedGuardRef(id, row.guardVersion, row.guardSemanticHash));

/**
 * A guard's contract holds versioned check references, and those are built from the checks'
 * semantic hashes. The check references must therefore be ready before any guard is hashed. The
 * ids of the source would not tell which version of a check a guard relies on.
 */
function projectGuardRegistry(source: SemanticSource, checkRefs: CheckRefs) {
  const guards = projectRows(source.guardSemantics, (row, guardId) => {
    // Version and requirements come from the baseline, not from the guard's semantic row. The
    // lookup relies on both maps having the same guard ids, which the admission of the source
    // demands of each of them.
    const { guardVersion, requirementRefs } = source.m2_2Baseline.guards[guardId];
    // What the guard's semantic hash is computed from, together with its id and version. The
    // requirement refs and the shared policies stay outside. A guard may require no checks, and
    // then `requiredCheckRefs` is an empty list.
    const semanticContract = {
      inputKinds: [...row.inputKinds],
      actionTypes: [...row.actionTypes],
      requiredCheckRefs: row.requiredCheckIds.map((checkId) => checkRefs[checkId]),
      ...conditionsOf(row),
      evidenceKinds: [...row.evidenceRefs],
      waiverPolicy: row.waiverPolicy,
    };
    return {
      guardVersion,
      ...ownerOf(source),
      semanticContract,
      guardSemanticHash: recipes.hashGuardSemantic(guardId, guardVersion, semanticContract),
      requirementRefs: [...requirementRefs],
      ...GUARD_POLICIES,
      evidenceRefs: [...row.evidenceRefs],
    };
  });
  // Hashes the guard rows of the source under a profile of their own, not the one used for the
  // check rows.
  const sourceManifest = ownerManifest(source, IDS.GUARD_OWNER_SOURCE, source.guardSemantics);
  // `guardRegistryHash` starts as `ZERO_DIGEST`; the return statement replaces it with the hash
  // computed from this object.
  const registry = {
    ...registryHead('CONTROL-GUARD-REGISTRY', 2),
    projectionKind: 'GENERATED_GUARD_CONTRACT',
    sourceManifest,
    sourceManifestHash: recipes.hashManifest(IDS.GUARD_SOURCE_MANIFEST, sourceManifest),
    guardRegistryHash: ZERO_DIGEST,
    evidenceRef: source.evidenceRef,
    ...GUARD_POLICIES,
    activationPolicy: 'CODE_OWNED_PIN_REQUIRED',
    authorityPolicy: 'NO_ACTION_AUTHORITY',
    guards,
  };
  return { ...registry, guardRegistryHash: recipes.hashGuardRegistry(registry) };
}

/**
 * The last registry of the chain: a rule names guards and checks by versioned reference, so both
 * maps must be complete. Rows follow `coreRouting`, so a Core rule gets a row exactly when it has
 * a route.
 */
function projectRuleRegistry(
  source: SemanticSource,
  core: CoreSourceIndex,
  checkRefs: CheckRefs,
  guardRefs: GuardRefs,
) {
  // Taken from the pin of the Core trust root. The index passed in as `core` supplies the rules'
  // versions, hashes and aliases, but not this hash.
  const sourceHash = getTrustRoot(CORE_ROOT_ID).rawPin.sha256;
  const sourceManifests = {
    'CORE-REGISTRY': { sourceVersion: '2.0', sourceHash, evidenceRef: EVIDENCE_RULE },
  };
  return {
    ...registryHead('CONTROL-RULE-REGISTRY', 1),
    projectionKind: 'GENERATED_RULE_CONTRACT',
    sourceManifests,
    sourceManifestHash: recipes.hashManifest(IDS.RULE_SOURCE_MANIFESTS, sourceManifests),
    evidenceRef: EVIDENCE_RULE,
    authorityPolicy: 'NO_ACTION_AUTHORITY',
    universalRules: projectRows(source.coreRouting, (route, ruleId) => {
      // A route to a rule that the Core index lacks stops the whole projection instead of giving a
      // row without a version or hash.
      const rule =
        core.byRuleId[ruleId] ??
        refuseAdmission(
          'CONTROL_PROJECTION_CORE_RULE_INVALID',
          'Semantic routing references an unknown Core rule.',
        );
      // Routing comes from the semantic source, while the rule's version, hash and aliases come
      // from the Core index. Secondary guards and checks keep the order of the route.
      return {
        origin: 'UNIVERSAL',
        semanticOwnerRef: 'CORE-REGISTRY',
        ruleVersion: rule.ruleVersion,
        sourceRuleHash: rule.sourceRuleHash,
        primaryGuardRef: guardRefs[route.primaryGuardId],
        secondaryGuardRefs: route.secondaryGuardIds.map((guardId) => guardRefs[guardId]),
        requiredCheckRefs: route.requiredCheckIds.map((checkId) => checkRefs[checkId]),
        legacyAliases: [...rule.legacyAliases],
        evidenceRefs: [EVIDENCE_RULE],
      };
    }),
    projectRules: {},
  };
}

/**
 * Control runs from meaning to use: check semantics, then bindings, then check references, then
 * guards, then rules. Each step takes hashes that an earlier one made, so the order can't be
 * changed.
 */
export function projectControlTargets(
  foundation: { readonly coreIndex: CoreSourceIndex },
  source: SemanticSource,
) {
  // The parameter types can't show that a value is sealed, so it is tested at run time. It comes
  // before the first read, because several passes go over the same source and its hashes and rows
  // must describe one unchanging value.
  if (!isSealedRecord(foundation) || !isSealedRecord(source))
    refuseAdmission(
      'CONTROL_PROJECTION_INPUT_INVALID',
      'Projection requires admitted frozen foundation and semantic source.',
    );
  const semantics = projectCheckSemantics(source);
  const bindings = projectCheckBindings(semantics);
  const checkRefs = checkRefsOf(semantics.checks);
  const guards = projectGuardRegistry(source, checkRefs);
  // The keys are the target names through which `Registries` finds its types. They have to match
  // the names in `TARGETS`.
  return {
    'check-semantics': semantics,
    'check-bindings': bindings,
    checks: projectCheckRegistry(semantics, bindings),
    guards,
    rules: projectRuleRegistry(source, foundation.coreIndex, checkRefs, guardRefsOf(guards.guards)),
  };
}

/** The admitted registries by their trust roots. Each is proven to equal its projection, so it has that type. */
export type Registries = {
  /**
   * Goes over the entries of `TARGETS` and renames each key to the root id, while the value type
   * is looked up by the target's name in the projection's result.
   */
  readonly [Target in (typeof TARGETS)[number] as Target['rootId']]: ReturnType<
    typeof projectControlTargets
  >[Target['name']];
};
