// The phone remote from the panel to the real Claude program, with the bot's double in between.
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { agentAtWork } from './agents-at-work.ts';
import { type Line, startBot } from './doubles/bot.ts';
import { realClaudeMayRun } from './doubles/claude-program.ts';
import { createPhone } from './doubles/phone.ts';
import { toolScript } from './doubles/tool-script.ts';
import { tempFolder } from './temp-folder.ts';
import { botSocketIn, openSettings, startWorkspace } from './workspace.ts';

/**
 * The same PIN pairs the phone, unlocks it before and after the restart, and is searched for in
 * the logs at the end.
 */
const PIN = '481516';
const PHOTO = readFileSync('app/assets/icon/icon.png');

test.runIf(realClaudeMayRun())(
  'a paired phone sends, reads, allows and stops; the desk keeps every right',
  async () => {
    const work = await agentAtWork('claude', { 'a.txt': 'helo\n' });
    const { workspace, service, person, data, home, shell, tool } = work;
    // The bot's socket lies in the workspace's data folder, so the workspace comes first, and the
    // bot listens before the remote is switched on.
    const bot = await startBot(botSocketIn(data));
    onTestFinished(bot.stop);
    const phone = createPhone(bot);
    const { page } = workspace;
    // Nobody answers cards on the person's behalf here: they must stay open until the phone or a
    // click at the desk settles them.
    person.answer = () => undefined;

    await openSettings(page, 'pult');
    await page.locator('.ovrel .switch').click();
    await page.locator('.ovrel .set-acts button').click();
    await page.locator('.ovrel-code').waitFor();
    const code = await page.locator('.ovrel-code-value').innerText();
    await workspace.shot('phone-code');
    // Pairing travels through the bot, so it has to wait for the connection.
    await expect.poll(bot.isConnected, { timeout: 240_000 }).toBe(true);
    // The code is typed as people type it, in small letters and with a space for the dash, and
    // must still be accepted.
    expect(await phone.pair(code.toLowerCase().replace('-', ' '), PIN, 'Anna’s phone')).toMatchObject({
      ok: true,
    });
    await page.locator('.ovrel-phones').getByText('Anna’s phone').waitFor();
    await workspace.shot('phone-paired');
    await page.keyboard.press('Escape');

    expect(await phone.unlock(PIN)).toMatchObject({ ok: true });
    const { chatId } = await phone.call('new-chat', { agent: 'claude' });
    const chat = { agent: 'claude', chatId };
    // Asks again at each call, so that a poll sees the chat grow.
    const messages = async (): Promise<Line[]> => (await phone.call('phone-chat', chat)).messages;
    await expect
      .poll(async () => (await phone.call('phone-snapshot')).chats)
      .toMatchObject([{ id: chatId, open: true }]);
    const [project] = (await phone.call('phone-snapshot')).projects;
    // The chat is put into the project before its first message; its row is looked for among the
    // project's chats below.
    expect(await phone.call('set-chat-folder', { ...chat, folder: project.key })).toMatchObject({ ok: true });
    expect(await phone.send('claude', chatId, 'What is on the photo?', { 'photo.png': PHOTO })).toMatchObject(
      { ok: true },
    );
    await expect
      .poll(messages, { timeout: 240_000 })
      .toMatchObject([{ role: 'user', attachments: ['photo.png'] }, { role: 'bot' }]);
    // The agent sees the photo, and is told where its file lies: else it could put it on no page.
    const told = JSON.stringify(service.requests);
    expect(told).toContain('"image"');
    // If the sentence is missing, the path is empty and reading it fails, so the test can't pass
    // without the file. Comparing the bytes then shows that the photo arrived unchanged.
    const [, photo = ''] =
      /“photo\.png” as a file, for a text, a command or, embedded as a data: URL, a page: (.+?\.png)/.exec(
        told,
      ) ?? [];
    expect(readFileSync(photo)).toEqual(PHOTO);
    await page.locator('.proj-chats .chat-row', { hasText: 'What is on the photo?' }).waitFor();
    await expect.poll(() => bot.kept.told).toEqual(['The agent has answered.']);
    // Exactly one bubble: the phone's message must not show up twice at the desk.
    expect(await page.locator('.bubble-row.user').allInnerTexts()).toEqual([
      expect.stringContaining('What is on the photo?'),
    ]);

    // The column's level is raised at the desk; under the level that it had, the command would not even be asked for.
    const notes = join(tempFolder(), 'notes.txt');
    // The file lies in a temporary folder outside the project. Its words can reach the model only
    // if the command really ran, which the last request shows below.
    writeFileSync(notes, 'from outside\n');
    // This function runs in the browser and can't see the test's variables, so the chat's id is
    // handed over as an argument.
    await page.evaluate(
      (id) => window.sundrel.outboxAttach('claude', id, 'claude-1', { mode: 'full', web: true }),
      chatId,
    );
    await phone.send('claude', chatId, toolScript({ ...shell(`cat ${notes}`), thenSay: 'Done reading.' }));
    const cards = async (): Promise<Line[]> => (await phone.call('phone-snapshot')).confirms;
    await expect
      .poll(cards, { timeout: 240_000 })
      .toMatchObject([{ chatId, text: expect.stringContaining(`cat ${notes}`), warnings: [] }]);
    // The same question stands at the desk while the phone holds it. The phone's answer must take
    // it away there, without a click.
    await page.locator('.perm-card').waitFor();
    expect(await phone.answer((await cards())[0] as Line, 'confirm')).toEqual({
      ok: true,
      outcome: 'confirmed',
    });
    await page.locator('.perm-card').waitFor({ state: 'detached' });
    // Two messages from the question about the photo and two from this one.
    await expect.poll(async () => (await messages()).length, { timeout: 240_000 }).toBe(4);
    expect(JSON.stringify(service.requests.at(-1))).toContain('from outside');

    // A plan is confirmed at the desk alone; the change that follows is read on the phone.
    const plan = {
      objective: 'Spell the greeting right',
      requirements: [
        {
          id: 'R1',
          text: 'It is spelt right',
          sourceRefs: ['{{sourceId}}'],
          acceptance: 'It says hello',
          checkRefs: [],
          needsAcceptance: true,
        },
      ],
      scope: { operations: ['edit_file'], targets: ['a.txt'], exclusions: [], maxToolCalls: null },
      impact: [
        { target: 'a.txt', owner: 'team', requirementIds: ['R1'], relatedTargets: [], checks: ['Read it'] },
      ],
    };
    const correction = work.edit('a.txt', 'helo', 'hello');
    const script = toolScript(
      work.read('a.txt'),
      tool('task_read', {}),
      tool('task_propose', { plan, taskId: null, expectedRevision: null }),
      // The first try is told of the area.
      ...[correction, correction],
    );
    await phone.send('claude', chatId, `Fix the spelling.\n${script}`);
    // The phone hears of the plan, but gets no card to confirm it, and a written yes is refused
    // with a reason that points to the card. The work goes on only after the clicks at the desk.
    await expect.poll(() => bot.kept.told.at(-1), { timeout: 240_000 }).toContain(plan.objective);
    expect(await cards()).toEqual([]);
    expect(await phone.send('claude', chatId, 'Yes, go ahead')).toMatchObject({ reason: 'answer-card' });
    await page.locator('.perm-card .perm-option').first().click();
    await page.locator('.perm-card .perm-foot .primary').click();
    // The dot matches no line break, so one line and an empty one must stand between the question
    // and the change. The minus is the typographic sign, not a hyphen.
    await expect
      .poll(cards, { timeout: 240_000 })
      .toMatchObject([{ text: expect.stringMatching(/a\.txt”\?\n.*\n\n− helo\n\+ hello/), warnings: [] }]);
    await phone.answer((await cards())[0] as Line, 'confirm');
    await expect.poll(() => work.text('a.txt'), { timeout: 240_000 }).toBe('hello\n');
    // The column must be idle before the next message, or the stop below could meet the wrong
    // turn.
    await page.locator('.agent-col.is-busy').waitFor({ state: 'detached' });

    await phone.send('claude', chatId, '@@slow 9999');
    // The request must have reached the service first, so that there is a running turn to stop.
    await expect
      .poll(() => JSON.stringify(service.requests.at(-1)), { timeout: 240_000 })
      .toContain('@@slow');
    expect(await phone.call('request-stop', chat)).toEqual({ ok: true, stopped: true });
    await page.locator('.agent-col.is-busy').waitFor({ state: 'detached' });

    // The agent learns in which studio the chat's next page belongs.
    await page.locator('.agent-col:not(.is-bg) .input').fill('/studio');
    await page.keyboard.press('Enter');
    // The studio has to be open before the phone writes, as the request is expected to name its
    // folder ahead of the words. Line breaks are escaped in the JSON text, so the pattern can span
    // them.
    await page.locator('.plan-window .empty-state').waitFor();
    await phone.send('claude', chatId, 'Make a page');
    await expect
      .poll(() => JSON.stringify(service.requests.at(-1)), { timeout: 240_000 })
      .toMatch(/Studio folder: .*Make a page/);

    // Seven misses and their waits are put into the file between two runs.
    const recorded = await phone.sign('unlock', { pin: PIN });
    // The file is changed while no workspace runs, so that the next one starts from the changed
    // count.
    await workspace.stop();
    const file = join(data, 'ovrel-remote-devices.json');
    writeFileSync(file, readFileSync(file, 'utf8').replace('"pinFails":0', '"pinFails":7'));
    const again = await startWorkspace({ home, data });
    onTestFinished(again.stop);
    // The recorded unlock holds the right PIN but was signed before the restart, and is turned
    // away for that. The poll allows for the time until the new workspace answers.
    await expect.poll(() => bot.relay(recorded)).toEqual({ ok: false, reason: 'stale-boot' });
    await openSettings(again.page, 'pult');
    expect(await phone.unlock('0000')).toEqual({ ok: false, reason: 'locked' });
    // The first button lifts the lock and the last one removes the phone. The locator is looked up
    // anew at each use, so it follows changes in the list.
    const buttons = again.page.locator('.ovrel-phones button');
    await again.page.locator('.ovrel-phones .status.bad').waitFor();
    await again.shot('phone-locked');
    await buttons.first().click();
    await again.page.locator('.ovrel-phones .status.on').waitFor();
    expect(await phone.unlock(PIN)).toMatchObject({ ok: true });
    // No window of Codex is open after a start.
    expect(await phone.call('new-chat', { agent: 'codex' })).toMatchObject({ ok: true });
    // The phone's keys begin anew, yet this is no repeat of its first task.
    const { chatId: next } = await phone.call('new-chat', { agent: 'claude' });
    // Unlike the first snapshot, this one may also list the earlier chat, so the new one just has
    // to be among them.
    await expect
      .poll(async () => (await phone.call('phone-snapshot')).chats)
      .toContainEqual(expect.objectContaining({ id: next, open: true }));
    await phone.send('claude', next, 'Are you back?');
    await expect
      .poll(() => JSON.stringify(service.requests.at(-1)), { timeout: 240_000 })
      .toContain('Are you back?');
    await buttons.last().click();
    await again.page.locator('.modal.confirm .danger').click();
    // After the removal at the desk, even a phone that was unlocked a moment ago gets no more
    // data.
    await expect.poll(() => phone.call('phone-snapshot')).toEqual({ ok: false, reason: 'revoked' });
    // The output of both runs is searched, since pairing happened in the first and the PIN was
    // used in each.
    const logs = workspace.output() + again.output();
    for (const secret of [PIN, code, bot.kept.phone?.deviceKey]) expect(logs).not.toContain(secret);
  },
);
