// Admits the one file that says what the twelve guards and their checks mean, and hands it over once.
import { types } from 'node:util';
import { refuseAdmission } from '../records/control-core-error.ts';
import { byteLengthOf } from '../records/exact-json-parser.ts';
import { frozenNullRecordOf } from '../records/inert-record.ts';
import { createHandOver } from '../records/sealed-values.ts';
import { CHECK_IDS, CORE_IDS, GUARD_IDS } from './guard-tables.ts';
import { type ArtifactRules, admitArtifact } from './pinned-artifact.ts';
import type { PinnedIdentityReceipt } from './pinned-bytes.ts';
import type { SemanticSource } from './semantic-source-shapes.ts';
import { assertSemanticSource } from './semantic-source-structure.ts';
import { SEMANTIC_BLOCK_IDENTITY, SEMANTIC_BLOCK_ROOT_ID } from './trust-root-identities.ts';
import { CONTENT_IDENTITY_ONLY } from './trust-root-record.ts';
import { getTrustRoot } from './trust-roots.ts';

/**
 * 8 × 1,024 × 1,024 = 8,388,608, and the bound is inclusive: a block of exactly this length is
 * still admitted.
 */
const MAX_BLOCK_BYTES = 8_388_608;
const INVALID = 'ADMISSION_SEMANTIC_SOURCE_INVALID';

interface SemanticSourceState {
  readonly source: SemanticSource;
  readonly identityReceipt: PinnedIdentityReceipt;
}

/**
 * The store keeps the admitted source away from the receipt, so a caller holding a receipt must
 * come back through consumeSemanticSource to get it.
 */
const SOURCE_STATES = createHandOver<SemanticSourceState>(
  'ADMISSION_SEMANTIC_SOURCE_RECEIPT_INVALID',
  'Semantic source receipt is unknown or consumed.',
);

const ARTIFACT_RULES: ArtifactRules = {
  sealCode: INVALID,
  notIssued: [INVALID, 'Semantic source identity receipt was not issued.'],
  // The structure check has to run first, because it turns an unknown value into one whose fields
  // can be read. The three names from the file then overwrite those of the constant, while
  // identityKind, contentKind and extractionPolicy stay as the code has them. A file with
  // sourceVersion '1.1' therefore yields an identity that differs from the pinned one.
  identityOf(value: unknown) {
    assertSemanticSource(value);
    const { sourceId: sourceRef, sourceVersion, blockRef } = value;
    return { ...SEMANTIC_BLOCK_IDENTITY, sourceRef, sourceVersion, blockRef };
  },
};

export function admitSemanticSource(rawBlockBytes: Uint8Array) {
  // A value that is not a Uint8Array counts as length 0, so it gets the same refusal as an empty
  // array and byteLengthOf never sees it.
  const blockByteLength = types.isUint8Array(rawBlockBytes) ? byteLengthOf(rawBlockBytes) : 0;
  if (blockByteLength < 1 || blockByteLength > MAX_BLOCK_BYTES)
    refuseAdmission(
      'ADMISSION_SEMANTIC_BLOCK_INVALID',
      'The semantic block must be between 1 byte and 8 MiB of raw bytes.',
    );
  const { value, identityReceipt } = admitArtifact(
    getTrustRoot(SEMANTIC_BLOCK_ROOT_ID),
    rawBlockBytes,
    ARTIFACT_RULES,
  );
  // Its structure was proven during the inspection.
  const source = value as SemanticSource;
  // The three counts come from the code's own tables and are not counted in the file. Only
  // blockRef is read from the admitted source.
  const receipt = frozenNullRecordOf({
    receiptKind: 'SEMANTIC_SOURCE_RECEIPT',
    rootId: SEMANTIC_BLOCK_ROOT_ID,
    blockRef: source.blockRef,
    blockByteLength,
    blockSha256: identityReceipt.bytesSha256,
    guardCount: GUARD_IDS.length,
    checkCount: CHECK_IDS.length,
    coreRoutingCount: CORE_IDS.length,
    authorityScope: CONTENT_IDENTITY_ONLY,
  });
  return SOURCE_STATES.put(receipt, frozenNullRecordOf({ source, identityReceipt }));
}
export type SemanticSourceReceipt = ReturnType<typeof admitSemanticSource>;

/**
 * Taking uses the receipt up: a second call with it is refused, as is a receipt that this module
 * did not put in the store.
 */
export const consumeSemanticSource = (receipt: SemanticSourceReceipt): SemanticSourceState =>
  SOURCE_STATES.take(receipt);
