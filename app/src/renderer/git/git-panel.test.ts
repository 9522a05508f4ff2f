// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { ProjectGitState } from '../../shared/channels/git.ts';
import { t } from '../base/i18n.ts';
import { selectFoldersProject } from '../frame/side-drawers.ts';
import { openGitChangesModal } from './changes-window.ts';
import { createGitColouring } from './git-colouring.ts';
import { wireVersionsRow } from './git-panel.ts';
import { refreshGit, takeVersionsTarget } from './git-state.ts';
import { saveVersion } from './save-version.ts';
import { openVersionsModal } from './versions-dialog.ts';

const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
const texts = (selector: string) => all(selector).map((each) => each.textContent);
/**
 * A project with nothing to save or send, unless the test says otherwise.
 */
const repo = (dir: string, more: Partial<ProjectGitState> = {}): ProjectGitState => ({
  ...{ dir, exists: true, isRepo: true, count: 0, ahead: 0 },
  ...more,
});

test('changes colour their rows and folders, a failure is never clean, and a lost folder or a cut way back is told once', () => {
  const items = ['/a', '/b', '/c'].map(
    (path) => `<div class="proj" data-path="${path}"><i class="proj-git"></i></div>`,
  );
  // '/a/srcs' begins like the changed folder '/a/src' but isn't in it, so it must stay uncoloured.
  const rows = ['/a/src', '/a/src/x.ts', '/a/src/y.ts', '/a/srcs'].map(
    (path) => `<p class="tree-row" data-dpath="${path}">${path}</p>`,
  );
  document.body.innerHTML = `<div id="projects-tree">${items.join('')}</div><div id="folder-tree">${rows.join('')}</div>`;
  const { apply } = createGitColouring();
  const scan = [
    repo('/a', { count: 1, paths: ['src/x.ts'] }),
    repo('/b', { error: 'bad' }),
    repo('/c', { exists: false }),
    repo('/d', { isHalfBack: true }),
  ];
  // The failed scan in the middle must neither clear the marks nor make the third one tell its
  // news again.
  for (const each of [scan, undefined, scan]) apply(each);
  expect(texts('.tree-row.changed')).toEqual(['/a/src', '/a/src/x.ts']);
  // The badges of /a, /b and /c in turn; /d has no item in the list and shows up only through its
  // warning.
  expect([texts('.proj-git'), all('.gone').length]).toEqual([['1', '!', ''], 1]);
  expect(texts('.toast')).toEqual([
    t('files.projUnavailable', { name: 'c' }),
    `${t('versions.halfBack', { name: 'd' })}✕`,
  ]);
  // The dialog opens before its first read is awaited, so the title can be checked at once.
  all('.proj-git')[0]?.click();
  expect(texts('.modal-title')).toEqual([`${t('changes.title')} — a`]);
  // /a is now unchanged, /d is no longer half-way, and /b and /c are absent from the scan, which
  // empties their badges.
  apply([repo('/a'), repo('/d')]);
  expect([all('.changed, .error, .gone'), all('.toast-warn')]).toEqual([[], []]);
});

test('the row shows the open project while it is under git, and its menu follows a scan', async () => {
  document.body.innerHTML = '<div id="row"><span></span></div>';
  const row = all('#row')[0] as HTMLElement;
  let projects: ProjectGitState[] = [];
  const gitStatusAll = async () => ({ ok: true, projects });
  Object.assign(window, { sundrel: { gitStatusAll, githubStatus: async () => ({ ok: true }) } });
  wireVersionsRow(row);
  // The first two scans don't contain this project, so the row has to choose among the others
  // until it appears.
  selectFoldersProject('/kept');
  // Gives true for a hidden row, otherwise the last word of its line, which is the project's name.
  async function shownAfter(...scanned: ProjectGitState[]) {
    projects = scanned;
    await refreshGit();
    return row.hidden || texts('.versions-line')[0]?.split(' ').at(-1);
  }
  expect(await shownAfter(repo('/plain', { isRepo: false }))).toBe(true);
  // Neither has changes, but /b is ahead by one, and that is enough to be named before /a.
  expect(await shownAfter(repo('/a'), repo('/b', { ahead: 1 }))).toBe('b');
  // Whoever saves or goes back would do so in another project.
  expect(await shownAfter(repo('/b', { ahead: 1 }), repo('/kept', { isRepo: false }))).toBe(true);
  // But such a folder may hold them.
  expect(await shownAfter(repo('/kept', { isRepo: false }), repo('/b'), repo('/kept/c'))).toBe('c');
  // Whoever has saved there goes back there, too.
  const kept = [repo('/kept', { isRepo: false }), repo('/kept/a')];
  // Two repositories lie in the selected folder, and the one with a change is named although the
  // other comes first.
  expect(await shownAfter(...kept, repo('/kept/c', { count: 1 }))).toBe('c');
  // Takes /kept/c as the target while it is shown. In the next scan neither repository has
  // changes, and the row must still name it instead of /kept/a.
  takeVersionsTarget();
  expect(await shownAfter(...kept, repo('/kept/c'))).toBe('c');
  // Once the selected project is a repository itself, it wins even over /b, which is ahead.
  expect(await shownAfter(repo('/b', { ahead: 1 }), repo('/kept', { github: null }))).toBe('kept');

  // The rest of a double click doesn't close it.
  for (const detail of [1, 2]) row.dispatchEvent(new MouseEvent('click', { detail }));
  // Polled because the menu's GitHub state comes from an asynchronous call.
  await expect
    .poll(() => texts('button').at(-1))
    .toBe(`${t('github.pushTitle')} — ${t('versions.noGithub')}`);
  await shownAfter(repo('/kept', { github: 'ann/shop' }));
  await shownAfter(repo('/kept', { count: 1 }));
  // The open menu has been through two more scans by now; a redraw that added buttons instead of
  // replacing them would raise this count.
  expect(all('button').length).toBe(4);
  // This press closes the menu, and the scan after it must not bring it back.
  row.click();
  await shownAfter(repo('/kept', { count: 2 }));
  expect(all('button')).toEqual([]);
});

test('a press on a changed file shows only what changed in it, the next one shows all again', async () => {
  document.body.replaceChildren();
  // The last name is a rename whose old part holds a blank and therefore comes in quotes, which
  // the list leaves out.
  const changes = ['a.ts', 'b.png', '"my old.md" -> new.md'].map((file) => ({ code: ' M', file }));
  // A read without a file answers with 'all', so the text shown tells which request was made. The
  // empty diff of b.png leads to the note that there is no text to show.
  const gitDiff = async (_dir: string, _from: number, file = 'all') => ({
    ...{ ok: true, isRepo: true, changes },
    diff: file === 'b.png' ? '' : `+${file}`,
  });
  Object.assign(window, { sundrel: { gitDiff } });
  await openGitChangesModal({ dir: '/a', name: 'a' }, document.body);
  const shown = () => texts('.changes-diff')[0];
  expect(shown()).toBe('+all');
  expect(texts('.changes-file')).toEqual(['a.ts', 'b.png', 'my old.md -> new.md']);
  // Row 1 is pressed twice: the first press chooses b.png, the second finds it already chosen and
  // drops the choice, which brings back '+all'.
  for (const [row, text] of [
    [0, '+a.ts'],
    [1, t('changes.noText')],
    [1, '+all'],
  ] as const) {
    all('.changes-row')[row]?.click();
    // The text changes only after the awaited read, so it is polled before the next row is
    // pressed.
    await expect.poll(shown).toBe(text);
  }
});

test('the versions are listed even where the status is unreadable, which is not shown as saved', async () => {
  // The same moment in two local styles: a stamp at the end of a subject has to be recognised in
  // either.
  const stamps = ['12/29/2026, 9:05:07 PM', '29.12.2026, 21:05:07'];
  // Three subjects carry a stamp, one of them inside quotation marks. The last ends in a bare
  // year, which is no stamp and must stay in the title.
  const subjects = [
    ...stamps.map((stamp) => `Cart — ${stamp}`),
    `Back to “Cart — ${stamps[0]}”`,
    'Plans — 2026',
  ];
  const versions = subjects.map((subject) => ({
    hash: subject,
    iso: '2025-01-02 10:00:00 +0000',
    subject,
  }));
  const gitLog = async () => ({ ok: true, isRepo: true, versions });
  Object.assign(window, { sundrel: { gitLog, gitStatus: async () => ({ ok: false, error: 'bad index' }) } });
  await openVersionsModal({ dir: '/a', name: 'a' }, document.body);
  // The failed status is told in the place of the unsaved changes, while the log, read separately,
  // is still listed.
  expect(texts('.versions-unsaved')).toEqual([`${t('verModal.loadFailed')}: bad index`]);
  // Four versions but three buttons: one row offers no way back.
  expect(texts('.version-row button')).toEqual(Array(3).fill(t('verModal.restoreBtn')));
  // Its date stands below each.
  expect(texts('.version-text > div')).toEqual(['Cart', 'Cart', 'Back to “Cart”', 'Plans — 2026']);
});

test('who has no version yet reads how to make the first, and is offered no way back', async () => {
  document.body.replaceChildren();
  const gitLog = async () => ({ ok: true, isRepo: true, versions: [] });
  // Even with seven unsaved changes, an empty log must give the text for a first version and no
  // rows.
  const gitStatus = async () => ({ ok: true, isRepo: true, count: 7 });
  Object.assign(window, { sundrel: { gitLog, gitStatus } });
  await openVersionsModal({ dir: '/a', name: 'a' }, document.body);
  expect(document.querySelector('.versions-dialog')?.textContent).toContain(t('verModal.none'));
  expect(texts('.version-row')).toEqual([]);
});

test('once the way back to a version succeeds, nobody reads any more that it failed', async () => {
  document.body.replaceChildren();
  // Each attempt takes the next answer, so the first fails and the second succeeds.
  const answers = [{ ok: false, error: 'A file is locked' }, { ok: true }];
  const version = { hash: 'a', iso: '2025-01-02 10:00:00 +0000', subject: 'Cart' };
  Object.assign(window, {
    sundrel: {
      // Two versions are needed, as one row goes without a button. The repository differs from the
      // project's folder, and the question must name it, because going back reaches further than
      // /a.
      gitLog: async () => ({ ok: true, isRepo: true, versions: [version, version], repository: '/shops' }),
      gitStatus: async () => ({ ok: true, isRepo: true, count: 0 }),
      // A scan that fails changes no marks, which keeps this test to the dialog and its warnings.
      gitStatusAll: async () => ({ ok: false }),
      gitRestoreVersion: async () => answers.shift(),
    },
  });
  await openVersionsModal({ dir: '/a', name: 'a' }, document.body);
  // Presses the button of a version, waits for the question and agrees to it. The row must still
  // be there for the second attempt, so this also shows that a failure leaves the list open.
  const goBack = async () => {
    all('.version-row button')[0]?.click();
    await expect.poll(() => all('.confirm .danger').length).toBe(1);
    expect(texts('.confirm').join()).toContain('/shops');
    all('.confirm .danger')[0]?.click();
  };
  await goBack();
  await expect.poll(() => all('.toast-warn').length).toBe(1);
  await goBack();
  // The list closes only on success; the warning of the first attempt is checked after that.
  await expect.poll(() => all('.versions-dialog').length).toBe(0);
  expect(all('.toast-warn')).toEqual([]);
});

test('whoever has discarded changes by mistake still reads how they come back', async () => {
  document.body.replaceChildren();
  Object.assign(window, {
    sundrel: {
      gitLog: async () => ({
        ok: true,
        isRepo: true,
        versions: [{ hash: 'a', iso: '2025-01-02 10:00:00 +0000', subject: 'Cart' }],
      }),
      // One unsaved change brings up the row whose button discards it.
      gitStatus: async () => ({ ok: true, isRepo: true, count: 1 }),
      gitStatusAll: async () => ({ ok: false }),
      // With stashed set, the changes can be fetched back, and the message must give the full
      // command with the project's folder in it.
      gitRevertUnsaved: async () => ({ ok: true, stashed: true }),
    },
  });
  await openVersionsModal({ dir: '/a', name: 'a' }, document.body);
  all('.versions-unsaved button')[0]?.click();
  await expect.poll(() => all('.confirm .danger').length).toBe(1);
  all('.confirm .danger')[0]?.click();
  await expect.poll(() => texts('.toast-warn').join()).toContain('git -C /a stash pop');
});

test('once a version is saved, nobody reads any more that it was not', async () => {
  document.body.replaceChildren();
  const answers = [{ ok: false, error: 'The disk is full' }, { ok: true }];
  // Each save reads the status once and takes the next name, so the first question is asked on
  // main and the second on the other branch.
  const branches = ['main', 'anna/look'];
  const gitStatus = async () => ({ ok: true, isRepo: true, count: 1, branch: branches.shift() });
  const gitCommit = async () => answers.shift();
  Object.assign(window, { sundrel: { gitStatus, gitCommit, gitStatusAll: async () => ({ ok: false }) } });
  const warnings: number[] = [];
  for (let n = 0; n < 2; n++) {
    const done = saveVersion({ dir: '/a', name: 'a' }, document.body);
    await expect.poll(() => all('.confirm .primary').length).toBe(1);
    // Another branch than the project's own may be open by mistake.
    expect(texts('.confirm p').join().includes('the branch “anna/look”')).toBe(n === 1);
    all('.confirm .primary')[0]?.click();
    // The warnings are counted after the whole save has ended, since both the failure and its
    // removal come with the commit's answer.
    await done;
    warnings.push(all('.toast-warn').length);
  }
  // The failed save leaves one warning, and the successful one takes it away.
  expect(warnings).toEqual([1, 0]);
});

test('no version is saved without what was typed into a file of the project and could not be written', async () => {
  document.body.replaceChildren();
  const gitStatus = vi.fn(async () => ({ ok: true, isRepo: true, count: 0 }));
  Object.assign(window, { sundrel: { gitStatus } });
  // The last argument holds the texts that couldn't be written to their files.
  const save = (path: string) =>
    saveVersion({ dir: '/a', name: 'a' }, document.body, [{ path, text: 'Rolls: 3.50' }]);
  await save('/a/prices.md');
  // The save stops before the status is even asked for, and the warning names the file.
  expect([texts('.toast-warn').join(), gitStatus.mock.calls]).toEqual([
    expect.stringContaining('“prices.md”'),
    [],
  ]);
  // This path begins with the same characters as /a but lies in another folder, so it must not
  // hold up the save. The count of 0 then leaves nothing to commit.
  await save('/a b/prices.md');
  expect(gitStatus).toHaveBeenCalled();
});

test('a pasted message of several lines keeps them, with its first line as the title', async () => {
  document.body.replaceChildren();
  const gitCommit = vi.fn(async () => ({ ok: true }));
  const gitStatus = async () => ({ ok: true, isRepo: true, count: 1 });
  Object.assign(window, { sundrel: { gitStatus, gitCommit, gitStatusAll: async () => ({ ok: false }) } });
  const done = saveVersion({ dir: '/a', name: 'a' }, document.body);
  await expect.poll(() => all('.save-version textarea').length).toBe(1);
  const field = all('.save-version textarea')[0] as HTMLTextAreaElement;
  // One line break follows the title here and another ends the text. The commit must get a blank
  // line after the title, as git expects, and no break at the end.
  field.value = 'Gift wrapping\n- 3.50 each\n- not for bottles\n';
  // Enter alone sends the message, so line breaks come in by pasting; the event is cancelable so
  // that the field can suppress its own line break.
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', cancelable: true }));
  await done;
  expect(gitCommit).toHaveBeenCalledWith('Gift wrapping\n\n- 3.50 each\n- not for bottles', '/a');
});
