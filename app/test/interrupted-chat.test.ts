/*
 * Runs a workspace against a local double of the Claude service and interrupts it while an answer
 * is still being written, once by reloading the page and otherwise by ending the whole workspace.
 * Each test asks a slow question and waits for a sign that the answer is under way, words on the
 * page or a draft on disk, before it interrupts. What the page shows afterwards, and in the second
 * test the chat's journal too, must hold the question and its answer without loss or repetition.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { installRealClaude, realClaudeMayRun } from './doubles/claude-program.ts';
import { type ClaudeService, startClaudeService } from './doubles/claude-service.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace, type Workspace } from './workspace.ts';

let folder: string;
let service: ClaudeService;
/**
 * Undefined while there is nothing for the cleanup to stop: before the first start, and after a
 * test has stopped its last workspace itself.
 */
let workspace: Workspace | undefined;
beforeEach(async () => {
  folder = tempFolder();
  service = await startClaudeService();
});
afterEach(async () => {
  await workspace?.stop();
  service.close();
});

/**
 * The number is also the count of words that the reload test expects in the finished answer, so
 * the two change together.
 */
const QUESTION = 'why @@slow 5000';
/** Types a question whose answer takes its time. */
async function askSlowly({ page }: Workspace): Promise<void> {
  const input = page.locator('.agent-col[data-agent="claude"] textarea');
  await input.fill(QUESTION);
  await input.press('Enter');
}

test.skipIf(!realClaudeMayRun())(
  'a reloaded page shows the running turn from its start, and its answer once',
  async () => {
    workspace = await startWorkspace({ home: join(folder, 'home'), data: join(folder, 'data') });
    const { page } = workspace;
    installRealClaude(join(folder, 'home'), service.url);
    const answer = page.locator('.bubble-row.bot');
    await askSlowly(workspace);
    await expect.poll(() => answer.textContent()).toContain('word word');
    await workspace.reload();
    await expect.poll(() => answer.textContent()).toContain('word word');
    // Only now may the answer finish. Hurried before the words are back, the turn could end during
    // the reload, and the page would merely show a finished answer.
    service.hurry();
    // The exact count catches both failures: a lost beginning gives fewer than 5000, a part shown
    // twice gives more.
    await expect.poll(async () => (await answer.textContent())?.match(/word/g)?.length).toBe(5000);
    expect(await answer.count()).toBe(1);
  },
);

test.skipIf(!realClaudeMayRun()).each([
  ['killed', 'kill9'],
  ['quit', 'stop'],
] as const)(
  '%s in the middle of an answer, the workspace starts again with the question once and the answer cut',
  async (_how, end) => {
    const places = { home: join(folder, 'home'), data: join(folder, 'data') };
    const drafts = join(places.data, 'outbox', 'drafts');
    workspace = await startWorkspace(places);
    installRealClaude(places.home, service.url);
    await askSlowly(workspace);
    // The poll sees false until the folder exists, so the directory is not read too early.
    await expect.poll(() => existsSync(drafts) && readdirSync(drafts).length).toBe(1);
    await workspace.page.locator('.agent-col .input').fill('and then');
    // A kill leaves no time for a late save, so the unsent words must be stored before the end.
    await expect
      .poll(() => workspace?.page.evaluate(() => localStorage.getItem('composer:unsent')))
      .toContain('and then');
    await workspace[end]();

    // The second start shows that recovering the chat is not repeated: the journal must still hold
    // exactly two messages.
    for (const start of ['first', 'second']) {
      workspace = await startWorkspace(places);
      const rows = workspace.page.locator('.chat-row');
      // Wherever the person goes from here, the list says that this chat waits for them.
      await rows.first().locator('.dot').waitFor();
      await rows.first().click();
      await expect.poll(() => rows.count()).toBe(1);
      const chats = join(places.data, 'chats', 'claude');
      const journal = readdirSync(chats).find((name) => name.endsWith('.jsonl')) ?? '';
      const messages = readFileSync(join(chats, journal), 'utf8')
        .split('\n')
        .filter((line) => line.includes('"role"'))
        .map((line) => JSON.parse(line));
      expect(messages).toMatchObject([
        { role: 'user', text: QUESTION },
        { role: 'bot', text: expect.stringContaining('word'), cut: 'died', sourceQids: [messages[0].cid] },
      ]);
      // The offer to go on stands at the answer's end, where the person has read to.
      const offer = workspace.page.locator('.bubble-row.bot').getByRole('button', { name: 'Continue' });
      await offer.waitFor();
      expect(await workspace.page.locator('.bubble-row.user').count()).toBe(1);
      // The words that were begun below it stand there again, and not in a chat of their own.
      expect(await workspace.page.locator('.agent-col .input').inputValue()).toBe('and then');
      await workspace.shot(`killed-${start}`);
      await workspace.stop();
    }
    workspace = undefined;
  },
);
