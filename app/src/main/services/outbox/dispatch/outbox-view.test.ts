/*
 * Checks how the view module numbers events, finds the column that shows a chat and marks records
 * of another run. The module holds its state in module-level variables, so the setup resets it
 * before each test and installs observers that collect plain events in `seen` and one list of rows
 * per watcher change in `rows`.
 */
import { beforeEach, expect, test } from 'vitest';
import type { NumberedOutboxEvent, OutboxEvent } from '../../../../shared/outbox-events.ts';
import { newRecord } from '../testing/outbox-fixture.ts';
import * as view from './outbox-view.ts';

const empty: OutboxEvent = { kind: 'turnEmpty', agent: 'claude', chatId: 'c1', appTurnId: 't1' };
let seen: OutboxEvent[];
let rows: string[][];

beforeEach(() => {
  [seen, rows] = [[], []];
  view.reset();
  view.init({
    runId: 'run1',
    attView: () => [],
    onEvent: (event) => seen.push(event),
    onWatchersChanged: (all) => rows.push(all.map((row) => `${row.instanceId}:${row.chatId}`)),
  });
});

test('every event counts, also those no window got', () => {
  const got: NumberedOutboxEvent[] = [];
  view.sendEvt(empty);
  view.subscribe({
    isDestroyed: () => false,
    send: () => {
      throw new Error('reloading');
    },
  });
  view.sendEvt(empty);
  view.subscribe({ isDestroyed: () => false, send: (_, event) => got.push(event as NumberedOutboxEvent) });
  view.sendEvt(empty);
  // This `send` would add an entry with rev 0, so the check of `got` also proves that a destroyed
  // window is not written to.
  view.subscribe({ isDestroyed: () => true, send: () => got.push({ rev: 0, ...empty }) });
  view.sendEvt(empty);
  // Event 1 had no page, event 2 met a page that threw and event 4 a destroyed one, so only number
  // 3 arrives.
  expect([view.rev(), view.windowAlive()]).toEqual([4, false]);
  expect(got).toEqual([{ rev: 3, ...empty }]);
  expect(seen).toEqual([empty, empty, empty, empty]);
});

test('a chat is found in the column that is asked for, else in the first that shows it', () => {
  const c1 = { agent: 'claude', chatId: 'c1', modeNow: {} };
  view.watch('w1', c1);
  view.watch('w2', c1);
  expect(view.watcherOf('claude', 'c1', 'w2')?.instanceId).toBe('w2');
  expect(view.watcherOf('claude', 'c1', 'w9')?.instanceId).toBe('w1');
  expect(view.watcherOf('codex', 'c1')).toBeNull();
  view.watch('w1', { ...c1, chatId: 'c2' });
  // Detaching an unknown column removes nothing, but the rows are still reported.
  view.detach('w9');
  expect(rows.at(-1)).toEqual(['w1:c2', 'w2:c1']);
  view.orphanAll();
  expect(view.watcherOf('claude', 'c1')).toBeNull();
});

test('a message of an earlier run is marked as such', () => {
  expect(view.recView(newRecord({ crid: 'r1' }))).toMatchObject({
    crid: 'r1',
    instanceId: 'w1',
    restart: false,
  });
  expect(view.recView(newRecord({ runId: 'run0' })).restart).toBe(true);
});
