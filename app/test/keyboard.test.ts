/*
 * Drives one workspace through its page and checks, after steps that move the focus, where typed
 * text has landed: in the message field, the terminal, a settings form or the file editor. The
 * parts share one page and build on each other, so a draft or an open editor left by one is where
 * the next begins. Terminal input is judged by its effect on disk, since a `touch` that ran leaves
 * a file.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { addProject, offerProject } from './add-project.ts';
import { tempFolder } from './temp-folder.ts';
import { openSettings, startWorkspace } from './workspace.ts';

test('by the keyboard alone no letter lands where it was not meant', async () => {
  const [home, project] = [tempFolder(), tempFolder()];
  const env = offerProject(project, { 'cart.py': 'def total():\n  return 1\n' });
  const workspace = await startWorkspace({ home, data: tempFolder(), env });
  onTestFinished(() => workspace.stop());
  const { page } = workspace;
  const { keyboard } = page;
  // The buttons below are found by English labels such as 'Add' and 'Cancel', so the language has
  // to be set before the reload that follows.
  await page.evaluate(() => localStorage.setItem('ui:lang', 'en'));
  await workspace.reload();
  await addProject(page);
  await page.locator('.agent-toggle[data-agent="deepseek"]').click();
  const field = page.locator('.agent-col[data-agent="deepseek"] .input');
  await field.click();

  // The first opening begins with a notice, and after a reload the emulator has to load anew.
  for (const start of ['typed', 'pasted', 'reloaded']) {
    const mark = join(home, start);
    // Puts the command on the clipboard by way of the message field. The draft that then replaces
    // it there must survive everything done in the terminal.
    await field.fill(`touch ${mark}`);
    await keyboard.press('Control+A');
    await keyboard.press('Control+C');
    await field.fill('A draft');
    await keyboard.press('Control+Backquote');
    if (start === 'pasted') await keyboard.press('Control+V');
    else await keyboard.type(`touch ${mark}`);
    await keyboard.press('Enter');
    // The first Enter must leave the notice standing; the second gets past it. In the last round
    // the notice has been seen already, so a single Enter runs the line.
    if (start !== 'reloaded') {
      expect(await page.locator('.term-notice').isVisible()).toBe(true);
      await keyboard.press('Enter');
    }
    await expect.poll(() => existsSync(mark)).toBe(true);
    // Pasted twice, the line would make this, too.
    expect(existsSync(`${mark}touch`)).toBe(false);
    expect(await field.inputValue()).toBe('A draft');
    await keyboard.press('Control+Backquote');
    await keyboard.type(', more');
    expect(await field.inputValue()).toBe('A draft, more');
    // Forgetting the notice after the first round makes the second one meet it again. It isn't
    // forgotten after that, so the third goes without.
    if (start === 'typed') await page.evaluate(() => localStorage.removeItem('term-notice-seen'));
    await workspace.reload();
  }

  await field.click();
  await keyboard.press('Control+,');
  await page.locator('.settings-title').waitFor();
  await keyboard.press('Control+Backquote');
  expect(await page.locator('.term-panel').isVisible()).toBe(false);
  await keyboard.press('Escape');
  await keyboard.type('!');
  expect(await field.inputValue()).toMatch(/!$/);

  await page.locator('.acct-line').press('Enter');
  await page.locator('#github-row').press('Enter');
  await keyboard.type('ghp_a');
  expect(await page.locator('.github-window input').inputValue()).toBe('ghp_a');
  await keyboard.press('Escape');

  await openSettings(page, 'schedule');
  const add = page.getByRole('button', { name: 'Add', exact: true });
  const task = page.locator('.sched-form textarea');
  await add.click();
  await keyboard.type('Water the plants');
  await keyboard.press('Escape');
  await task.waitFor({ state: 'detached' });
  // Enter opens the form again only if Escape has given the focus back to the Add button. The
  // typed text is kept then, whereas Cancel discards it.
  await keyboard.press('Enter');
  expect(await task.inputValue()).toBe('Water the plants');
  await page.locator('.sched-form').getByRole('button', { name: 'Cancel' }).click();
  await add.click();
  expect(await task.inputValue()).toBe('');
  for (const _ of ['the form', 'the settings']) await keyboard.press('Escape');

  await field.fill('An old message');
  await keyboard.press('Enter');
  for (const keys of ['Control+Z', 'Control+Shift+Z']) await keyboard.press(keys);
  expect(await field.inputValue()).toBe('');
  await field.fill('An unsent draft');
  const sent = page.locator('.agent-col[data-agent="deepseek"] .bubble-row.user .bubble').last();
  await sent.hover();
  await sent.getByRole('button', { name: 'Edit and send as a new message' }).click();
  expect(await field.inputValue()).toBe('An old message');
  await keyboard.press('Control+Z');
  expect(await field.inputValue()).toBe('An unsent draft');

  await page.locator('.proj-name').click();
  await page.locator('.tree-row', { hasText: 'cart.py' }).click();
  await page.locator('.file-viewer').getByRole('button', { name: 'Edit' }).click();
  // The file ends in a newline, so the caret lands on an empty last line, where Tab must put two
  // spaces instead of moving the focus on.
  await keyboard.press('Control+End');
  await keyboard.press('Tab');
  await keyboard.type('# end');
  const editor = page.locator('.viewer-editor');
  expect(await editor.inputValue()).toBe('def total():\n  return 1\n  # end');
  // More presses than there is to undo in a field take nothing out of another one, which keeps its own undo.
  await field.focus();
  await keyboard.type('!');
  // A string is walked by character, so this makes 4 presses: one takes back the '!', the others
  // find nothing. The longer string below makes 19.
  for (const _ of 'more') await keyboard.press('Control+Z');
  expect([await field.inputValue(), await editor.inputValue()]).toEqual([
    'An unsent draft',
    'def total():\n  return 1\n  # end',
  ]);
  await editor.focus();
  for (const _ of 'much more than that') await keyboard.press('Control+Z');
  expect([await field.inputValue(), await editor.inputValue()]).toEqual([
    'An unsent draft',
    'def total():\n  return 1\n',
  ]);
  // Agents at work take things out of the page all the time. What was typed in one go still goes and comes as one.
  await page.evaluate(() =>
    document.addEventListener('keyup', () => document.body.appendChild(document.createElement('i')).remove()),
  );
  await editor.press('Control+End');
  await keyboard.type('# done');
  await keyboard.press('Control+Z');
  expect(await editor.inputValue()).toBe('def total():\n  return 1\n');
  await keyboard.press('Control+Shift+Z');
  expect(await editor.inputValue()).toBe('def total():\n  return 1\n# done');
  // A save that takes in what an agent has written meanwhile leaves that in place, too.
  const file = join(project, 'cart.py');
  // The disk now has a new first line, the editor a new last one. The save has to join both, and
  // the undo after it may take back only '# done'.
  writeFileSync(file, 'def sum():\n  return 1\n');
  await keyboard.press('Control+S');
  await expect.poll(() => readFileSync(file, 'utf8')).toBe('def sum():\n  return 1\n# done');
  await keyboard.press('Control+Z');
  expect(await editor.inputValue()).toBe('def sum():\n  return 1\n');
  // What is typed into the terminal can be seen, whatever floats there, also when that was pressed since.
  await page.locator('.file-viewer .win-dot-full').click();
  await keyboard.press('Control+Backquote');
  // A trial click does Playwright's checks without clicking, so it fails if another element covers
  // the terminal.
  await page.locator('.xterm').click({ trial: true });
  await editor.click();
  await page.locator('#toggle-term').click();
  await page.locator('.xterm').click({ trial: true });

  await keyboard.press('Control+Backquote');
  await page.locator('#toggle-term').dblclick();
  const mark = join(home, 'pressed-twice');
  // The newline is typed as Enter. The file appears only if the terminal is open and has the keys
  // after a double click.
  await keyboard.type(`touch ${mark}\n`);
  await expect.poll(() => existsSync(mark)).toBe(true);
});
