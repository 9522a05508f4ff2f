/*
 * Runs the real window against local doubles of the model services and follows one person's
 * connection, memory and window control through all the agents. Messages carry scripts of tool
 * calls; the checks read what the window shows and what the services were last sent. The order
 * matters: keys, project and access modes are set first, then the server is connected, and later
 * parts build on the chats made before. The window is then stopped and started again on the same
 * folders, to see what was kept. The helpers read `workspace` and `page` at each call, so they go
 * on working with the second window.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { EVERYTHING_SERVER } from '../src/main/services/mcp/testing/servers.ts';
import { addProject, offerProject } from './add-project.ts';
import { AGENTS } from './agents-at-work.ts';
import { installRealClaude } from './doubles/claude-program.ts';
import { startClaudeService } from './doubles/claude-service.ts';
import { installRealCodex, logInToCodex } from './doubles/codex-program.ts';
import { startCodexService } from './doubles/codex-service.ts';
import { DOUBLE_KEY, startProviderService } from './doubles/provider-service.ts';
import { type ScriptedCall, toolScript } from './doubles/tool-script.ts';
import { processesWith } from './processes.ts';
import { tempFolder } from './temp-folder.ts';
import { openSettings, startWorkspace } from './workspace.ts';

const FACT = 'Keeps bees on the roof';

/** What agent programs are started with lies in one folder. */
const keyFiles = (temp: string): string[] =>
  readdirSync(temp)
    .filter((name) => name.startsWith('varnolt-secrets-'))
    .flatMap((name) => readdirSync(join(temp, name)));

/** A server's tool as each kind of model names it. */
function callOf(agent: string, server: string, tool: string, input: object): ScriptedCall {
  // For the tool get-sum of the server sums_co, codex gets the name get_sum in the namespace
  // mcp__sums_co, and the others get mcp__sums_co__get-sum. The window's own tools are plain to
  // the models with a key, as computer_click, while claude sees them as a server's.
  if (agent === 'codex') return { namespace: `mcp__${server}`, name: tool.replace('-', '_'), input };
  const isOwn = server === 'varnolt_computer' && agent !== 'claude';
  return { name: isOwn ? `computer_${tool}` : `mcp__${server}__${tool}`, input };
}

test.runIf(AGENTS.length === 2)(
  "every agent gets the person's server, memory and window, also after a restart",
  async () => {
    const folder = tempFolder();
    const [home, data, project] = [join(folder, 'home'), join(folder, 'data'), join(folder, 'project')];
    for (const each of [home, project]) mkdirSync(each);
    const [keyed, claude, codex] = await Promise.all([
      startProviderService(),
      startClaudeService(),
      startCodexService(),
    ]);
    keyed.pointAt(data);
    installRealClaude(home, claude.url);
    installRealCodex(home, codex.url);
    logInToCodex(data);
    const env = offerProject(project, { 'notes.md': 'Notes\n' });
    // Both variables are replaced at the restart.
    let workspace = await startWorkspace({ home, data, env });
    let { page } = workspace;
    // This also runs when a check fails, and stops the window that is current by then; the first
    // one is stopped in the test itself.
    onTestFinished(async () => {
      await workspace.stop();
      for (const service of [keyed, claude, codex]) service.close();
    });
    const colOf = (agent: string) => page.locator(`.agent-col[data-agent="${agent}"]`);
    const tabOf = (agent: string) => page.locator(`.tab[data-instance-id="${agent}-1"]`);
    const allowOf = (agent: string) => colOf(agent).locator('.perm-btns button').first();
    // The agents with a key share one service and so one list of requests. Their last request must
    // be read before another of them speaks.
    const sentBy = (agent: string) =>
      JSON.stringify({ claude, codex }[agent]?.requests.at(-1) ?? keyed.requests.at(-1));
    const leaveSettings = () => page.locator('.settings-side-back').click();

    /** Gives the wait for the answer. */
    async function say(agent: string, text: string): Promise<() => Promise<void>> {
      // An agent that has no tab yet is opened with its toggle. The answers are counted before the
      // message goes out, so that one more means this message is answered.
      await ((await tabOf(agent).count())
        ? tabOf(agent)
        : page.locator(`.agent-toggle[data-agent="${agent}"]`)
      ).click();
      const answers = () => colOf(agent).locator('.answer-foot').count();
      const before = await answers();
      await colOf(agent).locator('.input').fill(text);
      await colOf(agent).locator('.input').press('Enter');
      // A function is returned, not the promise itself, which an async function would wait for. So
      // the caller can deal with a permission card while the answer is pending.
      return () => expect.poll(answers, { timeout: 240_000 }).toBe(before + 1);
    }
    const ask = async (agent: string, text: string) => (await say(agent, text))();
    // The opening words are also the mark by which the chat is found again after the restart.
    const askForSum = (agent: string, a: number) =>
      say(agent, `For ${agent}: add them.\n${toolScript(callOf(agent, 'sums_co', 'get-sum', { a, b: 2 }))}`);

    // The result must be missing from the last request while the card is open, and be there once
    // it is allowed. Each round takes another number, 40 and then 70, so a sum from an old chat
    // cannot pass for a new one.
    async function everyAgentAdds(a: number): Promise<void> {
      for (const agent of ['deepseek', ...AGENTS]) {
        const answered = await askForSum(agent, a);
        expect(await colOf(agent).locator('.perm-card').innerText()).toContain('Sums & Co: get-sum');
        const sum = `The sum of ${a} and 2 is ${a + 2}`;
        expect(sentBy(agent)).not.toContain(sum);
        await workspace.shot(`mcp-card-${agent}`);
        await allowOf(agent).click();
        await answered();
        expect(sentBy(agent)).toContain(sum);
      }
    }

    await page.evaluate(() => {
      localStorage.setItem('ui:lang', 'en');
      localStorage.setItem('grok:webSearch', '1');
    });
    await workspace.reload();
    for (const id of ['deepseek', 'gemini', 'grok'])
      await page.evaluate((given) => window.sundrel.saveProviderKey(given.id, given.key), {
        id,
        key: DOUBLE_KEY,
      });
    await addProject(page);
    // In the mode "ask" a call would wait for a confirmed plan first.
    for (const agent of ['deepseek', 'gemini', ...AGENTS]) {
      // The promise is kept and not awaited, because it settles after the question in the dialog
      // has been answered. Awaiting it here would stop the test for good.
      const changed = page.evaluate((change) => window.sundrel.permSet(change), {
        agent,
        value: 'edits',
      } as const);
      await (await workspace.dialog())
        .locator('.btn:not(.primary)')
        .click()
        .catch(() => undefined);
      expect(await changed).toMatchObject({ value: 'edits' });
    }

    const panel = page.locator('.mcp-panel');
    /** Adds a command in the open settings, and allows it. */
    async function connect(name: string, program: string, given: string): Promise<void> {
      await page.getByRole('button', { name: 'Set up connections' }).click();
      await panel.getByLabel('Name', { exact: true }).fill(name);
      await panel.getByLabel('Kind of server').selectOption('command');
      await panel.getByLabel('Program').fill(program);
      await panel.getByLabel('Arguments').fill(given);
      await workspace.shot('mcp-form');
      await panel.getByRole('button', { name: 'Add', exact: true }).click();
      const question = await workspace.dialog();
      // The question must show the arguments that were given, so that the person sees what is
      // going to be run.
      expect(await question.getByRole('alertdialog').innerText()).toContain(given);
      // The box goes with the click, which the driver may take for a failure.
      await question
        .getByRole('button', { name: 'Allow' })
        .click()
        .catch(() => undefined);
      await panel.getByText(name, { exact: true }).waitFor();
    }

    await openSettings(page, 'ai');
    // The folder at the end of the line is only a mark by which the test finds the server's processes.
    await connect('Sums & Co', process.execPath, `${EVERYTHING_SERVER} stdio ${folder}`);
    await expect.poll(() => readdirSync(data)).toContain('mcp.json.enc');
    await panel.locator('.set-row').first().scrollIntoViewIfNeeded();
    await workspace.shot('mcp-panel');
    await page.keyboard.press('Escape');
    await page.getByText('Connected: Sums & Co').waitFor();
    await workspace.shot('mcp-section');
    await leaveSettings();

    // The first letter of "bees" is escaped, so the message does not hold the fact word for word
    // and a search for it cannot hit here. Once the script is decoded, the answer does hold it.
    await ask(
      'gemini',
      `For gemini: I keep bees. @@say "Noted.\\n⟦ПАМЯТЬ: ${FACT.replace('bees', '\\u0062ees')}⟧"`,
    );
    // The memory mark is taken out of the answer before it is shown.
    expect(await colOf('gemini').locator('.answer').innerText()).toBe('Noted.');
    await everyAgentAdds(40);
    // Splitting by a text gives one part more than it occurs, so 1 means that the fact and the
    // heading are each told exactly once.
    for (const agent of ['deepseek', ...AGENTS])
      expect([FACT, '# Remembering the user'].map((text) => sentBy(agent).split(text).length - 1)).toEqual([
        1, 1,
      ]);
    expect(sentBy('codex')).toContain('«Sums & Co» = server');
    // The files go some time after the programs have started, so the check waits for the folder to
    // be empty.
    await expect.poll(() => keyFiles(String(env.TMPDIR))).toEqual([]);

    await ask('grok', 'What is new?');
    expect(await colOf('grok').locator('.answer a').first().getAttribute('href')).toContain('one.example');

    await openSettings(page, 'memory');
    expect(await page.locator('.memory-fact').innerText()).toMatch(new RegExp(`${FACT}\\n.* · from Gemini`));
    await workspace.shot('memory-tab');
    await page.locator('.settings-tabs [data-tab="common"]').click();
    await page.locator('.set-row', { hasText: 'Agents may work in this window' }).locator('.switch').click();
    await expect.poll(() => page.evaluate(() => window.sundrel.computerGet())).toMatchObject({ on: true });
    await workspace.shot('computer-switch');
    await leaveSettings();

    for (const agent of AGENTS) {
      // For claude the picture is followed by words with a memory mark, which must not show up in
      // the saved chat either. Spreading `false` adds nothing for the other agent.
      const look = {
        ...callOf(agent, 'varnolt_computer', 'screenshot', {}),
        ...(agent === 'claude' && { thenSay: 'I see it.\n⟦ПАМЯТЬ: Likes maps⟧' }),
      };
      await ask(agent, `Look.\n${toolScript(look)}`);
      expect(sentBy(agent)).toContain('Screenshot of the VARNOLT window');
      expect(await colOf(agent).locator('.gen-img').count()).toBe(1);
    }
    await workspace.shot('computer-shot');

    // Gives the middle of an element in the pixels of a screenshot, which is at most 1280 wide. In
    // a window of 1600 the scale is 0.8, and a point at 1000 becomes 800.
    async function pointOf(shown: Locator) {
      const { x = 0, y = 0, width = 0, height = 0 } = (await shown.boundingBox()) ?? {};
      const scale = Math.min(1, 1280 / (await page.evaluate(() => innerWidth)));
      return { x: (x + width / 2) * scale, y: (y + height / 2) * scale };
    }
    const use = (tool: string, input: object = {}) => callOf('gemini', 'varnolt_computer', tool, input);
    // This call is left waiting at its card, as the target for the other agent; `added` is awaited
    // after the person has allowed it.
    const added = await askForSum('deepseek', 5);
    const allow = await pointOf(allowOf('deepseek'));
    // Both points are measured now, because the script must hold its numbers before it is sent.
    const tab = await pointOf(tabOf('deepseek').locator('.mark-agent'));
    // A card hears no press in its first half second, which a quick machine would need for all four steps.
    await page.evaluate(() => {
      const sheet = new CSSStyleSheet();
      sheet.replaceSync('.perm-card { animation: none !important; }');
      document.adoptedStyleSheets.push(sheet);
    });
    await ask(
      'gemini',
      `Help DeepSeek.\n${toolScript(use('screenshot'), use('click', tab), use('screenshot'), use('click', allow))}`,
    );
    // The agent may look and change tabs, but its press on the permission card is refused. The
    // card stays, and the person's own click still works.
    expect(keyed.results().map((told) => told.split(' ')[0])).toEqual([
      'Screenshot',
      'Clicked',
      'Screenshot',
      'Refused:',
    ]);
    expect(await allowOf('deepseek').isVisible()).toBe(true);
    await workspace.shot('computer-card-refused');
    await allowOf('deepseek').click();
    await added();

    // Open in the right drawer stands a project that is closed to the agents, with the button that would open it.
    writeFileSync(`${project}.next`, folder);
    await page.locator('#new-project').click();
    await page.locator('.proj-ed-folder button').first().click();
    await page.locator('.proj-ed-access input').uncheck();
    await page.locator('.proj-ed .primary').click();
    await page.locator('.proj.off .proj-name').click();
    const open = await pointOf(page.locator('.folders-section .btn'));

    await page.keyboard.press('Control+`');
    const terminal = await pointOf(page.locator('.term-panel'));
    // Measured in the column that is open now. When the script runs, gemini's column stands in its
    // place, and the text arrives there.
    const field = await pointOf(colOf('deepseek').locator('.input'));
    const typing = [
      use('click', field),
      use('type', { text: 'old' }),
      use('key', { keys: 'ctrl+a' }),
      use('type', { text: 'new' }),
      use('key', { keys: 'enter' }),
      use('click', await pointOf(colOf('deepseek').locator('.send'))),
      use('click', await pointOf(colOf('deepseek').locator('.cur-access'))),
    ];
    // The sum comes first because its card halts the script, which leaves time to put the closed
    // project back into the drawer.
    const sum = callOf('gemini', 'sums_co', 'get-sum', { a: 6, b: 2 });
    const script = toolScript(sum, use('click', terminal), use('click', open), ...typing);
    const typed = await say('gemini', `Type.\n${script}`);
    await allowOf('gemini').waitFor();
    // The drawer has followed the message to its chat's project. The press takes no focus, which it would follow again.
    await page.locator('.proj.off .proj-name').click();
    await allowOf('gemini').dispatchEvent('click');
    await typed();
    // Counted from the sum as 0, the refused calls are the terminal, the opening button, Enter,
    // the send button and the access switch. Typing is allowed, and ctrl+a lets "new" replace
    // "old".
    expect([
      keyed.results().flatMap((told, at) => (told.startsWith('Refused:') ? at : [])),
      await colOf('gemini').locator('.input').inputValue(),
    ]).toEqual([[1, 2, 7, 8, 9], 'new']);
    expect(await page.locator('.proj.off').count()).toBe(1);

    await openSettings(page, 'ai');
    // The program `false` ends at once, so this connection cannot start. Each agent must say so
    // beside its answer and still give one.
    await connect('Lost', 'false', 'at once');
    await page.keyboard.press('Escape');
    await leaveSettings();
    for (const agent of ['deepseek', ...AGENTS]) {
      await ask(agent, 'Hello');
      await colOf(agent)
        .locator('.answer-aside', { hasText: 'The connection “Lost” did not start' })
        .waitFor();
    }

    await workspace.stop();
    // Linux keeps the arguments of a process with a zero byte between them, hence the \0 before
    // the folder that marks the server.
    expect(processesWith(`stdio\0${folder}`)).toEqual([]);
    expect(readdirSync(String(env.TMPDIR)).filter((name) => name.startsWith('varnolt-secrets-'))).toEqual([]);
    // Read as latin1, each byte is one character, so the plain name would be found in the file if
    // it were there.
    expect(readFileSync(join(data, 'mcp.json.enc'), 'latin1')).not.toContain('Sums');

    // The same home, data and environment are given, so whatever is found from here on was kept on
    // disk.
    workspace = await startWorkspace({ home, data, env });
    ({ page } = workspace);
    await page.locator('.proj').first().waitFor();
    // The pictures must come back with the saved chats, and the memory marks must stay hidden in
    // them.
    for (const agent of ['gemini', ...AGENTS]) {
      await page.getByText(`For ${agent}:`).first().click();
      await colOf(agent).locator('.gen-img').first().waitFor();
      expect((await colOf(agent).locator('.answer').allInnerTexts()).join()).not.toContain('⟦');
    }
    await workspace.shot('computer-shot-saved');
    await everyAgentAdds(70);
    expect(page.context().pages()).toHaveLength(1);
  },
);
