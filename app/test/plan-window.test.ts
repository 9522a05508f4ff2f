// The real Claude program makes a plan; the person follows it, edits it beside the chat and uses the answer.
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { AGENTS, agentAtWork } from './agents-at-work.ts';
import { installRealCodex } from './doubles/codex-program.ts';
import { startCodexService } from './doubles/codex-service.ts';
import { type ScriptedCall, toolScript } from './doubles/tool-script.ts';
import { startWorkspace } from './workspace.ts';

/**
 * Written into prices.md and also said in the chat, so the same table can be looked for in both.
 * Its four body cells are what the reopened chat must show.
 */
const TABLE = '| Item | Price |\n|---|--:|\n| Cup | 12 |\n| Vase | 40 |';
const LOGO =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 40"><circle cx="20" cy="20" r="16" fill="teal"/></svg>';
/**
 * The plan window has a second composer that mirrors this one. Without the exclusion a selector
 * could match both.
 */
const REAL = '.composer-row:not(.composer-ghost)';

/**
 * Items get their numbers in the order in which they are created, and `update` refers to them by
 * these: '1' is the price list, '2' the logo.
 */
const item = (subject: string): ScriptedCall => ({
  name: 'TaskCreate',
  input: { subject, description: subject },
});
const update = (taskId: string, change: object): ScriptedCall => ({
  name: 'TaskUpdate',
  input: { taskId, ...change },
});
/**
 * Returns a function, so a poll can read the texts again on each try. Where one reading is enough,
 * it is called on the spot.
 */
const textsOf = (page: Page, selector: string) => () => page.locator(selector).allTextContents();

// Both agents are needed: Claude makes the plan and Codex is handed it later.
test.runIf(AGENTS.length === 2)(
  'a plan is followed, edited in its window, handed over, and found again with its answer',
  async () => {
    // The small project is made for the commands below. `npm test` runs glaze.mjs and always
    // fails, while `npm run build` runs kiln.test.mjs, which passes and adds a line to fired.txt.
    const { workspace, service, setMode, tool, at, project, home, data } = await agentAtWork('claude', {
      'README.md': '# Pottery\n\nSee [prices](prices.md) and ![logo](logo.svg).\n',
      'fired.txt': 'cup\n',
      'kiln.test.mjs': "import { appendFileSync } from 'node:fs';\nappendFileSync('fired.txt', 'vase\\n');\n",
      'glaze.mjs': 'process.exit(1);\n',
      'package.json': '{"scripts":{"build":"node kiln.test.mjs","test":"node glaze.mjs"}}',
    });
    const codex = await startCodexService();
    onTestFinished(() => codex.close());
    // Installed into the same home before its window is first used, so that Codex talks to the
    // double.
    installRealCodex(home, codex.url);
    const { page } = workspace;
    const claude = page.locator('.agent-col[data-instance-id="claude-1"]');
    const input = claude.locator(`${REAL} .input`);
    // The last request as one line of JSON, where line breaks are escapes. That is why `.*` in the
    // patterns below can span several lines of a message.
    const told = () => JSON.stringify(service.requests.at(-1));
    // Counts all answers in Claude's column, so each call passes the total and not the number of
    // new ones.
    const answers = (count: number) =>
      expect.poll(() => claude.locator('.answer-foot').count(), { timeout: 240_000 }).toBe(count);
    await setMode('auto');
    await claude.locator('.welcome-chip').first().click();
    // The chip puts its words into the composer, where they can still be changed. The test
    // replaces them with its own message.
    expect(await input.inputValue()).toContain('Read this document');
    await workspace.shot('plan-welcome');

    await page.locator('#toggle-agents').click();
    const helper = {
      description: 'Look at the shelves',
      prompt: 'Say hello.',
      subagent_type: 'general-purpose',
    };
    // The order shapes the rest of the test. Three items are created, one is completed, and the
    // second is started with a pause of five seconds, in which the strip reads 1 of 3 done and the
    // plan can be edited. The failing command is the only one that the report may list as not
    // working.
    const script = toolScript(
      ...['Write the price list', 'Draw a logo', 'Print <b>both</b>'].map(item),
      { name: 'Agent', input: { ...helper, run_in_background: false } },
      { name: 'Read', input: { file_path: at('README.md') } },
      tool('file_create', { path: at('logo.svg'), content: LOGO }),
      { ...tool('file_create', { path: at('prices.md'), content: `# Prices\n\n${TABLE}\n` }), say: TABLE },
      tool('command', { executable: 'npm', argv: ['test'], cwd: project }),
      // They pass; only the file that they write, which nobody has read, stays as it was.
      tool('command', { executable: 'node', argv: ['--test', 'kiln.test.mjs'], cwd: project }),
      tool('command', { executable: 'npm', argv: ['run', 'build'], cwd: project }),
      update('1', { status: 'completed' }),
      {
        ...update('2', { status: 'in_progress' }),
        say: 'Now the logo. '.repeat(40),
        pauseMs: 5000,
        thenSay: `See \`${at('prices.md')}\` and \`logo.svg\`; \`later.md\` is to come. The command failed.`,
      },
    );
    await input.fill(`Prices for the fair\n${script}`);
    await input.press('Enter');
    // Clicked while the turn is still running, since the note has to be written before the answer
    // ends.
    await claude.locator('.plan-strip-open', { hasText: '1 of 3 done' }).click({ timeout: 240_000 });
    const plan = page.locator('.plan-window');
    await plan.locator('.plan-item-text').nth(1).fill('Draw a round logo');
    await plan.locator('.plan-comment').click();
    await plan.locator('.plan-note-input').fill('In two colours');
    await page.keyboard.press('Enter');
    // Being in the page is enough, in view or not. Only when the note has become a row of the chat
    // is the service told to hurry, so the note falls within the running turn.
    await claude.locator('.timeline .bubble-row.user[data-qid]').waitFor({ state: 'attached' });
    await workspace.shot('plan-running');
    service.hurry();
    await answers(1);
    // The model must be told the item's new words, in the note and in the list alike, and the item
    // stands there unticked.
    expect(told()).toMatch(/A note on this item of the plan: Draw a round logo.*- \[ \] Draw a round logo/);
    expect(told()).toContain('In two colours');
    await plan.locator('.win-dot-close').click();
    // The edited words have replaced the agent's own, and the tags in the third item are shown as
    // characters.
    expect(await textsOf(page, '.plan-chip-row')()).toEqual([
      'Write the price list',
      'Draw a round logo',
      'Print <b>both</b>',
    ]);
    expect(await textsOf(page, '.subagent-dots .sadot.fin, .agents-row-name')()).toEqual([
      '1',
      helper.description,
    ]);
    // The cards come in the order in which the closing words name the files, though logo.svg was
    // made first. The file that is still to come, later.md, gets no card.
    await expect.poll(textsOf(page, '.file-card .file-card-name')).toEqual(['prices.md', 'logo.svg']);
    // The text runs together without spaces between its parts, hence `worknpm`. The `$` makes `npm
    // test` the last entry, so the commands that passed cannot be listed after it.
    await expect
      .poll(() => claude.locator('.turn-report').textContent())
      .toMatch(/^Done.*logo\.svg.*prices\.md.*Didn't worknpm test$/);
    await workspace.shot('plan-feed');
    // The first card is prices.md, so its table must appear in the window that opens.
    await claude.locator('.file-card').first().click();
    await page.locator('.floating-window td', { hasText: 'Vase' }).waitFor();
    await page.locator('.floating-window .win-dot-close').click();

    await claude.locator('.plan-strip-open').click();
    // The composer that stands beside it leaves the window's corner to be dragged.
    await plan.locator('.plan-rz-se').click({ trial: true });
    // A rating pressed in the copy is the rating of the real answer.
    await plan.getByTitle('Good answer').first().click();
    await page.keyboard.type('Clear and short');
    await page.keyboard.press('Enter');
    // The comment was typed in the plan window but is read in Claude's own column, which shows
    // that both stand for one answer.
    expect(await claude.locator('.af-comment-saved').first().textContent()).toBe('Clear and short');
    await workspace.shot('plan-window');

    await page.locator('.agent-toggle[data-agent="codex"]').click();
    await input.click();
    await page.keyboard.type('Behind a tab');
    // Claude's column lies behind the Codex tab, yet its composer still takes and keeps the text.
    expect([await claude.getAttribute('class'), await input.inputValue()]).toEqual([
      expect.stringContaining('is-bg'),
      'Behind a tab',
    ]);

    // What one was reading stays in sight in the other window.
    const feed = '.plan-mirror-feed';
    // Brings the chat to its middle and returns how far that is from its end. The other window
    // must then show the same distance.
    const read = await plan.locator(feed).evaluate(async (chat) => {
      // Until the chat hears of the move, a change in it may still take it back to its end.
      for (const half = () => chat.scrollHeight / 2; Math.abs(chat.scrollTop - half()) > 50; ) {
        // The middle is worked out anew on each round, since the chat's height may change
        // meanwhile. Being within 50 pixels of it is enough.
        chat.scrollTop = half();
        // Scroll events come later than the assignment, so a listener added right after it still
        // hears the move.
        await new Promise((heard) => chat.addEventListener('scroll', heard, { once: true }));
      }
      // Measured from the end and not from the top: at a height of 2000, scrolled to 900, this
      // gives 1100.
      return chat.scrollHeight - chat.scrollTop;
    });
    const [separate] = await Promise.all([
      page.context().waitForEvent('page'),
      plan.locator('.plan-detach').click(),
    ]);
    await expect
      .poll(() => separate.locator(feed).evaluate((chat) => chat.scrollHeight - chat.scrollTop))
      .toBe(read);
    // The composer in the separate window, which shows the text typed into Claude's own one.
    const remote = separate.locator('.composer-ghost .input');
    // Ctrl+Z beyond what was typed here leaves the plan as it is.
    const task = separate.locator('.plan-item-text').first();
    // An edit of the plan made first, so that there is something which an undo in the composer
    // could wrongly take back.
    await task.press('!');
    const edited = await task.innerText();
    await remote.press('!');
    // The word has four letters, so undo is pressed four times. One takes back the `!` in the
    // composer, and the other three find nothing more that was typed there.
    for (const _ of 'more') await separate.keyboard.press('Control+Z');
    expect([await remote.inputValue(), await task.innerText()]).toEqual(['Behind a tab', edited]);
    // Pressed in the item itself, undo does take back the edit of the plan.
    await task.press('Control+Z');
    expect(await task.innerText()).toBe(edited.replace('!', ''));
    await task.press('!');
    await remote.fill('From a window of its own');
    await remote.press('Enter');
    // Sending a message in between must not cost the item its own undo.
    await task.press('Control+Z');
    expect(await task.innerText()).toBe(edited.replace('!', ''));
    await answers(2);
    expect([told(), await remote.inputValue()]).toEqual([
      expect.stringContaining('From a window of its own'),
      '',
    ]);
    // The theme is changed on the first page only, and the separate window has to follow. Its
    // icons must be in its own page as well.
    await page.evaluate(() => document.documentElement.setAttribute('data-theme', 'light'));
    await separate.locator('html[data-theme="light"] symbol#copy').waitFor({ state: 'attached' });
    await separate.screenshot({ path: '.shots/plan-separate.png' });
    // Menus and files open where they were asked for.
    await separate.locator('.composer-ghost .plus').click();
    await separate.locator('.planpop--plus').waitFor();
    await separate.locator('.composer-ghost .cur-access').click();
    await separate.locator('.access-pop').waitFor();
    await separate.screenshot({ path: '.shots/plan-separate-menu.png' });
    await separate.keyboard.press('Escape');
    // Opened from the separate window, so the file's window is looked for there and not on the
    // first page.
    await separate.locator('.plan-mirror-feed .file-card').first().click();
    await separate.locator('.floating-window td', { hasText: 'Vase' }).click();
    await separate.screenshot({ path: '.shots/plan-separate-file.png' });
    // The page goes with the click, which the driver may take for a failure.
    await separate
      .locator('.plan-detach')
      .click()
      .catch(() => undefined);
    // A file outlives the window that it was opened in.
    await page.locator('.floating-window .win-dot-close').click();
    // The click before has sent the plan back to the first page, so this closes it there.
    await plan.locator('.win-dot-close').click();

    const codexWindow = page.locator('.agent-col[data-agent="codex"]');
    // One object, made inside the page, serves both events, so what the drag puts in is there for
    // the drop. It outlasts the change of tab between them.
    const dataTransfer = await page.evaluateHandle(() => new DataTransfer());
    await claude.locator('.plan-strip-open').dispatchEvent('dragstart', { dataTransfer });
    await page.locator('.tab[data-instance-id="codex-1"]').click();
    await codexWindow.locator('.composer').dispatchEvent('drop', { dataTransfer });
    await codexWindow.locator('.plan-strip').waitFor();
    // Nothing has been typed into this composer: the plan that was dropped is enough to send.
    await codexWindow.locator('.input').press('Enter');
    await expect
      .poll(() => JSON.stringify(codex.requests))
      .toMatch(/Here is a plan made earlier.*Draw a round logo/);

    // Stored before the stop, so the second start already opens with this look.
    await page.evaluate(() => {
      localStorage.setItem('look:theme', 'light');
      localStorage.setItem('look:zoom', '1.25');
    });
    // The first workspace is stopped before another one opens the same home and data.
    await workspace.stop();
    const again = await startWorkspace({ home, data });
    onTestFinished(() => again.stop());
    await again.page.locator('.chat-row', { hasText: 'Prices for the fair' }).click();
    // The item was in progress when its turn ended, and it comes back so, under its edited name.
    await expect.poll(textsOf(again.page, '.plan-chip-row.is-doing')).toEqual(['Draw a round logo']);
    // The cells are those of the table said in the chat, without its heading, followed by the
    // comment on the rating.
    expect(await textsOf(again.page, '.work-note.lifted td, .af-comment-saved:not([hidden])')()).toEqual([
      ...['Cup', '12', 'Vase', '40'],
      'Clear and short',
    ]);
    await again.page.locator('.plan-strip-open').click();
    await again.page.locator('.plan-window .file-card img').waitFor();
    await again.shot('plan-reopened');

    // Media may open in a window of its own at once. The chat stays at its end, here and there.
    await again.page.locator('.plan-window .win-dot-close').click();
    // No reload follows, so the setting has to be read when media is opened.
    await again.page.evaluate(() => localStorage.setItem('vnt.detachWin', '{"media":true}'));
    const [media] = await Promise.all([
      again.page.context().waitForEvent('page'),
      again.page.locator('.agent-col:not(.is-bg) .media-head-btn').click(),
    ]);
    await media.locator('.media-body').waitFor();
    // The distance between the visible bottom and the chat's end. Less than 2 instead of 0 leaves
    // room for fractions of a pixel at this zoom.
    for (const chat of [again.page.locator('.agent-col:not(.is-bg) .agent-history'), media.locator(feed)])
      await expect
        .poll(() => chat.evaluate((el) => el.scrollHeight - el.scrollTop - el.clientHeight))
        .toBeLessThan(2);
    await media
      .locator('.win-dot-close')
      .click()
      .catch(() => undefined);
    await again.page.locator('.plan-strip-open').click();

    // Minimised, it leaves the tab in front that the person chose meanwhile.
    await again.page.locator('.agent-toggle[data-agent="codex"]').click();
    await again.page.locator('.win-dot-min').click();
    // The tab is read only after the window is gone, for its closing is what could bring Claude's
    // tab back to the front.
    await again.page.locator('.plan-window').waitFor({ state: 'detached' });
    expect(await again.page.locator('.tab.active').getAttribute('data-instance-id')).toBe('codex-1');
  },
);
