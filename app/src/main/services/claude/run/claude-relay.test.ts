/*
 * Checks which messages may join a running turn and with what reason others are refused. The tests
 * share one engine and one turn, which has shown its first words and then stays silent. What is
 * accepted stays counted, so the refusals come first and must leave nothing behind for the test of
 * the limit.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type Engine, openEngine, says } from '../../../../../test/doubles/claude-engine.ts';
import { installSceneClaude } from '../../../../../test/doubles/claude-program.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';

let home: string;
let engine: Engine;
let turnId: string;

beforeAll(async () => {
  vi.resetModules();
  home = tempFolder();
  installSceneClaude(home, home, [[{ until: 'ask' }, says.text('Working on it. '), { wait: 60_000 }]]);
  engine = await openEngine(home, { isAttachment: (path) => path.startsWith(home) });
  engine.submit('ask');
  await vi.waitFor(() => expect(engine.answer()).toContain('Working'), 60_000);
  turnId = engine.stream()[0]?.id ?? '';
});
afterAll(async () => {
  await engine.close();
});

/**
 * The defaults make a message that is accepted; each case changes only what it is about.
 */
const relay = (fields: object = {}, id = turnId) =>
  engine.engine.relayFromOutbox(id, {
    text: 'more',
    imagePaths: [],
    attemptId: 'a',
    userSource: undefined as never,
    ...fields,
  });
const file = (name: string, bytes: Buffer | string) => {
  writeFileSync(join(home, name), bytes);
  return join(home, name);
};
const PNG = Buffer.concat([Buffer.from([0x89, 0x50, 0x4e, 0x47]), Buffer.alloc(20)]);

test('a message that can’t join as it is waits whole in the queue', () => {
  const good = file('good.png', PNG);
  // Each key is the reason expected for its message; the filter below keeps those answered
  // otherwise.
  const reasons = {
    noTurn: relay({}, 'another'),
    empty: relay({ text: ' ' }),
    tooMany: relay({ imagePaths: Array(11).fill(good) }),
    textTooBig: relay({ text: 'x'.repeat(33_554_433) }),
    imageTooBig: relay({
      imagePaths: [good, file('big.png', Buffer.concat([PNG, Buffer.alloc(10_485_760)]))],
    }),
    // One picture of several that can't be read: nothing is dropped without a word.
    imageUnreadable: relay({ imagePaths: [good, file('zip.png', 'PK and the rest of an archive')] }),
    modeChanged: relay({ modeNow: { mode: 'full', web: true } }),
  };
  expect(Object.entries(reasons).filter(([reason, answer]) => answer.ok || answer.reason !== reason)).toEqual(
    [],
  );
  expect(relay({ imagePaths: ['/etc/passwd.png'] })).toEqual({ ok: false, reason: 'imageUnreadable' });
  expect(relay({ modeNow: { web: false } })).toEqual({ ok: false, reason: 'modeChanged' });
  // Here the policy changes, not the message's own mode. It is put back because the next test uses
  // the same engine.
  engine.perm.claude = 'auto';
  expect(relay()).toEqual({ ok: false, reason: 'modeChanged' });
  engine.perm.claude = 'ask';
});

test('an older word for the same level joins; the thirty-third message of a turn waits', () => {
  expect(relay({ modeNow: { mode: 'mid', web: true } })).toEqual({ ok: true });
  // The message above counts as the first; 31 more make 32, and the next finds no place.
  for (let count = 1; count < 32; count += 1) expect(relay()).toEqual({ ok: true });
  expect(relay()).toEqual({ ok: false, reason: 'tooMany' });
});
