// From an empty home to an answer of each kind of agent, with the keyboard alone.
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { installRealClaude, realClaudeMayRun } from './doubles/claude-program.ts';
import { startClaudeService } from './doubles/claude-service.ts';
import { installRealCodex, realCodexMayRun } from './doubles/codex-program.ts';
import { startCodexService } from './doubles/codex-service.ts';
import { DOUBLE_KEY, startProviderService } from './doubles/provider-service.ts';
import { processesWith } from './processes.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace, type Workspace } from './workspace.ts';

const PINNED = {
  claude: resolve('app/test/programs/node_modules/@anthropic-ai/claude-code-linux-x64/claude'),
  codex: resolve('app/test/programs/node_modules/@openai/codex/bin/codex.js'),
};
const TOKEN = `sk-ant-oat01-${'aB3_'.repeat(20)}`;
// As long as a real one: the program takes that for a paste.
const CODE = `${'c'.repeat(48)}#${'s'.repeat(43)}`;

const CLAUDE_LOGIN = `if [ "$1" = setup-token ]; then
printf '\\033]8;id=1;https://claude.example/in\\007https://claude.example/in\\033]8;;\\007\\r\\nPaste code here if prompted\\r\\n'
read code; printf '\\r\\n${TOKEN}\\r\\n'; exit; fi`;
const CODEX_LOGIN = `if [ "$*" = login ]; then
printf 'Starting local login server on http://localhost:1455.\\n\\nhttps://codex.example/in\\n' >&2
echo '{"tokens":{"account_id":"person-1"}}' > "$CODEX_HOME/auth.json"; exit; fi
if [ "$*" = 'login status' ]; then test -f "$CODEX_HOME/auth.json" && echo 'Logged in using ChatGPT'; exit; fi`;

/** Goes there with Tab, as a person without a mouse does. */
async function reach(target: Locator): Promise<void> {
  await target.and(target.page().locator(':not(:disabled)')).waitFor();
  for (let presses = 0; presses < 80; presses += 1) {
    if (await target.evaluate((node) => node === document.activeElement)) return;
    await target.page().keyboard.press('Tab');
  }
  throw new Error(`Tab never reaches ${target}`);
}

/** An Enter that follows another one faster than a person's would count as its double, unless a key lies between. */
async function pressAnew({ keyboard }: Page, key: string): Promise<void> {
  await keyboard.press('Shift');
  await keyboard.press(key);
}

async function use(target: Locator, key = 'Enter', text = ''): Promise<void> {
  await reach(target);
  if (text) await target.page().keyboard.insertText(text);
  await pressAnew(target.page(), key);
}

const named = (scope: Pick<Locator, 'getByRole'>, name: string) =>
  scope.getByRole('button', { name, exact: true });

async function ask({ page }: Workspace, agent: string): Promise<Locator> {
  const col = page.locator(`.agent-col[data-agent="${agent}"]`);
  if (!(await col.locator('.input').isVisible()))
    await page.locator(`.agent-toggle[data-agent="${agent}"]`).press('Enter');
  await col.locator('.input').fill('Hello');
  await col.locator('.input').press('Enter');
  return col;
}

async function allAnswer(workspace: Workspace): Promise<void> {
  for (const agent of ['claude', 'codex', 'deepseek']) {
    const col = await ask(workspace, agent);
    await col
      .locator('.bubble-row.bot:last-child:has(.answer-foot)', { hasText: 'Hello from the double.' })
      .waitFor();
  }
}

async function shootTabs(workspace: Workspace, look: string): Promise<void> {
  const { page } = workspace;
  for (const tab of await page.locator('.settings-tabs > :visible').all()) {
    await tab.press('Enter');
    await page.locator('.settings-section:visible > .set-slot > *').first().waitFor({ state: 'attached' });
    await workspace.shot(`settings-${look}-${await tab.getAttribute('data-tab')}`);
    expect(await page.locator('.settings-body').evaluate((body) => body.scrollWidth - body.clientWidth)).toBe(
      0,
    );
  }
}

test.runIf(realClaudeMayRun() && realCodexMayRun())(
  'a newcomer reaches Claude, Codex and a model by key without editing a file',
  async () => {
    const home = tempFolder();
    const data = tempFolder();
    const tools = tempFolder();
    const [claudeService, codexService, providers] = await Promise.all([
      startClaudeService(),
      startCodexService(),
      startProviderService(),
    ]);
    const openedFile = join(tools, 'opened');
    writeFileSync(join(tools, 'xdg-open'), `#!/bin/sh\necho "$1" >> ${openedFile}\n`, { mode: 0o755 });
    symlinkSync(process.execPath, join(tools, 'node'));
    const opened = () => (existsSync(openedFile) ? readFileSync(openedFile, 'utf8').trim().split('\n') : []);
    const env = { PATH: `${tools}:/usr/bin:/bin`, LANGUAGE: 'en' };
    let workspace = await startWorkspace({ home, data, env, firstRun: true });
    onTestFinished(async () => {
      await workspace.stop();
      for (const service of [claudeService, codexService, providers]) service.close();
    });
    let { page } = workspace;
    const row = (id: string) => page.locator(`[data-conn="${id}"]`);
    const says = (where: Locator, text: string) => where.getByText(text).first().waitFor();

    await page.locator('.onb-film').waitFor();
    await workspace.shot('first-run-slide');
    for (let slide = 1; slide <= 10; slide += 1) await page.keyboard.press('ArrowRight');
    await says(page.locator('.onb'), '10 / 10');
    await page.keyboard.press('Enter');
    for (const step of [1, 2, 3]) {
      await says(page.locator('.setup'), `Step ${step} of 5`);
      await workspace.shot(`first-run-step-${step}`);
      if (step === 2) await page.keyboard.insertText('<b>Anna</b>');
      await pressAnew(page, 'Enter');
    }

    mkdirSync(join(home, '.local/bin'), { recursive: true });
    for (const [agent, program] of Object.entries(PINNED)) {
      await says(row(agent), 'not installed');
      await use(named(row(agent), 'Install'));
      await says(row(agent), 'npm install -g --prefix ~/.local @');
      symlinkSync(program, join(home, '.local/bin', agent));
      await use(named(row(agent), 'Check again'));
      await says(row(agent), 'Not connected');
    }
    await use(named(row('codex'), 'Sign in'));
    await expect.poll(opened).toEqual([await row('codex').getByRole('link').innerText()]);
    await use(named(row('claude'), 'Sign in'));
    const claudeAddress = await row('claude').getByRole('link').innerText();
    await expect.poll(opened).toEqual([expect.stringMatching(/^https:\/\/auth\./), claudeAddress]);
    await says(row('codex'), 'This login was cancelled');
    expect(await row('codex').getByRole('link').count()).toBe(0);
    await workspace.shot('first-run-step-4');
    await use(row('claude').getByRole('textbox'), 'Enter', CODE);
    // The tests' network has no way out.
    await says(row('claude'), 'The login service cannot be reached');
    expect(await row('claude').getByRole('textbox').count()).toBe(0);

    // From here on the logins are scripted, and the real programs talk to doubles.
    for (const agent of Object.keys(PINNED)) rmSync(join(home, '.local/bin', agent));
    const rewrite = (file: string, login: string, from: string | RegExp = '', to = '') =>
      writeFileSync(
        file,
        readFileSync(file, 'utf8')
          .replace('\n', () => `\n${login}\n`)
          .replace(from, to),
      );
    rewrite(installRealClaude(home, claudeService.url), CLAUDE_LOGIN);
    rewrite(installRealCodex(home, codexService.url), CODEX_LOGIN, /exec '[^']+'/, `exec '${PINNED.codex}'`);
    providers.pointAt(data);
    await use(named(row('claude'), 'Sign in'));
    await use(row('claude').getByRole('textbox'), 'Enter', CODE);
    await named(row('claude'), 'Disconnect').waitFor();
    await use(named(row('codex'), 'Sign in'));
    await named(row('codex'), 'Disconnect').waitFor();
    await use(row('deepseek').getByRole('link'));
    await expect.poll(() => opened().at(-1)).toBe('https://platform.deepseek.com/api_keys');
    await use(row('deepseek').locator('input'), 'Enter', DOUBLE_KEY);
    await says(row('deepseek'), 'The key dou…back is saved');
    await use(named(row('claude'), 'Disconnect'));
    await page.locator('.confirm').waitFor();
    await page.keyboard.press('Escape');
    await use(named(page, 'Next'));
    await workspace.shot('first-run-step-5');
    await use(named(page, 'Done'));
    expect(await page.locator('.acct-line .acct-name').innerText()).toBe('<b>Anna</b>');

    await allAnswer(workspace);
    await page.keyboard.press('Control+,');
    await page.locator('.settings-modal').waitFor();
    await shootTabs(workspace, 'dark');
    expect(await page.locator('.settings-tab-admin').isVisible()).toBe(false);
    const shown = (await page.content()) + (await page.evaluate(() => JSON.stringify(localStorage)));
    expect(
      [TOKEN, DOUBLE_KEY, CODE].filter((secret) => (shown + workspace.output()).includes(secret)),
    ).toEqual([]);
    expect(processesWith(codexService.url)).not.toEqual([]);
    await workspace.stop();
    await expect.poll(() => processesWith(codexService.url)).toEqual([]);

    workspace = await startWorkspace({ home, data, env: { ...env, VARNOLT_OWNER: '1' }, firstRun: true });
    ({ page } = workspace);
    const tab = (id: string) => page.locator(`[role="tab"][data-tab="${id}"]`);
    const guard = page.locator('[data-guard="G08_VERIFICATION_COMPLETION"]');
    async function openGuards(): Promise<void> {
      await page.keyboard.press('Control+,');
      await use(tab('skills'));
      await use(named(page, 'Guards'));
    }
    await openGuards();
    await use(guard.getByRole('checkbox'), 'Space');
    await says(guard, 'Switched off by you');
    await page.keyboard.press('Escape');
    for (const agent of Object.keys(PINNED)) {
      const program = join(home, '.local/bin', agent);
      renameSync(program, `${program}.away`);
      const col = await ask(workspace, agent);
      await named(col, 'Open Connections').first().press('Enter');
      await says(row(agent), 'not installed');
      await page.keyboard.press('Escape');
      await workspace.shot(`missing-${agent}`);
      await col.locator('.queue-btns button').last().press('Enter');
      renameSync(`${program}.away`, program);
    }
    await allAnswer(workspace);
    await openGuards();
    await use(guard.locator('.guard-head'));
    await says(guard.locator('.guard-journal'), 'Switched off by you');
    await workspace.shot('settings-guard');

    await use(tab('connections'));
    await use(named(row('deepseek'), 'Delete'));
    await use(named(page.locator('.confirm'), 'Delete'));
    await says(row('deepseek'), 'No key');
    await page.keyboard.press('Escape');
    await named(await ask(workspace, 'deepseek'), 'Open Connections').press('Enter');
    await says(row('deepseek'), 'No key');

    await use(tab('appearance'));
    for (const name of ['Light', 'XL']) await use(named(page, name));
    await use(tab('common'));
    await use(named(page, 'Interface language: English'));
    await page.keyboard.press('Escape');
    for (const key of ['Enter', 'ArrowUp', 'Enter']) await page.keyboard.press(key);
    await says(page.locator('.settings-title'), 'Ընդհանուր');
    await tab('skills').waitFor();
    await shootTabs(workspace, 'light-hy-xl');
  },
);
