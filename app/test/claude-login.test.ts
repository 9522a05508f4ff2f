// The person's Claude login with the real program: renewed in mid-turn, ended by the service, and made anew by the buttons.
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { pointClaudeLoginAt } from './doubles/claude-login.ts';
import { installRealClaude, realClaudeMayRun } from './doubles/claude-program.ts';
import { startClaudeService } from './doubles/claude-service.ts';
import { toolScript } from './doubles/tool-script.ts';
import { tempFolder } from './temp-folder.ts';
import { openSettings, startWorkspace } from './workspace.ts';

/** So long the workspace waits for a new token. */
const RENEWAL_LIMIT_MS = 10_000;

// One long run in which each step needs the one before it. The number of answer feet, one to four,
// shows that a turn has ended well, and service.logins.given() counts the logins handed out, so
// that a second renewal for the same refusal would be noticed.
test.runIf(realClaudeMayRun())(
  'a login that the service refuses in mid-turn is renewed once; after it was ended the buttons lead to the next answer',
  async () => {
    const [home, data, tools] = [tempFolder(), tempFolder(), tempFolder()];
    const service = await startClaudeService();
    installRealClaude(home, service.url, { ANTHROPIC_API_KEY: '' });
    pointClaudeLoginAt(data, service.url);
    const browser = join(tools, 'opened');
    // Takes the browser's place: it writes the address it is given to a file. Its folder stands
    // first in PATH, so it is found before the system's own xdg-open.
    writeFileSync(join(tools, 'xdg-open'), `#!/bin/sh\necho "$1" > ${browser}\n`, { mode: 0o755 });
    const workspace = await startWorkspace({ home, data, env: { PATH: `${tools}:${process.env.PATH}` } });
    onTestFinished(async () => {
      await workspace.stop();
      service.close();
    });
    const { page } = workspace;
    const col = page.locator('.agent-col[data-agent="claude"]');
    const row = page
      .locator('.settings-body [data-conn="claude"], .settings-body .set-row', { hasText: 'Claude' })
      .first();
    const say = async (text: string) => {
      await col.locator('.input').fill(text);
      await col.locator('.input').press('Enter');
    };
    const answers = () => col.locator('.answer-foot').count();
    async function signIn(): Promise<void> {
      // Emptied first, or the second sign-in would read the address of the first and send back an
      // old state.
      writeFileSync(browser, '');
      await row.getByRole('button', { name: 'Sign in' }).click();
      await expect.poll(() => readFileSync(browser, 'utf8')).toContain('state=');
      // The settings may be closed while the person is in the browser.
      await page.keyboard.press('Escape');
      await openSettings(page, 'connections');
      const state = new URL(readFileSync(browser, 'utf8').trim()).searchParams.get('state');
      // The service's state goes back behind the code, so an address with state=abc gives
      // code#abc. The trim above removes the line end that echo adds.
      await row.locator('.claude-code-form input').fill(`code#${state}`);
      await row.locator('.claude-code-form button').click();
      await row.getByRole('button', { name: 'Disconnect' }).waitFor();
      await page.keyboard.press('Escape');
    }

    await openSettings(page, 'connections');
    await signIn();
    await say('Hello');
    await expect.poll(answers).toBe(1);
    // Taken after the first answer, so that the checks below count renewals from here on.
    const given = service.logins.given();

    await say(`Look first\n${toolScript({ name: 'Read', input: { file_path: join(home, 'a.txt') } })}`);
    // The open question holds the turn between two requests. The token is refused exactly there,
    // and the click then lets the same turn go on with it.
    await col.locator('.perm-card').waitFor();
    service.logins.refuseAll();
    await col.locator('.perm-btns button').first().click();
    await expect.poll(answers).toBe(2);
    await workspace.shot('claude-login-renewed');
    expect([await col.locator('.turn-error').count(), service.logins.given()]).toEqual([0, given + 1]);

    // The laptop falls asleep before the answer with the new token is read. No other one would be given.
    service.logins.hooks.onRenewal = () => {
      process.kill(workspace.pid, 'SIGSTOP');
      // Asleep for 11 seconds, one more than the limit, so the time is up when the workspace wakes
      // and finds the answer waiting.
      setTimeout(() => process.kill(workspace.pid, 'SIGCONT'), RENEWAL_LIMIT_MS + 1000);
      // The hook removes itself, so that a later renewal does not stop the workspace again.
      service.logins.hooks.onRenewal = undefined;
    };
    service.logins.refuseAll();
    await say('Good morning');
    await expect.poll(answers).toBe(3);
    // One more login than before: the late answer was used, and no second renewal was asked for.
    expect([await col.locator('.turn-error').count(), service.logins.given()]).toEqual([0, given + 2]);

    // From here on renewing does not help either, so the turn has to end with an error that leads
    // to the settings.
    service.logins.end();
    await say('And now?');
    await col.locator('.turn-error', { hasText: 'sign in' }).waitFor();
    await workspace.shot('claude-login-ended');
    await col.locator('.to-connections').click();
    await row.getByText('expired').waitFor();
    await workspace.shot('claude-login-row');
    await signIn();
    await say('Once more');
    await expect.poll(answers).toBe(4);
  },
);
