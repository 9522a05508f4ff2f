// The five closed suppliers. A request names locators only: each supplier obtains or verifies the bytes
// itself, and their origin is its own word.

import { isUtf8 } from 'node:buffer';
import { types } from 'node:util';
import { refuseAdmission } from '../records/control-core-error.ts';
import { sameDigest, sha256Hex } from '../records/digests.ts';
import { readDenseOwnDataArray } from '../records/inert-record.ts';
import type { ActionIdentity } from '../reports/action-derived-ref.ts';
import {
  type ExecutionTrace,
  traceBelongsToAction,
  traceRefForAction,
  traceSelfIdentityIsValid,
} from '../reports/execution-trace.ts';
import { getTrustRoot } from '../trust/gate-contract-roots.ts';
import { summarizeTrace } from './g11-trace-facts.ts';
import type { EvidenceKind } from './material-types.ts';
import {
  assertAuthorityGiven,
  fieldsText,
  mintedUnder,
  type OperationReceipt,
} from './operation-receipts.ts';
import {
  actionSuffix,
  isActionRef,
  isPositiveInteger,
  isReference,
  readExactFields,
} from './reference-forms.ts';
import { ORIGIN_BY_SUPPLIER, type SupplierRef } from './supplied-source.ts';
import {
  admitSuppliedSource,
  assembleEvidenceSnapshot,
  type EvidenceReceipt,
  type ResolverAuthority,
} from './trusted-check-resolver.ts';

export { mintOperationReceipt, type OperationReceipt, type ReceiptRequest } from './operation-receipts.ts';

/**
 * The supplierRef decides which locator belongs to it. This binds typed callers only:
 * supplyEvidence reads the entries as unknown values and tests their shape again.
 */
export type EvidenceLocator = Readonly<
  | { supplierRef: 'SUPPLIER-CODE-OWNED-RECEIPT'; locator: OperationReceipt }
  | { supplierRef: 'SUPPLIER-PINNED-LOCAL-FILE'; locator: { rootId: string; raw: Uint8Array } }
  | { supplierRef: 'SUPPLIER-USER-MESSAGE-STORE'; locator: { windowRef: string; messageRef: string } }
  | { supplierRef: 'SUPPLIER-EXECUTION-TRACE'; locator: { traceRef: string } }
  | { supplierRef: 'SUPPLIER-TASK-HISTORY'; locator: { scope: 'CURRENT_TASK' } }
>;

/** The door's own readers. They never come with a request. */
export type EvidenceReaders = Readonly<{
  /**
   * May be absent; a message locator is then refused. The answer is unknown because the store may
   * hold nothing under these references, and fromUserMessage accepts a string only.
   */
  readUserMessage?: ((windowRef: string, messageRef: string) => unknown) | null | undefined;
  readExecutionTrace?: (traceRef: string) => ExecutionTrace | null | undefined;
  /**
   * Expected to give the number of file changes that succeeded, zero included. fromTaskHistory
   * tests the answer before using it.
   */
  readTaskChanges?: () => unknown;
}>;

/**
 * What a supplier may use beside its locator. It is the same for all locators of one call.
 */
type Supply = Readonly<{
  authority: ResolverAuthority;
  action: ActionIdentity;
  readers: EvidenceReaders | undefined;
}>;

/**
 * What a supplier says of its evidence. The origin is missing on purpose: supplyEvidence adds it
 * by supplier, so neither a locator nor a reader can choose it. Without operationRef and fields,
 * both become null there.
 */
type Source = Readonly<{
  evidenceRef: string;
  evidenceKind: EvidenceKind;
  sourceRef: string;
  sourceRevision: number;
  content: string;
  operationRef?: string;
  fields?: object;
}>;

/**
 * The limit is inclusive: a list of 256 locators is read, one of 257 is refused.
 */
const MAX_LOCATORS = 256;
const LOCATOR_INVALID = 'G11_EVIDENCE_LOCATOR_INVALID';
const LOCATOR_SHAPE = 'An evidence locator has the wrong shape.';
const FOREIGN_ACTION = 'G11_EVIDENCE_FOREIGN_ACTION';

/**
 * Demands exactly the named fields, so content slipped in beside a locator is refused and not
 * ignored. The values come back unknown and still need their own tests.
 */
const readLocator = <const Field extends string>(locator: unknown, fields: readonly Field[]) =>
  readExactFields(locator, fields, LOCATOR_INVALID, LOCATOR_SHAPE);
/**
 * Throws, and names the field in the details. The never type lets callers use it where a value is
 * expected.
 */
const refuseField = (field: string): never => refuseAdmission(LOCATOR_INVALID, LOCATOR_SHAPE, { field });
const referenceIn = (value: unknown, field: string): string =>
  isReference(value) ? value : refuseField(field);

/**
 * Tests at runtime that the door brought a function. The reader is then called apart from its
 * object, so it must not depend on `this`.
 */
function offered<Reader>(reader: Reader): NonNullable<Reader> {
  if (typeof reader === 'function') return reader;
  return refuseAdmission('G11_EVIDENCE_READER_UNAVAILABLE', 'The door has no reader for this evidence.');
}

/**
 * Here the locator is the receipt itself. Kind, content and fields are taken from what mintedUnder
 * returns for it, so a lookalike object with other contents gains nothing.
 */
function fromReceipt(locator: unknown, { authority, action }: Supply): Source {
  const minted = mintedUnder(authority, locator);
  if (!minted) refuseAdmission(LOCATOR_INVALID, 'This receipt was not minted under this publication.');
  const { receipt, evidenceKind, content, fields } = minted;
  const { actionRef, actionRevision, operationRef, ordinal } = receipt;
  // Both parts must fit: a receipt for revision 1 of an action is no evidence for revision 2 of
  // the same action.
  if (actionRef !== action.actionRef || actionRevision !== action.actionRevision)
    refuseAdmission(FOREIGN_ACTION, 'This receipt belongs to another action or revision.', {
      receiptActionRef: actionRef,
      receiptActionRevision: actionRevision,
    });
  // OPERATION-REPORT-FEATURE-UNAVAILABLE-V1 with ordinal 3 becomes
  // EVIDENCE-RECEIPT-REPORT-FEATURE-UNAVAILABLE-V1-3. The ordinal keeps two receipts of one
  // operation apart.
  const evidenceRef = `EVIDENCE-RECEIPT-${operationRef.slice('OPERATION-'.length)}-${ordinal}`;
  return {
    evidenceRef,
    evidenceKind,
    sourceRef: operationRef,
    sourceRevision: actionRevision,
    content,
    operationRef,
    fields,
  };
}

/**
 * The root kind is asked first and settles the matter for schemas and target instances, whatever
 * their artifact kind. Undefined means that the root is pinned but may not serve as evidence.
 */
function pinnedEvidenceKind(rootKind: string, artifactKind: string): EvidenceKind | undefined {
  if (rootKind === 'CONTROL_SCHEMA' || rootKind === 'TARGET_INSTANCE') return 'DATA';
  if (artifactKind === 'CORE_REGISTRY_SOURCE') return 'DATA';
  return artifactKind === 'V2_GUARD_SEMANTIC_BLOCK' ? 'DOCUMENT' : undefined;
}

/**
 * Reads no file: the request brings the bytes, and the pin of the trust root decides whether they
 * are the right ones. Kind and revision come from the root, not from the request.
 */
function fromPinnedFile(locator: unknown): Source {
  const { rootId, raw } = readLocator(locator, ['rootId', 'raw']);
  if (typeof rootId !== 'string') return refuseField('rootId');
  if (!types.isUint8Array(raw)) return refuseField('raw');
  const { rootKind, artifactKind, rawPin, catalogRevision } = getTrustRoot(rootId);
  const evidenceKind = pinnedEvidenceKind(rootKind, artifactKind);
  if (!evidenceKind) refuseAdmission(LOCATOR_INVALID, 'This pinned file is no evidence.', { rootId });
  // The length is compared first, so bytes of the wrong length are refused without being hashed.
  if (raw.length !== rawPin.byteLength || !sameDigest(sha256Hex(raw), rawPin.sha256))
    refuseAdmission('G11_EVIDENCE_PIN_MISMATCH', 'These are not the pinned bytes.', { rootId });
  // The decoder below would put replacement characters in place of broken sequences. The evidence
  // text would then differ from the bytes that were just checked, without an error.
  if (!isUtf8(raw)) refuseAdmission(LOCATOR_INVALID, 'Pinned evidence must be strict UTF-8.', { rootId });
  // TRUST-SCHEMA-ACTION-ENVELOPE-V1 becomes EVIDENCE-PIN-SCHEMA-ACTION-ENVELOPE-V1.
  const evidenceRef = `EVIDENCE-PIN-${rootId.slice('TRUST-'.length)}`;
  return {
    evidenceRef,
    evidenceKind,
    sourceRef: rootId,
    sourceRevision: catalogRevision,
    content: new TextDecoder().decode(raw),
  };
}

/**
 * Both references are tested before the store is asked, so the reader sees well-formed ones only.
 * Window W and message M give the evidence EVIDENCE-USER-M from the source USER-MESSAGE-W.
 */
function fromUserMessage(locator: unknown, { readers }: Supply): Source {
  const named = readLocator(locator, ['windowRef', 'messageRef']);
  const windowRef = referenceIn(named.windowRef, 'windowRef');
  const messageRef = referenceIn(named.messageRef, 'messageRef');
  const content = offered(readers?.readUserMessage)(windowRef, messageRef);
  if (typeof content !== 'string')
    refuseAdmission('G11_EVIDENCE_USER_MESSAGE_UNAVAILABLE', 'The store holds no such message.', {
      windowRef,
      messageRef,
    });
  return {
    evidenceRef: `EVIDENCE-USER-${messageRef}`,
    evidenceKind: 'USER_MESSAGE',
    sourceRef: `USER-MESSAGE-${windowRef}`,
    sourceRevision: 1,
    content,
  };
}

/**
 * Text and fields come from the same object, so they tell the same facts. That object itself is
 * frozen, not a copy, so callers pass one made for this purpose.
 */
const summary = (operationRef: string, fields: object) => ({
  content: fieldsText(fields),
  operationRef,
  fields: Object.freeze(fields),
});

/**
 * The trace reference follows from the action, so a locator can name no other trace than its own.
 * This is settled before the reader is called.
 */
function fromTrace(locator: unknown, { action, readers }: Supply): Source {
  const traceRef = referenceIn(readLocator(locator, ['traceRef']).traceRef, 'traceRef');
  if (traceRef !== traceRefForAction(action.actionRef))
    refuseAdmission(FOREIGN_ACTION, 'This trace belongs to another action.', { traceRef });
  const trace = offered(readers?.readExecutionTrace)(traceRef);
  if (trace === null || trace === undefined)
    refuseAdmission('G11_EVIDENCE_TRACE_UNAVAILABLE', 'The door holds no trace of this action.', {
      traceRef,
    });
  // Two different faults: the first test catches a trace altered after it was sealed, the second
  // an intact trace of another action or revision.
  if (!traceSelfIdentityIsValid(trace) || !traceBelongsToAction(trace, action))
    refuseAdmission(
      'G11_EVIDENCE_TRACE_INVALID',
      'The trace is not the sealed trace of this action revision.',
      { traceRef },
    );
  // The evidence is a summary of the trace. The steps themselves do not become its text.
  return {
    evidenceRef: `EVIDENCE-TRACE-${actionSuffix(action.actionRef)}`,
    evidenceKind: 'TOOL_RESULT',
    sourceRef: traceRef,
    sourceRevision: trace.traceRevision,
    ...summary('EXECUTION-TRACE-SUMMARY', summarizeTrace(trace)),
  };
}

function fromTaskHistory(locator: unknown, { readers }: Supply): Source {
  if (readLocator(locator, ['scope']).scope !== 'CURRENT_TASK') refuseField('scope');
  const fileChangesSucceeded = offered(readers?.readTaskChanges)();
  // Zero is a real answer, that nothing was changed, but no positive integer, so it is let through
  // by itself. A missing answer or -1 is refused and not taken for zero.
  if (fileChangesSucceeded !== 0 && !isPositiveInteger(fileChangesSucceeded))
    refuseAdmission('G11_EVIDENCE_TASK_HISTORY_UNAVAILABLE', 'The task memory gave no count of changes.');
  return {
    evidenceRef: 'EVIDENCE-TASK-HISTORY',
    evidenceKind: 'APPLICATION_STATE',
    sourceRef: 'TASK-HISTORY',
    sourceRevision: 1,
    ...summary('TASK-HISTORY-SUMMARY', { fileChangesSucceeded }),
  };
}

/**
 * The Record type makes the compiler demand an entry for a new SupplierRef.
 */
const SUPPLIERS: Readonly<Record<SupplierRef, (locator: unknown, supply: Supply) => Source>> = {
  'SUPPLIER-CODE-OWNED-RECEIPT': fromReceipt,
  'SUPPLIER-PINNED-LOCAL-FILE': fromPinnedFile,
  'SUPPLIER-USER-MESSAGE-STORE': fromUserMessage,
  'SUPPLIER-EXECUTION-TRACE': fromTrace,
  'SUPPLIER-TASK-HISTORY': fromTaskHistory,
};
/**
 * Asks for own keys because the reference comes from the request. With `in`, "constructor" would
 * pass as a supplier through the object's prototype.
 */
const isSupplier = (value: unknown): value is SupplierRef =>
  typeof value === 'string' && Object.hasOwn(SUPPLIERS, value);

/** The evidence of one action revision. The first refusal ends the supply; no locators give an empty snapshot. */
export function supplyEvidence(
  authority: ResolverAuthority,
  actionRef: string,
  actionRevision: number,
  locators: readonly EvidenceLocator[],
  readers?: EvidenceReaders,
): EvidenceReceipt {
  assertAuthorityGiven(authority);
  if (!isActionRef(actionRef) || !isPositiveInteger(actionRevision))
    refuseAdmission(LOCATOR_INVALID, 'Evidence is supplied for one exact action revision.');
  // One frozen identity is shared by the suppliers and the snapshot, so they cannot speak of
  // different revisions.
  const action = Object.freeze({ actionRef, actionRevision });
  const entries = readDenseOwnDataArray(
    locators,
    MAX_LOCATORS,
    LOCATOR_INVALID,
    'Locators must be one bounded dense list.',
  );
  const receipts = entries.map((entry) => {
    const { supplierRef, locator } = readLocator(entry, ['supplierRef', 'locator']);
    if (!isSupplier(supplierRef))
      refuseAdmission('G11_EVIDENCE_SUPPLIER_UNKNOWN', 'No supplier has this reference.', { supplierRef });
    const source = SUPPLIERS[supplierRef](locator, { authority, action, readers });
    // The order of the spreads matters. The nulls come before the source, so receipts, traces and
    // the task history replace them with their own operation and fields, while files and messages
    // keep null.
    const supplied = {
      supplierRef,
      ...ORIGIN_BY_SUPPLIER[supplierRef],
      operationRef: null,
      fields: null,
      ...source,
    };
    // The resolver tests the source again by its own rules before it gives a receipt; the snapshot
    // is built from these receipts, not from the sources.
    return admitSuppliedSource(authority, Object.freeze(supplied));
  });
  return assembleEvidenceSnapshot(authority, action, receipts);
}
