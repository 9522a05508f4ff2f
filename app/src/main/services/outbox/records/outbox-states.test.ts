/*
 * Checks the table of allowed moves and the journal line written for a move. The first test runs
 * the states through canTransition; the second gives buildStLine a record's debt flags and a
 * move's extras, then compares the whole line, so an extra field with a value fails it too.
 */
import { expect, test } from 'vitest';
import type { OutboxState } from '../outbox-types.ts';
import { buildStLine, canTransition } from './outbox-states.ts';

const STATES: OutboxState[] = [
  'queued',
  'dispatching',
  'sent',
  'accepted',
  'completed',
  'canceled',
  'failed',
  'needs_decision',
];

test('the roads that would lose or repeat a message are closed', () => {
  for (const state of STATES) {
    expect(canTransition(state, state), `${state} to itself`).toBe(false);
    expect(canTransition('completed', state)).toBe(false);
    expect(canTransition('canceled', state)).toBe(false);
  }
  // A message that was sent has to pass through accepted before it can complete.
  expect(STATES.filter((state) => canTransition(state, 'completed'))).toEqual(['accepted']);
  expect(STATES.filter((state) => canTransition(state, 'dispatching'))).toEqual(['queued']);
  // Plain objects inherit a member of this name, so a lookup without the own-key check would find
  // a function where a list is expected.
  expect(canTransition('constructor', 'queued')).toBe(false);
});

test.each([
  ['nothing named', {}, {}, {}],
  ['a reason is cleared', {}, { reason: null }, { reason: null }],
  ['an empty attempt is left out', {}, { attemptId: '' }, {}],
  ['an approval is used up', {}, { resendOk: false }, { resendOk: false }],
  ['an unwritten debt rides along', { qOrphan: true, qOrphanDisk: false }, {}, { qOrphan: true }],
  ['a written debt does not', { qOrphan: true, qOrphanDisk: true }, {}, {}],
  ['a named debt wins', { qOrphan: true, qOrphanDisk: true }, { qOrphan: false }, { qOrphan: false }],
])('transition line: %s', (_, debt, extra, fields) => {
  expect(buildStLine({ qid: 'q1', ...debt }, 'queued', extra, 5)).toEqual({
    t: 'st',
    at: 5,
    qid: 'q1',
    s: 'queued',
    ...fields,
  });
});
