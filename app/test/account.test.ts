/*
 * Walks a person through the account, feedback and owner screens of a running workspace, with
 * local doubles for the services and shell scripts for the desktop's file dialog and browser. One
 * test has no account service and checks that costs, ratings and feedback land in local files; the
 * other signs in, works as the owner, loses the service and then the session. `newDesk` holds the
 * folders and scripts, and `personAt` binds short actions to one workspace's page, so a restarted
 * workspace needs a new set. Steps build on the state left by earlier ones and can't be reordered
 * freely.
 */
import { execFile } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { addProject } from './add-project.ts';
import { makeMedia } from './clips.ts';
import { startAccountService } from './doubles/account-service.ts';
import { installRealClaude, realClaudeMayRun } from './doubles/claude-program.ts';
import { startClaudeService } from './doubles/claude-service.ts';
import { installRealCodex, logInToCodex, realCodexMayRun } from './doubles/codex-program.ts';
import { startCodexService } from './doubles/codex-service.ts';
import { startMediaService } from './doubles/media-service.ts';
import { DOUBLE_KEY, startProviderService } from './doubles/provider-service.ts';
import { addServices } from './loopback-service.ts';
import { tempFolder } from './temp-folder.ts';
import { openSettings, startWorkspace, type Workspace } from './workspace.ts';

const UNSET = 'This copy has no account service';

/** A workspace whose file dialog answers what `choose` was told, and whose browser only notes the address. */
function newDesk(more: NodeJS.ProcessEnv = {}) {
  // The folders are made once per desk, not per start, so a second `start` finds what the first
  // one saved.
  const home = tempFolder();
  const data = tempFolder();
  const tools = tempFolder();
  const program = (name: string, line: string) =>
    writeFileSync(join(tools, name), `#!/bin/sh\n${line}\n`, { mode: 0o755 });
  const opened = join(tools, 'opened');
  writeFileSync(opened, '');
  program('xdg-open', `echo "$1" >> '${opened}'`);
  // The tools folder comes first in PATH, so its scripts win over the system's programs of the
  // same name.
  const env = { LANGUAGE: 'en', PATH: `${tools}:${process.env.PATH}`, ...more };
  async function start() {
    const workspace = await startWorkspace({ home, data, env });
    onTestFinished(workspace.stop);
    return workspace;
  }
  // Rewrites the dialog's script. It has to be called before the press that opens the dialog, and
  // its answer holds until the next call.
  const choose = (path: string) => program('zenity', `echo '${path}'`);
  return { home, data, start, choose, opened: () => readFileSync(opened, 'utf8').trim() };
}

function personAt({ page }: Workspace) {
  const section = page.locator('.settings-section:visible');
  return {
    section,
    // The last match is taken because a name may be on several buttons at once.
    press: (name: string) => page.getByRole('button', { name, exact: true }).last().click(),
    sees: (words: string, where = section) => expect.poll(() => where.innerText()).toContain(words),
    tab: (id: string) => page.locator(`.settings-tabs [data-tab="${id}"]`),
    async say(agent: string) {
      const col = page.locator(`.agent-col[data-agent="${agent}"]`);
      // Earlier answers have footers too. With two of them counted, nth(2) is the third, so the
      // wait ends only with the new answer.
      const before = await col.locator('.answer-foot').count();
      await col.locator('.input').fill('Hello');
      await col.locator('.input').press('Enter');
      await col.locator('.answer-foot').nth(before).waitFor();
    },
  };
}

test.skipIf(!realClaudeMayRun() || !realCodexMayRun())(
  'without an account service, answers are priced and rated, and feedback stays on this computer',
  async () => {
    // With this set the skills tab can be used with nobody signed in; the other test expects it
    // hidden in that state.
    const desk = newDesk({ VARNOLT_OWNER: '1' });
    const claude = await startClaudeService();
    const codex = await startCodexService();
    const keyed = await startProviderService();
    for (const { close } of [claude, codex, keyed]) onTestFinished(close);
    installRealClaude(desk.home, claude.url);
    installRealCodex(desk.home, codex.url);
    logInToCodex(desk.data);
    keyed.pointAt(desk.data);
    const workspace = await desk.start();
    const { page, shot } = workspace;
    const { section, press, sees, tab, say } = personAt(workspace);
    await page.evaluate((key) => window.sundrel.saveProviderKey('deepseek', key), DOUBLE_KEY);

    await openSettings(page, 'cabinet');
    await sees(UNSET);
    // With no service there is nothing to sign in to, so the page must offer no button at all.
    expect(await section.getByRole('button').count()).toBe(0);
    await shot('account-unset');
    await tab('skills').click();
    await press('Account service');
    await sees(UNSET);
    await press('Updates');
    await sees('fingerprint');
    await press('Publish 0.1.0');
    await press('Yes, publish 0.1.0 to everybody');
    await sees('only from macOS');
    await shot('account-releases');
    await press('Service');
    await sees(UNSET);
    const chosen = join(desk.home, 'chosen');
    mkdirSync(chosen);
    // The folder must exist and the dialog's answer must be set before the button is clicked.
    desk.choose(chosen);
    await section.locator('.set-row:visible').last().getByRole('button').last().click();
    await sees(chosen);
    await section.locator('.switch:visible').click();
    await page.keyboard.press('Escape');

    // Reads the rows of the usage table under a root, without the heading row.
    const usage = (root: string) =>
      readFileSync(join(root, 'Замеры', 'замер_расхода.csv'), 'utf8')
        .trim()
        .split('\n')
        .slice(1);
    for (const agent of ['claude', 'codex', 'deepseek']) {
      await page.locator(`.agent-toggle[data-agent="${agent}"]`).click();
      await say(agent);
    }
    await expect.poll(() => usage(chosen)).toHaveLength(3);
    // Millionths of a dollar: 50 × 2 + 20 × 10, and 40 × 2 + 20 × 10 + 10 cached × 0.1.
    const prices = usage(chosen).map((line) => Math.round(Number(line.split(';')[13]) * 1e6));
    // The rows follow the order of the loop above. Rounding removes the dust of floating point;
    // the third agent's price only has to be above zero.
    expect(prices).toEqual([300, 281, expect.toSatisfy((price) => price > 0)]);
    // With the chosen folder gone, the next answer must be recorded under Documents instead. One
    // row there shows that the earlier three weren't carried over.
    rmSync(chosen, { recursive: true });
    await say('deepseek');
    const documents = join(desk.home, 'Documents');
    await expect.poll(() => usage(documents)).toHaveLength(1);
    // The last rating button gives the 👎 that the journal is checked for below.
    await page.locator('.agent-col[data-agent="deepseek"] .af-btn[aria-pressed]').last().click();

    await openSettings(page, 'skills');
    await press('Guards');
    // One line per agent that was used, each ending in an estimate such as "~1.2k tok."
    await expect
      .poll(() => section.locator('[data-block="agent-tokens"] .set-sub').allInnerTexts())
      .toEqual(Array(3).fill(expect.stringMatching(/ · ~[\d.]+k? tok\.$/)));
    await section.locator('[data-block="agent-tokens"]').scrollIntoViewIfNeeded();
    await shot('account-tokens');
    await tab('feedback').click();
    desk.choose(makeMedia(join(desk.home, 'screen.png'), { picture: 'testsrc=s=640x400' }));
    await press('Attach a screenshot');
    await section.locator('.fb-shot').waitFor();
    // The second picture comes through the clipboard, the first through the file dialog, so both
    // ways in are covered.
    await page.evaluate(async () => {
      const canvas = new OffscreenCanvas(320, 200);
      canvas.getContext('2d')?.fillRect(20, 20, 200, 100);
      await navigator.clipboard.write([new ClipboardItem({ 'image/png': canvas.convertToBlob() })]);
    });
    // Filling leaves the focus in the text box, which is where the paste then goes.
    await section.locator('textarea').fill('The button is too small');
    await page.keyboard.press('ControlOrMeta+v');
    const widths = () =>
      section
        .locator('.fb-shot img')
        .evaluateAll((all: HTMLImageElement[]) => all.map((each) => each.naturalWidth));
    // Both previews are 160 wide, though the pictures were 640 and 320.
    await expect.poll(widths).toEqual([160, 160]);
    await shot('account-feedback');
    await press('Send');
    const journal = join(documents, 'Замеры', 'Обратная связь.md');
    await sees(`Saved on this computer: ${journal}`);
    // `[^#]*` can't cross a heading, so the text and both picture names must be in one entry, and
    // the rated answer in a later one.
    expect(readFileSync(journal, 'utf8')).toMatch(
      /· Пожелание\n[^#]*too small[^#]*shot_\S+, shot_[^#]*## .* · 👎\n[^#]*Hello from the double/,
    );
    // Two pictures were stored, and the browser was never asked to open anything.
    expect([readdirSync(join(documents, 'Замеры', 'Скриншоты')).length, desk.opened()]).toEqual([2, '']);

    await page.locator('.settings-side-back').click();
    await openSettings(page, 'skills');
    await press('Service');
    await press('Open');
    // The click is also the check: it waits until the saved feedback is shown in the window.
    await page.locator('.floating-window blockquote', { hasText: 'The button is too small' }).click();
  },
);

test.skipIf(process.platform !== 'linux')(
  'the owner signs in by the link, stays so without the service, and is signed out by a 401',
  async () => {
    const media = await startMediaService();
    media.trustHere();
    const desk = newDesk(media.env);
    const service = await startAccountService(media.url);
    for (const { close } of [service, media]) onTestFinished(close);
    service.pointAt(desk.data);
    let workspace = await desk.start();
    // These are reassigned after the restart below, while `page` and `shot` stay with the first
    // workspace.
    let { section, press, sees, tab, say } = personAt(workspace);
    const { page, shot } = workspace;
    await openSettings(page, 'cabinet');
    await sees('You are not signed in');
    expect(await tab('skills').isVisible()).toBe(false);
    await shot('account-out');

    await press('Sign in');
    await press('Sign in with the browser');
    await expect.poll(desk.opened).toContain(`${service.url}/login?`);
    await shot('account-gate');
    // The noted address is fetched directly, and the owner's link is cut out of the page as a
    // browser's user would click it.
    const link = /id="owner" href="([^"]+)"/.exec(await (await fetch(desk.opened())).text())?.[1] ?? '';
    // Without a display the desktop's program doesn't look for a handler.
    const desktop = { PATH: process.env.PATH, HOME: desk.home, DISPLAY: ':none', VARNOLT_HEADLESS: '1' };
    // This PATH lacks the tools folder, so the system's own xdg-open runs and hands the link to
    // the app, not the script that only notes addresses.
    const follow = () => promisify(execFile)('xdg-open', [link], { env: desktop });
    await follow();
    await sees('anna@glina.example', page.locator('.gate'));
    await shot('account-gate-in');
    // The link is followed a second time before the person continues; the count below shows that
    // it was exchanged only once.
    await follow();
    await press('Continue');
    await sees('450 credits ($4.5)');
    expect(service.requests.filter(({ route }) => route.endsWith('/exchange'))).toHaveLength(1);

    const photo = makeMedia(join(desk.home, 'me.png'), {
      picture: 'testsrc=s=400x200',
    });
    await section.locator('input[type=file]').setInputFiles(photo);
    // A wide picture of 400 by 200 must end up as a square of 128.
    await expect
      .poll(() =>
        page
          .locator('.acct-line img')
          .evaluate((face: HTMLImageElement) => [face.naturalWidth, face.naturalHeight]),
      )
      .toEqual([128, 128]);
    await shot('account-in');
    await tab('feedback').click();
    // The tags are typed as plain text. If the owner's list rendered them, innerText would lose
    // them and the check below would fail.
    await section.locator('textarea').fill('<b>Well done</b>');
    await press('Send');
    await sees('Saved on this computer');

    await tab('skills').click();
    await press('Service');
    await sees('anna@glina.example · Wish · 0.1.0\n<b>Well done</b>');
    await press('Account service');
    const key = section.getByRole('group', { name: 'WaveSpeed key', exact: true });
    // Saving an empty field comes first; the single PUT counted below shows that it sent nothing.
    await key.getByRole('button', { name: 'Save' }).click();
    await key.locator('input').fill('new-key-7Qd2');
    // The button says so for two seconds.
    await Promise.all([key.locator('.is-saved').waitFor(), key.locator('input').press('Enter')]);
    await sees('ends in 7Qd2');
    expect(service.requests.filter(({ route }) => route === 'PUT /v1/owner/key')).toHaveLength(1);
    await shot('account-keys');
    await press('Providers');
    await press('Make it the main one');
    // The order is read from the service's settings, not the screen, so the change must have
    // arrived there.
    await expect
      .poll(() => service.settings.assistant.order)
      .toEqual(['spare-model', 'deepseek-flash', 'claude-haiku-5-5']);
    await sees('$41.5');
    await shot('account-providers');
    await page.keyboard.press('Escape');

    const project = tempFolder();
    desk.choose(project);
    await addProject(page);
    await page.locator('.media-top-mark').click();
    await page.locator('.plan-window .studio-brand').waitFor();
    await shot('account-assistant');
    const studio = join(project, 'Студия', 'Чат');
    mkdirSync(studio, { recursive: true });
    const order = (dir: string) => window.sundrel.mediaRun('one', dir, { prompt: 'A jug' });
    expect(await page.evaluate(order, studio)).toMatchObject({ ok: true });
    // One order must leave exactly one entry on the bill.
    expect(media.bill).toMatchObject([{ section: 'photo' }]);
    await page.locator('.plan-window .win-dots > *').first().click();
    await say('varnolt');
    await sees('Hello from the assistant.', page.locator('.agent-col[data-agent="varnolt"]'));
    // The session's token is taken from the service, then looked for in the page, its local
    // storage and the workspace's output, where it must not appear.
    const [token = ''] = service.sessions.keys();
    const inPage = await page.evaluate(
      () => document.documentElement.outerHTML + JSON.stringify(localStorage),
    );
    expect(inPage + workspace.output()).not.toContain(token);

    await workspace.stop();
    // Nothing is expected to listen on this port, so the service is unreachable while the saved
    // session stays in the data folder.
    addServices(desk.data, { accountHost: 'http://127.0.0.1:1' });
    workspace = await desk.start();
    // The helpers must be bound to the new page; `say` isn't, and still belongs to the stopped
    // workspace.
    ({ section, press, sees, tab } = personAt(workspace));
    await openSettings(workspace.page, 'cabinet');
    await sees("doesn't answer");
    // An unreachable service doesn't sign anybody out: the owner's tab and the picture remain.
    await tab('skills').waitFor();
    await workspace.page.locator('.acct-line img').waitFor();
    await workspace.shot('account-offline');

    service.pointAt(desk.data);
    // The service answers again but has forgotten the session. Unlike silence, that refusal signs
    // the owner out and hides the tab.
    service.sessions.clear();
    await press('Retry');
    await sees('You are not signed in');
    await sees('Not signed in', workspace.page.locator('.acct-line'));
    await tab('skills').waitFor({ state: 'hidden' });
  },
);
