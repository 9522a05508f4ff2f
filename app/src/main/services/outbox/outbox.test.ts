import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openRun, type Run, settled } from './outbox-run.ts';

let dir: string;
let run: Run;
/** Another start of the workspace over the same folder. */
const restart = async () => {
  vi.resetModules();
  run = await openRun(dir);
};
beforeEach(async () => {
  dir = mkdtempSync(join(tmpdir(), 'outbox-'));
  await restart();
});
afterEach(() => rmSync(dir, { recursive: true }));

const answered = (text: string, ...sourceQids: string[]) =>
  expect.objectContaining({ role: 'bot', text, sourceQids });
const asked = (cid: string, text: string) => ({ role: 'user', cid, text });

test('a second message joins the running turn, and one answer covers both', async () => {
  const { outbox, engine, events } = run;
  const first = run.submit('count the files');
  await settled();
  const [turn] = engine.started;
  expect(turn).toMatchObject({ qid: first, text: 'count the files' });
  outbox.turnConfirmed('claude', turn?.appTurnId ?? '', { claudeSessionId: 's1' });

  const second = run.submit('and the folders');
  const [frame] = engine.injected;
  expect(frame).toMatchObject({ text: 'and the folders', userSource: { messageRef: second } });
  outbox.injectAck('claude', turn?.appTurnId ?? '', frame?.attemptId ?? '');
  run.end(turn, { clean: true, answer: '3 and 2', answeredAttempts: [frame?.attemptId ?? ''] });
  await settled();

  expect(run.chat()).toEqual([
    asked(first, 'count the files'),
    asked(second, 'and the folders'),
    answered('3 and 2', first, second),
  ]);
  expect(run.shown()).toEqual([]);
  expect(engine.started).toHaveLength(1);
  expect(run.chatStore.getChatMeta('claude', 'c1')?.sessionId).toBe('s1');
  expect(events.map(({ rev }) => rev)).toEqual(events.map((_, index) => index + 1));
});
