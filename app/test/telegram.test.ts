// Tasks from Telegram and from the schedule, with the real agent programs and the bot's double.

import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { startBot } from './doubles/bot.ts';
import { installRealClaude, realClaudeMayRun } from './doubles/claude-program.ts';
import { startClaudeService } from './doubles/claude-service.ts';
import { installRealCodex, logInToCodex, realCodexMayRun } from './doubles/codex-program.ts';
import { startCodexService } from './doubles/codex-service.ts';
import { placeProgram } from './doubles/place-program.ts';
import { DOUBLE_KEY, startProviderService } from './doubles/provider-service.ts';
import { tempFolder } from './temp-folder.ts';
import { botSocketIn, openSettings, startWorkspace } from './workspace.ts';

const SLOWLY = { timeout: 240_000 };

/**
 * Everything that outlives a restart lies in home and data, so start() and bot() may be called
 * again after a kill and find what the run before left. The two meet at a socket whose path
 * follows from data, which is why neither is handed to the other and either may come first. Each
 * call registers its own stop for the end of the test.
 */
async function desk() {
  const folder = tempFolder();
  const [home, data] = [join(folder, 'home'), join(folder, 'data')];
  const service = await startClaudeService('All is well.');
  onTestFinished(() => void service.close());
  installRealClaude(home, service.url);
  return {
    service,
    home,
    data,
    async start() {
      const workspace = await startWorkspace({ home, data, env: { LANGUAGE: 'en' } });
      onTestFinished(workspace.stop);
      return workspace;
    },
    async bot() {
      const bot = await startBot(botSocketIn(data));
      onTestFinished(bot.stop);
      return bot;
    },
  };
}

const questions = (page: Page) => page.locator('.bubble-row.user .bubble-text').allInnerTexts();

test.runIf(realClaudeMayRun())(
  'a task from Telegram runs once and its answer comes once, also across a crash',
  async () => {
    const { service, ...at } = await desk();
    const first = await at.start();
    await first.page.locator('.input').fill('Plan the week');
    await first.page.keyboard.press('Enter');
    await first.page.getByText('All is well.').first().waitFor(SLOWLY);
    // No bot has been started yet, and the output must name the bridge exactly once; a line for
    // each failed attempt to reach it would break this.
    expect(first.output().match(/\[telegram-bridge]/g)).toHaveLength(1);

    const early = await at.bot();
    await expect
      .poll(() => early.routes, SLOWLY)
      .toMatchObject([{ agent: 'claude', title: 'Plan the week' }]);
    // The chat's id, kept for later: after the crash the same chat must be offered under it again.
    const address = early.routes[0]?.sessionId;
    // The same id goes out twice on purpose. Only one question may show up in the chat, which is
    // checked below.
    for (const _twice of [1, 2]) early.sendTask(address, 'From the road @@slow 600', 'one');
    await expect.poll(() => JSON.stringify(service.requests.at(-1)), SLOWLY).toContain('From the road');
    // The bot goes before the answer is let through, so the result cannot be delivered and has to
    // wait in the pending file. The kill comes only when the outcome is written there.
    await early.stop();
    service.hurry();
    const file = join(at.data, 'telegram-pending.json');
    await expect.poll(() => readFileSync(file, 'utf8'), SLOWLY).toContain('"outcome"');
    expect(await questions(first.page)).toEqual(['Plan the week', 'From the road @@slow 600']);
    await first.kill9();

    const bot = await at.bot();
    const second = await at.start();
    // The second start delivers what the first one had finished, under the request name made of
    // task- and the id.
    await expect
      .poll(() => bot.kept.results.one)
      .toMatchObject({ ok: true, requestId: 'task-one', engine: 'claude' });
    // Once delivered, the task leaves the pending list, but its id stays among the done ones.
    await expect.poll(() => JSON.parse(readFileSync(file, 'utf8'))).toEqual({ pending: [], done: ['one'] });

    // A program that never begins keeps the task waiting until the kill.
    placeProgram(at.home, 'claude', 'exec cat > /dev/null');
    // Whoever is away can go on in the chat: it stands open again.
    await expect.poll(() => bot.routes).toMatchObject([{ sessionId: address }]);
    bot.sendTask(address, 'Still waiting', 'two');
    // The quotes belong to the searched text, so it is the id in the JSON that is found. Killing
    // before it is on disk would lose the task.
    await expect.poll(() => readFileSync(file, 'utf8')).toContain('"two"');
    await second.kill9();
    // The real program must be back in place before the third start, or the task could not be
    // finished after the click.
    installRealClaude(at.home, service.url);
    const third = await at.start();
    // The kill may have come before the program's start or after it.
    await expect.poll(() => bot.kept.told.at(-1)).toMatch(/decision.*: Still waiting/);
    // An interrupted task is not run again by itself: the bot is told that a decision is needed,
    // and this click gives it.
    await third.page.locator('.queue-btns .btn').first().click();
    await expect.poll(() => bot.kept.results.two, SLOWLY).toMatchObject({ ok: true, result: 'All is well.' });
    expect(bot.kept.told).toHaveLength(3);
  },
);

test.runIf(realClaudeMayRun() && realCodexMayRun())(
  'a reminder shows at its time, and a task runs behind the person in a chat of its own',
  async () => {
    const at = await desk();
    const codex = await startCodexService();
    const provider = await startProviderService();
    onTestFinished(() => void [codex.close(), provider.close()]);
    installRealCodex(at.home, codex.url);
    logInToCodex(at.data);
    provider.pointAt(at.data);
    const workspace = await at.start();
    const bot = await at.bot();
    const { page } = workspace;
    // Months count from 0, so this is 7 January 2030, 08:00. The clock is installed before the
    // reload so that the page's code starts under it.
    await page.clock.install({ time: new Date(2030, 0, 7, 8, 0) });
    await workspace.reload();
    await openSettings(page, 'schedule');
    const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
    // Both entries keep the time the form offers, 09:00, which the reminder's stored form shows
    // below.
    for (const [kind, text] of [
      ['Reminder', 'Water the plants'],
      ['Task', 'Check the tests'],
    ] as const) {
      await press('Add');
      await press(kind);
      await page.locator('.sched-form textarea').fill(text);
      await page.locator('.sched-form .switch:visible').click();
      await workspace.shot(`schedule-${kind}`);
      await press('Save');
    }
    await page.keyboard.press('Escape');
    // The bridge's reminders lie in a file beside the bot's socket. The match also compares the
    // length of the list, so the scheduled task must not appear in it.
    const reminders = () => JSON.parse(readFileSync(`${botSocketIn(at.data)}.reminders.json`, 'utf8'));
    await expect
      .poll(() => reminders().list)
      .toMatchObject([{ text: 'Water the plants', time: '09:00', alarm: true }]);

    // The keyboard types into whatever has the focus. If the reminder or the background task took
    // it, the second half of the sentence would miss this field.
    await page.locator('.input').click();
    await page.keyboard.type('I am ');
    // From 08:00 to 09:01, just past the time of both entries.
    await page.clock.fastForward('01:01:00');
    await page.getByText('Reminder: Water the plants').waitFor();
    // Attached is enough here, because a background column need not be visible.
    await page.locator('.agent-col.is-bg .bubble-row.user').waitFor({ state: 'attached' });
    await page.keyboard.type('typing on');
    expect(await page.locator('.agent-col:not(.is-bg) .input').inputValue()).toBe('I am typing on');
    const notices = () => bot.kept.told.filter((text) => text.startsWith('Scheduled'));
    await expect
      .poll(notices, SLOWLY)
      .toEqual(['Scheduled task done: Check the tests\nThe answer is in its chat.']);

    await openSettings(page, 'schedule');
    await press('Run now');
    await expect.poll(() => notices().length, SLOWLY).toBe(2);
    await workspace.shot('schedule-list');
    // Two runs in one chat, each with a question and an answer, make 4.
    expect(await page.evaluate(() => window.sundrel.chatsList('claude'))).toMatchObject({
      chats: [{ count: 4 }],
    });

    // Each agent's task goes on in its own chat, also when its window was closed meanwhile.
    async function runNow(text: string, outcome: string): Promise<void> {
      // Counted before the click, so that only notices of this run are compared, and exactly one
      // must come.
      const before = notices().length;
      await page.locator('.sched-list .set-row', { hasText: text }).getByRole('button').first().click();
      await expect
        .poll(() => notices().slice(before), SLOWLY)
        .toEqual([expect.stringContaining(`Scheduled task ${outcome}: ${text}`)]);
    }
    for (const agent of ['codex', 'deepseek']) {
      const text = `Report, ${agent}`;
      await press('Add');
      await page.locator('.sched-form textarea').fill(text);
      await page.locator('.sched-form select').first().selectOption(agent);
      await page.locator('.sched-form .switch:visible').click();
      await press('Save');
      // Without a key the first run has to fail; the key is saved only then, and the same entry
      // succeeds afterwards.
      if (agent === 'deepseek') {
        await runNow(text, 'failed');
        await page.evaluate((key) => window.sundrel.saveProviderKey('deepseek', key), DOUBLE_KEY);
      }
      await runNow(text, 'done');
      // The event is sent straight to the button, without Playwright's wait for it to be visible,
      // as the column may be in the background.
      await page.locator(`.agent-col[data-agent="${agent}"] .agent-close`).dispatchEvent('click');
      await runNow(text, 'done');
      // Two finished runs add two messages each, which makes 4; for deepseek the failed run before
      // them adds one more, which makes 5. The id is passed as an argument because the function
      // runs in the page and cannot see this scope.
      await expect
        .poll(() => page.evaluate((id) => window.sundrel.chatsList(id), agent))
        .toMatchObject({ chats: [{ title: text, count: agent === 'codex' ? 4 : 5 }] });
    }
  },
);

test.runIf(realClaudeMayRun())(
  'whoever is away hears that a restart cut a scheduled task off, and later of its end',
  async () => {
    const { service, ...at } = await desk();
    const first = await at.start();
    const bot = await at.bot();
    await openSettings(first.page, 'schedule');
    await first.page.getByRole('button', { name: 'Add', exact: true }).click();
    await first.page.locator('.sched-form textarea').fill('Check the tests @@slow 9999');
    await first.page.locator('.sched-form .switch:visible').click();
    await first.page.getByRole('button', { name: 'Save', exact: true }).click();
    await first.page.getByRole('button', { name: 'Run now', exact: true }).click();
    // The kill must hit work that is under way, so it waits until the request has reached the
    // service.
    await expect.poll(() => JSON.stringify(service.requests.at(-1)), SLOWLY).toContain('Check the tests');
    await first.kill9();

    const { page } = await at.start();
    // The bot was not restarted, so its list goes on across the crash. Exactly one message may be
    // there before the person has decided anything.
    await expect
      .poll(() => bot.kept.told, SLOWLY)
      .toEqual([expect.stringContaining('A restart cut the work off')]);
    service.hurry();
    await page.locator('.queue-btns .btn').first().click();
    // Skips the message about the restart; after it only the end of the task may follow.
    await expect
      .poll(() => bot.kept.told.slice(1), SLOWLY)
      .toEqual([expect.stringContaining('Scheduled task done: Check the tests @@slow 9999')]);
  },
);
