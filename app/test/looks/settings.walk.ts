// The first start, and every tab and pane of the settings, signed in as the owner.
import { execFile } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { startAccountService } from '../doubles/account-service.ts';
import { startBot } from '../doubles/bot.ts';
import { installRealClaude } from '../doubles/claude-program.ts';
import { startClaudeService } from '../doubles/claude-service.ts';
import { startMediaService } from '../doubles/media-service.ts';
import { tempFolder } from '../temp-folder.ts';
import { botSocketIn, openSettings, startWorkspace } from '../workspace.ts';
import { handsOn, windowCode } from './hands.ts';
import { type View, walk } from './walk.ts';

/**
 * Ids passed to `tab`, one view each. The other ids used below (`pult`, `schedule`, `ai`,
 * `skills`) need more presses to reach their views, so those views are written out one by one.
 */
const TABS = ['cabinet', 'common', 'memory', 'voice', 'appearance', 'connections', 'specialists', 'feedback'];
const AGENTS = ['Claude', 'Codex', 'GPT', 'DeepSeek', 'Ollama', 'ElevenLabs'];
const PANES = ['specialists', 'guards', 'service', 'media', 'releases'];

/** Only an installed macOS build is offered an update, so here the window's own code asks a stand-in. */
const UPDATE_OFFER = `import { openUpdateCheck, showUpdateButton } from './frame/update-window.ts';
  const available = { version: '0.2.0', notes: ['The window opens sooner', 'Cards say what is moved'] };
  window.offering = {
    updateCheck: async () => ({ ok: true, current: '0.1.0', available }),
    onUpdateProgress: (listen) => listen({ stage: 'download', pct: 42 }),
    updateInstall: () => new Promise(() => {}),
  };
  showUpdateButton(available.version);
  openUpdateCheck(document.querySelector('.update-btn'));`;

// The views build on one another in the order listed: the setup steps press on in the dialog that
// the view before left open, and everything after the gate needs the sign-in that happens there.
// The services start before the workspace because `env` and `account.pointAt(data)` must be ready
// when it starts.
test('first start and settings', async () => {
  const home = tempFolder();
  const data = tempFolder();
  const tools = tempFolder();
  const opened = join(tools, 'opened');
  // Put first on PATH, this script takes the place of the desktop's opener: it writes the address
  // it is given into `opened`. The `>` replaces what was there, so the file holds the last address
  // only, with the newline that `echo` adds.
  writeFileSync(join(tools, 'xdg-open'), `#!/bin/sh\necho "$1" > '${opened}'\n`, { mode: 0o755 });
  const claude = await startClaudeService();
  const media = await startMediaService();
  const account = await startAccountService(media.url);
  // Vitest runs these hooks in reverse order, so the workspace, registered last, stops before the
  // services it talks to.
  for (const { close } of [claude, media, account]) onTestFinished(close);
  onTestFinished((await startBot(botSocketIn(data))).stop);
  installRealClaude(home, claude.url);
  account.pointAt(data);
  // `tools` stands before the usual folders, otherwise a real `xdg-open` would be found first.
  // PATH comes after the spread so that nothing in `media.env` can replace it.
  const env = { ...media.env, PATH: `${tools}:${process.env.PATH}` };
  const workspace = await startWorkspace({ home, data, env });
  onTestFinished(workspace.stop);
  const { page } = workspace;
  const { at, press, fromAccountMenu } = handsOn(page);

  // The wait is for a card, a row or a button inside the section, so a view isn't judged while its
  // section is still blank.
  const tab = async (id: string) => {
    await openSettings(page, id);
    await at('.settings-section :is(.set-card, .set-row, button)').waitFor();
  };
  const inSettings = (name: string, open: View['open']): View => ({ name, open, within: '.settings-modal' });

  // The way through the browser and back: the gate's button makes the program open an address, the
  // script records it, the account double turns it into a link for the owner, and the desktop's
  // opener hands that link over. The sign-in is done once the gate shows an address with “@”.
  async function signIn(): Promise<void> {
    // Makes sure that the file exists before the first read and holds no address from an earlier
    // opening.
    writeFileSync(opened, '');
    await at('.gate .primary').click();
    // The address is written by another process some time after the click, so the file is read
    // again until it is there.
    await expect.poll(() => readFileSync(opened, 'utf8')).toContain('/login');
    // Without a display the desktop's program doesn't look for a handler.
    const desktop = { PATH: process.env.PATH, HOME: home, DISPLAY: ':none', VARNOLT_HEADLESS: '1' };
    const link = account.linkFor(readFileSync(opened, 'utf8').trim(), 'owner');
    // This PATH is the test's own, without `tools`, so the system's `xdg-open` runs here and not
    // the script above. HOME is the workspace's, so a handler is looked up there and not among the
    // settings of whoever runs the test.
    await promisify(execFile)('xdg-open', [link], { env: desktop });
    await at('.gate', '@').waitFor();
  }

  await walk(workspace, [
    {
      name: 'start-slide',
      open: async (say) => {
        await fromAccountMenu(say('acct.help'));
        await press('.help .primary');
      },
      within: '.onb',
    },
    { name: 'start-slide-long', open: () => at('.onb-segment:nth-child(7)').click(), within: '.onb' },
    {
      name: 'start-slide-last',
      // The slides are still open from the two views before, which have no `close`; this one shuts
      // them.
      open: () => at('.onb-segment:last-child').click(),
      within: '.onb',
      close: 'escape',
    },
    { name: 'start-help', open: (say) => fromAccountMenu(say('acct.help')), within: '.help' },
    { name: 'start-setup-1', open: (say) => press('.help-card', say('setup.title')), within: '.setup' },
    ...[2, 3, 4].map((step) => ({
      name: `start-setup-${step}`,
      // Each press leaves the step that the previous view showed: `start-setup-2` moves on from
      // step 1. The fifth step is written apart because it also closes the dialog.
      open: () => press('.setup .modal-foot .primary'),
      within: '.setup',
    })),
    {
      name: 'start-setup-5',
      open: () => press('.setup .modal-foot .primary'),
      within: '.setup',
      close: 'escape',
    },
    inSettings('account-out', async () => {
      // The account double forgets all logins first, so the cabinet is opened as somebody signed
      // out. The next two views go through the gate, and the rest is seen as the owner again.
      account.sessions.clear();
      await tab('cabinet');
    }),
    { name: 'account-gate', open: () => press('.settings-section .primary'), within: '.gate' },
    { name: 'account-gate-in', open: signIn, within: '.gate', close: () => press('.gate .primary') },
    ...TABS.map((id) => inSettings(`tab-${id}`, () => tab(id))),
    inSettings('tab-phone', async () => {
      await tab('pult');
      await at('.ovrel-phones .set-row').waitFor();
      // Space flips the switch, so it is pressed only while the panel is off; otherwise it would
      // turn a working panel off.
      if (await at('.ovrel.is-off').isVisible()) await at('.ovrel input').press('Space');
      // The `:enabled` makes the press wait until the button can be used, as it may not be at once
      // after the switch.
      await press('.ovrel .set-acts button:enabled');
      await at('.ovrel-code').waitFor();
    }),
    inSettings('tab-schedule-form', async (say) => {
      await tab('schedule');
      await press('.settings-section button', say('sched.add'));
    }),
    inSettings('tab-schedule', async (say) => {
      // Fills in the form that `tab-schedule-form` left open, so this view shows the list with a
      // task in it.
      await at('.settings-section textarea').fill('Count the vases that were sold this week');
      await press('.settings-section button', say('common.save'));
    }),
    ...AGENTS.map((agent) =>
      inSettings(`agent-${agent}`, async () => {
        await tab('ai');
        await press('.agent-pick button', agent);
      }),
    ),
    {
      name: 'agent-tools',
      open: async (say) => {
        await press('.agent-pick button', 'Claude');
        await press('.settings-section button', say('mcp.configure'));
      },
      within: '.mcp-panel',
      close: 'escape',
    },
    ...PANES.map((pane) => ({
      ...inSettings(`owner-${pane}`, async (say) => {
        await tab('skills');
        // Without `exact`, a name also matches any longer label that contains it. `first()`
        // settles the case of two buttons with the same label, which Playwright would refuse to
        // press.
        await at('.settings-section')
          .getByRole('button', { name: say(`appset.admin.pane.${pane}`), exact: true })
          .first()
          .press('Enter');
      }),
      // A release's notes are the owner's own words; the brain's labels are in Russian and English only.
      meant: /other language "(Первая версия|[\w-]+ (developer|engineer|designer)")/,
    })),
    { ...inSettings('tab-left', () => tab('memory')), close: 'escape' },
    {
      name: 'update',
      open: () => page.evaluate(windowCode(UPDATE_OFFER)),
      within: '.modal.update',
      close: 'escape',
    },
    {
      name: 'update-running',
      open: async () => {
        // Escape closed the offer in the view before, so it is put up again. The `updateInstall`
        // in it returns a promise that never settles, and progress is reported once as 42, so the
        // running state stands still while it is looked at.
        await page.evaluate(windowCode(UPDATE_OFFER));
        await press('.update-actions .primary');
      },
      within: '.modal.update',
    },
  ]);
});
