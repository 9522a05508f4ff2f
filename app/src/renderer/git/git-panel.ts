// The Versions row of the account menu, and the menu that opens inside it.
import type { ProjectGitState } from '../../shared/channels/git.ts';
import { ask } from '../base/ask.ts';
import { button, firstPress } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t, tp } from '../base/i18n.ts';
import { menuSep, menuTitle } from '../base/menu-pop.ts';
import { pressOver } from '../base/press-over.ts';
import { sundrel } from '../base/sundrel.ts';
import { saveTypedFiles } from '../base/typed-files.ts';
import { onFoldersProject, selectFoldersProject } from '../frame/side-drawers.ts';
import { openGitChangesModal } from './changes-window.ts';
import {
  hasNews,
  onGitScan,
  pickVersionsProject,
  refreshGit,
  repositories,
  takeVersionsTarget,
  versionsProjectName,
} from './git-state.ts';
import { openGithubPushModal } from './push-window.ts';
import { saveVersion } from './save-version.ts';
import { openVersionsModal } from './versions-dialog.ts';

/**
 * An error hides the numbers, since counts from a failed look would mislead. Otherwise the two
 * parts join: count 3 and ahead 2 give the changes and the unsent versions with a dot between,
 * while count 0 and ahead 2 still begin with the clean text.
 */
function versionsStateText({ count, ahead, error }: ProjectGitState): string {
  if (error) return t('files.projStatusError');
  const changes = count > 0 ? `${count} ${tp('changes.count', count)}` : t('versions.clean');
  return ahead > 0 ? `${changes} · ${t('versions.unpushed', { n: ahead })}` : changes;
}

/**
 * The colour comes from the entry even when the caller brings its own text, as the row does with
 * its longer line.
 */
const stateLine = (entry: ProjectGitState, text = versionsStateText(entry)) =>
  el('span', `versions-state cut${hasNews(entry) ? ' changed' : ''}`, text);

/**
 * The row hides when there is no project to pick, and shows again on a later call once there is
 * one.
 */
function renderVersionsLabel(row: HTMLElement): void {
  const chosen = pickVersionsProject();
  row.hidden = !chosen;
  if (!chosen) return;
  // The chosen entry comes from the same snapshot as the list, so comparing objects leaves out
  // exactly that one. With news in three projects, the chosen one among them, n is 2.
  const n = repositories().filter((entry) => entry !== chosen && hasNews(entry)).length;
  const state = versionsStateText(chosen) + (n > 0 ? ` · ${t('versions.moreProjects', { n })}` : '');
  const name = t('versions.projLine', { name: versionsProjectName(chosen.dir) });
  // The open menu sits inside the row and has spans of its own, so only a direct child counts as
  // the label.
  row
    .querySelector(':scope > span')
    ?.replaceChildren(el('span', 'versions-line cut', name), stateLine(chosen, state));
  row.title = repositories()
    .map((entry) => `${versionsProjectName(entry.dir)} — ${versionsStateText(entry)}`)
    .join('\n');
}

function menuItem(action: () => unknown, ...content: (Node | string)[]): HTMLButtonElement {
  return Object.assign(button('menu-row', action, el('span', 'cut', ...content)), { role: 'menuitem' });
}

/**
 * `github` has three states: undefined while unknown, null for no address, and otherwise the
 * address.
 */
function projectItem(entry: ProjectGitState, isChosen: boolean, pick: () => void): HTMLElement {
  const { dir, github } = entry;
  // Until the scan knows, the line keeps its place.
  const unbound = github === undefined ? '\u00a0' : t('versions.noGithub');
  // The line shows the last part of the address, "notes" for "team/notes"; the tooltip below keeps
  // it whole.
  const binding = github ? `GitHub: ${github.split('/').at(-1)}` : unbound;
  const item = menuItem(
    pick,
    el('span', 'versions-line cut', versionsProjectName(dir)),
    stateLine(entry),
    el('span', `versions-state cut${github ? '' : ' none'}`, binding),
  );
  item.title = github ? `${dir}\nGitHub: ${github}` : dir;
  // Replaces the plain role that menuItem set, because these rows are a choice of one and carry
  // `aria-checked`.
  item.role = 'menuitemradio';
  item.setAttribute('aria-checked', String(isChosen));
  return item;
}

/** However many projects there are, the actions below them stay in sight. */
const projectGroup = (rows: readonly HTMLElement[]): HTMLElement =>
  Object.assign(el('div', 'versions-projects', ...rows), { role: 'group' });

/**
 * One menu element lives as long as the row. It hangs in the row only while open, and render fills
 * it from the scan's state.
 */
export function wireVersionsRow(row: HTMLElement): void {
  const menu = Object.assign(el('div', 'submenu versions-menu'), { role: 'menu' });
  let isOpen = false;
  let isSignedIn = false;
  // The signature of what the menu holds now. It outlasts closing, so reopening with nothing
  // changed shows the same buttons again.
  let drawnFor = '';

  function items(): HTMLElement[] {
    const chosen = pickVersionsProject();
    const action = (label: string, open: typeof saveVersion) =>
      menuItem(() => {
        // Closing comes first and hands the focus back to the row. The target is taken only after
        // the typed files are written, so it is the project chosen at that moment.
        setOpen(false);
        void saveTypedFiles().then((unsaved) => open(takeVersionsTarget(), row, unsaved));
      }, label);
    // Picking leaves the menu open; the new check mark comes with the redraw that onFoldersProject
    // starts.
    const pick = (entry: ProjectGitState) =>
      projectItem(entry, entry === chosen, () => selectFoldersProject(entry.dir));
    // A single project with a GitHub address needs no list. Without one the list stays, because
    // its line tells about the binding.
    const needsPicker = repositories().length > 1 || !chosen?.github;
    const unbound = chosen?.github === null ? ` — ${t('versions.noGithub')}` : '';
    return [
      ...(needsPicker
        ? [menuTitle('versions.pickProject'), projectGroup(repositories().map(pick)), menuSep()]
        : []),
      action(t('versions.showChanges'), openGitChangesModal),
      action(t('versions.saveVersion'), saveVersion),
      action(t('versions.rollback'), openVersionsModal),
      // Where the project has no address there yet, the window says how it gets one.
      ...(isSignedIn ? [action(t('github.pushTitle') + unbound, openGithubPushModal)] : []),
    ];
  }

  /** An open menu is drawn anew only when it would look different, and keeps the focus where it was. */
  function render(): void {
    // The label is renewed even while the menu is closed; the rest is for an open menu only.
    renderVersionsLabel(row);
    const states = repositories().map(({ dir, count, ahead, github, error }) => [
      dir,
      count,
      ahead,
      github,
      error,
    ]);
    const signature = JSON.stringify([states, pickVersionsProject()?.dir, isSignedIn]);
    if (!isOpen || signature === drawnFor) return;
    drawnFor = signature;
    // Focus is kept by position. If it was outside the menu the index is -1, no button is found
    // and the focus stays put.
    const focused = [...menu.querySelectorAll('button')].indexOf(document.activeElement as HTMLButtonElement);
    menu.replaceChildren(...items());
    menu.querySelectorAll('button')[focused]?.focus();
  }

  function onPress({ target }: Event): void {
    if (!row.contains(target as Node)) setOpen(false);
  }

  function setOpen(wanted: boolean): void {
    isOpen = wanted;
    row.setAttribute('aria-expanded', String(isOpen));
    // Listens in the capture phase, so a handler further down that stops the event can't keep the
    // menu open. Removal needs the same function and flag.
    document[isOpen ? 'addEventListener' : 'removeEventListener']('pointerdown', onPress, true);
    if (isOpen) return;
    // Must come before the removal, which would drop the focus from a button inside the menu.
    if (menu.contains(document.activeElement)) row.focus();
    menu.remove();
  }

  async function toggle(): Promise<void> {
    setOpen(!isOpen);
    if (!isOpen) return;
    // A version saved outside the workspace shows at once. A single project is scanned quickly, and may need no list.
    const scanned = refreshGit({ withRemote: true });
    // Waits only for a lone project whose binding is unknown, since that decides whether a list is
    // needed. Otherwise the scan's result arrives through onGitScan.
    if (repositories().length === 1 && pickVersionsProject()?.github === undefined) await scanned;
    isSignedIn = (await ask(() => sundrel().githubStatus())).ok;
    // A press during the waits may have closed the menu again; then nothing may be attached.
    if (!isOpen) return;
    render();
    row.append(menu);
    menu.querySelector('button')?.focus();
  }

  row.addEventListener('click', firstPress(toggle));
  // The menu is a child of the row, so its clicks would otherwise reach the row's listener and
  // toggle it.
  menu.addEventListener('click', (event) => event.stopPropagation());
  // A null `relatedTarget` means that no other element here took the focus, as when the window
  // loses it; the menu then stays.
  row.addEventListener('focusout', ({ relatedTarget }) => {
    if (relatedTarget && !row.contains(relatedTarget as Node)) setOpen(false);
  });
  row.addEventListener('keydown', (event) => {
    const closes = isOpen && ['Escape', 'ArrowLeft'].includes(event.key);
    // Enter on a menu button belongs to that button, so these keys count only on the row itself.
    const toggles = event.target === row && ['Enter', ' ', 'ArrowRight'].includes(event.key);
    if (!closes && !toggles) return;
    event.preventDefault();
    void toggle();
  });
  // Each opening starts a scan, whose news come while the person already presses.
  const renderSoon = () => void pressOver(document).then(render);
  onGitScan(renderSoon);
  onFoldersProject(renderSoon);
}
