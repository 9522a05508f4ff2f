// Real agents write a chat's documents through the guards, and the person works on them beside the chat.
import { readFileSync, writeFileSync } from 'node:fs';
import { expect, onTestFinished, test } from 'vitest';
import { newChatInProject } from './add-project.ts';
import { AGENTS, agentAtWork } from './agents-at-work.ts';
import { installRealCodex } from './doubles/codex-program.ts';
import { startCodexService } from './doubles/codex-service.ts';
import { DOUBLE_KEY, startProviderService } from './doubles/provider-service.ts';
import { type ScriptedCall, toolScript } from './doubles/tool-script.ts';
import { openPrintDialog } from './print-dialog.ts';
import { hearToast } from './toasts.ts';

const REAL = '.composer-row:not(.composer-ghost)';
/**
 * The line inside the fence looks like a task but is none. A task added later must land after
 * "Print prices", before the fence, which shows that fenced lines are skipped.
 */
const PLAN = '# Q1: the fair\n\n- [ ] Fire the vases\n- [~] Print prices\n\n```\n- [ ] no task\n```\n';
/**
 * The three spaces in the link's text are there on purpose: the agent is later told "Visit the
 * workshop" with single ones.
 */
const PAGE =
  '<!doctype html><title>Pottery</title><style>body{margin:32px}</style><h1>Warm clay</h1><p><a href="https://example.org/">Visit the   workshop</a></p>\n';

test.runIf(AGENTS.length === 2)(
  'a studio shows what its agent writes, saves what the person changes, and keeps apart from other chats',
  async () => {
    const { workspace, service, setMode, tool, read, at, home, data } = await agentAtWork('claude', {
      'README.md': '# Pottery\n',
    });
    const codex = await startCodexService();
    onTestFinished(() => codex.close());
    installRealCodex(home, codex.url);
    const keyed = await startProviderService();
    onTestFinished(() => keyed.close());
    keyed.pointAt(data);
    const { page } = workspace;
    const errors: string[] = [];
    page.on('pageerror', (error) => errors.push(error.message));
    await setMode('auto');
    const colOf = (agent: string) => page.locator(`.agent-col[data-instance-id="${agent}-1"]`);
    // `enter` sends and returns at once, for commands that bring no answer; `say` waits until the
    // column has one finished answer more than before.
    const enter = async (agent: string, text: string) => {
      await colOf(agent).locator(`${REAL} .input`).fill(text);
      await colOf(agent).locator(`${REAL} .input`).press('Enter');
    };
    const say = async (agent: string, text: string, ...calls: ScriptedCall[]) => {
      const answers = () => colOf(agent).locator('.answer-foot').count();
      const before = await answers();
      await enter(agent, calls.length > 0 ? `${text}\n${toolScript(...calls)}` : text);
      await expect.poll(answers, { timeout: 240_000 }).toBe(before + 1);
    };
    const told = () => JSON.stringify(service.requests.at(-1));
    const studio = page.locator('.plan-window');
    const position = () => studio.locator('.studio-pos').textContent();
    const [plan, site] = [at('Студия/Мой сайт/plan.md'), at('Студия/Мой сайт/index.html')];
    // Each call reads the file afresh, so it can be polled until a change has been saved.
    const onDisk = () => readFileSync(plan, 'utf8');

    // Without a message in the chat the command is refused with a notice. The first message then
    // names the chat's folder, which is why "Мой сайт" must match the paths in `plan` and `site`.
    await enter('claude', '/студия');
    await hearToast(page, 'Write to the agent first');
    await newChatInProject(page, 'Claude');
    await say('claude', 'Мой сайт');
    await enter('claude', '/студия');
    await studio.locator('.empty-state').waitFor();
    await workspace.shot('studio-empty');
    await say('claude', 'Write a plan and a page', tool('file_create', { path: plan, content: PLAN }), {
      ...tool('file_create', { path: site, content: PAGE }),
      thenSay: `I created \`${plan}\` and \`${site}\`.`,
    });
    expect(told()).not.toContain('The workspace checked the answer');
    expect(told()).toMatch(/This chat has a Studio.*counts as an orphan/);
    await expect.poll(position).toMatch(/ of 2/);
    expect(await colOf('claude').locator('.bubble-quote').last().textContent()).toContain(
      '▣ Studio · Мой сайт',
    );
    await expect
      .poll(() => colOf('claude').locator('.file-card-studio').allTextContents())
      .toEqual(['Studio · document 1', 'Studio · document 2']);
    // The cards' last line comes late, and the answer's foot stays in sight under it.
    const belowSight = () =>
      colOf('claude')
        .locator('.agent-history')
        .evaluate((feed) => feed.scrollHeight - feed.clientHeight - feed.scrollTop);
    // The value is the number of pixels hidden below the visible part. Less than two allows for
    // fractions in the scroll position.
    await expect.poll(belowSight).toBeLessThan(2);

    await studio.locator('.file-card').nth(1).click();
    // As in a browser: the page's own sizes are counted from there.
    const ground = studio.frameLocator('iframe').locator('html');
    expect(await ground.evaluate((html) => getComputedStyle(html).font)).toMatch(/^16px /);
    await studio.locator('.studio-pick-btn').click();
    const pickLink = async () => {
      await studio.frameLocator('iframe').locator('a').click();
      return studio.locator('.studio-pick').count();
    };
    // Polling repeats the click itself until the field for the comment is there, as one click may
    // come before the frame takes part in picking.
    await expect.poll(pickLink).toBe(1);
    await page.keyboard.type('Make it a button');
    await workspace.shot('studio-page');
    // Who edits the page's texts no longer points at places of it, but the comment that was begun stays.
    await studio.locator('.parts-text').click();
    await studio.locator('.studio-pick').press('Enter');
    await expect.poll(() => colOf('claude').locator('.answer-foot').count(), { timeout: 240_000 }).toBe(3);
    expect(told()).toMatch(/element <a>: \\"Visit the workshop\\".*the Studio rules above/);
    // Splitting by the rules' opening words gives two pieces when they occur once: the rules are
    // not repeated with each message but referred to as "above". The marker attribute used for
    // picking must not reach the agent either.
    expect([told().includes('data-vnt-pick'), told().split('This chat has a Studio').length]).toEqual([
      false,
      2,
    ]);
    // The caret lands wherever the click hits the heading, so the patterns below accept the typed
    // sign at any place in it.
    await studio.frameLocator('iframe').locator('h1').click();
    await page.keyboard.type('!');
    // The last letters are on paper, too.
    await openPrintDialog(page);
    // The printed copy is checked before the file is polled, so it has to hold the letters whether
    // or not they have been saved.
    expect(await page.locator('.printed-page').getAttribute('srcdoc')).toMatch(/<h1>.*!.*<.h1>/);
    await expect.poll(() => readFileSync(site, 'utf8')).toMatch(/<h1>.*!.*<.h1>/);
    // They go along into a separate window, and back.
    const [separate] = await Promise.all([
      page.context().waitForEvent('page'),
      studio.locator('.plan-detach').click(),
    ]);
    const title = separate.frameLocator('iframe').locator('h1', { hasText: '!' });
    await title.click();
    await separate.keyboard.type('?');
    // The lookahead demands both signs in the heading, in either order, because the second click
    // may set the caret before or after the first sign.
    await expect.poll(() => readFileSync(site, 'utf8')).toMatch(/<h1>(?=.*!).*[?].*<.h1>/);
    // The page goes with the click, which the driver may take for a failure.
    await separate
      .locator('.plan-detach')
      .click()
      .catch(() => undefined);
    await studio.frameLocator('iframe').locator('h1', { hasText: '?' }).waitFor();

    await studio.locator('.studio-prev-btn').click();
    // The pencil stays in its place when "undo" comes in, which the rest of a double click would press.
    const pencil = studio.locator('.studio-edit-btn');
    // The place is measured while there is nothing to undo, and compared once the undo button has
    // appeared.
    const place = await pencil.boundingBox();
    await pencil.click();
    await studio.locator('.studio-edit').fill(`${PLAN}Bring a lamp\n`);
    await expect.poll(onDisk).toContain('lamp');
    await pencil.click();
    await studio.locator('.studio-undo-btn').waitFor();
    expect(await pencil.boundingBox()).toEqual(place);
    await studio.locator('.studio-undo-btn').click();
    await expect.poll(onDisk).toBe(PLAN);
    // A step back can be taken back, in reading and in editing.
    await page.keyboard.press('Control+Shift+Z');
    await expect.poll(onDisk).toContain('lamp');
    await pencil.click();
    await studio.locator('.studio-undo-btn').click();
    await expect.poll(onDisk).toBe(PLAN);
    await studio.locator('.studio-edit').press('Control+Y');
    await expect.poll(onDisk).toContain('lamp');
    await page.keyboard.insertText('Now ');
    await expect.poll(onDisk).toMatch(/Now .*lamp/s);
    await pencil.click();
    // Two steps lead back: the first removes the inserted "Now ", the second the line with the
    // lamp. Both have to survive the switch from editing to reading.
    for (const text of [`${PLAN}Bring a lamp\n`, PLAN]) {
      await studio.locator('.studio-undo-btn').click();
      await expect.poll(onDisk).toBe(text);
    }
    await studio.locator('.studio-md .md-task-box').first().click();
    await expect.poll(onDisk).toContain('- [x] Fire the vases');
    // Spaces at the ends are dropped and those inside reduced to one, so the file gets "Book a
    // table".
    await studio.locator('.studio-add input').fill('  Book   a table ');
    await page.keyboard.press('Enter');
    await expect.poll(onDisk).toContain('- [~] Print prices\n- [ ] Book a table\n');
    // This is the text just before the agent's edit. One undo must return exactly to it, so
    // changes by the agent and by the person share one history.
    const own = onDisk();
    await say(
      'claude',
      'Reword it',
      read('Студия/Мой сайт/plan.md'),
      tool('file_edit', { path: plan, old_text: 'Print', new_text: 'Write' }),
    );
    await studio.locator('.studio-md .md-task', { hasText: 'Write prices' }).hover();
    await workspace.shot('studio-plan');
    await studio.locator('.studio-undo-btn').click();
    await expect.poll(onDisk).toBe(own);

    // Typing wins over a redraw, and the disk over the typing: undo brings the words back.
    await studio.locator('.studio-edit-btn').click();
    await studio.locator('.studio-edit').focus();
    // The file changes from outside and the field right after it, before the first change can have
    // been shown. The field ends with the disk's text, yet the typed version is kept as a step of
    // the history.
    writeFileSync(plan, '# From outside\n');
    await studio.locator('.studio-edit').fill('# Typed meanwhile\n');
    await expect.poll(() => studio.locator('.studio-edit').inputValue()).toBe('# From outside\n');
    await page.keyboard.type('on the old text');
    await studio.locator('.studio-undo-btn').click();
    await expect.poll(onDisk).toBe('# Typed meanwhile\n');
    await studio.locator('.studio-edit-btn').click();

    // The word and its space repeated 41,000 times make 205,000 characters. Editing, adding and
    // undo are all withdrawn, as a field that held just the beginning would save a shortened file.
    writeFileSync(plan, `# Long\n\n\`\`\`\n${'word '.repeat(41_000)}`);
    await studio.getByText('only its beginning is shown').waitFor();
    expect(await studio.locator('.studio-edit-btn, .studio-undo-btn, .studio-add').count()).toBe(0);
    writeFileSync(plan, PLAN);
    // One undo from the restored plan skips both outside versions and lands on the last text that
    // was typed.
    await studio.locator('.studio-undo-btn').click();
    await expect.poll(onDisk).toBe('# Typed meanwhile\n');

    // On paper nobody scrolls to the last column.
    writeFileSync(plan, `|${' Column |'.repeat(40)}\n|${'---|'.repeat(40)}\n`);
    await studio.locator('.studio-md table').waitFor();
    // Switching the media type changes styles alone, so the print events are sent by hand, before
    // and after.
    await page.evaluate(() => dispatchEvent(new Event('beforeprint')));
    await page.emulateMedia({ media: 'print' });
    // A hidden element would also show an overflow of zero, since both widths are zero; the first
    // value rules that out.
    const beyondPaper = ({ scrollWidth, clientWidth }: Element) => [
      clientWidth > 0,
      scrollWidth - clientWidth,
    ];
    expect(await page.locator('.on-paper .md-table-wrap').evaluate(beyondPaper)).toEqual([true, 0]);
    await page.emulateMedia({ media: null });
    await page.evaluate(() => dispatchEvent(new Event('afterprint')));

    // What is typed into a long text lands where it was being read, and stays in sight.
    const lines = Array.from({ length: 40 }, (_, at) => `## Chapter number ${at}\n\nIts words.\n\n`);
    writeFileSync(plan, lines.join(''));
    const heading = studio.locator('.studio-md').getByText('Chapter number 25');
    await heading.evaluate((heading) => heading.scrollIntoView());
    await studio.locator('.studio-edit-btn').click();
    await page.keyboard.type('Here ');
    // Typing without a click shows where the caret was put: right before the heading that had been
    // scrolled to, not at the start or the end of the file.
    await expect.poll(onDisk).toContain('\n\nHere ## Chapter number 25\n');
    // A message that is sent meanwhile hinders neither undo nor redo.
    const letter = studio.locator('.studio-edit');
    await say('claude', 'Is it good?');
    // Returning the field's value after the press lets the poll press again until the expected
    // text is reached, since one key press may undo just a part.
    const after = async (keys: string) => {
      await letter.press(keys);
      return letter.inputValue();
    };
    const typed = onDisk();
    // The browser begins a new step whenever the page removes an element while the person types.
    await expect.poll(() => after('Control+Z')).toBe(lines.join(''));
    await expect.poll(onDisk).toBe(lines.join(''));
    await expect.poll(() => after('Control+Shift+Z')).toBe(typed);
    await expect.poll(onDisk).toBe(typed);
    // Nor does one that waits in its field. More presses than there is to undo in the letter leave it its own undo.
    const draft = colOf('claude').locator(`${REAL} .input`);
    await draft.press('n');
    await expect.poll(() => after('Control+Z')).toBe(lines.join(''));
    await draft.press('o');
    // The loop runs four times, once per letter of "more". The surplus presses find nothing left
    // to undo in the letter and must not reach into the draft, which keeps "no".
    for (const _ of 'more') await after('Control+Z');
    expect(await draft.inputValue()).toBe('no');
    // Undo in the draft takes back its own last letter and leaves the document alone.
    await draft.press('Control+Z');
    expect([await draft.inputValue(), await letter.inputValue()]).toEqual(['n', lines.join('')]);
    await draft.fill('');
    await studio.locator('.studio-edit-btn').click();
    const below = (element: Element) =>
      element.getBoundingClientRect().top -
      (element.closest('.studio-scroll')?.getBoundingClientRect().top ?? 0);
    // After editing ends, the chapter that was being read is still within 200 pixels of the top of
    // the scrolled area.
    expect(await heading.evaluate(below)).toBeLessThan(200);
    writeFileSync(plan, PLAN);

    await studio.locator('[data-section="dev"]').click();
    await studio.frameLocator('.dev-browser iframe').getByText('Warm').waitFor();
    await studio
      .locator('.dev-panel')
      .getByRole('button', { name: /^Front/ })
      .click();
    await studio.locator('.dev-kind').nth(1).click();
    // Choosing a kind only fills the chat field with a request; the person still has to send it.
    expect(await colOf('claude').locator(`${REAL} .input`).inputValue()).toMatch(
      /^Work as the specialist .*landing page/,
    );
    await workspace.shot('studio-dev');
    await studio.locator('[data-section="docs"]').click();
    await studio.locator('.doc-tile').waitFor();
    await workspace.shot('studio-docs');
    // A turn of the agent ends while the person holds the tile down.
    await studio.locator('.doc-tile').hover();
    await page.mouse.down();
    // The event and the fresh listing fall between press and release, and the frame gives the page
    // time to redraw. Were the tile replaced meanwhile, the release would meet another element and
    // no click would arise.
    await page.evaluate(async (dir) => {
      dispatchEvent(new Event('turn-files'));
      await window.sundrel.studioList(dir);
      await new Promise(requestAnimationFrame);
    }, at('Студия/Мой сайт'));
    await page.mouse.up();
    await expect.poll(position).toBe('1 of 2');

    // A long text stays in its place under a tick, although its parts out of sight were never laid out.
    const chapter = (n: number) =>
      `## ${n}\n\n${'word '.repeat(50 + ((n * 70) % 230))}\n\n- [ ] check ${n}\n`;
    // The chapters differ in length, from 50 words in the first to 120 in the second and 190 in
    // the third, so heights guessed for parts out of sight would be wrong and would show as a
    // jump.
    writeFileSync(plan, Array.from({ length: 60 }, (_, n) => chapter(n)).join('\n'));
    const check = studio.locator('.md-task', { hasText: 'check 30' });
    await check.scrollIntoViewIfNeeded();
    const boxTop = async () => (await check.boundingBox())?.y ?? 0;
    const top = await boxTop();
    await check.locator('.md-task-box').click();
    await check.locator('.done').waitFor();
    // The place is measured once the tick is drawn; four pixels are allowed for rounding.
    expect(Math.abs((await boxTop()) - top)).toBeLessThan(4);

    await studio.locator('.win-dot-close').click();
    // The second card must open its own document, the page, and not the one last shown.
    await colOf('claude').locator('.file-card').nth(1).click();
    await expect.poll(position).toBe('2 of 2');
    await studio.locator('.win-dot-close').click();
    // From the tree too, in place of the file viewer.
    await page.locator('.proj-name').click();
    for (const name of ['Студия', 'Мой сайт', 'plan.md'])
      await page.locator('.tree-row', { hasText: name }).click();
    await expect.poll(position).toBe('1 of 2');
    await studio.locator('.win-dot-close').click();

    // Files of the same names and headings in other chats are no twins.
    await page.evaluate((key) => window.sundrel.saveProviderKey('deepseek', key), DOUBLE_KEY);
    // Each agent is paired with its own double, as the requests are read from there. The chat's
    // first message again fixes the folder's name.
    for (const [agent, name, double] of [
      ['codex', 'Codex', codex],
      ['deepseek', 'DeepSeek', keyed],
    ] as const) {
      await setMode('auto', agent);
      await newChatInProject(page, name);
      await say(agent, `Сайт ${name}`);
      await enter(agent, '/студия');
      await studio.locator('.empty-state').waitFor();
      const dir = at(`Студия/Сайт ${name}`);
      const create = (file: string, content: string) => ({
        name: 'varnolt_file_create',
        input: { path: `${dir}/${file}`, content },
      });
      // Both look into the folder before writing, each with the tool its program has: a shell
      // command for Codex, a listing call for DeepSeek.
      await say(
        agent,
        'The same here',
        agent === 'codex'
          ? { name: 'exec_command', input: { cmd: `ls '${dir}'` } }
          : { name: 'list_files', input: { dir } },
        create('plan.md', PLAN),
        create('index.html', PAGE),
      );
      expect(JSON.stringify(double.requests.at(-1))).toContain('This chat has a Studio');
      // A total of two shows that the equally named files in the other chats' folders are not
      // counted in.
      await expect.poll(position).toMatch(/ of 2/);
      await studio.locator('.win-dot-close').click();
    }
    expect(errors).toEqual([]);
  },
);
