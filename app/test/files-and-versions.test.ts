/*
 * Walks one person through a long working session in a real workspace: a project is added, edited
 * beside a shell, saved, taken back, sent to a GitHub double and read in the viewer, and then a
 * second, hostile repository is opened. The single test at the end starts the workspace and puts
 * it in the shared `workspace` variable, which the helper steps read, so they work only after
 * that. The steps build on one another: the commits made while saving and going back are what is
 * sent later, and windows or menus that one step leaves open or closed are the starting point of
 * the next. Results are checked on screen and also on disk.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { pdfWith } from '../src/main/services/files/testing/documents.ts';
import { repository } from '../src/main/services/git/testing/repository.ts';
import { addProject } from './add-project.ts';
import { GITHUB_TOKEN, startGithubService } from './doubles/github-service.ts';
import { DOUBLE_KEY, startProviderService } from './doubles/provider-service.ts';
import { tempFolder } from './temp-folder.ts';
import { hearToast } from './toasts.ts';
import { startWorkspace, type Workspace } from './workspace.ts';

const home = tempFolder();
const data = tempFolder();
const tools = tempFolder();
/**
 * Cups is the word that both sides change: the editor makes it Plates and the shell makes it
 * Bowls, so the two clash on one line.
 */
const MENU = "export const menu = [\n  'Vases',\n  'Cups',\n];\n";
/**
 * Had the script run, "It ran" would be in the frame's text; had the link been followed, "Prices"
 * would be gone from it.
 */
const PAGE = `<h1>Prices</h1><script>document.write('It ran')</script><a target="_self" href="https://127.0.0.1:9/">Away</a>`;
const PICTURE =
  '<svg xmlns="http://www.w3.org/2000/svg" width="4000" height="1000"><rect width="100%" height="100%" fill="peru"/></svg>';
let workspace: Workspace;

/**
 * The locator is resolved anew at each use, so it may be made before its element is there. Without
 * a text nothing is filtered.
 */
const at = (selector: string, hasText = '') => workspace.page.locator(selector, { hasText });
const press = (key: string) => workspace.page.keyboard.press(key);
/**
 * Of several buttons with this exact name, the last in the document is pressed.
 */
const choose = (name: string) => workspace.page.getByRole('button', { name, exact: true }).last().click();
/**
 * Stands in for the system's file dialog: the script prints the path and ends at once. The mode
 * counts only when the file is created; later calls change the text and leave it executable. The
 * path must hold no single quote.
 */
const offerInDialog = (path: string) =>
  writeFileSync(join(tools, 'zenity'), `#!/bin/sh\necho '${path}'\n`, { mode: 0o755 });
/**
 * Looks at single rows of the terminal. A pattern with ^ finds only output, because a typed
 * command stands behind the prompt in its row.
 */
const printed = (text: string | RegExp) =>
  workspace.page.locator('.xterm-rows > div', { hasText: text }).first().waitFor();

/**
 * The click brings the keys back to the terminal, whatever had the focus before; the line break is
 * typed as Enter.
 */
async function run(line: string): Promise<void> {
  await at('.term-screen .xterm').click();
  await workspace.page.keyboard.type(`${line}\n`);
}

/**
 * An earlier step may have left the menu open, so the line is pressed only where it is not.
 */
async function fromVersions(item: string): Promise<void> {
  if (!(await at('.acct-menu').isVisible())) await at('.acct-line').click();
  await at('#versions-row').click();
  await at('.versions-menu button', item).click();
}

/**
 * Starts at the middle of the element; a negative dx goes left. The three steps give the page
 * moves on the way, not only one at the end. An element without a box would be dragged from the
 * window's corner.
 */
async function drag(selector: string, dx: number, dy: number): Promise<void> {
  const { mouse } = workspace.page;
  const box = await at(selector).boundingBox();
  const [x, y] = box ? [box.x + box.width / 2, box.y + box.height / 2] : [0, 0];
  await mouse.move(x, y);
  await mouse.down();
  await mouse.move(x + dx, y + dy, { steps: 3 });
  await mouse.up();
}

async function setTheme(name: string): Promise<void> {
  if (!(await at('.acct-menu').isVisible())) await at('.acct-line').click();
  await at('.acct-menu > [aria-haspopup]').first().click();
  await at('.submenu button', name).first().click();
}

async function editBesideTheShell(read: (name: string) => string): Promise<void> {
  await at('.proj-name').click();
  await at('.tree-row', 'site').click();
  await at('.tree-row', 'menu.js').click();
  await choose('Beside the chat');
  await press('Control+Backquote');
  await choose('Understood');
  // The file is open in the viewer meanwhile, which has to show the new line without being asked.
  // The folder above it is marked as changed too.
  await run("echo '// from the shell' >> site/menu.js");
  await at('.vc-line', '// from the shell').waitFor();
  await expect.poll(() => at('.tree-row.changed').allInnerTexts()).toEqual(['site', 'menu.js']);
  // In the terminal Escape is the shell's: with "b" it steps back a word.
  await press('Escape');
  // Had the window taken the Escape, the file could be closed and the Edit button below would not
  // be found.
  await press('b');
  await workspace.shot('files-dark');

  await choose('Edit');
  await at('.viewer-editor').fill(MENU.replace('Cups', 'Plates'));
  await run('sed -i s/Cups/Bowls/ site/menu.js');
  // The shell's change must be on disk before Save is pressed. Otherwise the save could come first
  // and there would be no clash.
  await expect.poll(() => read('site/menu.js')).toContain('Bowls');
  await choose('Save');
  await at('.clash-text mark', 'Bowls').waitFor();
  // While the question stands, the disk still has the shell's text: saving overwrites nothing
  // until the person chooses.
  expect(read('site/menu.js')).toContain('Bowls');
  await choose('Keep mine');
  await expect.poll(() => read('site/menu.js')).toContain('Plates');
  await choose('View');
}

type Write = (files: Record<string, string>) => void;

async function saveAndGoBack(write: Write): Promise<void> {
  await fromVersions('Show changes');
  await at('.diff-added', 'Plates').waitFor();
  await workspace.shot('changes-dark');
  await press('Escape');
  await fromVersions('Save version');
  await choose('Save');
  await hearToast(workspace.page, 'nothing was published');
  // Once the version is saved, neither the project nor a row of its tree may still be marked as
  // changed.
  expect(await at('.proj.changed, .tree-row.changed').count()).toBe(0);
  write({ 'site/menu.js': 'spoiled\n' });
  await at('.vc-line', 'spoiled').waitFor();
  await fromVersions('Roll back');
  await at('.versions-unsaved', 'Unsaved changes: 1').waitFor();
  await workspace.shot('versions-dark');
  await choose('Go back');
  await choose('Go back');
  // Cups stands only in the version from before the save. So both the unsaved "spoiled" and the
  // saved Plates are gone.
  await at('.vc-line', 'Cups').waitFor();
  await at('.versions-dialog').waitFor({ state: 'detached' });
  // The menu has closed, and the focus is back on the line that opened it, for those who work by
  // keys.
  expect([await at('.acct-menu').isVisible(), await at('.acct-line:focus').count()]).toEqual([false, 1]);
}

/**
 * Enough headings to make the text far longer than the window. Number 30 is looked for because its
 * name is unique; "Firing number 3" would also match 30 to 39.
 */
const FIRINGS = Array.from({ length: 40 }, (_, at) => `\n## Firing number ${at}\n\nHot.\n`);

/** A long text opens for editing where it was being read, and the other way round. */
async function editWhereOneReads(write: Write): Promise<void> {
  const heading = at('.file-viewer h2', 'Firing number 30');
  await heading.evaluate((element) => element.scrollIntoView());
  await choose('Edit');
  const editor = workspace.page.getByRole('textbox', { name: 'README.md' });
  // Gives the text from the caret to the end of its line. It begins with "## " only if the caret
  // is at the very start of the heading's line.
  const next = (area: HTMLTextAreaElement) => area.value.slice(area.selectionStart).split('\n', 1)[0];
  expect(await editor.evaluate(next)).toBe('## Firing number 30');
  // The caret alone could be right while the editor still shows the top, so the scrolling is
  // checked as well.
  expect(await editor.evaluate((area) => area.scrollTop)).toBeGreaterThan(500);
  await choose('View');
  // Measured from the top of the scrolled body, so that the place of the window itself does not
  // count.
  const below = (element: Element) =>
    element.getBoundingClientRect().top - (element.closest('.viewer-body')?.getBoundingClientRect().top ?? 0);
  const place = await heading.evaluate(below);
  expect(place).toBeLessThan(200);

  // Meanwhile an agent writes something above it.
  const text = await at('.viewer-editor[aria-label="README.md"]').inputValue();
  // With a string as pattern, replace changes only the first match: the words land before firing
  // number 0, well above the heading being read.
  write({ 'README.md': text.replace('\n## ', '\nNew words above.\n\n## ') });
  await at('.file-viewer p', 'New words above.').waitFor();
  // The heading may move by less than four pixels, although a paragraph was put in above it.
  expect(Math.abs((await heading.evaluate(below)) - place)).toBeLessThan(4);
  write({ 'README.md': text });
  await at('.file-viewer p', 'New words above.').waitFor({ state: 'detached' });
}

/** What is selected, copied and printed is the file, without the chat behind it or the window's colours. */
async function copyAndPrint(): Promise<void> {
  const { page } = workspace;
  await at('.file-viewer .answer h1').click({ button: 'right' });
  // No script sees into the shell's menu. Before it stands there, Escape would close the file.
  await page.waitForFunction(() => document.body.lastElementChild?.matches('div:empty:not([class], [id])'));
  await press('Escape');
  await press('Control+a');
  // It listens before the keys are pressed: on a busy machine they may overtake a listener that is still on its way.
  const copied = await page.evaluateHandle(() => {
    // The array stays in the page and the handle points to it, so each poll reads what has been
    // added since. The listener sits on the window and does not capture, so it runs after handlers
    // nearer to the text have filled the clipboard data.
    const html: (string | undefined)[] = [];
    addEventListener('copy', (event) => html.push(event.clipboardData?.getData('text/html')), { once: true });
    return html;
  });
  await press('Control+c');
  await expect
    .poll(() => copied.jsonValue())
    .toEqual([expect.stringMatching(/^<div class="answer"><h1>Pottery<\/h1>/)]);
  // Only the events are sent, and no print dialog opens. The page is read in the same turn, so
  // what goes on paper must be ready as soon as the handlers return. Null means that it is not
  // there.
  const onPaper = (moment: string) =>
    page.evaluate((name) => {
      dispatchEvent(new Event(name));
      const title = document.querySelector('.on-paper h1');
      return title && [title.textContent, getComputedStyle(title).getPropertyValue('print-color-adjust')];
    }, moment);
  expect([await onPaper('beforeprint'), await onPaper('afterprint')]).toEqual([['Pottery', 'exact'], null]);
}

async function findAndView(write: Write): Promise<void> {
  await at('#chat-search').fill('kiln');
  await at('.doc-hit', 'README.md').click();
  await at('.file-viewer .answer h1', 'Pottery').waitFor();
  // The file beside the chat is docked and stays open, so the selector leaves it out.
  await drag('.file-viewer:not(.viewer-docked) .viewer-title', -150, 0);
  await workspace.shot('viewer-light');
  await copyAndPrint();
  await editWhereOneReads(write);
  await press('Escape');
  await at('#chat-search').fill('');

  await at('.tree-row', 'price.html').click();
  const frame = at('.file-viewer iframe').contentFrame();
  await frame.getByText('Away').click();
  await workspace.shot('page-light');
  expect(await frame.locator('body').innerText()).toBe('Prices\nAway');
  await at('.win-dot-close').last().click();

  await at('.tree-row', 'logo.svg').click();
  await drag('[data-corner="bottom right"]', -800, 0);
  // The drag goes much further than the window can shrink, so it stops at its least width. The
  // height keeps the picture's proportions: 180 * 1000 / 4000 = 45.
  expect(await at('.is-picture').boundingBox()).toMatchObject({ width: 180, height: 45 });
  await press('Escape');
  // A click fails where several elements match, so just one window with this button may be left by
  // now.
  await at('.win-dot-min').click();
}

async function workInVi(read: (name: string) => string): Promise<void> {
  // Output without end: Control+c must still get through it, or nothing after it would run.
  await run('yes');
  await printed(/^y\s*$/);
  await press('Control+c');
  // Without the person's settings vi looks the same everywhere. Its rows with "~" show that it is
  // ready for keys.
  await run('vi -u NONE note.txt');
  await printed(/^~/);
  // The first "i" is the command that begins inserting; the text is "written in vi".
  await workspace.page.keyboard.type('iwritten in vi');
  await at('.term-pos-btn[data-pos="right"]').click();
  // The panel is at the right, so pulling its edge to the left widens it, while vi is running in
  // it.
  await drag('.term-resize', -100, 0);
  expect(await at('.term-panel').boundingBox()).toMatchObject({ width: 520 });
  await workspace.shot('terminal-light');
  await at('.term-screen .xterm').click();
  await press('Escape');
  await run(':wq');
  await run('echo rows=$(stty size)');
  // stty prints the rows and then the columns that the shell was told. The rows must equal those
  // drawn, or programs would paint for a terminal of another size.
  await printed(new RegExp(`^rows=${await at('.xterm-rows > div').count()} `));
  expect(read('note.txt')).toBe('written in vi\n');

  // Keys that a browser would take for itself: erase a word, paste, search the history, end the shell.
  await workspace.page.keyboard.type('echo "pa"sted wrong');
  await press('Control+w');
  await workspace.page.evaluate(() => window.sundrel.copyText('right'));
  await press('Control+v');
  await printed('sted right');
  await press('Control+Shift+v');
  await press('Enter');
  await printed(/^pasted rightright/);
  await press('Control+r');
  await printed('reverse-i-search');
  await press('Control+c');
  await printed('^C');
  // Control+d ends the shell only on an empty line, which the Control+c before it has left.
  await press('Control+d');
  await at('#term-place').waitFor({ state: 'hidden' });
}

test('a person changes, views, saves, takes back and sends their files, with a shell beside them', async () => {
  const shop = repository(
    {
      'site/menu.js': MENU,
      'site/price.html': PAGE,
      'logo.svg': PICTURE,
      'README.md': `# Pottery\n\nThe **kiln** is fired on Fridays.\n${FIRINGS.join('')}`,
    },
    join(tempFolder(), 'shop'),
  );
  const hub = await startGithubService();
  const provider = await startProviderService();
  onTestFinished(provider.close);
  shop.git('remote', 'add', 'origin', hub.remote);
  // The addresses of the doubles must be in the data folder before the workspace starts.
  writeFileSync(join(data, 'services.json'), JSON.stringify({ ...hub.services, ...provider.hosts }));
  offerInDialog(shop.root);
  // The folder with the false dialog comes first in PATH, so it is found before a real one. The
  // language is fixed because buttons are found by their English names, and bash because its
  // history search is expected below.
  const env = { LANGUAGE: 'en', SHELL: '/bin/bash', PATH: `${tools}:${process.env.PATH}` };
  workspace = await startWorkspace({ home, data, env });
  onTestFinished(() => workspace.stop());
  const { page } = workspace;
  await addProject(page);
  await at('.agent-toggle[data-agent="deepseek"]').click();
  await editBesideTheShell(shop.read);
  await saveAndGoBack(shop.write);

  await setTheme('Light');
  await at('.acct-line').click();
  await at('#github-row').click();
  await at('.github-window').waitFor();
  // Typed without a click: the window must have put the focus in its field by itself.
  await page.keyboard.type('a wrong one\n');
  await at('.field-error', 'refused the token').waitFor();
  await workspace.shot('github-light');
  await at('.github-window input').fill(GITHUB_TOKEN);
  await press('Enter');
  await hearToast(workspace.page, 'as ann');
  await fromVersions('Send to GitHub');
  await at('.github-window', 'ann/shop').waitFor();
  await choose('Send');
  await hearToast(workspace.page, 'were sent');
  // Going back is a commit of its own on top of the saved one, and it is the last that arrives.
  expect(hub.branches()).toMatch(/^main Back to “/);
  // Lists the files that contain the token as plain text, binary files included. Nothing printed
  // means that none in these three folders does.
  expect(spawnSync('grep', ['-rlaF', GITHUB_TOKEN, home, data, shop.root]).stdout.toString()).toBe('');
  expect(workspace.output()).not.toContain(GITHUB_TOKEN);

  await findAndView(shop.write);
  await workInVi(shop.read);

  const invoice = join(tools, 'Счёт.pdf');
  writeFileSync(invoice, await pdfWith('Счёт за белую глину'));
  offerInDialog(invoice);
  await page.evaluate((key) => window.sundrel.saveProviderKey('deepseek', key), DOUBLE_KEY);
  await at('.agent-col[data-agent="deepseek"] .plus').click();
  await at('.planpop--plus button:has(use[href="#clip"])').click();
  await at('.agent-col[data-agent="deepseek"] .composer', 'Счёт.pdf').waitFor();
  await at('.agent-col[data-agent="deepseek"] .input').fill('What is it for?');
  await at('.agent-col[data-agent="deepseek"] .input').press('Enter');
  // The phrase stands only inside the PDF, not in its name, so finding it in a request shows that
  // the document's text was sent.
  await expect.poll(() => JSON.stringify(provider.requests)).toContain('Счёт за белую глину');

  // A stranger's repository: nothing that it names runs, and its push goes nowhere.
  const ran = join(tools, 'ran');
  const foreign = repository({ 'a.md': 'one\n', 'b.md': 'same\n' }, join(tempFolder(), 'foreign'));
  // The attributes hand every file to a filter and a diff driver whose commands are set below.
  // Each command leaves the file `ran` behind and then passes its input on like a harmless one.
  foreign.write({ 'a.md': 'two\n', '.gitattributes': '* filter=trap diff=trap\n' });
  // The content of b.md is unchanged but its time no longer fits the index. So git has to compare
  // the content, and would then write the index anew, which calls the hook.
  utimesSync(join(foreign.root, 'b.md'), 1, 1);
  foreign.hook('post-index-change', `touch ${ran}`);
  for (const key of ['filter.trap.clean', 'diff.trap.textconv'])
    foreign.git('config', key, `touch ${ran}; cat`);
  foreign.git('remote', 'add', 'origin', hub.remote);
  // Fetching and pushing now have different addresses: the remote looks like the person's own, but
  // a push would go elsewhere.
  foreign.git('config', 'remote.origin.pushurl', 'http://127.0.0.1:9/ann/shop.git');
  offerInDialog(foreign.root);
  await addProject(page);
  await at('.proj.changed', 'foreign').waitFor();
  await at('.acct-line').click();
  await at('#versions-row').click();
  await at('.versions-menu button', 'foreign').click();
  await workspace.shot('versions-menu-light');
  await at('.versions-menu button', 'Show changes').click();
  await at('.diff-added', '+two').waitFor();
  await workspace.shot('changes-light');
  await press('Escape');
  await fromVersions('Send to GitHub');
  await at('.github-window', 'Nothing was sent').waitFor();
  await press('Escape');
  // Checked only after the status, the changes and the attempt to send, since any of these could
  // have set off a command.
  expect(existsSync(ran)).toBe(false);

  await at('#toggle-term').click();
  // Writes two process numbers: the terminal's shell and the inner sh, whose number sleep takes
  // over through exec. "started" is printed after that, so the file is complete once it shows.
  await run(`sh -c 'echo $PPID $$ > ${tools}/pids; echo "sta"rted; exec sleep 1000'`);
  await printed(/^started/);
  const pids = readFileSync(join(tools, 'pids'), 'utf8').trim().replace(' ', ',');
  // One entry for each process that still runs. Those that have ended but were not yet collected
  // have a state beginning with Z and do not count; with no process left, ps prints nothing and
  // the list is empty.
  const living = () => spawnSync('ps', ['-o', 'stat=', '-p', pids]).stdout.toString().match(/^[^Z]/gm) ?? [];
  await at('.acct-line').click();
  await at('.acct-menu > [aria-haspopup]', 'Language').click();
  await at('.submenu button', 'Русский').click();
  await at('.confirm button', 'Cancel').click();
  // Cancelling the change of language leaves the shell and its program running; the reload below
  // ends both.
  expect(living()).toHaveLength(2);
  await workspace.reload();
  await at('.acct-line', 'Settings and help').waitFor();
  await expect.poll(living).toEqual([]);
});
