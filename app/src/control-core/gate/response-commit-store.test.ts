/*
 * Exercises the commit store through its public functions, building a fresh store for each test so
 * that spent keys and counters do not carry over. The first test follows one slot from opening to
 * commit and checks that refused calls along the way change nothing. The second fills the store to
 * its byte and slot limits. The third pushes the list of spent keys one past its limit and looks
 * at what is still remembered.
 */
import { expect, test } from 'vitest';
import {
  type BurialOutcome,
  buryCandidate,
  commitCandidateOnce,
  createResponseCommitStore,
  openCandidateSlot,
  readCandidateText,
  readCommitStoreState,
} from './response-commit-store.ts';

const key = (actionRevision: number) => ({ actionRef: 'ACTION-A', actionRevision });
/**
 * Matches on the code alone, so the wording of a refusal can change without breaking a test.
 */
const refusal = (code: string) => expect.objectContaining({ code: `COMMIT_${code}` });

test('an action revision is held once and committed once, with exactly the held bytes', () => {
  const store = createResponseCommitStore();
  const slot = openCandidateSlot(store, key(1), 'ответ');
  expect(() => openCandidateSlot(store, key(1), 'other')).toThrow(refusal('KEY_BUSY'));
  expect(() => readCandidateText(createResponseCommitStore(), slot)).toThrow(refusal('SLOT_INVALID'));
  expect(() => commitCandidateOnce(store, slot, 'CONTENT-SHA256-other')).toThrow(
    refusal('CONTENT_REF_MISMATCH'),
  );
  expect(() => buryCandidate(store, slot, 'LOST' as BurialOutcome)).toThrow(
    refusal('BURIAL_OUTCOME_UNKNOWN'),
  );
  // The refused calls above left the slot open. Five Cyrillic letters at two UTF-8 bytes each give
  // 10 held bytes.
  expect(readCommitStoreState(store)).toMatchObject({ openSlots: 1, heldBytes: 10 });

  expect(commitCandidateOnce(store, slot, slot.contentRef)).toMatchObject({
    text: 'ответ',
    idempotencyKey: 'IDEMPOTENCY-ACTION-A.1',
  });
  expect(() => commitCandidateOnce(store, slot, slot.contentRef)).toThrow(refusal('SLOT_CLOSED'));
  expect(() => buryCandidate(store, slot, 'STOPPED')).toThrow(refusal('SLOT_CLOSED'));
  expect(() => openCandidateSlot(store, key(1), 'again')).toThrow(refusal('KEY_SPENT'));
  expect(readCommitStoreState(store)).toMatchObject({
    openSlots: 0,
    heldBytes: 0,
    committedCount: 1,
    buriedCount: 0,
  });
});

test('what the store holds is bounded in bytes and in slots', () => {
  const store = createResponseCommitStore();
  // 524,288 letters of two bytes are exactly 1,048,576 bytes, the ceiling itself; the full stop
  // added below makes it one byte too many.
  const full = openCandidateSlot(store, key(1), 'я'.repeat(524_288));
  expect(() => openCandidateSlot(store, key(2), `${'я'.repeat(524_288)}.`)).toThrow(
    refusal('CONTENT_TOO_LARGE'),
  );
  expect(() => openCandidateSlot(store, key(0), 'text')).toThrow(refusal('KEY_INVALID'));
  // Refused openings took no slot, so revisions 2 to 64 add 63 to the one already open and reach
  // 64.
  for (let revision = 2; revision <= 64; revision++) openCandidateSlot(store, key(revision), 'text');
  expect(() => openCandidateSlot(store, key(65), 'text')).toThrow(refusal('STORE_FULL'));
  buryCandidate(store, full, 'WINDOW_CLOSED');
  expect(openCandidateSlot(store, key(65), 'text').byteLength).toBe(4);
});

test('the oldest spent key is forgotten, and that is counted', () => {
  const store = createResponseCommitStore();
  for (let revision = 1; revision <= 1025; revision++)
    buryCandidate(store, openCandidateSlot(store, key(revision), 'text'), 'GATE_DENIED');
  expect(readCommitStoreState(store)).toMatchObject({
    spentKeys: 1024,
    forgottenKeys: 1,
    burialOutcomes: { GATE_DENIED: 1025 },
  });
  // Closing key 1025 pushed out key 1 alone, so key 2 is now the oldest one remembered.
  expect(() => openCandidateSlot(store, key(2), 'text')).toThrow(refusal('KEY_SPENT'));
  expect(openCandidateSlot(store, key(1), 'text').idempotencyKey).toBe('IDEMPOTENCY-ACTION-A.1');
});
