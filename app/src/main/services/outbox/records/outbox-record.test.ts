/*
 * Drives the in-memory message store and the journal beneath it as one unit. Each test opens a
 * fresh home, whose diskFails switch makes journal writes fail and whose events and logs record
 * what the store announced. The tests change records through the store, then compare memory with
 * the lines on disk, or rebuild memory from those lines to see that a restart would agree.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { JournaledRecord, OutboxRecord, RuntimeFlag, StLine } from '../outbox-types.ts';
import { type Home, newRecord, openHome, putNew } from '../testing/outbox-fixture.ts';
import { readRaw } from './outbox-journal.ts';
import * as store from './outbox-record.ts';

let home: Home;
beforeEach(() => {
  home = openHome();
});
afterEach(() => home.remove());

const lines = (): (StLine & { rec: JournaledRecord })[] =>
  readRaw()
    .raw.split('\n')
    .filter(Boolean)
    .map((line) => JSON.parse(line));

/** What a new start would make of the journal. */
function replayed(qid: string): OutboxRecord {
  const journal = lines();
  // The reset empties the maps and the receipts, so the returned record is a new object made from
  // lines alone. The one the test already holds is not updated.
  store.reset();
  for (const line of journal) {
    if (line.rec) store.rehydratePut(line);
    else store.rehydrateLine(store.getRec(line.qid) as OutboxRecord, line);
  }
  return store.getRec(qid) as OutboxRecord;
}

test('a message goes its way, is announced at each step, and comes back the same from the journal', () => {
  const r = putNew({ crid: 'request' });
  const attempt = { attemptId: 'at1', appTurnId: 't1' };
  expect(store.transition(r, 'dispatching', attempt)).toBe(true);
  // Refused before a line is built, so this leaves neither an event nor a journal line.
  expect(store.transition(r, 'completed')).toBe(false);
  expect(store.transition(r, 'accepted', { reason: null })).toBe(true);
  expect(store.transition(r, 'completed')).toBe(true);
  expect(home.events).toEqual(['q1 dispatching', 'q1 accepted', 'q1 completed', 'q1 over']);
  expect(store.listChat('claude', 'c1')).toEqual([]);
  expect(store.transition(r, 'queued')).toBe(false);
  // One put and three granted moves; the two refused ones left no trace.
  expect(lines()).toHaveLength(4);
  expect(replayed('q1')).toMatchObject({ state: 'completed', sawSent: true, ...attempt });
  expect(store.getCrid('request')).toBe('q1');
  expect(store.deliveryReceipt('claude', 'c1', 'q1', 'at1')).toMatchObject({ outcome: 'ACCEPTED' });
});

test('a line that the disk refuses changes nothing', () => {
  const r = putNew();
  home.diskFails = true;
  expect(store.put(newRecord({ qid: 'q2' }), 'request')).toBe(false);
  expect([store.hasRec('q2'), store.hasCrid('request')]).toEqual([false, false]);
  expect(store.transition(r, 'canceled', { reason: 'user' })).toBe(false);
  expect(store.notePrep(r, { id: 'd1', runId: 'run2', modeSnap: {} })).toBe(false);
  expect(store.noteSeal(r, 'd1')).toBe(false);
  expect(r).toEqual({ ...newRecord(), orderedAt: newRecord().stateAt });
  expect(home.events).toEqual([]);
  // The move, the preparation and the seal each log their failure; put just returns false, which
  // is why four refusals make three logs.
  expect(home.logs).toHaveLength(3);
});

test('only the seal of the decision that was prepared lets a held message go', () => {
  const r = putNew();
  const prep = { id: 'd1', runId: 'run2', modeSnap: { perm: 'auto' } };
  store.noteHold(r, 'restart', 'hold', true);
  store.notePrep(r, prep);
  // The line with the wrong seal does reach the journal, so the replay below must also pass over
  // it without freeing the message.
  store.noteSeal(r, 'd0');
  expect(r).toMatchObject({ hold: 'restart', runId: 'run1' });
  store.noteSeal(r, 'd1');
  const free = { hold: null, runId: 'run2', modeSnap: prep.modeSnap, resendOk: true, pendPrep: null };
  expect(r).toMatchObject(free);
  expect(replayed('q1')).toMatchObject(free);
});

test('a hold stands even when its line is lost', () => {
  const r = putNew();
  home.diskFails = true;
  store.noteHold(r, 'acct', 'строка холда не легла', true);
  expect(r.hold).toBe('acct');
  // The event names the state, which a hold leaves at queued.
  expect(home.events).toEqual(['q1 queued']);
  expect(home.logs[0]).toMatch(/^строка холда не легла \(q1\): /);
});

test('a cleaning debt whose line was lost is written again, or rides along', () => {
  const r = putNew();
  home.diskFails = true;
  store.noteQOrphan(r, true);
  expect(r).toMatchObject({ qOrphan: true });
  home.diskFails = false;
  // Same value as before, yet a line is written: qOrphanDisk, not qOrphan, tells what the journal
  // knows.
  store.noteQOrphan(r, true);
  expect(lines().at(-1)).toMatchObject({ s: 'queued', qOrphan: true });
  // Changes memory alone; the cancel line that follows carries the value to disk.
  store.intendQOrphan(r, false);
  store.transition(r, 'canceled');
  expect(lines().at(-1)).toMatchObject({ s: 'canceled', qOrphan: false });
  const written = lines().length;
  store.noteQOrphan(r, false);
  expect(lines()).toHaveLength(written);
});

test('an acknowledgement outlives a recall and counts on a full disk; the latest of a message is found without its attempt', () => {
  const r = putNew({ text: 'do it' });
  for (const attemptId of ['at1', 'at2']) {
    store.transition(r, 'dispatching', { attemptId });
    // For at2 the accepted move returns false and the record stays in dispatching, but its receipt
    // was noted before the write was tried.
    home.diskFails = attemptId === 'at2';
    store.transition(r, 'accepted');
    home.diskFails = false;
    store.transition(r, 'queued', { reason: 'turnFailed' });
  }
  expect(store.deliveryReceipt('claude', 'c1', 'q1', 'at1')).toMatchObject({ text: 'do it' });
  expect(store.deliveryReceipt('claude', 'c1', 'q1', null)).toMatchObject({ attemptRef: 'at2' });
  expect(store.deliveryReceipt('codex', 'c1', 'q1', null)).toBeNull();
  expect(store.deliveryReceipt('claude', 'c2', 'q1', 'at1')).toBeNull();
});

test('a chat lists what is unsettled in queue order', () => {
  putNew({ qid: 'late', seq: 9 });
  const failed = putNew({ qid: 'failed', seq: 2 });
  const gone = putNew({ qid: 'gone', seq: 3 });
  putNew({ qid: 'other', chatId: 'c2' });
  store.transition(failed, 'failed');
  store.transition(gone, 'canceled');
  // A failed message still waits for a decision and stays listed; a canceled one is settled. Order
  // follows seq, 2 before 9, not the order of the puts.
  expect(store.listChat('claude', 'c1').map((r) => r.qid)).toEqual(['failed', 'late']);
});

test('a replayed line that the states refuse is left out', () => {
  const r = putNew();
  store.transition(r, 'canceled');
  const again = replayed('q1');
  // The refusal covers the whole line, so its time of 9 is not taken over either.
  expect(store.rehydrateLine(again, { t: 'st', at: 9, qid: 'q1', s: 'queued', resendOk: true })).toBe(false);
  expect(again).toMatchObject({ state: 'canceled' });
  expect(again.stateAt).not.toBe(9);
});

test('only the latest 512 request ids are remembered', () => {
  // The 513th id pushes the map past its cap of 512, and r0, the first one inserted, is dropped.
  for (let n = 0; n < 513; n++) store.rebindCrid(`r${n}`, `q${n}`);
  expect([store.hasCrid('r0'), store.hasCrid('r1'), store.hasCrid('r512')]).toEqual([false, true, true]);
});

test('an unknown mark is a mistake of the caller; a record starts twelve ladders', () => {
  const r = putNew();
  // A real field of the record, but one that may change only through a journaled transition.
  expect(() => store.setFlag(r, 'state' as RuntimeFlag, true)).toThrow('state');
  // The count is raised before it is compared, so calls 1 to 12 pass and the 13th, at index 12,
  // exceeds the limit.
  expect(Array.from({ length: 13 }, () => store.spinExceeded(r)).indexOf(true)).toBe(12);
});
