// What the three admissions do alike: read their list of entries, and turn one file's bytes into a sealed value.
import { refuseAdmission } from '../records/control-core-error.ts';
import { parseAndCanonicalizeJson } from '../records/exact-json.ts';
import {
  deepFreezeExactJson,
  exactOwnKeys,
  frozenNullRecordOf,
  isRecord,
  readDenseOwnDataArray,
  readOwnDataField,
} from '../records/inert-record.ts';
import type { PinnedIdentityReceipt } from './pinned-bytes.ts';
import type { TrustRoot } from './trust-root-record.ts';
import {
  assertPinnedBytes,
  assertPinnedIdentity,
  inspectPinnedBytes,
  isPinnedIdentityReceipt,
} from './trust-roots.ts';

/** One pinned file as its reader hands it in. */
export interface RootEntry {
  readonly rootId: string;
  /**
   * The type is a promise of the reader, not a proof. preflightEntries passes the field on as
   * unknown, and assertPinnedBytes tests what it really is.
   */
  readonly raw: Uint8Array;
}

export interface PinnedArtifact {
  readonly root: TrustRoot;
  /**
   * Deeply frozen by admitArtifact before it gets here.
   */
  readonly value: unknown;
  readonly identityReceipt: PinnedIdentityReceipt;
}

/** The words in which one admission refuses its entries. */
export interface EntryRefusals {
  /**
   * Used when an entry has the wrong shape; mismatchCode is used when well-formed entries don't
   * add up to the expected set of roots.
   */
  readonly invalidCode: string;
  readonly mismatchCode: string;
  readonly notDense: string;
  readonly wrongCount: string;
  readonly notInert: string;
  readonly otherFields: string;
  readonly idNotStored: string;
  readonly rawNotStored: string;
  readonly wrongSet: string;
}

/** Root id to raw bytes, once the entries name each root exactly once. Nothing is hashed yet. */
export function preflightEntries(
  entries: unknown,
  roots: readonly TrustRoot[],
  words: EntryRefusals,
): ReadonlyMap<string, unknown> {
  const { invalidCode, mismatchCode } = words;
  const list = readDenseOwnDataArray(entries, roots.length, invalidCode, words.notDense);
  // An equal count, no unknown ID and no duplicate together prove that the set is complete. For
  // roots A, B and C, the entries A, B fail here, while A, A, B pass here and fail at the second
  // A.
  if (list.length !== roots.length) refuseAdmission(mismatchCode, words.wrongCount);
  const rawById = new Map<string, unknown>();
  for (const [index, entry] of list.entries()) {
    if (!isRecord(entry)) refuseAdmission(invalidCode, words.notInert, { index });
    if (!exactOwnKeys(entry, ['rootId', 'raw'])) refuseAdmission(invalidCode, words.otherFields, { index });
    const rootId = readOwnDataField(entry, 'rootId', invalidCode, words.idNotStored);
    const raw = readOwnDataField(entry, 'raw', invalidCode, words.rawNotStored);
    // The ID is still of unknown type. Strict equality lets a value that isn't a string match no
    // root, so it ends in the refusal below.
    const root = roots.find((candidate) => candidate.rootId === rootId);
    if (!root || rawById.has(root.rootId)) refuseAdmission(mismatchCode, words.wrongSet, { index });
    rawById.set(root.rootId, raw);
  }
  return rawById;
}

export interface ArtifactRules {
  /** The code under which a value that can't be sealed is refused. */
  readonly sealCode: string;
  /**
   * A pair, so that it can be spread straight into refuseAdmission.
   */
  readonly notIssued: readonly [code: string, message: string];
  /**
   * Projects out of the parsed value the identity that is compared with the pinned one.
   */
  readonly identityOf: (value: unknown, root: TrustRoot) => unknown;
}

/**
 * Length and digest are proven first, so the parser never sees unproven bytes. Parsing, sealing
 * and the identity check then run inside one inspection of the receipt.
 */
export function admitArtifact(root: TrustRoot, raw: unknown, rules: ArtifactRules): PinnedArtifact {
  const receipt = assertPinnedBytes(root.rootId, raw);
  // Assigned from within the inspector, because inspectPinnedBytes hands back nothing but the
  // receipt. The inspection is synchronous, so the value is set before it is used below.
  let value: unknown;
  const identityReceipt = inspectPinnedBytes(receipt, (bytes) => {
    const parsed = parseAndCanonicalizeJson(bytes, { maxBytes: root.rawPin.byteLength });
    // Sealed before identityOf sees it, so the projection can't alter what is later returned.
    value = deepFreezeExactJson(parsed.value, rules.sealCode);
    // The receipt must be returned as it is: endInspection compares it by reference.
    return assertPinnedIdentity(receipt, rules.identityOf(value, root));
  });
  if (!isPinnedIdentityReceipt(identityReceipt)) refuseAdmission(...rules.notIssued);
  return frozenNullRecordOf({ root, value, identityReceipt });
}

/**
 * The comparison with the pinned identity covers the whole record, so a field added or dropped
 * here makes every schema that uses this projection mismatch unless its root changes too.
 */
export const schemaIdentityOf = (schema: unknown, code: string, message: string) =>
  frozenNullRecordOf({
    identityKind: 'CONTROL_SCHEMA_IDENTITY',
    schemaUri: readOwnDataField(schema, '$id', code, message),
    controlSchemaId: readOwnDataField(schema, 'x-controlSchemaId', code, message),
    controlSchemaVersion: readOwnDataField(schema, 'x-controlSchemaVersion', code, message),
  });
