/*
 * Plays one long story of a person with two projects, using the real Claude and Codex programs
 * against doubles of their services. Folders are dropped in, chats are started, branched, linked,
 * renamed, moved, archived and deleted, and a restart then shows what has lasted. The helpers
 * reach the page through one shared variable, which start() replaces, so they work on both sides
 * of the restart. Each stage builds on the projects and chats the one before has left, so their
 * order can't change.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { writeTree } from '../src/main/services/evidence/project/testing/project-folder.ts';
import { installRealClaude, realClaudeMayRun } from './doubles/claude-program.ts';
import { startClaudeService } from './doubles/claude-service.ts';
import { installRealCodex, logInToCodex, realCodexMayRun } from './doubles/codex-program.ts';
import { startCodexService } from './doubles/codex-service.ts';
import { dropFiles } from './dropped-files.ts';
import { tempFolder } from './temp-folder.ts';
import { hearToast } from './toasts.ts';
import { startWorkspace, type Workspace } from './workspace.ts';

const folder = tempFolder();
const [home, data, tools, shop, course] = ['home', 'data', 'tools', 'shop', 'course'].map((name) =>
  join(folder, name),
) as [string, string, string, string, string];
let workspace: Workspace;

/**
 * Reads the workspace at each call. A locator kept from before the restart would still belong to
 * the stopped one.
 */
const at = (selector: string, hasText = '') => workspace.page.locator(selector, { hasText });
const col = (agent: string) => at(`.agent-col[data-agent="${agent}"]`);
const press = (key: string) => workspace.page.keyboard.press(key);
const chatsUnder = (title: string) => at('.proj', title).locator('.chat-title').allTextContents();
const treeRows = () => at('.folders-section:visible .tree-name:visible').allTextContents();

/**
 * Called twice with the same home and data, so the second start finds what the first has left.
 */
async function start(): Promise<void> {
  workspace = await startWorkspace({
    home,
    data,
    env: { LANGUAGE: 'en', PATH: `${tools}:${process.env.PATH}` },
  });
}

/** As the system does it: the page learns where the dropped folder lies. */
async function dropOnDrawer(path: string): Promise<void> {
  await dropFiles(workspace.page, { x: 100, y: 400 }, path);
  await at('.proj-ed').waitFor();
}

/** By keyboard alone: from a row to its nth button, and down the menu to the entry. */
async function choose(row: Locator, entry: string, tabs = 1): Promise<void> {
  await row.focus();
  for (let step = 0; step < tabs; step++) await press('Tab');
  await press('Enter');
  const entries = await at('.menu-pop .menu-row').allTextContents();
  // Without this check a missing entry would have index -1, no arrow would be pressed, and Enter
  // would choose whatever is first. An entry at index 2 takes two presses.
  expect(entries).toContain(entry);
  for (let step = 0; step < entries.indexOf(entry); step++) await press('ArrowDown');
  await press('Enter');
}

async function say(agent: string, text: string, answers: number): Promise<void> {
  await col(agent).locator('.input').fill(text);
  await press('Enter');
  // Waits for the total of finished answers in the column, not for the number of new ones. A
  // branch that starts with one answer therefore needs 2 after its first question.
  await expect.poll(() => col(agent).locator('.answer-foot').count(), { timeout: 240_000 }).toBe(answers);
}

async function shots(name: string): Promise<void> {
  for (const theme of ['light', 'dark']) {
    await at('html').evaluate((root, value) => root.setAttribute('data-theme', value), theme);
    // Stops transitions that the change of theme may have set off, so no picture is taken halfway
    // through one.
    await workspace.page.evaluate(() =>
      Promise.allSettled(document.getAnimations().map((each) => each.cancel())),
    );
    await workspace.shot(`${name}-${theme}`);
  }
}

async function addProjects(): Promise<void> {
  await dropOnDrawer(course);
  await press('Enter');
  await dropOnDrawer(shop);
  // The tags belong to the name. The list must show them as plain letters, or the comparison below
  // fails.
  await workspace.page.keyboard.type('Pottery <b>shop</b>');
  await at('.proj-ed-mark').click();
  await at('.icon-cell[data-color="blue"]').click();
  await shots('project-editor');
  await at('.icon-picker input').fill('orders');
  // A click needs exactly one match, so this also checks that the search leaves a single icon.
  await at('.icon-grid .icon-cell').click();
  await press('Escape');
  await at('.proj-ed .primary').click();
  expect(await at('.proj-name').allTextContents()).toEqual(['Pottery <b>shop</b>', 'course']);

  await at('.proj-name', 'Pottery').press('Enter');
  await at('.tree-row', 'site').press('Enter');
  await expect.poll(treeRows).toEqual(['site', 'index.html', 'README.md']);
  // The folder is watched a moment after it was switched on.
  const afterChange = () => {
    writeFileSync(join(shop, 'logo.svg'), '');
    return treeRows();
  };
  // Folders come first, then files without regard to case: by plain character codes README.md
  // would stand before index.html.
  await expect.poll(afterChange, { interval: 500 }).toEqual(['site', 'index.html', 'logo.svg', 'README.md']);
}

async function sortChats(): Promise<void> {
  await choose(at('.chat-row', 'Branch'), 'Rename');
  await workspace.page.keyboard.type('  Only   the first ');
  await press('Enter');
  await at('.chat-row', 'Only the first').dragTo(at('.proj', 'course'));
  // The name was typed with spaces at both ends and three in the middle. This exact comparison
  // shows them tidied; the text filter above would overlook extra spaces.
  await expect.poll(() => chatsUnder('course')).toEqual(['Only the first']);

  await choose(at('.chat-row', 'apricot'), 'Archive');
  await hearToast(workspace.page, 'The search still finds');
  await expect.poll(() => chatsUnder('Pottery')).toEqual([expect.stringContaining('Go on from there')]);
  // The word stands in a message, not in the title, and in small letters there, so the search must
  // look inside archived chats and ignore case.
  await at('#chat-search').fill('WALNUT');
  await choose(at('#found-chats .chat-row.archived'), 'Export to a file…');
  await hearToast(workspace.page, 'The chat was exported');
  // The s flag lets the dots run across lines, so question, answer and next question must come in
  // this order.
  expect(readFileSync(join(folder, 'chat.md'), 'utf8')).toMatch(/apricot.*Noted.*walnut/s);
  await choose(at('#found-chats .chat-row.archived'), 'Delete');
  await press('Tab');
  await press('Enter');
  await expect.poll(() => at('#found-chats .archived').count()).toBe(0);
  await at('#chat-search').press('Escape');
}

test.skipIf(!realClaudeMayRun() || !realCodexMayRun())(
  'a dropped folder becomes a project, whose chats are branched, linked, moved and found again after a restart',
  async () => {
    for (const each of [tools, course]) mkdirSync(each);
    writeTree(shop, { 'README.md': 'Shop', 'site/index.html': '<p>Shop</p>' });
    // The person's answer to the system's save dialog.
    writeFileSync(join(tools, 'zenity'), `#!/bin/sh\necho '${join(folder, 'chat.md')}'\n`, { mode: 0o755 });
    const claude = await startClaudeService('Noted.');
    const codex = await startCodexService('Read.');
    // The programs are set up with the addresses of the doubles, so the services have to be
    // running first.
    installRealClaude(home, claude.url);
    installRealCodex(home, codex.url);
    logInToCodex(data);
    await start();
    // The variable is read when the test ends, so this stops the second workspace. The first is
    // stopped in the story itself.
    onTestFinished(async () => {
      await workspace.stop();
      for (const service of [claude, codex]) service.close();
    });
    await addProjects();

    await choose(at('.proj-name', 'Pottery'), 'Claude', 2);
    await say('claude', 'Remember apricot', 1);
    await say('claude', 'Remember walnut', 2);
    // The first such button belongs to the answer about apricot, so the branch ends before walnut
    // was mentioned.
    await col('claude').getByRole('button', { name: 'Go on from here in a new chat' }).first().press('Enter');
    await hearToast(workspace.page, 'Branch created');
    await say('claude', 'Which words?', 2);
    // Only requests with the new question count, as the original chat's own requests do contain
    // walnut.
    const asked = JSON.stringify(
      claude.requests.filter((each) => JSON.stringify(each).includes('Which words?')),
    );
    expect([asked.includes('apricot'), asked.includes('walnut')]).toEqual([true, false]);
    expect(await chatsUnder('Pottery')).toEqual(['Branch: Remember apricot', 'Remember apricot']);

    // The branch is listed above its origin, so the last row is the original chat. Codex is never
    // told walnut directly; it can only get the word through the link.
    const id = await at('.chat-row').last().getAttribute('data-chat-id');
    await at('.agent-toggle[data-agent="codex"]').click();
    await say('codex', `Go on from there varnolt://chat/claude/${id}`, 1);
    expect(JSON.stringify(codex.requests)).toContain('Remember walnut');
    await at('.acct-line').press('Enter');
    for (const key of ['ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowRight']) await press(key);
    expect(await at(':focus').innerText()).toBe('Русский');
    await shots('drawers');
    await press('Escape');

    await sortChats();
    // Kept for the comparison after the restart. By now it holds just the chat with Codex.
    const inShop = await chatsUnder('Pottery');
    await workspace.stop();
    // With another login that chat is not listed, so a single row is left, the one under course.
    // It returns when the first login does, although the shop's folder is still gone.
    logInToCodex(data, 'somebody-else');
    rmSync(shop, { recursive: true });
    // As the browser does on a full disk.
    rmSync(join(data, 'browser/Default/Local Storage'), { recursive: true });
    await start();
    // The page's local storage was deleted, so projects, chat names and the move must have been
    // kept elsewhere too.
    await expect.poll(() => chatsUnder('course')).toEqual(['Only the first']);
    await at('.proj.broken', 'Pottery <b>shop</b>').waitFor();
    expect(await at('.chat-row').count()).toBe(1);
    logInToCodex(data);
    await workspace.reload();
    await expect.poll(() => chatsUnder('Pottery')).toEqual(inShop);
    await at('#chat-search').fill('apricot');
    // Waits for the results, or the zero below could be counted before the search has finished.
    await at('#search-results').waitFor();
    expect(await at('#found-chats .archived').count()).toBe(0);
  },
);
