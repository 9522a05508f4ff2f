import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { installRealClaude, realClaudeMayRun } from './doubles/claude-program.ts';
import { startClaudeService } from './doubles/claude-service.ts';
import { installRealCodex, logInToCodex, realCodexMayRun } from './doubles/codex-program.ts';
import { startCodexService } from './doubles/codex-service.ts';
import { DOUBLE_KEY, startProviderService } from './doubles/provider-service.ts';
import { dropFiles } from './dropped-files.ts';
import { tempFolder } from './temp-folder.ts';
import { hearToast } from './toasts.ts';
import { startWorkspace } from './workspace.ts';

const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==';
/**
 * For waits that last as long as a whole answer from a real program.
 */
const SLOW = { timeout: 240_000 };

/**
 * Drops nine pixels inside the corner of the input, so the files land in this window and not in a
 * neighbour.
 */
async function dropOn(page: Page, col: Locator, files: string[]): Promise<void> {
  const { x = 0, y = 0 } = (await col.locator('.input').boundingBox()) ?? {};
  await dropFiles(page, { x: x + 9, y: y + 9 }, ...files);
}

/**
 * Reads the percentage out of the ring's label: "Filled 52%" gives 52. A missing label, or one
 * without a percentage, gives 0.
 */
const fillOf = async (col: Locator): Promise<number> =>
  Number(/(\d+)%/.exec((await col.locator('.ctx-ring').getAttribute('aria-label')) ?? '')?.[1] ?? 0);

/**
 * Counts the finished answers first and waits for one more, so it resolves when the new answer has
 * its foot. It expects no other answer to be running in that window.
 */
async function say(col: Locator, text: string): Promise<void> {
  const before = await col.locator('.answer-foot').count();
  await col.locator('.input').fill(text);
  await col.locator('.input').press('Enter');
  await expect.poll(() => col.locator('.answer-foot').count(), SLOW).toBe(before + 1);
}

test.skipIf(!realClaudeMayRun() || !realCodexMayRun())(
  'the bar sends what its chips show, and its ring grows, outlives a restart and shrinks',
  async () => {
    const home = tempFolder();
    const data = tempFolder();
    const desk = tempFolder();
    // The mode makes each file executable, which the zenity script needs; the other files merely
    // share it.
    const file = (name: string, content: string | Buffer) => {
      writeFileSync(join(desk, name), content, { mode: 0o755 });
      return join(desk, name);
    };
    const picture = file('plan.png', Buffer.from(PIXEL, 'base64'));
    // The desk folder stands first in PATH, so this script is run in place of a real file dialog
    // and "chooses" the picture by printing its path.
    file('zenity', `#!/bin/sh\necho '${picture}'\n`);
    const [claudeService, codexService, providers] = await Promise.all([
      startClaudeService(),
      startCodexService(),
      startProviderService(),
    ]);
    installRealClaude(home, claudeService.url);
    installRealCodex(home, codexService.url);
    logInToCodex(data);
    providers.pointAt(data);
    const start = () => startWorkspace({ home, data, env: { PATH: `${desk}:${process.env.PATH}` } });
    // Reassigned at the restart. The cleanup reads the variable when the test ends, so it stops
    // whichever workspace runs then.
    let workspace = await start();
    onTestFinished(async () => {
      await workspace.stop();
      for (const service of [claudeService, codexService, providers]) service.close();
    });
    // Also reassigned at the restart. windowOf reads it at each call and so finds the new page,
    // while the locators kept in codex and claude stay with the old one.
    let { page } = workspace;
    // The key is passed as an argument because the function runs in the page, where the constants
    // of this module don't exist.
    await page.evaluate(async (key) => {
      localStorage.setItem('ui:lang', 'en');
      await window.sundrel.saveProviderKey('deepseek', key);
    }, DOUBLE_KEY);
    await workspace.reload();
    const windowOf = (agent: string) => page.locator(`.agent-col[data-instance-id="${agent}-1"]`);
    const open = async (agent: string) => {
      await page.locator(`.agent-toggle[data-agent="${agent}"]`).click();
      return windowOf(agent);
    };
    /** With the keyboard alone. */
    const press = async (control: Locator, ...keys: string[]) => {
      // Waits for a visible popup before sending the other keys; without that they could go to the
      // control that was just pressed.
      await control.press('Enter');
      await page.locator('#popups > :not([hidden])').waitFor();
      for (const key of keys) await page.keyboard.press(key);
    };
    const chips = (col: Locator) => col.locator('.composer .att-label').allInnerTexts();

    // Attachments, a quote, and the web switch.
    const codex = await open('codex');
    const claude = await open('claude');
    await say(claude, 'Hello');
    // Takes the latest request that offers tools and passes over those with none.
    const asked = () => claudeService.requests.findLast(({ tools }) => tools?.length);
    expect(JSON.stringify(asked()?.tools)).toContain('"WebSearch"');
    // Between them the two choices attach the picture and switch the web off. The chip shows at
    // once, the switch only in the next request, where WebSearch is missing.
    await press(claude.locator('.plus'), 'ArrowUp', 'Enter', 'ArrowDown', 'Enter');
    await expect.poll(() => chips(claude)).toEqual(['plan.png']);
    // Whoever has chosen a file writes on.
    await claude.locator('.input:focus').waitFor();
    await dropOn(page, claude, [file('notes.txt', 'Kept words'), file('old.txt', 'Removed words')]);
    await expect.poll(() => chips(claude)).toEqual(['plan.png', 'notes.txt', 'old.txt']);
    // A folder is refused with a message, and the chip list checked further down has gained
    // nothing from it.
    await dropOn(page, claude, [home]);
    await hearToast(page, 'this is a folder');
    await claude.getByText('old.txt').press('Enter');
    expect(await page.locator('.viewer-text').innerText()).toBe('Removed words');
    await workspace.shot('composer-preview');
    // Escape closes the preview, then Tab and Enter take old.txt away. This relies on the focus
    // being back at its chip.
    for (const key of ['Escape', 'Tab', 'Enter']) await page.keyboard.press(key);
    await claude.locator('.answer-foot .react-btn').focus();
    await press(claude.locator('.answer-foot .msg-bar button').last(), 'ArrowUp', 'Enter');
    expect(await chips(claude)).toEqual(['plan.png', 'notes.txt', 'Hello from the double.']);
    // Chips belong to one window: nothing attached for Claude shows in Codex.
    expect(await chips(codex)).toEqual([]);
    await workspace.shot('composer-chips');
    // The ring must then show 30, so 300,000 tokens are measured against a window of a million.
    claudeService.usage.input_tokens = 300_000;
    // The offer of a better model goes after half a minute, which a busy machine needs for the answer alone.
    await page.evaluate(() => {
      // The original function is kept under its own name, so the replacement doesn't call itself.
      // Only timers of exactly 30 seconds are stretched.
      const { setTimeout } = window;
      const wait = (work: () => void, ms?: number) => setTimeout(work, ms === 30_000 ? 600_000 : ms);
      Object.assign(window, { setTimeout: wait });
    });
    await say(claude, 'Refactor the parser');
    expect(await claude.locator('.cur-model').innerText()).toBe('Opus 5.6 thorough');
    expect(asked()).toMatchObject({ model: 'claude-opus-5-6', output_config: { effort: 'high' } });
    const sent = JSON.stringify(asked());
    for (const part of ['image/png', 'Kept words', '> Hello from the double.']) expect(sent).toContain(part);
    for (const part of ['Removed words', '"WebSearch"']) expect(sent).not.toContain(part);
    expect(await fillOf(claude)).toBe(30);
    for (const screens of [3, 1]) {
      await page.locator(`.vt[data-screens="${screens}"]`).click();
      await open('claude');
      for (const theme of ['light', 'dark']) {
        await page.evaluate((name) => document.documentElement.setAttribute('data-theme', name), theme);
        await workspace.shot(`composer-${theme}-${screens}`);
      }
    }
    await claude.getByRole('button', { name: 'Switch to Fable 5.2' }).press('Enter');
    await expect.poll(() => claude.locator('.cur-model').innerText()).toContain('Fable');

    // The ring grows while the answer comes, and takes the engine's count at its end.
    claudeService.usage.input_tokens = 520_000;
    const line = () => claude.locator('.ctx-ring').getAttribute('aria-label');
    // Not awaited yet, because the ring has to be read while the answer is still coming.
    const slow = say(claude, '@@slow 9999');
    // Accepts from 300,100 up to 309,999: 300,120 matches, while 300,050 is too little growth to
    // count.
    await expect.poll(line, SLOW).toMatch(/about 30%: 30(0,[1-9]|[1-9],)/);
    claudeService.hurry();
    await slow;
    expect(await line()).toMatch(/^Filled 52%/);

    // The Russian word for a rocket finds emoji although the page is in English. One step right of
    // the astronaut is the rocket, which is looked for again after the restart.
    await press(claude.locator('.react-btn').last(), 'ArrowLeft', 'Enter');
    await page.locator('.emoji-picker').waitFor();
    await workspace.shot('composer-emoji');
    await page.keyboard.insertText('ракета');
    // The first one found is the astronaut.
    for (const key of ['ArrowDown', 'ArrowRight', 'Enter']) await page.keyboard.press(key);
    await claude.locator('.bubble-row.user .bubble').last().focus();
    await press(claude.locator('.bubble-row.user .msg-bar button').nth(-4), 'Enter');

    await open('codex');
    Object.assign(codexService.usage, { input_tokens: 131_000, total_tokens: 131_020 });
    // One drop with a good and a bad file: the GIF is refused by name, and the picture still
    // travels with the message.
    await dropOn(page, codex, [picture, file('moving.gif', 'GIF89a a picture')]);
    await hearToast(page, '“moving.gif” was not attached: only PNG, JPEG will do');
    await say(codex, 'What is on it?');
    expect(JSON.stringify(codexService.requests.at(-1))).toContain('input_image');
    expect(await fillOf(codex)).toBe(51);

    const deepseek = await open('deepseek');
    await say(deepseek, 'First question');
    await say(deepseek, 'Second question @@tokens 550000');
    // The spaces at both ends matter, since reverting must bring back the draft exactly as it was
    // typed.
    await deepseek.locator('.input').fill(' um, the text ');
    await press(deepseek.locator('.improve'), 'Enter');
    await expect.poll(() => deepseek.locator('.input').inputValue()).toBe('Hello from the double.');
    await workspace.shot('composer-improved');
    await deepseek.locator('.revert-chip').press('Enter');
    expect(await deepseek.locator('.input').inputValue()).toBe(' um, the text ');
    await (await open('ollama')).locator('.cur-model').press('Enter');
    await expect
      .poll(() => page.locator('.planpop .acc-name').allInnerTexts())
      .toEqual(['First installed model', ...providers.installed]);

    // What was never sent is there after a quit, with its files.
    await open('codex');
    await dropOn(page, codex, [picture]);
    await expect.poll(() => chips(codex)).toEqual(['plan.png']);
    await workspace.stop();
    workspace = await start();
    ({ page } = workspace);
    // Lowered before any new answer, so the old levels of 52 and 51 can come only from what was
    // saved. The small counts let the rings fall below ten afterwards.
    claudeService.usage.input_tokens = 50;
    Object.assign(codexService.usage, { input_tokens: 50, total_tokens: 70 });
    for (const [agent, title, fill] of [
      ['deepseek', 'First question', 55],
      ['codex', 'What is on it', 51],
      ['claude', 'Hello', 52],
    ] as const) {
      await page.locator('.chat-row', { hasText: title }).click();
      const col = windowOf(agent);
      await col.locator('.answer-foot').first().waitFor();
      // The agent's name is compared along with the number so that a failure tells which window
      // was wrong.
      await expect.poll(async () => [agent, await fillOf(col)]).toEqual([agent, fill]);
      await press(col.locator('.ctx-ring'));
      await workspace.shot(`composer-ring-${agent}`);
      // Enter confirms the popup that the ring has opened, and the fill must then drop.
      await page.keyboard.press('Enter');
      await expect.poll(() => fillOf(col), SLOW).toBeLessThan(10);
    }
    expect(await windowOf('codex').locator('.composer .att-label').allTextContents()).toEqual(['plan.png']);
    expect(await windowOf('claude').locator('.react-btn').last().innerText()).toBe('🚀');
    expect(await windowOf('claude').locator('.react-mark').allInnerTexts()).toEqual(['👍']);
  },
);
