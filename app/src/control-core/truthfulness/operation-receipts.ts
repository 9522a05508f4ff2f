// The workspace's own record of one operation of one action: fields of closed domains, no text of the answer.

import { refuseAdmission } from '../records/control-core-error.ts';
import { canonicalizeJson } from '../records/exact-json.ts';
import { frozenNullRecordOf } from '../records/inert-record.ts';
import type { ActionIdentity } from '../reports/action-derived-ref.ts';
import { assertReceiptFields, getOperationClass } from './claim-template-catalog.ts';
import { isObject } from './judging-bundle.ts';
import type { EvidenceKind, ReceiptFields } from './material-types.ts';
import { isActionRef, isPositiveInteger, readExactFields } from './reference-forms.ts';
import type { ResolverAuthority } from './trusted-check-resolver.ts';

/**
 * Mints receipts for workspace operations and later finds what stands behind them. Minting checks
 * the request, looks up the class of the operation, has the fields checked and returns a small
 * receipt. The content, fields, evidence kind and authority stay in a module-private map under
 * that receipt object. Lookup goes by object identity and by the same authority, so a receipt has
 * to be handed on as it was returned, not cloned or rebuilt from JSON.
 */
export type ReceiptRequest = ActionIdentity & Readonly<{ operationRef: string; fields: ReceiptFields }>;

export type OperationReceipt = ActionIdentity &
  Readonly<{
    receiptKind: 'CODE_OWNED_OPERATION_RECEIPT';
    operationRef: string;
    ordinal: number;
    authorityScope: 'CONTENT_IDENTITY_ONLY';
  }>;

type Minted = Readonly<{
  authority: ResolverAuthority;
  receipt: OperationReceipt;
  content: string;
  fields: ReceiptFields;
  evidenceKind: EvidenceKind;
}>;

const MAX_RECEIPT_FIELD_BYTES = 65_536;
const REQUEST_INVALID = 'G11_RECEIPT_REQUEST_INVALID';

/**
 * The value refers back to its own key, but in a WeakMap that does not keep the entry alive: it
 * can be collected once the receipt is unreachable elsewhere.
 */
const receipts = new WeakMap<object, Minted>();
// One count for the whole process, so that two receipts of one operation never share a name.
const serial = { last: 0 };

export const fieldsText = (fields: object): string =>
  canonicalizeJson(fields, { maxBytes: MAX_RECEIPT_FIELD_BYTES, maxDepth: 2 });

export function assertAuthorityGiven(authority: ResolverAuthority): void {
  if (!isObject(authority))
    refuseAdmission('TRUSTED_RESOLVER_AUTHORITY_INVALID', 'Evidence requires a resolver authority.');
}

function receiptContent(fields: ReceiptFields): string {
  try {
    return fieldsText(fields);
  } catch (cause) {
    refuseAdmission('G11_RECEIPT_FIELD_DOMAIN_INVALID', 'Receipt fields must be bounded exact JSON.', {
      cause,
    });
  }
}

export function mintOperationReceipt(
  authority: ResolverAuthority,
  request: ReceiptRequest,
): OperationReceipt {
  assertAuthorityGiven(authority);
  const message = 'A receipt names one action revision, one operation and its fields.';
  // Copies the top-level members, so the checks below and the receipt use the same values even if
  // the request object changes afterwards.
  const asked = readExactFields(
    request,
    ['actionRef', 'actionRevision', 'operationRef', 'fields'],
    REQUEST_INVALID,
    message,
  );
  const { actionRef, actionRevision, operationRef } = asked;
  if (!isActionRef(actionRef) || !isPositiveInteger(actionRevision))
    refuseAdmission(REQUEST_INVALID, message);
  const { evidenceKind } = getOperationClass(operationRef);
  const fields = assertReceiptFields(operationRef, asked.fields);
  const content = receiptContent(fields);
  // Beyond the largest safe integer, adding 1 can yield the same number again, which would break
  // the uniqueness of ordinals. The count rises after the checks on the request, so a refused one
  // uses up no ordinal.
  if (serial.last === Number.MAX_SAFE_INTEGER)
    refuseAdmission(REQUEST_INVALID, 'The receipt serial is exhausted.');
  serial.last += 1;
  const receipt = frozenNullRecordOf({
    receiptKind: 'CODE_OWNED_OPERATION_RECEIPT',
    actionRef,
    actionRevision,
    operationRef: String(operationRef),
    ordinal: serial.last,
    authorityScope: 'CONTENT_IDENTITY_ONLY',
  });
  receipts.set(receipt, { authority, receipt, content, fields, evidenceKind });
  return receipt;
}

/** What stands behind a receipt that was minted under this authority. A copy of it is no receipt. */
export function mintedUnder(authority: ResolverAuthority, receipt: unknown): Minted | undefined {
  // A WeakMap answers a key that is no object with undefined and does not throw, so null or a
  // string simply counts as not minted. Authorities are compared by reference: an equal-looking
  // one finds nothing.
  const minted = receipts.get(receipt as object);
  return minted?.authority === authority ? minted : undefined;
}
