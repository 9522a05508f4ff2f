// Who may name which origin, and what a supplier's record must look like to become evidence.
import { refuseAdmission } from '../records/control-core-error.ts';
import { canonicalizeJson } from '../records/exact-json.ts';
import { HASH_PROFILE_IDS, hashWithProfile } from '../records/hash-profiles.ts';
import { EVIDENCE_KINDS, type EvidenceItem, type EvidenceKind } from './material-types.ts';
import {
  contentIdentityOf,
  isFrozenRecord,
  isPositiveInteger,
  isReference,
  readExactFields,
} from './reference-forms.ts';

/**
 * Turns a supplier's record into an evidence source, or refuses it. The record must be frozen and
 * have exactly the listed fields, and its supplier, origin, binding and mode must agree with one
 * row of a fixed table. Identity, kind and size are checked next. Content reference, source hash
 * and byte length are then computed here, so a supplier cannot state them itself.
 */
const OWN = { evidenceOrigin: 'CODE_OWNED_RECEIPT', actionBinding: 'CURRENT_ACTION' } as const;

/** The only admissible combinations. No supplier stands for an external source, so none is ever evidence. */
export const ORIGIN_BY_SUPPLIER = {
  'SUPPLIER-CODE-OWNED-RECEIPT': { ...OWN, relationMode: 'RECEIPT_FIELDS' },
  'SUPPLIER-EXECUTION-TRACE': { ...OWN, relationMode: 'TRACE_SUMMARY' },
  'SUPPLIER-TASK-HISTORY': { ...OWN, relationMode: 'TASK_HISTORY_SUMMARY' },
  'SUPPLIER-PINNED-LOCAL-FILE': {
    evidenceOrigin: 'PINNED_LOCAL_SOURCE',
    actionBinding: 'DURABLE_PIN',
    relationMode: 'EXACT_TEXT',
  },
  'SUPPLIER-USER-MESSAGE-STORE': {
    evidenceOrigin: 'USER_AUTHORED_INPUT',
    actionBinding: 'USER_STORE',
    relationMode: 'EXACT_TEXT',
  },
} as const;
export type SupplierRef = keyof typeof ORIGIN_BY_SUPPLIER;

export type EvidenceSource = Readonly<{
  content: string;
  item: EvidenceItem;
  relationMode: (typeof ORIGIN_BY_SUPPLIER)[SupplierRef]['relationMode'];
  /** Both are set for the workspace's own receipts and summaries, and null for a quoted text. */
  operationRef: string | null;
  fields: Readonly<Record<string, unknown>> | null;
}>;

const FIELDS = [
  'supplierRef',
  'evidenceRef',
  'evidenceKind',
  'evidenceOrigin',
  'sourceRef',
  'sourceRevision',
  'relationMode',
  'actionBinding',
  'content',
  'operationRef',
  'fields',
] as const;
type Supplied = Readonly<Record<(typeof FIELDS)[number], unknown>>;

const SOURCE_MAX_BYTES = 4_194_304;
const INVALID = 'TRUSTED_EVIDENCE_SOURCE_INVALID';

const isEvidenceKind = (value: unknown): value is EvidenceKind =>
  EVIDENCE_KINDS.some((kind) => kind === value);

/**
 * Tests the mode, then the origin, then the supplier with its binding, so the refusal code tells
 * which step failed.
 */
function originOf({ supplierRef, evidenceOrigin, actionBinding, relationMode }: Supplied) {
  // First, so that this channel is always refused by its own name.
  if (relationMode === 'STRUCTURED_CLAIM_RELATIONS')
    refuseAdmission('G11_EVIDENCE_MODE_CLOSED', 'A source may not declare its own claim relations.', {
      relationMode,
    });
  // Several suppliers can share an origin: `CODE_OWNED_RECEIPT` leaves three rows,
  // `PINNED_LOCAL_SOURCE` one, `PINNED_EXTERNAL_SOURCE` none.
  const rows = Object.entries(ORIGIN_BY_SUPPLIER).filter(([, row]) => row.evidenceOrigin === evidenceOrigin);
  if (rows.length === 0)
    refuseAdmission('G11_EVIDENCE_ORIGIN_WITHOUT_SUPPLIER', 'No supplier stands for this evidence origin.', {
      evidenceOrigin,
    });
  // Searches only the rows of the claimed origin. `SUPPLIER-EXECUTION-TRACE` with
  // `PINNED_LOCAL_SOURCE` finds no row, although both names occur in the table. Comparing entries
  // also keeps inherited names such as `constructor` from matching.
  const row = rows.find(([supplier]) => supplier === supplierRef)?.[1];
  if (!row || row.actionBinding !== actionBinding || row.relationMode !== relationMode)
    refuseAdmission(
      'G11_EVIDENCE_SUPPLIER_MISMATCH',
      'This supplier may not name this origin, binding and mode.',
      { supplierRef, evidenceOrigin },
    );
  return row;
}

/**
 * The canonical text is discarded; the call is made for the error it throws, which becomes the
 * refusal's cause.
 */
function assertWithinLimit(content: string): void {
  try {
    canonicalizeJson(content, { maxBytes: SOURCE_MAX_BYTES, maxDepth: 1 });
  } catch (cause) {
    refuseAdmission(
      'TRUSTED_EVIDENCE_SOURCE_LIMIT',
      'Evidence content must be exact Unicode within its byte limit.',
      { cause },
    );
  }
}

/** Fixes the identity and size of what a supplier handed in, or refuses it. */
export function readSuppliedSource(value: unknown): readonly [evidenceRef: string, source: EvidenceSource] {
  const shape = 'A supplied source must be one frozen record of exactly its stored fields.';
  // A frozen record cannot have its members swapped between these checks and later use.
  if (!isFrozenRecord(value)) refuseAdmission(INVALID, shape);
  const supplied = readExactFields(value, FIELDS, INVALID, shape);
  // Takes these three from the table row instead of the supplied record, which gives them literal
  // types that fit `EvidenceItem`.
  const { evidenceOrigin, actionBinding, relationMode } = originOf(supplied);
  const { evidenceRef, evidenceKind, sourceRef, sourceRevision, content, operationRef, fields } = supplied;
  // The workspace's own sources need an operation and frozen fields; a quoted text must have null
  // for both. A pinned file that names an operation is refused, and so is a receipt without one.
  const fitsOrigin =
    evidenceOrigin === 'CODE_OWNED_RECEIPT'
      ? isReference(operationRef) && isFrozenRecord(fields)
      : operationRef === null && fields === null;
  if (
    !fitsOrigin ||
    !isReference(evidenceRef, 'EVIDENCE-') ||
    !isEvidenceKind(evidenceKind) ||
    !isReference(sourceRef) ||
    !isPositiveInteger(sourceRevision) ||
    typeof content !== 'string'
  )
    refuseAdmission(INVALID, 'A supplied source has an invalid identity or content.');
  // Needs the string check above, and runs before hashing so that oversized content is refused
  // first.
  assertWithinLimit(content);

  const { contentRef } = contentIdentityOf(content);
  // Ties the source hash to place and kind as well as text. The same text under a later
  // `sourceRevision` keeps its `contentRef`, but goes into the source hash with different
  // segments.
  const segments = [sourceRef, sourceRevision, evidenceKind, evidenceOrigin];
  const item: EvidenceItem = Object.freeze({
    evidenceKind,
    evidenceOrigin,
    sourceRef,
    sourceRevision,
    sourceHash: hashWithProfile(HASH_PROFILE_IDS.G11_EVIDENCE_SOURCE, segments, contentRef),
    contentRef,
    byteLength: Buffer.byteLength(content),
    admissionPolicy: 'TRUSTED_SNAPSHOT_ONLY',
    actionBinding,
  });
  // This freeze is shallow. It suffices for `item`, frozen above, and `fields` had to arrive
  // frozen or null.
  return [
    evidenceRef,
    Object.freeze({ content, item, relationMode, operationRef, fields }) as EvidenceSource,
  ];
}
