// A design system is made, edited and handed to real agents, as a designer would do it.
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium, type Locator } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { findBrowser } from '../src/main/shell/chromium/browser.ts';
import type { ShowDesignPage } from '../src/renderer/state/calls/design.ts';
import { dsFileText, dsTokenValue, type Fields } from '../src/shared/design/document.ts';
import { dsExportCss } from '../src/shared/design/export-css.ts';
import { damagedTexts } from '../src/shared/design/testing/small-system.ts';
import { newChatInProject } from './add-project.ts';
import { AGENTS, agentAtWork } from './agents-at-work.ts';
import { installRealCodex } from './doubles/codex-program.ts';
import { startCodexService } from './doubles/codex-service.ts';
import { DOUBLE_KEY, startProviderService } from './doubles/provider-service.ts';
import { toolScript } from './doubles/tool-script.ts';
import { tempFolder } from './temp-folder.ts';
import { openSettings, startWorkspace } from './workspace.ts';

/**
 * Drives the workspace through a browser and checks each step where it lands: in the design file
 * on disk, in computed colours, or in the requests that the service doubles received. The first
 * test is one long story in which later steps build on earlier ones: the system made in the studio
 * is edited, becomes the default and is then looked for in what three agents send. The second
 * covers the settings, the owner's restyling of the workspace, and damaged files. Both wait by
 * polling, since edits reach the disk some time after the key press.
 */
const INPUT = '.composer-row:not(.composer-ghost) .input';
/**
 * `kept` is a field that stands outside the design tokens. A later comparison with the whole
 * object shows that an edit of `gap` leaves it in the file.
 */
const OWN = { name: 'Loose', spacing: { tokens: [{ name: 'gap', value: '8px' }] }, kept: [1] };

/**
 * Reads the disk anew at each call, which is what lets a poll see the workspace's latest write.
 */
const systemAt = (path: string) => JSON.parse(readFileSync(path, 'utf8'));
/**
 * The computed form is `rgb(…)` however the colour was written, so values from two different pages
 * can be compared.
 */
const groundOf = (part: Locator) => part.evaluate((element) => getComputedStyle(element).backgroundColor);

/** The colours of a button in a plain page that has nothing but the export. */
async function exportedGrounds(ds: Fields): Promise<string[]> {
  // A browser of its own, so that none of the workspace's styles can stand in for a variable that
  // the export lacks.
  const browser = await chromium.launch({ executablePath: findBrowser() });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  const button = (theme: string) => `<p data-theme="${theme}" style="background: var(--color-акцент)">Go</p>`;
  // Dark comes before light, and `all()` keeps the order of the page. The caller collects its own
  // two colours in the same order.
  await page.setContent(`<style>${dsExportCss(ds)}</style>${button('dark')}${button('light')}`);
  return Promise.all((await page.locator('p').all()).map(groundOf));
}

// Skipped unless both agents are there, since the story needs Claude and Codex side by side.
test.runIf(AGENTS.length === 2)(
  'a system from one colour is edited, and as the default it reaches every agent',
  async () => {
    const { workspace, service, at, home, data, read } = await agentAtWork('claude', {
      'Loose.design.json': dsFileText(OWN),
    });
    const [codex, keyed] = await Promise.all([startCodexService(), startProviderService()]);
    onTestFinished(() => codex.close());
    onTestFinished(() => keyed.close());
    installRealCodex(home, codex.url);
    keyed.pointAt(data);
    const { page } = workspace;
    // An exception in the page wouldn't fail a step by itself. They are gathered here and compared
    // with an empty list at the very end.
    const errors: string[] = [];
    page.on('pageerror', (error) => errors.push(error.message));
    const colOf = (agent: string) => page.locator(`.agent-col[data-instance-id="${agent}-1"]`);
    // The count is taken before acting, so an answer that comes quickly is still seen as new. The
    // act must lead to exactly one more answer.
    const answered = async (agent: string, act: () => Promise<void>) => {
      const answers = () => colOf(agent).locator('.answer-foot').count();
      const before = await answers();
      await act();
      await expect.poll(answers, { timeout: 240_000 }).toBe(before + 1);
    };
    // Doesn't wait for an answer; `say` does. The studio command goes through here, and the next
    // step waits for the window instead.
    const enter = async (agent: string, text: string) => {
      await colOf(agent).locator(INPUT).fill(text);
      await page.keyboard.press('Enter');
    };
    const say = (agent: string, text: string) => answered(agent, () => enter(agent, text));
    const press = (name: string | RegExp, within: Locator = page.locator('body')) =>
      within.getByRole('button', { name, exact: true }).first().click();
    const row = (name: string) => page.locator(`.ds-row[data-name="${name}"]`);
    // Types into whatever has the focus, so the step before must have opened or selected a field.
    const type = async (text: string) => {
      await page.keyboard.type(text);
      await page.keyboard.press('Enter');
    };
    // The folder is named after the chat's first message and the file after the name typed for the
    // system, both further down.
    const file = at('Студия/Мой сайт/Глина.design.json');
    // Gives back a poll: without `await` and a matcher it checks nothing. It reads the light
    // theme's value.
    const saved = (name: string) => expect.poll(() => dsTokenValue(systemAt(file), name, 'light'));

    await newChatInProject(page, 'Claude');
    await say('claude', 'Мой сайт');
    await enter('claude', '/студия');
    await page.locator('.plan-window [data-section="design"]').click();
    await press('+ New system');
    await page.locator('.ds-new input').fill('Глина');
    await press('#f76b15');
    await workspace.shot('design-new');
    await press('Create');
    await press('Check');
    await page.locator('.ds-check.is-clean').waitFor();
    await workspace.shot('design-dark');

    // A whole family from another colour: the roles on it follow.
    await press('From a colour', row('brand'));
    await page.keyboard.type('#12a594');
    await workspace.shot('design-picker');
    await page.keyboard.press('Enter');
    // Waits for the disk first, because the look at the button right after it is a single reading
    // without retries.
    await saved('brand-400').toBe('#12a594');
    const primary = row('button-primary').locator('.ds-cmp').first();
    // #12a594 in decimal: 12 is 18, a5 is 165, 94 is 148.
    expect(await groundOf(primary)).toBe('rgb(18, 165, 148)');

    // `text` is already the name of another role, so the field turns invalid and stays open. The
    // valid name then replaces it, and the single entry in `renames` shows that the refused
    // attempt left no trace.
    await press('accent', row('accent'));
    await type('text');
    await page.locator('.ds-name [aria-invalid="true"]').selectText();
    await type('акцент');
    await expect
      .poll(() => systemAt(file).meta.renames)
      .toEqual([{ from: 'accent', to: 'акцент', version: '0.1.0' }]);
    const grounds = [await groundOf(primary)];
    await press('Light');
    grounds.push(await groundOf(primary));
    // Two different colours prove that the theme switch did something; equality with the export
    // proves that the Cyrillic variable name works in plain CSS too.
    expect([new Set(grounds).size, await exportedGrounds(systemAt(file))]).toEqual([2, grounds]);
    // One undo takes back the rename, although the theme was switched after it.
    await page.locator('.studio-undo-btn').click();
    await row('accent').waitFor();

    // The press that ends the typing of a name counts, although the page is drawn anew.
    await press('space-4', row('space-4'));
    await page.keyboard.type('space-four');
    // The button is held for 150 ms, which leaves time for the redraw between press and release.
    // The click must still count: `space-3` goes from 12px to 13px.
    await row('space-3').getByRole('button', { name: 'More' }).click({ delay: 150 });
    await row('space-four').waitFor();
    await saved('space-3').toBe('13px');
    await press('Check');
    await page.evaluate(() => document.documentElement.setAttribute('data-theme', 'light'));
    await workspace.shot('design-light');
    // The 13px from the held click is what there is to mend; it has to return to 12px.
    await press('Fix');
    await page.locator('.ds-check.is-clean').waitFor();
    await saved('space-3').toBe('12px');

    // A component from the catalogue opens in the try-on panel, which moves along into a separate window.
    await press('Add', page.locator('.ds-sec[data-section="components"]'));
    await page.locator('.ds-pop input').fill('cta');
    await page.locator('.ds-pop .menu-row:visible').click();
    // `fill` leaves the focus in the field, so the Shift+ArrowUp that follows acts on it and adds
    // ten: 8 becomes 18px. The new component is the last in the file, hence `at(-1)`.
    await page.locator('.ds-try [data-key="radius"] input:not([type])').fill('8');
    await page.keyboard.press('Shift+ArrowUp');
    await expect.poll(() => systemAt(file).components.tokens.at(-1).props.radius).toBe('18px');
    await workspace.shot('design-try');
    // It leaves the page's own buttons free.
    await page.getByRole('button', { name: 'Export', exact: true }).click({ trial: true });
    await page.locator('.ds-grip').dragTo(page.locator('.ds-themes'), { targetPosition: { x: 8, y: 8 } });
    // The wait for the new window has to begin before the click, or a window that opens at once
    // would be missed.
    const [separate] = await Promise.all([
      page.context().waitForEvent('page'),
      page.locator('.plan-detach').click(),
    ]);
    await separate.locator('.ds-try').getByLabel('Close the try-on panel').click();
    await separate.locator('[data-name="bg"] .ds-colour').click();
    await separate.screenshot({ path: '.shots/design-separate.png' });
    await press('white', separate.locator('.ds-pop'));
    // The colour was picked in the separate window, yet it lands in the same file.
    await saved('bg').toBe('#ffffff');
    // The page goes with the click, which the driver may take for a failure.
    await separate
      .locator('.plan-detach')
      .click()
      .catch(() => undefined);

    await press('Export');
    await press('Documentation in Markdown');
    await page.locator('.studio-md').getByText('Foundations').waitFor();
    await page.locator('.studio-prev-btn').click();
    await page.locator('.ds-menu').click();
    await page.getByRole('menuitemcheckbox', { checked: false }).click();
    await expect
      .poll(() => page.evaluate(() => window.sundrel.designDefaultGet()))
      .toEqual({ ok: true, path: file });
    // `.` doesn't match a line break, but this is tried on JSON text, where breaks are escaped and
    // everything stands on one line.
    const tokens = /default design system is .*Глина.*brand-400 #12a594/;
    await answered('claude', async () => {
      await press('Comment for the agent', row('brand'));
      await type('A warmer colour');
    });
    // The quotes around the name carry a backslash in the JSON, so the pattern asks for it as
    // well.
    expect(JSON.stringify(service.requests.at(-1))).toMatch(/Design system \\"Глина\\": brand/);
    expect(JSON.stringify(service.requests.at(-1))).toMatch(tokens);
    await page.locator('.win-dot-close').click();

    // A system outside the studio opens beside the chat, and follows the disk.
    const loose = at('Loose.design.json');
    // The message carries a script for the double: read the loose file, then name both files. The
    // loose one is named first, so the first card clicked below is its card.
    await say(
      'claude',
      `Look\n${toolScript({ ...read('Loose.design.json'), thenSay: `See \`${loose}\` and \`${file}\`.` })}`,
    );
    await expect.poll(() => colOf('claude').locator('.file-card-colours i').count()).toBe(12);
    await colOf('claude').locator('.file-card').first().click();
    await press('More', row('gap'));
    await expect
      .poll(() => systemAt(loose))
      .toEqual({ ...OWN, spacing: { tokens: [{ name: 'gap', value: '9px' }] } });
    // Half a JSON text, as a reader may catch it in the middle of a write. The window must say so
    // and recover once the whole file is back, with 8px instead of the edited 9px.
    writeFileSync(loose, '{"name": "Half');
    await page.getByText("can't be read as a design system").waitFor();
    writeFileSync(loose, dsFileText(OWN));
    await expect.poll(() => row('gap').locator('input').inputValue()).toBe('8px');
    await workspace.shot('design-window');
    await page.locator('.win-dot-close').click();

    await page.evaluate((key) => window.sundrel.saveProviderKey('deepseek', key), DOUBLE_KEY);
    // Neither agent was told of the system in its chat. The tokens can reach these requests only
    // through the default set in the studio.
    for (const [agent, name, double] of [
      ['codex', 'Codex', codex],
      ['deepseek', 'DeepSeek', keyed],
    ] as const) {
      await newChatInProject(page, name);
      await say(agent, 'Design a landing page');
      expect(JSON.stringify(double.requests)).toMatch(tokens);
    }
    expect(errors).toEqual([]);
  },
);

test("the settings make a person's own system, and the owner's edits restyle the workspace", async () => {
  const home = tempFolder();
  const data = tempFolder();
  const workspace = await startWorkspace({ home, data, env: { VARNOLT_OWNER: '1' } });
  onTestFinished(() => workspace.stop());
  const { page } = workspace;
  // A custom property comes back as the text it was given, not as `rgb(…)`, so these comparisons
  // use hex.
  const look = (name: string) =>
    page.evaluate((variable) => getComputedStyle(document.documentElement).getPropertyValue(variable), name);
  const setColour = async (role: string, colour: string) => {
    await page.locator(`.ds-row[data-name="${role}"] .ds-colour`).click();
    await page.keyboard.type(colour);
    await page.keyboard.press('Enter');
  };
  const save = () => page.locator('.file-viewer').getByRole('button', { name: 'Save', exact: true }).click();

  await openSettings(page, 'appearance');
  await page.getByRole('button', { name: 'Create my own' }).click();
  await setColour('panel', '#101820');
  await save();
  const own = join(data, 'design', 'My system.design.json');
  await expect.poll(() => dsTokenValue(systemAt(own), 'panel', 'dark')).toBe('#101820');
  await workspace.shot('design-viewer');
  await page.keyboard.press('Escape');
  // Editing a person's own system changes what agents are given, not the workspace: its panel
  // keeps its colour.
  expect(await look('--panel')).toBe('#17181b');
  await openSettings(page, 'appearance');
  await page.locator('.set-row', { hasText: 'Default design system' }).getByText('My system').waitFor();
  await workspace.shot('design-settings');
  // The default's file vanishes behind the workspace's back. The settings are closed and opened
  // again, and must then report that there is none.
  rmSync(own);
  await page.keyboard.press('Escape');
  await openSettings(page, 'appearance');
  await page
    .locator('.set-row', { hasText: 'Default design system' })
    .getByText('None: agents style')
    .waitFor();

  await page.locator('.settings-side').getByText('Admin').click();
  await page.locator('.settings-body').getByText('Design', { exact: true }).click();
  await page.locator('.set-row', { hasText: 'VARNOLT design system' }).getByRole('button').click();
  await setColour('text', '#ffeedd');
  await page.locator('.ds-row[data-name="Управление"]').getByLabel('More').first().click();
  await save();
  await expect.poll(() => look('--text')).toBe('#ffeedd');
  expect(await page.evaluate(() => getComputedStyle(document.body).fontSize)).toBe('14px');
  await page.evaluate(() => document.documentElement.setAttribute('data-contrast', 'max'));
  // The highest contrast wins over the owner's saved #ffeedd.
  expect(await look('--text')).toBe('#ffffff');

  // With any value in any field the rest shows, with its samples and the try-on panel, and nothing is fetched.
  const show = await page.evaluateHandle<ShowDesignPage>(
    `import('./calls.js').then(({ calls }) => calls.loadDesignPage())`,
  );
  // This function runs inside the page and can't see the test's variables, so the texts are handed
  // over as an argument. Every fifth damaged text is taken, from the first on, to keep the run
  // short.
  const faults = await show.evaluate(
    (show, texts) => {
      const box = document.querySelector('.viewer-body') as HTMLElement;
      const found: string[] = [];
      // Errors thrown in the page's event handlers don't reach the loop as exceptions, so they are
      // caught on the window.
      window.addEventListener('error', ({ message }) => found.push(message));
      for (const [path, text] of texts.entries()) {
        // A text that `show` refuses is itself a fault: even a damaged system has to be drawn.
        if (!show(box, text, { path: String(path), onChange() {} })) found.push(text);
        for (const off of box.querySelectorAll<HTMLElement>('.ds-sec-try[aria-pressed="false"]')) off.click();
        box.querySelector<HTMLElement>('.ds-try-toggle')?.click();
        // A `url(` in a style or a fill could make the browser load something, so a value that
        // gets that far into the page is reported with its text.
        if (document.querySelector('[style*="url("], [fill*="url("]')) found.push(text);
      }
      return found;
    },
    damagedTexts().filter((_, at) => at % 5 === 0),
  );
  expect(faults).toEqual([]);
});
