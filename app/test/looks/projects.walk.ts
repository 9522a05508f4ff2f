// The frame around the chats: drawers, projects, the file viewer, versions, the terminal.
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished, test } from 'vitest';
import { addProject, offerProject } from '../add-project.ts';
import { FAIR_PLAN, PROJECT } from '../films/pottery.ts';
import { tempFolder } from '../temp-folder.ts';
import { startWorkspace } from '../workspace.ts';
import { handsOn } from './hands.ts';
import { type View, walk } from './walk.ts';

const LOGO =
  '<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"><circle cx="150" cy="100" r="90" fill="peru"/></svg>';

/** In a narrow window the right drawer lies over the feed and a tall field. */
const UNDER_DRAWER = /(welcome-chip|textarea.input) is covered by #app #right-drawer/;

test('projects, files, versions and the terminal', async () => {
  const project = join(tempFolder(), 'The pottery and its shop by the old market');
  // The environment returned here has to reach startWorkspace(), and addProject() later adds the
  // project in the window.
  const env = offerProject(project, { ...PROJECT, 'README.md': FAIR_PLAN, 'logo.svg': LOGO });
  // The name and address go with the command, so the commit doesn't depend on the git settings of
  // the machine.
  const save = 'git add . && git -c user.name=Anna -c user.email=anna@glina.example commit -qm Site';
  // Each round commits first and writes after. The first commit holds the files as offered, the
  // second has Saturday, and Sunday stays uncommitted. So there are earlier versions to go back
  // to, and also a change to show and to save.
  for (const day of ['Saturday', 'Sunday']) {
    execFileSync('sh', ['-c', save], { cwd: project });
    writeFileSync(join(project, 'index.html'), `<h1>Glina</h1>\n<p>Open Monday to ${day}</p>\n`);
  }
  const workspace = await startWorkspace({ home: tempFolder(), data: tempFolder(), env });
  onTestFinished(workspace.stop);
  const { page } = workspace;
  const { at, press, pressInRow, fromAccountMenu } = handsOn(page);
  // The walk starts with the project already in the drawer; its menus, files and chats all hang on
  // that row.
  await addProject(page);

  // `open` may take `say`, which turns a key into the words of the language shown, so a button can
  // be found by its text in each of them.
  const popup = (name: string, within: string, open: View['open']): View => ({
    name,
    within,
    open,
    close: 'escape',
  });
  const file = (name: string) => popup(`viewer-${name}`, '.file-viewer', () => press('.tree-row', name));
  // The line is pressed only while the menu is hidden, because the view before may have left it
  // open.
  const versionsMenu = async () => {
    if (!(await at('.acct-menu').isVisible())) await press('.acct-line');
    await press('#versions-row');
  };
  const fromVersions = (name: string, key: string) =>
    popup(name, '.modal', async (say) => {
      await versionsMenu();
      await press('.versions-menu button', say(key));
      // The three dialogs fill themselves with different things; whichever of these comes first
      // shows that there is something to look at.
      await at('.modal :is(.diff-added, .modal-foot, .version-text)').waitFor();
    });

  // The order matters here: a view without a `close` hands its state on to the next. The icons are
  // opened from the editor of project-new, and the file viewers need the folder tree that
  // frame-folders opens.
  await walk(workspace, [
    { name: 'frame-empty', open: () => at('.proj').waitFor() },
    { name: 'project-new', open: () => press('#new-project'), within: '.proj-ed' },
    {
      name: 'project-icons',
      open: () => press('.proj-ed-mark'),
      within: '.proj-ed',
      // Loading the window again drops the half-made project together with its open list of icons.
      close: () => workspace.reload(),
    },
    popup('project-menu', '.menu-pop', () => pressInRow('.proj-row', 'more')),
    popup('project-new-chat', '.menu-pop', () => pressInRow('.proj-row', 'newchat')),
    popup('account-menu', '.acct-menu', () => press('.acct-line')),
    popup('account-menu-language', '.acct-menu', (say) => fromAccountMenu(say('acct.lang'))),
    popup('github', '.github-window', () => fromAccountMenu('GitHub')),
    {
      name: 'versions-menu',
      open: versionsMenu,
      within: '.versions-menu',
      close: () => at('.drawer-title').click(),
    },
    fromVersions('versions-changes', 'versions.showChanges'),
    fromVersions('versions-save', 'versions.saveVersion'),
    fromVersions('versions-back', 'versions.rollback'),
    {
      name: 'frame-folders',
      // Picks an agent and the project, then opens the folders only if they are hidden, since the
      // button would otherwise close them. The rows of files may come later than the pane, hence
      // the wait for README.
      open: async () => {
        await press('.agent-toggle[data-agent="deepseek"]');
        await press('.proj-name');
        if (!(await at('#folders-pane').isVisible())) await press('#toggle-folders');
        await at('.tree-row', 'README').waitFor();
      },
      meant: UNDER_DRAWER,
    },
    ...['README.md', 'index.html', 'prices.csv', 'logo.svg'].map(file),
    {
      name: 'viewer-editing',
      // The button is found by its whole name in the current language; without `exact` a longer
      // name that contains the word would match too.
      open: async (say) => {
        await press('.tree-row', 'prices.csv');
        await at('.file-viewer')
          .getByRole('button', { name: say('files.viewerEdit'), exact: true })
          .press('Enter');
      },
      within: '.file-viewer',
      close: () => press('.file-viewer .win-dot-close'),
    },
    {
      name: 'frame-search',
      // Puts the folders away first, then searches. The view is ready when a hit inside a document
      // shows, not merely when the word is typed.
      open: async () => {
        await press('#toggle-folders');
        await at('#chat-search').fill('vases');
        await at('.doc-hit').waitFor();
      },
      // An empty field ends the search, so the next views don't start with its results.
      close: () => at('#chat-search').fill(''),
    },
    {
      name: 'terminal',
      open: async () => {
        await press('#toggle-term');
        // Either a button to start the terminal or the terminal itself comes up. The button is
        // pressed only if it is there, and both ways end with the wait for .xterm.
        await at('#term-place :is(.primary, .xterm)').waitFor();
        if (await at('#term-place .primary').isVisible()) await press('#term-place .primary');
        await at('.xterm').waitFor();
      },
    },
    {
      name: 'terminal-and-folders',
      open: () => press('#toggle-folders'),
      meant: UNDER_DRAWER,
      close: () => press('#toggle-folders'),
    },
    {
      name: 'terminal-right',
      open: () => press('.term-pos-btn[data-pos="right"]'),
      // Brings the terminal back to the bottom before closing it, so that the place chosen for
      // this view doesn't stay.
      close: async () => {
        await press('.term-pos-btn[data-pos="bottom"]');
        await press('#toggle-term');
      },
    },
    {
      name: 'frame-three-screens',
      // With the agent that frame-folders opened, these two make three for the three screens. The
      // right drawer is opened as well, so what it covers is expected.
      open: async () => {
        for (const agent of ['gemini', 'ollama']) await press(`.agent-toggle[data-agent="${agent}"]`);
        await press('.vt[data-screens="3"]');
        await press('#toggle-agents');
      },
      meant: UNDER_DRAWER,
      // Goes back to one screen and closes the drawer, so that a further walk finds the frame as
      // it was.
      close: async () => {
        for (const selector of ['.vt[data-screens="1"]', '#toggle-agents']) await press(selector);
      },
    },
  ]);
});
