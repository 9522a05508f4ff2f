// Every digest of the control core is taken under one of these profiles. Each has a domain of its own, so two
// kinds of record never share a digest. Profiles belong to the program: none comes from data.
import { HashProfileError } from './control-core-error.ts';
import type { JsonLimits } from './exact-json-rules.ts';
import { deepFreezeExactJson } from './inert-record.ts';

/**
 * These limits decide what can be hashed but never enter a digest. Raising one leaves existing
 * digests as they are; lowering one makes larger records impossible to hash or verify.
 */
const CONTROL_CANONICAL_MAX_BYTES = 67_108_864;
const CONTROL_CANONICAL_MAX_DEPTH = 128;
/**
 * Measured on the text rendered as a JSON string, not on the raw text: the quotes count, and a
 * newline takes two bytes as `\n`.
 */
const RESPONSE_CONTENT_CANONICAL_MAX_BYTES = 8_388_608;

/**
 * One identity value that is hashed ahead of the payload. The name is not hashed and only appears
 * in a refusal, so position alone tells two TEXT segments apart.
 */
interface SegmentContract {
  readonly name: string;
  readonly type: 'TEXT' | 'POSITIVE_INTEGER';
}

export interface HashProfile {
  readonly id: string;
  readonly domain: string;
  readonly algorithm: 'SHA-256';
  readonly canonicalization: 'RFC8785';
  readonly segments: readonly SegmentContract[];
  readonly payloadKind: 'CANONICAL_JSON' | 'UTF8_TEXT';
  /**
   * The sorted policy demands a list that is already in order and free of duplicates. Nothing is
   * sorted on the caller's behalf.
   */
  readonly collectionPolicy: 'EXACT' | 'SORTED_UNIQUE_UTF16_STRINGS';
  /**
   * Left out at the top level of the payload only. A member of the same name deeper down is still
   * hashed.
   */
  readonly omitFields: readonly string[];
  readonly canonicalLimits: JsonLimits;
}

/**
 * What a table entry may set; profile() fills in the rest. A new version changes both the ID and
 * the domain, so the same record gets a different digest under it.
 */
type Options = Partial<Pick<HashProfile, 'segments' | 'payloadKind' | 'collectionPolicy' | 'omitFields'>> & {
  readonly version?: number;
  readonly maxCanonicalBytes?: number;
};

const text = (name: string): SegmentContract => ({ name, type: 'TEXT' });
const revision = (name: string): SegmentContract => ({ name, type: 'POSITIVE_INTEGER' });

/** A record known by `<stem>Ref` and `<stem>Revision`. */
const identified = (stem: string): Options => ({
  segments: [text(`${stem}Ref`), revision(`${stem}Revision`)],
});
/** The same, for a record that carries its own digest in `<stem>Hash`. */
const selfHashed = (stem: string): Options => ({ ...identified(stem), omitFields: [`${stem}Hash`] });

const PLAIN: Options = {};
const SORTED_SET: Options = { collectionPolicy: 'SORTED_UNIQUE_UTF16_STRINGS' };
/**
 * Hashes reportRef and reportRevision as segments and leaves reportHash out of the payload, so a
 * report can store its own digest without changing it.
 */
const REPORT = selfHashed('report');
const REGISTRY: Options = { segments: [text('registryId'), revision('registryRevision')] };
const OWNER_SOURCE: Options = { segments: [text('sourceId'), text('sourceVersion')] };
/**
 * Producer and transport identities have the same segment layout, so only the domain keeps their
 * digests apart.
 */
const ROUTE_PARTY: Options = { segments: [text('ref'), revision('version')] };

/**
 * Each key becomes part of the profile's ID and domain, so renaming one changes every digest taken
 * under it. The same goes for reordering segments, which are hashed in the order listed. For
 * example, GUARD_REGISTRY with version 2 gets an ID ending in `GUARD_REGISTRY_V2` and a domain
 * ending in `GUARD_REGISTRY:2`.
 */
const OPTIONS = {
  GUARD_OWNER_SOURCE: OWNER_SOURCE,
  GUARD_SEMANTICS: { segments: [text('guardId'), revision('guardVersion')] },
  GUARD_SOURCE_MANIFEST: PLAIN,
  GUARD_REGISTRY: { ...REGISTRY, version: 2, omitFields: ['guardRegistryHash'] },
  CHECK_OWNER_SOURCE: OWNER_SOURCE,
  CHECK_SEMANTICS: { segments: [text('checkRef'), text('semanticVersion')] },
  CHECK_SEMANTICS_SOURCE_MANIFEST: PLAIN,
  CHECK_SEMANTICS_REGISTRY: { ...REGISTRY, omitFields: ['checkSemanticsRegistryHash'] },
  RULE_OWNER_SOURCE: OWNER_SOURCE,
  RULE_SOURCE_MANIFESTS: PLAIN,
  RULE_REGISTRY: { ...REGISTRY, version: 2 },
  RULE_SEMANTICS: { segments: [text('ruleId'), text('ruleVersion')] },
  CHECK_INPUT_SLOTS: PLAIN,
  CHECK_SOURCE_MANIFESTS: PLAIN,
  CHECK_BINDING_MANIFEST: PLAIN,
  CHECK_BINDING: { segments: [text('bindingRef')], omitFields: ['bindingHash'] },
  CHECK_BINDING_SOURCE_MANIFEST: PLAIN,
  CHECK_REGISTRY: { ...REGISTRY, version: 2 },
  CHECK_REQUIRED_BY: PLAIN,
  CHECK_INPUT: { omitFields: ['inputHash'] },
  CHECK_RESULT: { omitFields: ['resultHash'] },
  CONTROL_GRAPH_ADMISSION_PIN: { segments: [text('admissionPinRef'), revision('admissionPinVersion')] },

  RESPONSE_CONTENT: { payloadKind: 'UTF8_TEXT', maxCanonicalBytes: RESPONSE_CONTENT_CANONICAL_MAX_BYTES },
  RESPONSE_DECLARED_SINKS: SORTED_SET,
  RESPONSE_CANDIDATE: selfHashed('candidate'),
  EVALUATION_EXPECTED_GUARDS: SORTED_SET,
  EVALUATION_EVALUATED_GUARDS: SORTED_SET,
  EVALUATION_EXPECTED_RULES: SORTED_SET,
  EVALUATION_EVALUATED_RULES: SORTED_SET,
  EVALUATION_EXPECTED_CHECKS: SORTED_SET,
  EVALUATION_EVALUATED_CHECKS: SORTED_SET,
  EVALUATION_EXPECTED_SINKS: SORTED_SET,
  EVALUATION_EVALUATED_SINKS: SORTED_SET,
  CONTROL_EVALUATION: { omitFields: ['evaluationHash'] },
  EVALUATION_PLAN: selfHashed('evaluationPlan'),
  ACTION_ENVELOPE: selfHashed('envelope'),
  DECISION_PACKET: selfHashed('packet'),
  ACTION_AUTHORIZATION: selfHashed('authorization'),

  G11_CLAIM_TEXT: { segments: [text('claimRef')], payloadKind: 'UTF8_TEXT' },
  G11_CLAIM_MAP: identified('claimMap'),
  G11_MATERIAL: selfHashed('material'),
  G11_EVIDENCE_SNAPSHOT: selfHashed('snapshot'),
  G11_EVIDENCE_SOURCE: {
    segments: [text('sourceRef'), revision('sourceRevision'), text('evidenceKind'), text('evidenceOrigin')],
    payloadKind: 'UTF8_TEXT',
  },

  EXECUTION_STEP_SET: PLAIN,
  EXECUTION_TRACE: selfHashed('trace'),
  REDACTION_REPORT: REPORT,
  INTENT_REPORT: REPORT,
  CONTEXT_REPORT: REPORT,
  ATTEMPT_REPORT: REPORT,
  TASK_MUTATION_REPORT: REPORT,
  IMPACT_REPORT: REPORT,
  COMMAND_DISPATCH_REPORT: REPORT,
  STEP_EFFECT_REPORT: REPORT,
  TASK_STATE_REPORT: REPORT,
  TASK_COMPLETION_REPORT: REPORT,
  VERIFICATION_PLAN_REPORT: REPORT,
  TURN_DUPLICATE_REPORT: REPORT,
  TURN_QUALITY_REPORT: REPORT,
  DOCUMENT_MOVE_REPORT: REPORT,

  CONTROL_SNAPSHOT_MANIFEST: { segments: [text('snapshotManifestRef'), revision('snapshotManifestVersion')] },
  CONTROL_SNAPSHOT_LEASE: identified('snapshotLease'),
  SHADOW_PIPELINE_RUN: identified('pipelineRun'),
  SHADOW_OBSERVER_DIAGNOSTIC: selfHashed('diagnostic'),

  SINK_IDENTITY: { segments: [text('sinkId'), revision('sinkVersion')] },
  PRODUCER_IDENTITY: ROUTE_PARTY,
  TRANSPORT_IDENTITY: ROUTE_PARTY,
} satisfies Record<string, Options>;

/**
 * `satisfies` checks the entries without widening the keys, so this is a union of the exact names
 * and a misspelt one fails to compile.
 */
type HashProfileName = keyof typeof OPTIONS;

function profile(name: string, options: Options): HashProfile {
  const version = options.version ?? 1;
  // The freeze refuses an object that appears twice in one tree, so segments and omitFields each
  // need an empty array of their own as a default; one shared constant would fail.
  return deepFreezeExactJson({
    id: `VARNOLT_${name}_V${version}`,
    domain: `VARNOLT:${name}:${version}`,
    algorithm: 'SHA-256',
    canonicalization: 'RFC8785',
    segments: options.segments ?? [],
    payloadKind: options.payloadKind ?? 'CANONICAL_JSON',
    collectionPolicy: options.collectionPolicy ?? 'EXACT',
    omitFields: options.omitFields ?? [],
    canonicalLimits: {
      maxBytes: options.maxCanonicalBytes ?? CONTROL_CANONICAL_MAX_BYTES,
      maxDepth: CONTROL_CANONICAL_MAX_DEPTH,
    },
  });
}

/** The table by id. No digest can be taken under a catalog in which two profiles could be confused. */
export function buildCatalog(definitions: readonly HashProfile[]): Readonly<Record<string, HashProfile>> {
  // Without a prototype, the `in` test below sees only IDs that were added, and a later lookup of
  // a name such as `toString` finds nothing.
  const catalog: Record<string, HashProfile> = Object.create(null);
  const domains = new Set<string>();
  for (const definition of definitions) {
    const { id: profileId, domain } = definition;
    if (profileId in catalog)
      throw new HashProfileError('HASH_PROFILE_DUPLICATE_ID', 'Duplicate code-owned hash profile ID.', {
        profileId,
      });
    // NUL separates the parts of the hashed text. A domain `A\0B` without segments would produce
    // the same text as domain `A` with the segment `B`, whatever the payload.
    if (typeof domain !== 'string' || domain === '' || domain.includes('\0')) {
      const message = 'Code-owned hash domains must be non-empty and NUL-free.';
      throw new HashProfileError('HASH_PROFILE_INVALID_DOMAIN', message, { profileId });
    }
    // Two IDs with one domain would give equal digests for equal segments and payloads, since the
    // ID itself is not hashed.
    if (domains.has(domain)) {
      const message = 'Code-owned hash domains must be globally unique.';
      throw new HashProfileError('HASH_PROFILE_DUPLICATE_DOMAIN', message, { profileId, domain });
    }
    domains.add(domain);
    catalog[profileId] = definition;
  }
  // This freezes the table alone. The entries are stored as passed in; those from profile() are
  // already frozen to the bottom.
  return Object.freeze(catalog);
}

const NAMED = Object.entries<Options>(OPTIONS).map(
  ([name, options]) => [name, profile(name, options)] as const,
);

export const HASH_PROFILE_IDS = Object.freeze(
  Object.fromEntries(NAMED.map(([name, { id }]) => [name, id])) as Record<HashProfileName, string>,
);
/**
 * Built while the module loads, so a clash between two profiles stops the import instead of
 * surfacing at the first digest.
 */
export const HASH_PROFILES = buildCatalog(NAMED.map(([, definition]) => definition));
