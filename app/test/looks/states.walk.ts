// What a person meets now and then: warnings, messages that wait, refusals, studios with nothing in them yet,
// a thing dragged over its target, windows of their own, and the question after a crash.
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { newChatInProject } from '../add-project.ts';
import { agentAtWork } from '../agents-at-work.ts';
import { pointClaudeLoginAt } from '../doubles/claude-login.ts';
import { installRealClaude } from '../doubles/claude-program.ts';
import type { ClaudeService } from '../doubles/claude-service.ts';
import { DOUBLE_KEY, startProviderService } from '../doubles/provider-service.ts';
import { toolScript } from '../doubles/tool-script.ts';
import { PROJECT } from '../films/pottery.ts';
import { tempFolder } from '../temp-folder.ts';
import { handsOn, windowCode } from './hands.ts';
import { type View, walk } from './walk.ts';

/**
 * These two messages are also keys in the service's `cues`, so the text must be sent exactly as
 * written here to get the slow answer or the failure.
 */
const SLOW = 'Count the vases that are left after the fair';
const FAILS = 'Write to everybody who asked for a blue one';
/**
 * `node --test` finds `page.test.mjs`, whose one test throws, so a run in this project fails while
 * `CLAIM` says that the tests pass.
 */
const TESTS = {
  'package.json': JSON.stringify({ scripts: { test: 'node --test' } }),
  'page.test.mjs': "import test from 'node:test';\ntest('page', () => { throw new Error('broken'); });\n",
};
/** The model says it again after the guards' word, so the answer is held. */
const CLAIM = 'I changed the page. The tests pass.';

/**
 * Puts up two messages, one for each key. The view's `close` presses twice for that reason; with
 * another key here it needs another press.
 */
const TOASTS = `import { flashDismiss } from './base/toast.ts';
  import { t } from './base/i18n.ts';
  for (const key of ['drop.failed', 'mvideo.cutNoSave']) flashDismiss(t(key), undefined, t('common.close'));`;

test('what is seen now and then', async () => {
  const tools = tempFolder();
  const opened = join(tools, 'opened');
  writeFileSync(join(tools, 'xdg-open'), `#!/bin/sh\necho "$1" > '${opened}'\n`, { mode: 0o755 });
  // Set before `agentAtWork` starts anything, so that programs which inherit this process's
  // environment find the recording script before a real `xdg-open`.
  vi.stubEnv('PATH', `${tools}:${process.env.PATH}`);
  const fault = join(tools, 'fault.cjs');
  // Loaded by `NODE_OPTIONS` into the Node processes started with that environment. Nothing
  // happens until SIGUSR2 arrives; then the handler throws outside any `try`, which is the crash
  // that the last view needs.
  writeFileSync(fault, `process.on('SIGUSR2', () => { throw new Error('a service broke'); });`);
  const keyed = await startProviderService(CLAIM);
  onTestFinished(keyed.close);
  const desk = await agentAtWork(
    'claude',
    { ...PROJECT, ...TESTS },
    { NODE_OPTIONS: `--require=${fault}`, LANGUAGE: 'en' },
  );
  const { workspace, service, project } = desk;
  const { page } = workspace;
  const { at, press } = handsOn(page);
  keyed.pointAt(desk.data);
  await page.evaluate((key) => window.sundrel.saveProviderKey('deepseek', key), DOUBLE_KEY);
  await desk.setMode('auto', 'deepseek');
  const { cues, logins } = service as ClaudeService;
  installRealClaude(desk.home, service.url, { ANTHROPIC_API_KEY: '' });
  pointClaudeLoginAt(desk.data, service.url);
  cues.set(SLOW, '@@slow 99999');
  cues.set(FAILS, '@@fail 400');
  // The same Node that runs this test runs the project's tests, whatever PATH holds.
  const runTests = { executable: process.execPath, argv: ['--test'], cwd: project };
  // The message itself carries the tool call, so the failing run takes place in the same turn in
  // which the model makes its claim.
  const checked = `Check the page.\n${toolScript({ name: 'varnolt_command', input: runTests })}`;

  // The agent's toggle is pressed only when its column isn't visible, so an open column is left
  // alone. Nothing here waits for an answer: each caller waits for the state it wants to show, be
  // it a foot, an error or a queue.
  async function ask(agent: string, text: string): Promise<void> {
    const column = `.agent-col[data-agent="${agent}"]`;
    if (!(await at(column).isVisible())) await press(`.agent-toggle[data-agent="${agent}"]`);
    await at(`${column} .composer .input`).fill(text);
    await press(`${column} .composer .input`);
  }
  /** In the browser the person agrees at once. Another login has limits of its own. */
  async function signInWith(percent: number): Promise<void> {
    logins.use(percent);
    // Needed on the second call: the first login's address also contains `state=`, so the poll
    // below would pass at once and answer a request that is already over.
    writeFileSync(opened, '');
    await page.evaluate(() => window.sundrel.login('claude'));
    await expect.poll(() => readFileSync(opened, 'utf8')).toContain('state=');
    const asked = new URL(readFileSync(opened, 'utf8').trim()).searchParams;
    // Plays the browser's way back. The request's own `state` is returned with the code, since an
    // OAuth client uses it to tell that the answer belongs to its request.
    const agreed = await fetch(`${asked.get('redirect_uri')}?code=code&state=${asked.get('state')}`);
    expect(agreed.ok).toBe(true);
  }
  // Only `dragover` is sent and never a drop, so the target stays marked until `close` sends
  // `dragleave`. The names of the data's type are what tells a file from a tab here.
  const drag = (name: string, type: string, over: string): View => ({
    name: `drag-${name}`,
    // The function runs in the page, where this test's variables don't exist, so the type goes in
    // as an argument and `DataTransfer` is made there.
    open: () =>
      at(over).evaluate((target, carried) => {
        const dataTransfer = new DataTransfer();
        dataTransfer.setData(carried, 'x');
        // It bubbles so that a listener on an ancestor hears it too, and can be cancelled because
        // a drop target accepts a drag by preventing the default.
        target.dispatchEvent(new DragEvent('dragover', { bubbles: true, cancelable: true, dataTransfer }));
      }, type),
    close: () => at(over).dispatchEvent('dragleave'),
  });
  // The first studio opens the window by the head's button; the later ones find the tabs already
  // visible and only change section. `meant` repeats the pattern for the folder's language because
  // a view's own `meant` replaces the one added for all views at the end.
  const emptyStudio = (section: string): View => ({
    name: `empty-${section}`,
    open: async () => {
      if (!(await at('.sections').isVisible())) await press('.media-head-btn');
      await press(`[data-section="${section}"][role="tab"]`);
      await at(`.media-body.is-${section}`).waitFor();
    },
    within: '.plan-window',
    // The timeline's scale goes on beyond its edge and its tracks scroll under the time. A folder keeps the
    // language that it was made in.
    meant: /tl-ruler span is cut|covered by .*tl-code|^other language .*Студия/,
  });

  // Neither window exists yet, so both names start as the main page and are set when their view
  // opens. `own` is a function for this reason: it reads the variable after `open` has changed it.
  let [separate, question] = [page, page];
  const inSeparate = (name: string, open: (hands: ReturnType<typeof handsOn>) => Promise<unknown>): View => ({
    name: `separate-${name}`,
    open: () => open(handsOn(separate)),
    own: () => separate,
  });

  // The order matters: `limit-used-up` asks in the chat that `limit-near` made, and the separate
  // window's menu and the crash need the window that `separate-studio` detached.
  const views: View[] = [
    {
      name: 'limit-near',
      open: async () => {
        await newChatInProject(page, 'Claude');
        await signInWith(84);
        await ask('claude', 'Which glazes are left?');
        await at('.answer-foot').waitFor({ timeout: 120_000 });
      },
      within: '.limit-banner.warn',
      close: () => press('.limit-banner .t-x'),
    },
    {
      name: 'limit-used-up',
      // A new login at 100 per cent after the one at 84, so the next question ends in an error
      // instead of an answer.
      open: async () => {
        await signInWith(100);
        await ask('claude', 'And which colours?');
        await at('.turn-error').waitFor({ timeout: 120_000 });
      },
      within: '.limit-banner.bad',
      close: async () => {
        // Back to nothing used, as later views still put questions to Claude.
        logins.use(0);
        await press('.limit-banner .t-x');
      },
    },
    {
      name: 'toasts',
      open: () => page.evaluate(windowCode(TOASTS)),
      close: async () => {
        for (const _each of ['first', 'second']) await press('.toast .t-x');
      },
      // The older one waits behind the newest.
      meant: /toast-warn .* is covered by .*toast-warn/,
    },
    drag('file', 'text/plain', '.composer'),
    drag('tab', 'text/instance-id', '.gbar'),
    {
      name: 'menu-of-a-word',
      open: async () => {
        await at('.composer .input').fill('kiln');
        await at('.composer .input').selectText();
        // The point is close to the field's corner, where the short word lies, so the right click
        // falls on the selection and not on the empty part of the field.
        await at('.composer .input').click({ button: 'right', position: { x: 12, y: 10 } });
        // The menu leaves little to wait for in the page: it counts as open once the last element
        // of the body is an empty `div` without class or id.
        await page.waitForFunction(() =>
          document.body.lastElementChild?.matches('div:empty:not([class], [id])'),
        );
      },
      within: '.composer',
      close: () => page.keyboard.press('Escape'),
    },
    {
      name: 'message-in-a-turn',
      open: async () => {
        await ask('claude', SLOW);
        // The second message must meet a turn that is under way, so it is sent only when the first
        // words of the slow answer are there.
        await at('.answer', 'word word').waitFor({ timeout: 120_000 });
        await ask('claude', 'And the cups, too');
      },
      close: () => press('.send.is-stop'),
    },
    {
      name: 'turn-failed',
      open: async () => {
        await newChatInProject(page, 'Claude');
        await ask('claude', FAILS);
        await at('.turn-error').waitFor({ timeout: 120_000 });
      },
    },
    {
      name: 'program-missing',
      open: async () => {
        await ask('codex', 'Draw a logo');
        await at('[data-agent="codex"] .queue-btns').waitFor();
      },
      close: () => press('[data-agent="codex"] .agent-close'),
    },
    {
      name: 'answer-held',
      open: async () => {
        await ask('deepseek', checked);
        await at('[data-agent="deepseek"] .answer-foot').waitFor({ timeout: 120_000 });
      },
      close: () => press('[data-agent="deepseek"] .agent-close'),
    },
    ...['docs', 'design', 'arch', 'photo', 'video', 'sound', 'dev'].map(emptyStudio),
    inSeparate('studio', async () => {
      // The wait begins before the press, because a window that opened quickly could be missed if
      // listening began after it.
      const opened = page.context().waitForEvent('page');
      await press('.plan-window .plan-detach');
      separate = await opened;
      await handsOn(separate).press('[data-section="photo"][role="tab"]');
    }),
    {
      ...inSeparate('menu', (there) => there.press('.composer-ghost .cur-access')),
      within: '.planpop',
      close: 'escape',
    },
    {
      name: 'crash',
      open: async () => {
        // The window goes with the press, which the driver may take for a failure.
        await handsOn(separate)
          .press('.plan-detach')
          .catch(() => undefined);
        // `kill` only sends the signal; the preloaded handler then throws in that process. The
        // question is a window of its own, so it is kept for `own` and `close`.
        process.kill(workspace.pid, 'SIGUSR2');
        question = await workspace.dialog();
      },
      own: () => question,
      close: () => question.locator('.btn:not(.primary)').click(),
    },
  ];
  // A folder keeps the language that it was made in.
  await walk(
    workspace,
    views.map((view) => ({ meant: /^other language .*Студия/, ...view })),
  );
});
