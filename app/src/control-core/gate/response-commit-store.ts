// Holds the exact bytes of an action between its production and the verdict. Each action revision is closed
// once: committed, or buried with a named outcome, so that no answer disappears from the record.
import { isRecord } from '../../shared/values.ts';
import { refuseAdmission } from '../records/control-core-error.ts';
import { frozenNullRecordOf } from '../records/inert-record.ts';
import type { ActionIdentity } from '../reports/action-derived-ref.ts';
import { contentIdentityOf } from '../truthfulness/reference-forms.ts';
import { isGateActionRef, isGateRevision } from './action-identity.ts';

/**
 * Taken together, the first two limits cap the open texts of one store at 64 × 1,048,576 =
 * 67,108,864 UTF-8 bytes.
 */
const STORE_LIMITS = Object.freeze({
  /** A text of this many bytes has no more characters than the candidate's schema admits. */
  maxContentBytes: 1_048_576,
  maxOpenSlots: 64,
  /** Beyond this the oldest key is forgotten, and counted: it could then be judged again. */
  maxSpentKeys: 1024,
});

/**
 * The type below is derived from this list and buryCandidate checks against it at run time, so a
 * new outcome added here reaches both.
 */
const BURIAL_OUTCOMES = Object.freeze(['GATE_DENIED', 'GATE_ERROR', 'STOPPED', 'WINDOW_CLOSED'] as const);
export type BurialOutcome = (typeof BURIAL_OUTCOMES)[number];

/**
 * Carries no state of its own: the object's identity is the key to the private record in `stores`,
 * so a copy with equal fields is refused.
 */
export type CommitStore = Readonly<{
  handleKind: 'RESPONSE_COMMIT_STORE';
  authorityScope: 'NO_DELIVERY_AUTHORITY';
}>;

/**
 * Describes the held text without containing it; the text is reached through the store. As with
 * the store handle, the object itself is the key, not its fields.
 */
export type CandidateSlot = Readonly<{
  handleKind: 'RESPONSE_COMMIT_SLOT';
  idempotencyKey: string;
  contentRef: string;
  contentHash: string;
  byteLength: number;
  authorityScope: 'NO_DELIVERY_AUTHORITY';
}>;

export type CommitReceipt = ReturnType<typeof commitCandidateOnce>;
export type BurialReceipt = ReturnType<typeof buryCandidate>;

/**
 * Once the state leaves OPEN the text is an empty string, so a closed entry keeps only how it
 * ended.
 */
type Held = { text: string; state: 'OPEN' | 'COMMITTED' | 'BURIED' };

interface Store {
  /**
   * A closed slot keeps its entry for as long as the caller holds the slot, which is how a second
   * commit gets COMMIT_SLOT_CLOSED and not COMMIT_SLOT_INVALID.
   */
  readonly held: WeakMap<CandidateSlot, Held>;
  readonly openKeys: Set<string>;
  /** Oldest first. */
  readonly spentKeys: Set<string>;
  /**
   * heldBytes rises and falls with the open slots, while the other counters only grow. Between
   * calls, openedCount equals the open keys plus committedCount plus buriedCount.
   */
  readonly counts: Record<
    'forgottenKeys' | 'heldBytes' | 'openedCount' | 'committedCount' | 'buriedCount',
    number
  >;
  readonly burialOutcomes: Partial<Record<BurialOutcome, number>>;
}

const stores = new WeakMap<CommitStore, Store>();

const storeOf = (handle: CommitStore): Store =>
  stores.get(handle) ?? refuseAdmission('COMMIT_STORE_INVALID', 'Commit store handle is forged or unknown.');

export function createResponseCommitStore(): CommitStore {
  const handle = frozenNullRecordOf({
    handleKind: 'RESPONSE_COMMIT_STORE',
    authorityScope: 'NO_DELIVERY_AUTHORITY',
  });
  stores.set(handle, {
    held: new WeakMap(),
    openKeys: new Set(),
    spentKeys: new Set(),
    counts: { forgottenKeys: 0, heldBytes: 0, openedCount: 0, committedCount: 0, buriedCount: 0 },
    burialOutcomes: {},
  });
  return handle;
}

/**
 * Takes `unknown` because the static type of a caller's key proves nothing at run time. The
 * reference ACTION-A with revision 1 becomes `IDEMPOTENCY-ACTION-A.1`, the string by which both
 * key sets recognise a repeat.
 */
function idempotencyKeyOf(key: unknown): string {
  const code = 'COMMIT_KEY_INVALID';
  if (!isRecord(key)) refuseAdmission(code, 'Commit key must be a record.');
  const { actionRef, actionRevision } = key;
  if (!isGateActionRef(actionRef))
    refuseAdmission(code, 'Commit key requires the action reference being judged.');
  if (!isGateRevision(actionRevision))
    refuseAdmission(code, 'Commit key requires a positive action revision.');
  return `IDEMPOTENCY-${actionRef}.${actionRevision}`;
}

/**
 * Every refusal comes before the first write, so a failed opening leaves the sets and counters as
 * they were. Keep new checks above the point where the slot is stored.
 */
export function openCandidateSlot(handle: CommitStore, key: ActionIdentity, text: string): CandidateSlot {
  const { held, openKeys, spentKeys, counts } = storeOf(handle);
  const { maxContentBytes, maxOpenSlots } = STORE_LIMITS;
  const idempotencyKey = idempotencyKeyOf(key);
  if (typeof text !== 'string' || text === '')
    refuseAdmission('COMMIT_CONTENT_INVALID', 'A candidate slot requires non-empty complete text.');
  // Counts UTF-8 bytes, not characters: a Cyrillic letter weighs two, so `text.length` would
  // understate what is held.
  const byteLength = Buffer.byteLength(text);
  if (byteLength > maxContentBytes)
    refuseAdmission('COMMIT_CONTENT_TOO_LARGE', 'Complete answer exceeds the pinned candidate ceiling.', {
      byteLength,
      maxContentBytes,
    });
  if (spentKeys.has(idempotencyKey))
    refuseAdmission('COMMIT_KEY_SPENT', 'This action revision has already been committed or buried.', {
      idempotencyKey,
    });
  if (openKeys.has(idempotencyKey))
    refuseAdmission('COMMIT_KEY_BUSY', 'This action revision already holds an open candidate slot.', {
      idempotencyKey,
    });
  // Only open slots count towards this limit; closing one makes room at once, however many spent
  // keys are remembered.
  if (openKeys.size >= maxOpenSlots)
    refuseAdmission('COMMIT_STORE_FULL', 'Too many answers are held at once.', { maxOpenSlots });

  const { contentRef, contentHash } = contentIdentityOf(text);
  const slot = frozenNullRecordOf({
    handleKind: 'RESPONSE_COMMIT_SLOT',
    idempotencyKey,
    contentRef,
    contentHash,
    byteLength,
    authorityScope: 'NO_DELIVERY_AUTHORITY',
  });
  held.set(slot, { text, state: 'OPEN' });
  openKeys.add(idempotencyKey);
  counts.heldBytes += byteLength;
  counts.openedCount += 1;
  return slot;
}

/**
 * Shared gate of reading, committing and burying. A slot from another store is not in this store's
 * map and is refused as invalid; a slot closed here is found, and refused with the state it ended
 * in.
 */
function openEntry(store: Store, slot: CandidateSlot): Held {
  const entry =
    store.held.get(slot) ??
    refuseAdmission('COMMIT_SLOT_INVALID', 'Candidate slot is forged, foreign, or already closed.');
  if (entry.state !== 'OPEN')
    refuseAdmission('COMMIT_SLOT_CLOSED', 'Candidate slot is no longer open.', { state: entry.state });
  return entry;
}

/**
 * The one place where a key moves from open to spent. It does not check the slot, so callers must
 * have passed openEntry first; a second call would subtract the same bytes twice.
 */
function close(
  { held, openKeys, spentKeys, counts }: Store,
  slot: CandidateSlot,
  state: Held['state'],
): void {
  // Replacing the entry drops the store's reference to the text, so whoever still needs the text
  // must have read it before this call.
  held.set(slot, { text: '', state });
  openKeys.delete(slot.idempotencyKey);
  counts.heldBytes -= slot.byteLength;
  spentKeys.add(slot.idempotencyKey);
  // A Set iterates in insertion order, so the first key met is the oldest. With 1025 keys the loop
  // deletes one, finds 1024 left and stops.
  for (const oldest of spentKeys) {
    if (spentKeys.size <= STORE_LIMITS.maxSpentKeys) break;
    spentKeys.delete(oldest);
    counts.forgottenKeys += 1;
  }
}

export const readCandidateText = (handle: CommitStore, slot: CandidateSlot): string =>
  openEntry(storeOf(handle), slot).text;

/** Succeeds only if the bytes named now are the bytes held, and only once. */
export function commitCandidateOnce(handle: CommitStore, slot: CandidateSlot, contentRef: string) {
  const store = storeOf(handle);
  // Takes the text out before `close` blanks the entry; read afterwards, the receipt would carry
  // an empty string.
  const { text } = openEntry(store, slot);
  // A wrong reference is refused while the slot is still open, so the caller can commit again with
  // the right one or bury it.
  if (contentRef !== slot.contentRef)
    refuseAdmission('COMMIT_CONTENT_REF_MISMATCH', 'A commit must name the exact bytes that were judged.', {
      expected: slot.contentRef,
    });
  // Nothing is awaited between the open check and this call, so two commits of one slot in the
  // same process cannot both get through.
  close(store, slot, 'COMMITTED');
  store.counts.committedCount += 1;
  return Object.freeze({
    receiptKind: 'RESPONSE_COMMIT_RECEIPT',
    idempotencyKey: slot.idempotencyKey,
    contentRef,
    contentHash: slot.contentHash,
    byteLength: slot.byteLength,
    text,
    commitPolicy: 'SINGLE_USE_CAS_PER_ACTION_REVISION',
  });
}

/**
 * The other way to close a slot. An unknown outcome is refused before anything changes, and the
 * receipt identifies the content by reference and length without returning the text.
 */
export function buryCandidate(handle: CommitStore, slot: CandidateSlot, outcome: BurialOutcome) {
  const store = storeOf(handle);
  openEntry(store, slot);
  if (!BURIAL_OUTCOMES.includes(outcome))
    refuseAdmission('COMMIT_BURIAL_OUTCOME_UNKNOWN', 'A burial outcome must come from the closed list.', {
      outcome,
    });
  close(store, slot, 'BURIED');
  store.counts.buriedCount += 1;
  store.burialOutcomes[outcome] = (store.burialOutcomes[outcome] ?? 0) + 1;
  const { idempotencyKey, contentRef, byteLength } = slot;
  return Object.freeze({
    receiptKind: 'RESPONSE_BURIAL_RECEIPT',
    idempotencyKey,
    contentRef,
    byteLength,
    outcome,
  });
}

/**
 * Returns a snapshot: the numbers and the outcome tally are copied, so a result read earlier does
 * not move when slots are opened or closed later.
 */
export function readCommitStoreState(handle: CommitStore) {
  const { openKeys, spentKeys, counts, burialOutcomes } = storeOf(handle);
  return Object.freeze({
    kind: 'RESPONSE_COMMIT_STORE_STATE',
    limits: STORE_LIMITS,
    openSlots: openKeys.size,
    spentKeys: spentKeys.size,
    ...counts,
    burialOutcomes: Object.freeze({ ...burialOutcomes }),
    authorityPolicy: 'NO_ACTION_AUTHORITY',
  });
}
