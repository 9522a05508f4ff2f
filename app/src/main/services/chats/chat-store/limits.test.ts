import { statSync, truncateSync, writeFileSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { openStore } from '../testing/chat-store-fixture.ts';
import * as chats from './index.ts';

// A chat of the real size would be read for seconds, each time.
const CHAT_BYTES_MAX = vi.hoisted(() => 1_000_000);
vi.mock('./limits.ts', async (load) => ({
  ...(await load<typeof import('./limits.ts')>()),
  withinChatBytes: (bytes: number) => bytes <= CHAT_BYTES_MAX,
}));

const question = { role: 'user', cid: 'a', text: 'a' };

test('a chat is filled to its last byte and never beyond', () => {
  const store = openStore({ data: tempFolder() });
  // A torn tail of zeros: the line feed that heals it counts as well.
  const journal = store.path('claude', 'long.jsonl');
  chats.appendMessage('claude', 'other', question);
  const lines = [JSON.stringify({ __meta: {} }), JSON.stringify(question)];
  const room = lines.join('\n').length + 2;
  for (const [size, outcome] of [
    [CHAT_BYTES_MAX - room + 1, { ok: false, error: 'чат слишком большой' }],
    [CHAT_BYTES_MAX - room, { ok: true }],
  ] as const) {
    writeFileSync(journal, '');
    truncateSync(journal, size);
    expect(chats.appendMessage('claude', 'long', question)).toEqual(outcome);
  }
  expect(statSync(journal).size).toBe(CHAT_BYTES_MAX);
});
