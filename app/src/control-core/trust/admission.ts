// Admits the trust foundation, 23 schemas and the Core registry: all of it or nothing.
import { refuseAdmission } from '../records/control-core-error.ts';
import { frozenNullRecordOf, isOrdinaryArray, readOwnDataField } from '../records/inert-record.ts';
import { buildCoreSourceIndex } from './core-source-index.ts';
import { type FoundationReceipt, storeFoundationState } from './foundation-state.ts';
import { rootsOfClass } from './gate-contract-roots.ts';
import {
  type ArtifactRules,
  admitArtifact,
  type EntryRefusals,
  preflightEntries,
  type RootEntry,
  schemaIdentityOf,
} from './pinned-artifact.ts';
import { compilePinnedSchemas } from './pinned-schema-compiler.ts';
import {
  CATALOG_REVISION,
  CONTENT_IDENTITY_ONLY,
  frozenRecord,
  isSchemaRoot,
  type TrustRoot,
} from './trust-root-record.ts';

// A lock on the catalog: a root that is added or lost without these is never admitted unnoticed.
const PINNED_ROOT_COUNT = 24;
/**
 * 23 schemas among 24 roots leave one place, which `foundationRoots` requires to be the Core
 * registry's. A new foundation schema needs both numbers raised, or every admission is refused.
 */
const PINNED_SCHEMA_COUNT = 23;

const SET_MISMATCH = 'ADMISSION_FOUNDATION_SET_MISMATCH';
const NOT_STORED = 'Admission records must use inert enumerable own data fields.';

/**
 * The wording and codes that `preflightEntries` uses for a malformed list. A wrong shape, such as
 * a third field, is `ADMISSION_INVALID_INPUT`; a wrong set of roots, such as one given twice, has
 * the mismatch code.
 */
const ENTRY_REFUSALS: EntryRefusals = {
  invalidCode: 'ADMISSION_INVALID_INPUT',
  mismatchCode: SET_MISMATCH,
  notDense: 'Trust foundation input must be an ordinary dense own-data array.',
  wrongCount: 'Trust foundation root set is incomplete.',
  notInert: 'Trust foundation entries must be inert records.',
  otherFields: 'Trust foundation entries must contain only rootId and raw.',
  idNotStored: NOT_STORED,
  rawNotStored: NOT_STORED,
  wrongSet: 'Trust foundation root set is missing, extra, or duplicated.',
};

const isCoreRoot = (root: TrustRoot): boolean => root.identity.identityKind === 'CORE_SOURCE_PROJECTION';

/**
 * Tests the code's own catalog before any input is looked at, so a catalog that is out of step
 * refuses even correct entries.
 */
function foundationRoots(): TrustRoot[] {
  const roots = rootsOfClass('FOUNDATION');
  const counted =
    roots.length === PINNED_ROOT_COUNT &&
    roots.filter(isSchemaRoot).length === PINNED_SCHEMA_COUNT &&
    roots.some(isCoreRoot);
  return counted ? roots : refuseAdmission(SET_MISMATCH, 'Code-owned trust catalog cardinality is invalid.');
}

/**
 * Condenses the parsed registry into counts and shared values, the form of identity that a Core
 * root has. Both counts are needed: 13 rows with one repeated id give an `itemCount` of 13 but a
 * `uniqueItemIdCount` of 12.
 */
function coreIdentityOf(core: unknown) {
  const field = (record: unknown, key: string) =>
    readOwnDataField(record, key, 'ADMISSION_CORE_INVALID', NOT_STORED);
  const items = field(core, 'items');
  if (!isOrdinaryArray(items))
    refuseAdmission('ADMISSION_CORE_INVALID', 'Pinned Core items must be an array.');
  const rows = items.map((item) => {
    const [id, metadata] = [field(item, 'id'), field(item, 'metadata')];
    return { id, source: field(metadata, 'source'), version: field(metadata, 'version') };
  });
  // Gives the one value that all rows share, else null: two rows of `2.0` give `2.0`, while `2.0`
  // beside `2.1`, or no rows at all, gives null.
  const uniform = (values: unknown[]) => (new Set(values).size === 1 ? values[0] : null);
  return frozenNullRecordOf({
    identityKind: 'CORE_SOURCE_PROJECTION',
    kind: field(core, 'kind'),
    schemaVersion: field(core, 'schemaVersion'),
    itemCount: rows.length,
    uniqueItemIdCount: new Set(rows.map(({ id }) => id)).size,
    uniformItemMetadataSource: uniform(rows.map(({ source }) => source)),
    uniformItemMetadataVersion: uniform(rows.map(({ version }) => version)),
  });
}

const ARTIFACT_RULES: ArtifactRules = {
  sealCode: 'ADMISSION_INVALID_INPUT',
  notIssued: ['ADMISSION_INVALID_RECEIPT', 'Pinned identity receipt was not issued by the trust root.'],
  identityOf: (value, root) =>
    isSchemaRoot(root)
      ? schemaIdentityOf(value, 'ADMISSION_SCHEMA_POLICY_VIOLATION', NOT_STORED)
      : coreIdentityOf(value),
};

/** The entries may come in any order; files are proven, and a failure is reported, in the catalog's. */
export function admitTrustFoundation(entries: readonly RootEntry[]): FoundationReceipt {
  const roots = foundationRoots();
  // Only a real array is judged by its length here. Anything else goes on to `preflightEntries`,
  // which has its own refusal for input that isn't a dense array.
  if (isOrdinaryArray(entries) && entries.length !== PINNED_ROOT_COUNT)
    refuseAdmission(SET_MISMATCH, 'Trust foundation requires exactly its pinned roots.');
  const rawById = preflightEntries(entries, roots, ENTRY_REFUSALS);
  const artifacts = roots.map((root) => admitArtifact(root, rawById.get(root.rootId), ARTIFACT_RULES));
  const schemas = artifacts.filter(({ root }) => isSchemaRoot(root));
  // `foundationRoots` has already required a Core root; the fallback never returns, which lets the
  // type checker treat `core` as present.
  const core =
    artifacts.find(({ root }) => isCoreRoot(root)) ??
    refuseAdmission(SET_MISMATCH, 'Trust foundation did not produce its exact internal set.');
  // Both steps can throw, and both come before the receipt is made and stored. A bad registry or
  // schema therefore leaves no receipt behind that could be consumed.
  const coreIndex = buildCoreSourceIndex(core.value);
  const schemaCompilationToken = compilePinnedSchemas(schemas);
  const receipt = frozenNullRecordOf({
    receiptKind: 'TRUST_FOUNDATION_RECEIPT',
    catalogRevision: CATALOG_REVISION,
    pinnedRootCount: artifacts.length,
    pinnedSchemaCount: schemas.length,
    coreRuleCount: coreIndex.itemCount,
    coreAliasCount: coreIndex.aliasCount,
    authorityScope: CONTENT_IDENTITY_ONLY,
  });
  const artifactsByRootId = frozenRecord(artifacts.map((artifact) => [artifact.root.rootId, artifact]));
  // The receipt shows its holder only counts and labels. The artifacts, the index and the
  // compilation token are filed under the receipt object and come out through
  // `consumeFoundationState`, so this same object must be returned, not a copy.
  storeFoundationState(receipt, frozenNullRecordOf({ artifactsByRootId, coreIndex, schemaCompilationToken }));
  return receipt;
}
