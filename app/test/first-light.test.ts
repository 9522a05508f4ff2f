import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { installRealClaude, realClaudeMayRun } from './doubles/claude-program.ts';
import { type ClaudeService, startClaudeService } from './doubles/claude-service.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace, type Workspace } from './workspace.ts';

let folder: string;
let service: ClaudeService;
let workspace: Workspace | undefined;
beforeEach(async () => {
  folder = tempFolder();
  service = await startClaudeService();
});
afterEach(async () => {
  await workspace?.stop();
  service.close();
});

const payload = (text: string) => ({
  agent: 'claude',
  chatId: 'chat-1',
  instanceId: 'claude-1',
  text,
  settings: { model: 'claude-sonnet-4-5', mode: 'folder', web: true },
});

test.skipIf(!realClaudeMayRun())(
  'a message through the bridge is answered by the real program, once',
  async () => {
    const home = join(folder, 'home');
    const data = join(folder, 'data');
    workspace = await startWorkspace({ home, data });
    installRealClaude(home, service.url);
    const events = await workspace.page.evaluate(async (message) => {
      const seen: { type: string; text?: string }[] = [];
      const over = new Promise<void>((resolve) => {
        window.sundrel.onClaudeStream((event) => {
          seen.push(event);
          if (event.type === 'done' || event.type === 'error') resolve();
        });
      });
      await window.sundrel.outboxAttach('claude', 'chat-1', 'claude-1', { mode: 'folder', web: true });
      const sent = await window.sundrel.submitMessage('request-0123456789', message as never);
      if (!sent.ok) return [{ type: 'refused', text: JSON.stringify(sent) }];
      await over;
      return seen;
    }, payload('say hello'));
    expect(events.filter(({ type }) => type === 'done' || type === 'error')).toMatchObject([
      { type: 'done' },
    ]);
    expect(events.map(({ type, text }) => (type === 'delta' ? text : '')).join('')).toBe(
      'Hello from the double.',
    );
    const journal = join(data, 'chats', 'claude', 'chat-1.jsonl');
    await expect
      .poll(() =>
        readFileSync(journal, 'utf8')
          .split('\n')
          .filter((line) => line.includes('"bot"')),
      )
      .toHaveLength(1);
    // The data folder itself may be one that the person has made, open to every user of the machine.
    const open = readdirSync(data).filter((name) => statSync(join(data, name)).mode & 0o077);
    expect(open).toEqual([]);
  },
);

test.skipIf(!realClaudeMayRun())('a second message is answered in the turn that is running', async () => {
  const home = join(folder, 'home');
  workspace = await startWorkspace({ home, data: join(folder, 'data') });
  installRealClaude(home, service.url);
  const ends = await workspace.page.evaluate(
    async ([first, second]) => {
      const seen: string[] = [];
      const { sundrel } = window;
      const over = new Promise<string[]>((resolve) => {
        sundrel.onClaudeStream((event) => {
          if (event.type === 'delta' && seen.length === 0)
            void sundrel.submitMessage('request-2222222222', second as never);
          seen.push(event.type);
          if (event.type === 'done' || event.type === 'error') resolve(seen);
        });
      });
      await sundrel.outboxAttach('claude', 'chat-1', 'claude-1', { mode: 'folder', web: true });
      await sundrel.submitMessage('request-1111111111', first as never);
      return over;
    },
    [payload('@@slow 400'), payload('say hello')],
  );
  expect(ends).toContain('relay');
  const journal = join(folder, 'data/chats/claude/chat-1.jsonl');
  const lines = () =>
    readFileSync(journal, 'utf8')
      .split('\n')
      .filter(Boolean)
      .map((line) => JSON.parse(line));
  await expect
    .poll(() => lines().filter(({ role }) => role === 'bot'))
    .toMatchObject([
      {
        text: expect.stringMatching(/word.*Hello from the double\.$/s),
        sourceQids: [expect.any(String), expect.any(String)],
      },
    ]);
});
