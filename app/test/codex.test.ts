/*
 * Sends one message to Claude and one to Codex at the same moment and checks that each saves its
 * own answer. The messages go through the page's bridge, not the composer, and the answers are
 * read from the chat files on disk. Services come first, because the installed programs need their
 * addresses, and the workspace starts last.
 */
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { installRealClaude, realClaudeMayRun } from './doubles/claude-program.ts';
import { startClaudeService } from './doubles/claude-service.ts';
import { installRealCodex, realCodexMayRun } from './doubles/codex-program.ts';
import { startCodexService } from './doubles/codex-service.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace, type Workspace } from './workspace.ts';

let folder: string;
let workspace: Workspace;
/**
 * Emptied by the splice after each test, so no service is closed twice.
 */
const services: { close(): void }[] = [];

beforeEach(async () => {
  folder = tempFolder();
  const home = join(folder, 'home');
  mkdirSync(home, { recursive: true });
  const claude = await startClaudeService('Claude answers.');
  const codex = await startCodexService('Codex answers.');
  services.push(claude, codex);
  installRealClaude(home, claude.url);
  installRealCodex(home, codex.url);
  workspace = await startWorkspace({ home, data: join(folder, 'data') });
});
afterEach(async () => {
  await workspace.stop();
  for (const service of services.splice(0)) service.close();
});

/**
 * Both chats are named chat-1 and differ only by the agent's folder. Lines are filtered before
 * they are parsed, so the empty piece after the last line break never reaches JSON.parse.
 */
const answerOf = (agent: string) => {
  const lines = readFileSync(join(folder, 'data/chats', agent, 'chat-1.jsonl'), 'utf8').split('\n');
  return lines.filter((line) => line.includes('"bot"')).map((line) => JSON.parse(line).text);
};

test.skipIf(!realClaudeMayRun() || !realCodexMayRun())('Claude and Codex answer at once', async () => {
  // This function runs inside the page and can't see the variables of the test, so it builds what
  // it needs itself.
  const sent = await workspace.page.evaluate(async () => {
    const send = async (agent: 'claude' | 'codex') => {
      const instanceId = `${agent}-1`;
      await window.sundrel.outboxAttach(agent, 'chat-1', instanceId, { mode: 'folder', sandbox: 'folder' });
      const settings = { mode: 'folder', sandbox: 'folder', web: true };
      const message = { agent, chatId: 'chat-1', instanceId, text: 'say hello', settings };
      return window.sundrel.submitMessage(`request-0123456789-${agent}`, message);
    };
    // Both sends start before either is awaited; within each, attaching comes before submitting.
    return Promise.all([send('claude'), send('codex')]);
  });
  expect(sent).toMatchObject([{ ok: true }, { ok: true }]);
  await expect
    .poll(() => [answerOf('claude'), answerOf('codex')])
    .toEqual([['Claude answers.'], ['Codex answers.']]);
});
