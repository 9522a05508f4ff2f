import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { installRealClaude, realClaudeMayRun } from './doubles/claude-program.ts';
import { type ClaudeService, startClaudeService } from './doubles/claude-service.ts';
import { installRealCodex, logInToCodex, realCodexMayRun } from './doubles/codex-program.ts';
import { type CodexService, startCodexService } from './doubles/codex-service.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace, type Workspace } from './workspace.ts';

let folder: string;
let services: [ClaudeService, CodexService];
let workspace: Workspace;
/**
 * Uses the same home and data folders at each call, so a second call within one test is a restart
 * that finds the saved chats. English is set because the tests match words such as "Stopped".
 */
const start = async () => {
  const places = { home: join(folder, 'home'), data: join(folder, 'data') };
  workspace = await startWorkspace({ ...places, env: { LANGUAGE: 'en' } });
};
beforeEach(async () => {
  folder = tempFolder();
  services = [await startClaudeService('Claude says hello.'), await startCodexService('Codex says hello.')];
  const home = join(folder, 'home');
  installRealClaude(home, services[0].url);
  installRealCodex(home, services[1].url);
  logInToCodex(join(folder, 'data'));
  await start();
});
afterEach(async () => {
  await workspace.stop();
  for (const service of services) service.close();
});

const HELLO = 'Codex says hello.';
const col = (agent: string) => workspace.page.locator(`.agent-col[data-agent="${agent}"]`);
/**
 * Returns once Enter is pressed, without waiting for an answer. That lets a test have a Claude
 * answer running while it writes to Codex.
 */
async function say(agent: string, text: string): Promise<void> {
  await workspace.page.locator(`.agent-toggle[data-agent="${agent}"]`).click();
  await col(agent).locator('.input').fill(text);
  await workspace.page.keyboard.press('Enter');
}
const answers = (agent: string) => col(agent).locator('.answer').allTextContents();
/**
 * Gives null, not an empty list, when no answer is saved, and a length check on null fails.
 */
const answersOnDisk = (chatId: string) =>
  readFileSync(join(folder, 'data/chats/codex', `${chatId}.jsonl`), 'utf8').match(/"role":"bot"/g);

test.skipIf(!realClaudeMayRun() || !realCodexMayRun())(
  'a Codex window beside a Claude window: both answer, one is stopped, and a reload loses nothing',
  async () => {
    await say('claude', 'take your time @@slow 9999');
    await say('codex', 'say hello');
    await expect.poll(() => answers('codex')).toEqual(['Codex says hello.']);
    await expect.poll(() => answers('claude')).toEqual([expect.stringContaining('word')]);

    // GPT by subscription shares the server; its chat is the window's own.
    await say('gpt', 'say hello');
    await expect.poll(() => answers('gpt')).toEqual(['Codex says hello.']);

    await say('codex', 'write much @@slow 9999');
    await expect.poll(() => answers('codex')).toEqual([HELLO, expect.stringContaining('word')]);
    // Two clicks reach the button, yet the list must stay at two answers and the second must end
    // in a single "Stopped".
    await col('codex').locator('.send').dblclick();
    await expect.poll(() => answers('codex')).toEqual([HELLO, expect.stringMatching(/(word|end\.)Stopped$/)]);
    // The cursor is there for what the person wants instead.
    await workspace.page.keyboard.type('Rather not');
    expect(await col('codex').locator('.input').inputValue()).toBe('Rather not');

    await say('codex', 'once more @@slow 9999');
    await expect.poll(() => answers('codex')).toHaveLength(3);
    await workspace.reload();
    // The same words went to Codex and to GPT, so the text alone could match two rows; the icon
    // picks the Codex one.
    const row = workspace.page
      .locator('.chat-row', { hasText: 'say hello' })
      .filter({ has: workspace.page.locator('[href="#codex"]') });
    await row.click();
    await expect
      .poll(() => answers('codex'))
      .toEqual([HELLO, expect.anything(), expect.stringContaining('word')]);
    expect(await col('codex').locator('.thinking-line').innerText()).toContain('Codex is working');
    // The answer must still be running after the reload, so it is hurried only once the working
    // line has been seen.
    services[1].hurry();
    await expect.poll(() => col('codex').locator('.answer-foot').count()).toBe(3);
    expect(answersOnDisk((await row.getAttribute('data-chat-id')) ?? '')).toHaveLength(3);
  },
);

test.skipIf(!realCodexMayRun())(
  'closed in the middle of an answer, Codex loses no word that was shown',
  async () => {
    await say('codex', 'write much @@slow');
    await expect.poll(() => answers('codex')).toEqual([expect.stringContaining('word word word word')]);
    // Taken before the stop: the restarted page may show more than this text, but not less.
    const [shown = ''] = await answers('codex');
    await workspace.stop();
    await start();
    await workspace.page.locator('.chat-row').click();
    await expect.poll(() => answers('codex')).toEqual([expect.stringContaining(shown.trim())]);
  },
);
