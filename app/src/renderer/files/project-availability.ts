// Whether a project's folder can be reached. A missing one is never switched off: it may lie on a disk that comes back.
import { oneAtATime } from '../../shared/one-at-a-time.ts';
import { button, firstPress } from '../base/buttons.ts';
import { confirmDialog } from '../base/dialog.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashUndo } from '../base/toast.ts';
import { moveChat } from '../chats/chat-actions.ts';
import { everyChat } from '../chats/chat-pool.ts';
import { followOpenProject } from '../frame/side-drawers.ts';
import { changeEntry, scheduleLoad } from '../schedule/entries.ts';
import { moveUnsent } from '../send/unsent-text.ts';
import { calls } from '../state/calls/index.ts';
import {
  chatProjectPath,
  projectAt,
  projectBaseName,
  projects,
  projectTitle,
  saveProjectsList,
} from '../state/projects.ts';
import { moveStudios, placeAfterMove } from '../studio/moved-studios.ts';
import { projectOfStudio } from '../studio/studio-folder.ts';
import { isAtOrBelow, refreshOpenDirs } from './file-tree.ts';
import { moveFiles } from './viewer/unsaved-text.ts';

/** By path; true for a folder whose place a link has taken. */
const missing = new Map<string, boolean>();

export const projectItems = (): HTMLElement[] => [
  ...document.querySelectorAll<HTMLElement>('#projects-tree > .proj'),
];

export const isProjectMissing = (path: string): boolean => missing.has(path);

const missingText = (path: string): string =>
  t(missing.get(path) ? 'files.pathElsewhere' : 'files.pathMissing', { path });

/** A project that was removed from the list has its chats still, and the studios of those that were moved out of it. */
const isAnothers = (path: string): boolean =>
  projectAt(path) !== undefined ||
  everyChat().some(({ chat }) => [chatProjectPath(chat), projectOfStudio(chat.studio)].includes(path));

/** The folder of another project may be a slip of the hand, and nobody could tell their chats apart again. */
async function mayJoin(from: string, to: string): Promise<boolean> {
  if (from === to || !isAnothers(to)) return true;
  const other = projectTitle(projectAt(to)) || projectBaseName(to);
  const text = t('files.joinAskHint', { from: projectTitle(projectAt(from)), to: other });
  return confirmDialog({ title: t('files.joinAsk'), text, yes: t('files.join') });
}

/** What the person picks in the system's dialog is theirs again, under whatever name the list has it. */
async function chooseAgain(path: string): Promise<void> {
  // It may be back by now, which a disk tells nobody.
  await refreshProjectsAvailability();
  const isElsewhere = missing.get(path);
  if (isElsewhere === undefined) return;
  const chosen = await sundrel().chooseProject(path);
  if (chosen && isElsewhere === false && (await mayJoin(path, chosen))) {
    const moved = { name: projectTitle(projectAt(path)), path: chosen };
    const isOwnPlace = path !== chosen && !isAnothers(chosen);
    await followFolder(path, chosen);
    // The dialog's next row may have been meant, and a project's folder can't be chosen anew once it is there.
    if (isOwnPlace)
      flashUndo(t('files.folderNow', moved), async () => {
        await followFolder(chosen, path);
        await refreshProjectsAvailability();
      });
  }
  if (chosen) await refreshProjectsAvailability();
}

const choosing = (path: string) => firstPress(() => chooseAgain(path));

/** A folder that was renamed or moved is the same project, with its look, its chats, its studios and its scheduled tasks. */
async function followFolder(from: string, to: string): Promise<void> {
  const project = projectAt(from);
  if (!project || from === to) return;
  const openStudiosAgain = moveStudios(from, to);
  for (const { agent, chat } of everyChat()) {
    const isOwn = chatProjectPath(chat) === from;
    // The agent of one that was taken out of the project works there still.
    if (chat.workFolder === from) {
      chat.workFolder = to;
      if (!isOwn) calls.persistChatMeta(agent, chat);
    }
    if (isOwn) moveChat(agent, chat, to);
  }
  for (const { id, project: place } of scheduleLoad())
    if (place === from) changeEntry(id, (entry) => void Object.assign(entry, { project: to }));
  moveUnsent(from, to);
  followOpenProject(from, to);
  moveFiles(placeAfterMove(from, to));
  projects.splice(projects.indexOf(project), 1, ...(projectAt(to) ? [] : [{ ...project, path: to }]));
  calls.renderProjects();
  // Before the new place is open, so that nothing there is ordered again.
  await sundrel()
    .mediaFollow?.(from, to)
    .catch(() => undefined);
  await saveProjectsList();
  openStudiosAgain();
}

export function showAvailability(item: HTMLElement): void {
  const { path = '' } = item.dataset;
  const name = item.querySelector<HTMLElement>('.proj-name');
  if (!name) return;
  item.classList.toggle('broken', missing.has(path));
  item.querySelector('.proj-warn')?.remove();
  const isElsewhere = missing.get(path);
  name.title = missing.has(path) ? missingText(path) : path;
  showTreeOrNote(path);
  if (isElsewhere === undefined) return;
  const text = t(isElsewhere ? 'files.elsewhere' : 'files.notFound');
  const label = button('proj-warn linkbtn', choosing(path), text);
  label.title = isElsewhere ? name.title : `${name.title}. ${t('files.findAgain')}`;
  // Behind the buttons that come in under the pointer, which would push it away.
  item.querySelector('.proj-arrow')?.before(label);
}

/** Files that can't be opened are not shown. The tree is only hidden, and stands there as it was once they are back. */
function showTreeOrNote(path: string): void {
  const sections = document.querySelectorAll<HTMLElement>('.folders-section');
  const section = [...sections].find(({ dataset }) => dataset.path === path);
  section?.querySelector('.drawer-note')?.remove();
  section?.firstElementChild?.toggleAttribute('hidden', missing.has(path));
  if (!missing.has(path)) return;
  const choose = button('btn small', choosing(path), t('projEd.folderAdd'));
  section?.append(el('div', 'drawer-note', el('p', '', missingText(path)), choose));
}

async function recheck(item: HTMLElement): Promise<void> {
  const { path = '' } = item.dataset;
  const answer = await sundrel()
    ?.pathExists?.(path)
    .catch(() => undefined);
  if (!answer?.ok || !item.isConnected) return;
  const isElsewhere = answer.elsewhere === true;
  if (answer.exists ? !missing.has(path) : missing.get(path) === isElsewhere) return;
  if (answer.exists) {
    missing.delete(path);
    // While it was away it lost its watcher, and perhaps its place among the agents' folders.
    if (projectAt(path)?.enabled) void saveProjectsList();
    refreshOpenDirs((open) => isAtOrBelow(open, path));
  } else missing.set(path, isElsewhere);
  showAvailability(item);
}

export const refreshProjectsAvailability = oneAtATime(async () => {
  for (const path of missing.keys()) if (!projectAt(path)) missing.delete(path);
  await Promise.all(projectItems().map(recheck));
});
