// What a pinned schema may be, proven before the validator sees it.
import { type ErrorDetails, refuseAdmission } from '../records/control-core-error.ts';
import { canonicalizeJson } from '../records/exact-json.ts';
import { getHashProfile } from '../records/hash-profiles.ts';
import { exactOwnKeys, isRecord, readOwnDataField } from '../records/inert-record.ts';
import { type WalkNode, walkSealed } from '../records/sealed-values.ts';
import { listSchemaAnnotations } from './gate-contract-roots.ts';
import type { SchemaIdentity, TrustRoot } from './trust-root-record.ts';

const VIOLATION = 'ADMISSION_SCHEMA_POLICY_VIOLATION';
/**
 * Compared as an exact string, so a schema that leaves out the trailing "#" is refused.
 */
const DRAFT_07 = 'http://json-schema.org/draft-07/schema#';

/**
 * The return type never lets callers go on with a narrowed value after a refusal, as
 * assertSchemaMetadata does with the recipe.
 */
export function refuseSchema(message: string, details: ErrorDetails): never {
  refuseAdmission(VIOLATION, message, details);
}

/**
 * Every metadata read in assertSchemaMetadata goes through here, so a field that can't be read as
 * required is refused under the policy code.
 */
export const schemaField = (record: unknown, key: string): unknown =>
  readOwnDataField(
    record,
    key,
    VIOLATION,
    'Pinned schema metadata must use inert enumerable own data fields.',
  );

/** How a schema's description of a digest must begin; what follows names the payload in free words. */
function recipePrefix(profileId: string): string {
  const { domain, segments } = getHashProfile(profileId);
  // Each part is followed by the separator, the last one too. A domain D with segments a and b
  // gives "D + NUL + a + NUL + b + NUL + ", and the payload's description follows.
  return [domain, ...segments.map(({ name }) => name)].map((part) => `${part} + NUL + `).join('');
}

/**
 * Three steps: the identity fields, the fixed algorithms, then the hash annotations. The last step
 * needs the block to be a record, which the second one proves.
 */
export function assertSchemaMetadata({ rootId, identity }: TrustRoot<SchemaIdentity>, schema: unknown): void {
  const expected = {
    $schema: DRAFT_07,
    $id: identity.schemaUri,
    'x-controlSchemaId': identity.controlSchemaId,
    'x-controlSchemaVersion': identity.controlSchemaVersion,
  };
  // Strict equality, so a version written as a string doesn't match one pinned as a number.
  if (Object.entries(expected).some(([key, value]) => schemaField(schema, key) !== value))
    refuseSchema('Pinned schema identity does not match its code-owned root.', { rootId });

  const block = schemaField(schema, 'x-hashProfiles');
  const policyHolds =
    isRecord(block) &&
    schemaField(block, 'canonicalization') === 'RFC8785' &&
    schemaField(block, 'algorithm') === 'SHA-256';
  if (!policyHolds) refuseSchema('Pinned schema hash metadata has the wrong algorithm policy.', { rootId });
  const annotations = listSchemaAnnotations(rootId);
  // Neither a missing nor an extra key passes. With two bound annotations, the block must have
  // exactly four keys.
  if (!exactOwnKeys(block, ['algorithm', 'canonicalization', ...Object.keys(annotations)]))
    refuseSchema('Pinned schema hash annotations differ from code-owned bindings.', { rootId });
  for (const [annotationKey, profileId] of Object.entries(annotations)) {
    const recipe = schemaField(block, annotationKey);
    // Just the beginning is compared, so the wording after the prefix may change without a change
    // of profile, while a changed domain or segment name is refused.
    if (typeof recipe !== 'string' || !recipe.startsWith(recipePrefix(profileId)))
      refuseSchema('Pinned schema hash annotation does not describe its recipe.', { rootId, annotationKey });
  }
}

/**
 * Climbs to the node without a parent, which stands for the whole schema. A format keyword under
 * the property id is reported as "$/properties/id/format".
 */
const pathOf = ({ parent, key }: WalkNode): string => (parent ? `${pathOf(parent)}/${key}` : '$');

/** The forbidden keys are refused wherever they stand, also as names of properties and inside literal values. */
export function assertLocalPolicy({ rootId, rawPin }: TrustRoot, schema: unknown): void {
  try {
    // Called for its refusal alone; the canonical text is thrown away. The pinned file's length
    // serves as the size limit.
    canonicalizeJson(schema, { maxBytes: rawPin.byteLength });
  } catch (cause) {
    refuseSchema('Pinned schemas must be exact inert JSON before compilation.', { rootId, cause });
  }
  // Takes two callbacks: the first refuses a fault in the structure, the second judges the key and
  // value of a node.
  walkSealed(
    schema,
    (_fault, node) =>
      refuseSchema('Pinned schemas must be acyclic deeply frozen JSON.', { rootId, path: pathOf(node) }),
    (node) => {
      const { key, value } = node;
      // An asynchronous validator returns a promise, which is truthy, so a plain test of its
      // result would accept every record.
      if (key === '$async' || key === 'format') {
        const details = { rootId, path: pathOf(node), keyword: key };
        refuseSchema('Async schemas and formats are outside the pinned policy.', details);
      }
      // "#/definitions/step" passes. A bare "#", "other.json#/a" and a value that isn't a string
      // are refused.
      if (key === '$ref' && !(typeof value === 'string' && value.startsWith('#/')))
        refuseSchema('Pinned schemas may use local fragment references only.', {
          rootId,
          path: pathOf(node),
        });
    },
  );
}
