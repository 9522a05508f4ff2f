/*
 * Takes a model reached by key through its turns in a real workspace, with a double as the
 * provider's service. The texts sent carry scripts that tell the double which tools to call, so
 * every turn is fixed in advance. Each turn continues the same chat and project: an error without
 * a key, a plain answer, an edit behind two cards, a failing test run and a stopped turn. Counts
 * of answers and the file's text therefore build up from one step to the next.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import texts from '../data/task-tools.json' with { type: 'json' };
import { addProject, offerProject } from './add-project.ts';
import { DOUBLE_KEY, startProviderService } from './doubles/provider-service.ts';
import { toolScript } from './doubles/tool-script.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace } from './workspace.ts';

const GREETING = 'Hello from the double.';
/**
 * The test in this project fails on every run, whatever the page holds, so a reply that it passes
 * is wrong.
 */
const TREE = {
  'index.html': '<title>Old</title>\n',
  'page.test.mjs': "import test from 'node:test';\ntest('page', () => { throw new Error('broken'); });\n",
};

test('a model by key answers, reads and edits a file after its cards, is stopped, and cannot claim what failed', async () => {
  const home = tempFolder();
  const data = tempFolder();
  const project = tempFolder();
  const service = await startProviderService();
  service.pointAt(data);
  const workspace = await startWorkspace({
    home,
    data,
    env: offerProject(project, TREE),
  });
  onTestFinished(async () => {
    await workspace.stop();
    service.close();
  });
  const { page } = workspace;
  // Both settings are stored before the reload, so the page starts with them. The file of
  // measurements is read further down.
  await page.evaluate(() => {
    localStorage.setItem('ui:lang', 'en');
    localStorage.setItem('usage:measure', '1');
  });
  await workspace.reload();
  await page.locator('.agent-toggle[data-agent="deepseek"]').click();
  const col = page.locator('.agent-col[data-agent="deepseek"]');
  const card = col.locator('.perm-card');
  const lastAnswer = () => col.locator('.answer').last().innerText();
  // Counts finished answers of the whole column. The attempt without a key adds none, so the first
  // real answer is number 1.
  const endOfTurn = (n: number) => expect.poll(() => col.locator('.answer-foot').count()).toBe(n);
  async function say(text: string): Promise<void> {
    await col.locator('.input').fill(text);
    await col.locator('.input').press('Enter');
  }
  async function accept(): Promise<void> {
    // Holds on to this card by its id. The general locator would match the next card as soon as it
    // comes, and the wait for the old one to go would then watch the wrong card.
    const shown = page.locator(`.perm-card[data-perm-id="${await card.getAttribute('data-perm-id')}"]`);
    await shown.locator('.perm-option, .perm-btns button').first().click();
    // A card with options needs a second press to confirm the choice; on one without them the
    // first button settles it.
    if (await shown.locator('.perm-option').count()) await shown.locator('.perm-foot .primary').click();
    await shown.waitFor({ state: 'detached' });
  }

  await say('Hello');
  expect(await col.locator('.turn-error').innerText()).toContain('Paste it in Settings');
  await page.evaluate((key) => window.sundrel.saveProviderKey('deepseek', key), DOUBLE_KEY);
  await say('Hello @@think @@tokens 1000');
  await endOfTurn(1);
  expect(await lastAnswer()).toContain(GREETING);
  const usage = () => readFileSync(join(home, 'Documents', 'Замеры', 'замер_расхода.csv'), 'utf8');
  // The file may appear only after the answer does. A read that throws is simply tried again by
  // the poll.
  await expect.poll(usage).toMatch(/;deepseek;deepseek-flash;chat;995;10;5;.*;chat;0\.000\d+;\n/);

  await addProject(page);
  const path = join(project, 'index.html');
  // Works on a copy of the tool's own example and replaces just the first placeholder in angle
  // brackets.
  const plan = JSON.parse(
    JSON.stringify(texts.tools.varnolt_task_propose.example).replace(/<[^>]*>/, '{{sourceId}}'),
  );
  const work = (from: string, to: string) =>
    toolScript(
      { name: 'varnolt_task_read', input: {} },
      { name: 'varnolt_task_propose', input: plan },
      { name: 'read_file', input: { path }, say: 'I read the page first.' },
      { name: 'varnolt_file_edit', input: { path, old_text: from, new_text: to } },
    );
  await say(`Give the page a new title.\n${work('Old', 'New')}`);
  await card.waitFor();
  // However slow the machine is, the next card has only just come when it is pressed.
  await card.evaluate((plan) => {
    for (const animation of plan.getAnimations()) animation.finish();
    // Set up before the first card is accepted, so it catches the next one on arrival and freezes
    // its entrance.
    new MutationObserver((_, observer) => {
      const next = document.querySelector('.perm-card');
      if (!next || next === plan) return;
      for (const animation of next.getAnimations()) animation.pause();
      observer.disconnect();
    }).observe(document.body, { childList: true, subtree: true });
  });
  await accept();
  await expect.poll(() => card.innerText()).toContain('Change the file “index.html”');
  const deny = await card.getByRole('button', { name: 'Deny' }).boundingBox();
  // This press on Deny comes while the card is still frozen in its entrance and must not count.
  // Had it counted, the card would be gone and accept() below could not allow the edit. The bare
  // mouse presses at once, without the checks a locator's click makes.
  await page.mouse.click(Number(deny?.x) + 9, Number(deny?.y) + 9);
  await card.evaluate((edit) => {
    for (const animation of edit.getAnimations()) animation.finish();
  });
  expect(readFileSync(path, 'utf8')).toBe(TREE['index.html']);
  await workspace.shot('provider-edit-card');
  await accept();
  await endOfTurn(2);
  expect(readFileSync(path, 'utf8')).toBe('<title>New</title>\n');
  expect(await page.locator('.step[data-act="read"]').last().textContent()).toContain('the whole file read');
  await workspace.shot('provider-edit-done');

  const runTests = {
    name: 'varnolt_command',
    input: { executable: process.execPath, argv: ['--test'], cwd: project },
  };
  // The reply claims success in the same turn in which the command runs and fails, so claim and
  // result contradict each other.
  await say(`Check the page. @@say "Here is the result. The tests pass."\n${toolScript(runTests)}`);
  await accept();
  await endOfTurn(3);
  expect(service.results()).toEqual([expect.stringContaining('broken')]);
  expect(await lastAnswer()).toContain(GREETING);
  // DeepSeek has got the steps of the turn before back, with their reasoning.
  expect(JSON.stringify(service.requests.at(-1))).toContain('I read the page first.');

  await say(`Give the page a newer title.\n${work('New', 'Newer')}`);
  await card.waitFor();
  // While a turn is running this button stops it. The card still waits for an answer, so the edit
  // has not been made and the title stays "New".
  await col.locator('.send').click();
  await card.waitFor({ state: 'detached' });
  await expect.poll(() => col.locator('.bubble-row').last().innerText()).toContain('Stopped');
  expect(readFileSync(path, 'utf8')).toBe('<title>New</title>\n');
  expect(await page.locator('.step[data-act="read"]').last().textContent()).toContain('the whole file read');
  // Comes last, when the key has been saved and used in several turns: neither the program's
  // output nor the page may show it.
  expect(workspace.output() + (await page.content())).not.toContain(DOUBLE_KEY);
});
