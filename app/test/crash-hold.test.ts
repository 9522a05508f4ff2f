/*
 * Breaks a running workspace from outside with a signal and checks what the person can still do
 * until the box about the error is answered. Before each test a preload script is written and
 * handed to the workspace through NODE_OPTIONS; it makes SIGUSR2 throw. The tests type into the
 * window, call breakService, read the page, and press a button in the box it returns. They share
 * the folder and the workspace through variables that beforeEach fills anew, so they can't run
 * side by side.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { installRealClaude, realClaudeMayRun } from './doubles/claude-program.ts';
import { startClaudeService } from './doubles/claude-service.ts';
import { installRealCodex, realCodexMayRun } from './doubles/codex-program.ts';
import { startCodexService } from './doubles/codex-service.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace, type Workspace } from './workspace.ts';

let folder: string;
let workspace: Workspace;

beforeEach(async () => {
  folder = tempFolder();
  mkdirSync(join(folder, 'project'));
  const fault = join(folder, 'fault.cjs');
  // Thrown inside a signal handler, the error has no caller to catch it and reaches the process as
  // an uncaught exception. The printed id lets the restart test find the process that came second.
  writeFileSync(
    fault,
    `console.log('process', process.pid); process.on('SIGUSR2', () => { throw new Error('a service broke'); });`,
  );
  // The language is fixed because the tests look for English sentences and button names.
  workspace = await startWorkspace({
    home: join(folder, 'home'),
    data: join(folder, 'data'),
    env: { NODE_OPTIONS: `--require=${fault}`, LANGUAGE: 'en' },
  });
});
afterEach(async () => {
  await workspace.stop();
});

/**
 * With a handler in place the signal doesn't end the process by itself, so a box can still open
 * and be answered.
 */
const breakService = () => {
  process.kill(workspace.pid, 'SIGUSR2');
  return workspace.dialog();
};
const say = async (text: string) => {
  await workspace.page.locator('.input').fill(text);
  await workspace.page.keyboard.press('Enter');
};
/**
 * Playwright refuses to read a locator with several matches, so this fits only while the page has
 * one agent column. The same holds for the input in say.
 */
const shown = () => workspace.page.locator('.agent-col').innerText();

test.skipIf(!realClaudeMayRun())(
  'an error in a service cuts the turn; until the person continues no other one begins and no file changes',
  async () => {
    const service = await startClaudeService();
    installRealClaude(join(folder, 'home'), service.url);
    const project = join(folder, 'project');
    // The function runs inside the page and can't see variables from here, so the path goes in as
    // an argument. A refusal comes back as ok: false and isn't thrown.
    const save = () =>
      workspace.page.evaluate((file) => window.sundrel.writeFile(file, 'x'), join(project, 'a.txt'));
    await workspace.page.evaluate((path) => window.sundrel.setProjects([path]), project);
    expect(await save()).toMatchObject({ ok: true });
    await say('first @@slow 9999');
    // Part of the answer has to be there first, or the error might strike before the turn has
    // begun.
    await expect.poll(shown).toContain('word word');
    await say('second');
    await expect.poll(() => workspace.page.locator('.bubble-row.user[data-qid]').count()).toBe(2);

    const box = await breakService();
    await expect.poll(shown).toContain('The answer broke off');
    await say('third');
    await expect.poll(shown).toMatch(/third\nAfter an error the program waits for your answer/);
    expect(await save()).toMatchObject({ ok: false });
    // Three messages were typed but one request was made: the waiting second and the late third
    // have both been held back.
    expect(service.requests).toHaveLength(1);

    await box.getByRole('button', { name: 'Continue' }).click();
    await expect.poll(shown).toContain('Hello from the double.');
    expect(await save()).toMatchObject({ ok: true });
    // The count goes from 1 to 2, so by the time of this answer Continue has set off one further
    // turn and not two.
    expect(service.requests).toHaveLength(2);
    service.close();
  },
);

test.skipIf(!realCodexMayRun())('after an error a chat with Codex goes on, too', async () => {
  const service = await startCodexService();
  installRealCodex(join(folder, 'home'), service.url);
  await workspace.page.locator('.agent-toggle[data-agent="codex"]').click();
  const codex = workspace.page.locator('.agent-col[data-agent="codex"]');
  const ask = async (text: string) => {
    await codex.locator('.input').fill(text);
    await workspace.page.keyboard.press('Enter');
  };
  await ask('first @@slow 2000');
  await expect.poll(() => codex.innerText()).toContain('word word');
  const box = await breakService();
  await expect.poll(() => codex.innerText()).toContain('The answer broke off');
  await box.getByRole('button', { name: 'Continue' }).click();
  // The broken answer may still stand above, so the last one is read.
  await ask('second @@say back again');
  await expect.poll(() => codex.locator('.answer').last().innerText()).toBe('back again');
  service.close();
});

test('restart opens the workspace again, with its chats and without the hold', async () => {
  await say('Count the files');
  await expect.poll(shown).toContain('Remove');
  const box = await breakService();
  // The box closes under the click.
  await box
    .getByRole('button', { name: 'Restart' })
    .click()
    .catch(() => undefined);

  // Collects what follows the word on lines of its own: "process 41" and later "process 57" give
  // ["41", "57"].
  const told = (what: string) =>
    [...workspace.output().matchAll(new RegExp(`^${what} (\\S+)$`, 'gm'))].map(([, value]) => String(value));
  // The output spans the restart, so a second address means that the new window can be reached.
  // Index 1 is the new one, here and for the process id.
  await expect.poll(() => told('devtools')).toHaveLength(2);
  const [, address = ''] = told('devtools');
  const [, again] = told('process');
  // The old page went with the first process, so the new window is driven over its own debugging
  // address.
  const browser = await chromium.connectOverCDP(address);
  const page = browser.contexts()[0]?.pages()[0];
  await expect.poll(() => page?.locator('.chat-row').allInnerTexts()).toEqual(['Count the files']);
  // The test ends the restarted process itself. The signal returns at once, so its end is polled
  // for.
  process.kill(Number(again), 'SIGTERM');
  // Nobody may have taken notice of its end yet: then only its name is left.
  const isRunning = () =>
    existsSync(`/proc/${again}`) && readFileSync(`/proc/${again}/cmdline`, 'utf8') !== '';
  await expect.poll(isRunning).toBe(false);
});
