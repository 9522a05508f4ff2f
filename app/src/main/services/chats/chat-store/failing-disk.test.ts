/*
 * Plays seeded random sequences of chat changes on a disk that fails at random, and after each
 * step compares the store with a model kept in memory. The model, told, is updated only once a
 * change has succeeded, so the list and the loaded messages must match it exactly. Failures are
 * switched on just around the first try of a change; restarts, torn lines and the checks run on a
 * working disk.
 */
import fs, { appendFileSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { afterAll, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { ChatWrite } from '../../../../shared/channels/chats.ts';
import type { ChatMessage } from '../../../../shared/chat-records.ts';
import { openStore } from '../testing/chat-store-fixture.ts';
import * as chats from './index.ts';

// The disk refuses calls as the dice say, some with half of the bytes written. Each seed is one story.

const CALLS = ['openSync', 'writeSync', 'fsyncSync', 'ftruncateSync', 'renameSync'] as const;
const real = CALLS.map((name) => [name, fs[name]] as const);
let roll = () => 0;
let isFailing = false;
for (const [name, refusable] of real) {
  const call = refusable as (...args: unknown[]) => unknown;
  Reflect.set(fs, name, (...args: unknown[]) => {
    if (!isFailing || roll() > 0.15) return call(...args);
    // The length is cut to 1, so a refused write of a buffer still leaves one byte behind.
    if (name === 'writeSync') call(args[0], args[1], args[2], 1);
    throw new Error(`EIO ${name}`);
  });
}
// Carries the replaced functions over to named imports of node:fs, which would otherwise keep
// calling the real ones.
syncBuiltinESMExports();
vi.spyOn(console, 'warn').mockImplementation(() => {});
afterAll(() => {
  Object.assign(fs, Object.fromEntries(real));
  syncBuiltinESMExports();
});

function dice(seed: number): () => number {
  let state = seed;
  return () => {
    // The product stays below 2 ** 53, so the arithmetic is exact and a seed replays the same
    // story. Seed 1 first gives 1015568748 / 2 ** 32, about 0.236.
    state = (state * 1_664_525 + 1_013_904_223) % 2 ** 32;
    return state / 2 ** 32;
  };
}

test.each([1, 2, 3, 13])('story %i: what was confirmed is there, once', async (seed) => {
  roll = dice(seed);
  const store = openStore({ data: tempFolder() });
  const told = new Map<string, ChatMessage[]>();
  const story: string[] = [];
  /** A refused change is made again when the disk is well. */
  const change = (what: string, make: () => ChatWrite) => {
    story.push(what);
    isFailing = roll() < 0.4;
    const { ok } = make();
    isFailing = false;
    // The refused try may already have reached the journal, so this repeat must succeed without
    // adding the message twice.
    if (!ok) expect(make(), story.join('\n')).toMatchObject({ ok: true });
  };
  for (let n = 0; n < 80; n++) {
    const id = `c${Math.floor(roll() * 3)}`;
    const messages = told.get(id) ?? [];
    const last = messages.at(-1);
    const what = roll();
    // A chat without messages can only be appended to, so the branches below that use last have
    // one.
    if (what < 0.6 || !last) {
      const message = { role: 'user', cid: `m${n}`, text: `text ${n}` };
      change(`${id}: ${message.cid}`, () => chats.appendMessage('claude', id, message));
      told.set(id, [...messages, message]);
    } else if (what < 0.75) {
      change(`${id}: comment`, () =>
        chats.patchMessage('claude', id, { cid: last.cid ?? '' }, { comment: `${n}` }),
      );
      told.set(id, [...messages.slice(0, -1), { ...last, comment: `${n}` }]);
    } else if (what < 0.8) {
      change(`${id}: only its last message`, () => chats.replaceChat('claude', id, [last]));
      told.set(id, [last]);
    } else if (what < 0.85) {
      change(`${id}: deleted`, () => chats.deleteChat('claude', id));
      told.delete(id);
    } else if (what < 0.95) store.restart();
    else appendFileSync(store.path('claude', `${id}.jsonl`), '{"role":"us');

    const list = chats.listChats('claude');
    const counts = list.ok && list.chats.map((chat) => [chat.id, chat.count]).sort();
    // Both sides are sorted because the list comes in order of time, the model in order of
    // insertion.
    const wanted = [...told].map(([chatId, { length }]) => [chatId, length]).sort();
    expect(counts, story.join('\n')).toEqual(wanted);
    for (const [chatId, wantedMessages] of told)
      expect(await chats.loadChat('claude', chatId), story.join('\n')).toMatchObject({
        messages: wantedMessages,
      });
  }
});
