/*
 * Registers the channels on a map that stands for the registry and calls the listeners directly,
 * first with a foreign sender and then with the run's own page. One run goes through all steps in
 * order, so the message submitted after the crash hold is the one that is later listed and
 * canceled.
 */
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { setCrashHold } from '../../core/crash-hold.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import { register } from './outbox-channels.ts';
import { openRun, settled } from './testing/outbox-run-fixture.ts';

type Listener = (event: { sender: PageHandle }, ...args: never[]) => unknown;

test('the doors of the queue open only to the own window, and to no new message after a crash', async () => {
  const dir = tempFolder();
  const run = await openRun(dir);
  const doors = new Map<string, Listener>();
  const add = (channel: string, listener: Listener) => void doors.set(channel, listener);
  register(
    { handle: add, on: add, validateSender: ({ sender }) => sender === run.page },
    { listOrphans: () => [] },
  );
  const call = (channel: string, ...args: unknown[]) =>
    doors.get(channel)?.({ sender: run.page }, ...(args as never[]));
  const message = { agent: 'claude', chatId: 'c1', instanceId: 'w1', text: 'hello' };

  const foreign = { send: () => {}, isDestroyed: () => false };
  for (const [channel, listener] of doors) {
    // These two channels return nothing to their caller, so a refusal shows as undefined there and
    // as `ok: false` elsewhere.
    const refused = ['outbox:kick', 'outbox:detach'].includes(channel) ? undefined : { ok: false };
    expect(listener({ sender: foreign }, ...(['m1', message] as never[]))).toEqual(
      refused && expect.objectContaining(refused),
    );
  }
  setCrashHold(true);
  expect(call('outbox:submit', 'm1', message)).toEqual({ ok: false, error: 'crashHold' });
  setCrashHold(false);
  // A busy engine keeps the message queued, so it can still be attached to and canceled below.
  run.engine.isBusy = true;
  expect(call('outbox:submit', 'm1', message)).toMatchObject({ ok: true });
  expect(call('outbox:attach', 'claude', 'c1', 'w1', {})).toMatchObject({
    ok: true,
    records: [{ text: 'hello' }],
  });
  expect(call('outbox:cancelChat', 'claude', 'c1', 'x'.repeat(50))).toEqual({ ok: true });
  // The reason of 50 characters arrives cut to 40.
  expect(run.events.at(-1)).toMatchObject({ rec: { state: 'canceled', reason: 'x'.repeat(40) } });
  // Without a chat id there is nothing to reattach, and only the list is answered.
  expect(call('turns:orphans', 'claude')).toEqual({ ok: true, resumed: { ok: false }, list: [] });
  await settled();
});
