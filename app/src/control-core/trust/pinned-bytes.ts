// Bytes are proven against their pin before they are parsed, and their content against the pinned identity
// after. Both happen on a private copy in one synchronous inspection, so what is parsed is what was measured.
import { timingSafeEqual } from 'node:crypto';
import { types } from 'node:util';
import type { ErrorDetails } from '../records/control-core-error.ts';
import { sameDigest, sha256Hex } from '../records/digests.ts';
import { canonicalizeJson } from '../records/exact-json.ts';
import { byteLengthOf } from '../records/exact-json-parser.ts';
import { frozenNullRecordOf } from '../records/inert-record.ts';
import { getTrustRoot } from './gate-contract-roots.ts';
import { CONTENT_IDENTITY_ONLY, refuseRoot, type TrustRoot } from './trust-root-record.ts';

/**
 * The fields merely describe. What counts is the object itself, as the key into ATTESTED: a copy
 * with equal fields is refused by attestedBy.
 */
export interface PinnedBytesReceipt {
  readonly receiptKind: 'PINNED_BYTES_RECEIPT';
  readonly rootId: string;
  readonly byteLength: number;
  readonly sha256: string;
  readonly authorityScope: string;
}

export interface PinnedIdentityReceipt {
  readonly receiptKind: 'PINNED_IDENTITY_RECEIPT';
  readonly rootId: string;
  readonly bytesSha256: string;
  readonly authorityScope: string;
}

interface Attested {
  readonly root: TrustRoot;
  /**
   * The copy that was hashed. It stays in this module; the inspector is given a further copy.
   */
  readonly snapshot: Uint8Array;
  /**
   * Runs from FRESH through ACTIVE to CONSUMED. A refusal or a thrown error leads to FAILED, and
   * neither end state leads back to FRESH.
   */
  state: 'FRESH' | 'ACTIVE' | 'CONSUMED' | 'FAILED';
  /**
   * Set by assertPinnedIdentity, and not recognised until endInspection has accepted it.
   */
  pending?: PinnedIdentityReceipt;
}

/**
 * Weak keys let an entry, with its snapshot of the bytes, be collected once its receipt is no
 * longer reachable.
 */
const ATTESTED = new WeakMap<object, Attested>();
const RECOGNISED = new WeakSet<object>();

function copyOf(raw: Uint8Array): Uint8Array {
  // Copying throws when the underlying buffer has been detached, for instance by a transfer to a
  // worker.
  try {
    return new Uint8Array(raw);
  } catch (cause) {
    refuseRoot('TRUST_ROOT_INVALID_BYTES', 'Pinned bytes have an unusable backing store.', { cause });
  }
}

export function assertPinnedBytes(rootId: string, raw: unknown): PinnedBytesReceipt {
  const root = getTrustRoot(rootId);
  // Tests the internal type instead of the prototype chain. A Buffer passes, and so does an array
  // from another realm; an object that merely inherits from Uint8Array.prototype doesn't.
  if (!types.isUint8Array(raw))
    refuseRoot('TRUST_ROOT_INVALID_BYTES', 'Pinned bytes must be a Uint8Array, never text or a path.');
  const byteLength = byteLengthOf(raw);
  // Compared before copying and hashing, so an input of the wrong size costs neither.
  if (byteLength !== root.rawPin.byteLength) {
    const details = { rootId, actualByteLength: byteLength, expectedByteLength: root.rawPin.byteLength };
    refuseRoot(
      'TRUST_ROOT_LENGTH_MISMATCH',
      'Raw artifact length does not match its code-owned pin.',
      details,
    );
  }
  // The copy comes first and the digest is taken from it. In the reverse order, the caller's
  // memory could change between hashing and copying, for instance when it is shared with another
  // thread.
  const snapshot = copyOf(raw);
  const sha256 = sha256Hex(snapshot);
  if (!sameDigest(sha256, root.rawPin.sha256))
    refuseRoot('TRUST_ROOT_DIGEST_MISMATCH', 'Raw artifact SHA-256 does not match its code-owned pin.', {
      rootId,
    });
  const receipt = frozenNullRecordOf({
    receiptKind: 'PINNED_BYTES_RECEIPT',
    rootId,
    byteLength,
    sha256,
    authorityScope: CONTENT_IDENTITY_ONLY,
  });
  ATTESTED.set(receipt, { root, snapshot, state: 'FRESH' });
  return receipt;
}

/**
 * A WeakMap lookup with a primitive answers undefined, so null or a string is refused here just
 * like an imitation.
 */
const attestedBy = (receipt: PinnedBytesReceipt): Attested =>
  ATTESTED.get(receipt) ??
  refuseRoot('TRUST_ROOT_INVALID_RECEIPT', 'Pinned-byte receipts are opaque and cannot be forged.');

/** Every refusal spends the receipt for good; one that was consumed stays so. */
function fail(attested: Attested, code: string, message: string, details?: ErrorDetails): never {
  // Marking the state matters even though an error follows: if the inspector catches that error,
  // endInspection still finds FAILED. A consumed receipt keeps its state, so a later reuse is
  // still reported as single-use.
  if (attested.state !== 'CONSUMED') attested.state = 'FAILED';
  refuseRoot(code, message, { rootId: attested.root.rootId, ...details });
}

/**
 * Has one entry for each state but FRESH, so the lookup in inspectPinnedBytes can't miss.
 */
const NOT_FRESH = {
  ACTIVE: ['TRUST_ROOT_REENTRANT_INSPECTION', 'Pinned-byte receipts cannot be inspected reentrantly.'],
  CONSUMED: ['TRUST_ROOT_RECEIPT_CONSUMED', 'Pinned-byte receipts are single-use.'],
  FAILED: ['TRUST_ROOT_RECEIPT_FAILED', 'Failed pinned-byte receipts cannot be retried.'],
} as const;

function endInspection(attested: Attested, working: Uint8Array, result: unknown): PinnedIdentityReceipt {
  const { byteLength, sha256 } = attested.root.rawPin;
  // The inspector held this array and may have written to it or detached its buffer, so length and
  // digest are measured again.
  if (byteLengthOf(working) !== byteLength || !sameDigest(sha256Hex(working), sha256))
    fail(attested, 'TRUST_ROOT_BYTES_MUTATED', 'Pinned bytes changed during synchronous inspection.');
  // Catches an inspector that swallowed a refusal and then returned normally, for example after a
  // second identity assertion.
  if (attested.state !== 'ACTIVE')
    fail(attested, 'TRUST_ROOT_INSPECTION_TAINTED', 'A caught inspection failure tainted the byte receipt.');
  // A promise would also fail the tests below. Asking here gives the refusal its true reason.
  if (types.isPromise(result))
    fail(attested, 'TRUST_ROOT_ASYNC_INSPECTION', 'Pinned-byte inspection must finish synchronously.');
  if (!attested.pending)
    fail(attested, 'TRUST_ROOT_IDENTITY_REQUIRED', 'Inspection must attest exactly one pinned identity.');
  // Compared by reference, so an equal-looking copy of the receipt is refused too.
  if (result !== attested.pending)
    fail(
      attested,
      'TRUST_ROOT_INVALID_INSPECTION_RESULT',
      'Inspection must return its one code-owned identity receipt.',
    );
  // Recognition comes last. Until this line, isPinnedIdentityReceipt answers false for the pending
  // receipt, even if the inspector has passed it elsewhere.
  RECOGNISED.add(attested.pending);
  attested.state = 'CONSUMED';
  return attested.pending;
}

/** Runs the inspector once on a working copy. It must attest the identity and return that receipt. */
export function inspectPinnedBytes(
  receipt: PinnedBytesReceipt,
  inspector: (bytes: Uint8Array) => unknown,
): PinnedIdentityReceipt {
  const attested = attestedBy(receipt);
  // An inspector that inspects its own receipt again arrives here with ACTIVE. The refusal turns
  // that into FAILED, so the outer inspection fails as well.
  if (attested.state !== 'FRESH') {
    const [code, message] = NOT_FRESH[attested.state];
    fail(attested, code, message);
  }
  if (typeof inspector !== 'function')
    fail(
      attested,
      'TRUST_ROOT_INVALID_INSPECTOR',
      'Pinned-byte inspection requires a synchronous code-owned function.',
    );
  // A separate copy, so whatever the inspector writes leaves the snapshot as it was measured.
  const working = attested.snapshot.slice();
  // Must precede the call, since assertPinnedIdentity refuses in any other state.
  attested.state = 'ACTIVE';
  try {
    // The argument is evaluated first: the inspector runs to its end, and then endInspection
    // judges what it returned and left behind.
    return endInspection(attested, working, inspector(working));
  } catch (error) {
    // Needed for errors that the inspector throws itself, which never pass through fail.
    attested.state = 'FAILED';
    throw error;
  }
}

function canonicalBytes(attested: Attested, identity: unknown): Buffer {
  try {
    return Buffer.from(canonicalizeJson(identity));
  } catch (cause) {
    fail(attested, 'TRUST_ROOT_INVALID_IDENTITY', 'Identity projection must be exact inert I-JSON.', {
      cause,
    });
  }
}

/** Only from inside the inspector of the same receipt. The answer is recognised once that inspection has ended. */
export function assertPinnedIdentity(receipt: PinnedBytesReceipt, identity: unknown): PinnedIdentityReceipt {
  const attested = attestedBy(receipt);
  if (attested.state !== 'ACTIVE') {
    const message = 'Identity can be attested only while synchronously inspecting the same pinned bytes.';
    fail(attested, 'TRUST_ROOT_INSPECTION_REQUIRED', message);
  }
  // A second assertion is refused even with the same identity, and it spoils the whole inspection.
  if (attested.pending) {
    const message = 'Identity can be attested only once per pinned-byte inspection.';
    fail(attested, 'TRUST_ROOT_DUPLICATE_IDENTITY_ASSERTION', message);
  }
  const given = canonicalBytes(attested, identity);
  const pinned = canonicalBytes(attested, attested.root.identity);
  // timingSafeEqual throws on inputs of unequal length, so the lengths are compared first.
  if (given.length !== pinned.length || !timingSafeEqual(given, pinned))
    fail(
      attested,
      'TRUST_ROOT_IDENTITY_MISMATCH',
      'Artifact identity does not match its code-owned trust root.',
    );
  attested.pending = frozenNullRecordOf({
    receiptKind: 'PINNED_IDENTITY_RECEIPT',
    rootId: attested.root.rootId,
    bytesSha256: attested.root.rawPin.sha256,
    authorityScope: CONTENT_IDENTITY_ONLY,
  });
  return attested.pending;
}

export const isPinnedIdentityReceipt = (value: unknown): value is PinnedIdentityReceipt =>
  typeof value === 'object' && value !== null && RECOGNISED.has(value);
