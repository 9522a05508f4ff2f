// The sealed view of the Core registry: each universal rule with its version, aliases and semantic hash.
import { type ErrorDetails, refuseAdmission } from '../records/control-core-error.ts';
import { hashWithProfile } from '../records/hash-profiles.ts';
import { frozenNullRecordOf, readDenseOwnDataArray, readOwnDataField } from '../records/inert-record.ts';
import { type WalkFault, walkSealed } from '../records/sealed-values.ts';
import { assertHashProfileBinding, CORE_ITEM_COUNT, getTrustRoot } from './trust-root-catalog.ts';
import { frozenRecord } from './trust-root-record.ts';

const INVALID = 'ADMISSION_CORE_INVALID';
const OWNER = 'CORE-REGISTRY';
const RULE_VERSION = '2.0';
const RULE_SCHEMA_ROOT_ID = 'TRUST-SCHEMA-RULE-REGISTRY-V2';
/**
 * Needs at least one part after `CORE`, in capitals or digits: `CORE-NO-SECRETS` passes, while
 * `CORE`, `core-x` and `CORE--X` do not.
 */
const RULE_ID = /^CORE(-[A-Z0-9]+)+$/;
/**
 * One to 64 Latin or Cyrillic letters, digits, `_` or `-`, where the first may be neither `_` nor
 * `-`; so `-x` is refused.
 */
const LEGACY_ID = /^[A-Za-z\u0400-\u04ff0-9][A-Za-z\u0400-\u04ff0-9_-]{0,63}$/;

const NOT_SEALED = 'Pinned Core must be an acyclic deeply frozen exact JSON value.';
const WALK_FAULTS: Record<WalkFault, string> = {
  unsealed: NOT_SEALED,
  foreignBase: NOT_SEALED,
  symbol: 'Pinned Core cannot contain symbol properties.',
  accessor: 'Pinned Core cannot contain accessors.',
};

interface CoreRule {
  readonly ruleId: string;
  readonly semanticOwnerRef: string;
  readonly ruleVersion: string;
  readonly sourceRuleHash: string;
  readonly legacyAliases: readonly string[];
  readonly canonicalItem: unknown;
}

export interface CoreSourceIndex {
  readonly itemCount: number;
  readonly aliasCount: number;
  readonly byRuleId: Readonly<Record<string, CoreRule>>;
  /**
   * Keys carry the type prefix: `CORE-LEGACY:scope` leads to `CORE-SCOPE-AND-ACCEPTANCE`, but a
   * bare `scope` finds nothing.
   */
  readonly aliasOwnerByRef: Readonly<Record<string, string>>;
}

function refuse(message: string, details?: ErrorDetails): never {
  refuseAdmission(INVALID, message, details);
}

const field = (record: unknown, key: string): unknown =>
  readOwnDataField(record, key, INVALID, 'Pinned Core is missing a required inert own data field.');

/**
 * The walk over the whole tree comes first, so the later reads work on a value that can't change
 * between being checked, hashed and kept in the index.
 */
function readItems(core: unknown): readonly unknown[] {
  walkSealed(core, (fault) => refuse(WALK_FAULTS[fault]));
  const [kind, schemaVersion] = [field(core, 'kind'), field(core, 'schemaVersion')];
  if (kind !== 'core' || schemaVersion !== '2')
    refuse('Pinned Core kind and schema version must match CORE-REGISTRY v2.');
  const notDense = 'Pinned Core items must be an ordinary dense own-data array.';
  const items = readDenseOwnDataArray(field(core, 'items'), CORE_ITEM_COUNT, INVALID, notDense);
  // The count given to the reader above is only an upper limit, as its use for the much shorter
  // `legacyIds` shows. A registry of 12 rows passes there and is stopped here.
  if (items.length !== CORE_ITEM_COUNT)
    refuse('Pinned Core must contain exactly the reviewed number of rows.');
  return items;
}

/** The row's typed aliases; each is entered into `owners`. */
function claimAliases(item: unknown, ruleId: string, owners: Map<string, string>): readonly string[] {
  const notDense = 'Pinned Core legacy IDs must be an ordinary dense own-data array.';
  const legacyIds = readDenseOwnDataArray(field(item, 'legacyIds'), CORE_ITEM_COUNT, INVALID, notDense);
  if (legacyIds.length === 0) refuse('Every pinned Core row must have a non-empty legacy identity set.');
  const aliases = legacyIds.map((legacyId) => {
    if (typeof legacyId !== 'string' || !LEGACY_ID.test(legacyId))
      refuse('Pinned Core contains an invalid legacy identity.');
    const alias = `CORE-LEGACY:${legacyId}`;
    // `owners` is shared by all rows, and each alias is entered before the next is tested. A
    // repeat is thus caught both between two rows and within one row's own list.
    if (owners.has(alias))
      refuseAdmission(
        'ADMISSION_CORE_DUPLICATE_ALIAS',
        'Pinned Core contains a duplicate typed legacy alias.',
        { alias },
      );
    owners.set(alias, ruleId);
    return alias;
  });
  return Object.freeze(aliases);
}

/**
 * Reads the rows in order, filling `rules` and `owners` as it goes, and returns frozen records
 * made from them at the end. Any refusal throws, so a half-filled index never gets out.
 */
export function buildCoreSourceIndex(core: unknown): CoreSourceIndex {
  const items = readItems(core);
  const bound = getTrustRoot(RULE_SCHEMA_ROOT_ID).hashProfileBindings.ruleSemanticHash ?? '';
  // The hash profile is settled once, before the first row, so all rules are hashed under the same
  // profile.
  const profile = assertHashProfileBinding(RULE_SCHEMA_ROOT_ID, 'ruleSemanticHash', bound);
  const rules = new Map<string, CoreRule>();
  const owners = new Map<string, string>();
  for (const [index, item] of items.entries()) {
    const ruleId = field(item, 'id');
    if (typeof ruleId !== 'string' || !RULE_ID.test(ruleId))
      refuse('Pinned Core contains an invalid canonical rule ID.', { index });
    if (rules.has(ruleId))
      refuseAdmission('ADMISSION_CORE_DUPLICATE_ID', 'Pinned Core contains a duplicate canonical rule ID.', {
        ruleId,
      });
    const metadata = field(item, 'metadata');
    const [source, version] = [field(metadata, 'source'), field(metadata, 'version')];
    if (source !== OWNER || version !== RULE_VERSION)
      refuse('Pinned Core row owner or version does not match CORE-REGISTRY.');
    const legacyAliases = claimAliases(item, ruleId, owners);
    // The hash takes in the whole item along with its id and version. Editing a field that is
    // never read here, such as `body`, therefore still changes `sourceRuleHash`, and for that rule
    // alone.
    const rule = {
      ruleId,
      semanticOwnerRef: OWNER,
      ruleVersion: RULE_VERSION,
      sourceRuleHash: hashWithProfile(profile.id, [ruleId, RULE_VERSION], item),
      legacyAliases,
      canonicalItem: item,
    };
    rules.set(ruleId, frozenNullRecordOf(rule));
  }
  const aliasCount = owners.size;
  // Each row has at least one alias by now and none is repeated, so a total equal to the number of
  // rows proves exactly one each. Two aliases in one of 13 rows would make 14.
  if (aliasCount !== CORE_ITEM_COUNT)
    refuse('Pinned Core must contain exactly one typed legacy alias per row.', { aliasCount });
  return frozenNullRecordOf({
    itemCount: rules.size,
    aliasCount,
    byRuleId: frozenRecord([...rules]),
    aliasOwnerByRef: frozenRecord([...owners]),
  });
}
