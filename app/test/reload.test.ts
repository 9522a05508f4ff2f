/*
 * Builds an arrangement of four chats in two screens, two of them still answering, and checks that
 * a reload brings back tabs, front windows, answers, running turns and unsent text. The real
 * Claude and Codex programs run against local service doubles that are started before the
 * workspace and closed after it. The small readers below ask the page anew at each call, so the
 * same expectations serve before and after the reload.
 */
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
let services: { close(): void }[];
beforeEach(async () => {
  folder = tempFolder();
  const home = join(folder, 'home');
  const claude = await startClaudeService('Claude says hello.');
  const codex = await startCodexService('Codex says hello.');
  services = [claude, codex];
  installRealClaude(home, claude.url);
  installRealCodex(home, codex.url);
  workspace = await startWorkspace({ home, data: join(folder, 'data'), env: { LANGUAGE: 'en' } });
});
afterEach(async () => {
  await workspace.stop();
  for (const service of services) service.close();
});

const screens = () => workspace.page.locator('.group');
/**
 * Gives one list of titles for each screen, so a tab in the wrong screen fails as well as one in
 * the wrong order.
 */
const tabs = async () =>
  Promise.all((await screens().all()).map((screen) => screen.locator('.t-title').allInnerTexts()));
const inFront = () => workspace.page.locator('.tab.active .t-title').allInnerTexts();
const answers = () => workspace.page.locator('.answer').allTextContents();

/** Opens a further window from the menu of a screen and writes there, with the keyboard alone. */
async function openAndWrite(screen: number, downs: number, text: string): Promise<void> {
  const { page } = workspace;
  await screens().nth(screen).locator('.g-add').press('Enter');
  // Each press goes one entry down in the menu: 0 takes the entry that is chosen at first, 1 the
  // one after it.
  for (let n = 0; n < downs; n += 1) await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await page.keyboard.type(text);
  await page.keyboard.press('Enter');
}

test.skipIf(!realClaudeMayRun() || !realCodexMayRun())(
  'after a reload four windows stand in their two screens again, with their chats and running turns',
  async () => {
    const { page } = workspace;
    await page.locator('.input').fill('first @@slow 9999');
    await page.keyboard.press('Enter');
    await openAndWrite(0, 0, 'second');
    await page.locator('.vt[data-screens="2"]').press('Enter');
    await openAndWrite(1, 1, 'third @@slow 9999');
    await openAndWrite(1, 1, 'fourth');
    // The fourth window is in front after its opening. One step to the left brings the third
    // there, so the front tab is not simply the last one.
    await screens().nth(1).locator('.tab.active').press('ArrowLeft');
    const placed = [['second'], ['first @@slow 9999', 'third @@slow 9999', 'fourth']];
    // The slow turns are still running, so just the beginning of their text can be compared.
    const word = expect.stringMatching(/^word/);
    const shown = ['Claude says hello.', word, word, 'Codex says hello.'];
    await expect.poll(tabs).toEqual(placed);
    await expect.poll(answers).toEqual(shown);
    // A locator searches again at each use, so this one also finds the new input after the reload.
    const unsent = page.locator('.agent-col:not(.is-bg) .input').last();
    await unsent.fill('half a thought');
    await workspace.shot('before-reload');

    await workspace.reload();
    await expect.poll(tabs).toEqual(placed);
    expect(await inFront()).toEqual(['second', 'third @@slow 9999']);
    await expect.poll(answers).toEqual(shown);
    // Exactly the two slow turns count as busy; the finished ones must not start again.
    expect(await page.locator('.agent-col.is-busy').count()).toBe(2);
    expect(await unsent.inputValue()).toBe('half a thought');
    await workspace.shot('after-reload');
  },
);
