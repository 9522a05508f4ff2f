// The projects in the left drawer, each with its folder tree for the right one.
import type { FsChange } from '../../shared/channels/files.ts';
import { button } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { followMdImages } from '../base/md-images.ts';
import { opensByRightClick } from '../base/menu-pop.ts';
import { sundrel } from '../base/sundrel.ts';
import { iconMark } from '../chats/icon-mark.ts';
import { drawChatLists } from '../chats/project-chats.ts';
import { projectMoreBtn, projectNewChatBtn } from '../chats/project-menus.ts';
import {
  mountProjectTree,
  pickProject,
  projChatsArrow,
  resetFoldersTree,
  syncFoldersProject,
} from '../frame/side-drawers.ts';
import {
  changeProjects,
  enabledPaths,
  type ProjectEntry,
  projects,
  projectTitle,
  tellProjectsChanged,
} from '../state/projects.ts';
import { tintMessages } from '../windows/user-bubble.ts';
import { createBranch, forgetOpenDirs, isAtOrBelow, makeTreeEmpty, refreshOpenDirs } from './file-tree.ts';
import {
  isProjectMissing,
  projectItems,
  refreshProjectsAvailability,
  showAvailability,
} from './project-availability.ts';
import { wireProjectDrag } from './project-drag.ts';

/** Each open viewer is told which folders changed. */
export const viewerRefreshers = new Set<(isChanged: (folder: string) => boolean) => void>();

/** Pinning changes the order that is shown, never the stored one. */
export function renderProjects(): void {
  const list = document.getElementById('projects-tree');
  if (!list) return;
  const focused = document.activeElement?.closest<HTMLElement>('.proj, .folders-section')?.dataset.path;
  forgetOpenDirs();
  resetFoldersTree();
  const ordered = [...projects.filter(({ pinned }) => pinned), ...projects.filter(({ pinned }) => !pinned)];
  list.replaceChildren(...ordered.map(makeProjectNode));
  if (ordered.length === 0) list.append(el('div', 'drawer-note', t('files.openHint')));
  syncFoldersProject();
  drawChatLists();
  tintMessages();
  if (focused) {
    const item = projectItems().find(({ dataset }) => dataset.path === focused);
    (item?.querySelector<HTMLElement>('.proj-name') ?? document.getElementById('new-project'))?.focus();
  }
  tellProjectsChanged();
}

function makeProjectNode(project: ProjectEntry): HTMLElement {
  const item = el('div', project.enabled ? 'proj' : 'proj off');
  item.dataset.path = project.path;
  const pick = () => {
    pickProject(project.path);
    // Its folder may be back by now, which a disk tells nobody.
    if (isProjectMissing(project.path)) void refreshProjectsAvailability();
  };
  const mark = iconMark(project, 'folder');
  mark.addEventListener('click', pick);
  const name = button('proj-name cut', pick, projectTitle(project));
  const more = projectMoreBtn(project, name);
  const row = el(
    'div',
    'proj-row',
    mark,
    name,
    more,
    projectNewChatBtn(project),
    // Behind these two, which come in under the pointer and would push it away.
    Object.assign(el('button', 'proj-git'), { type: 'button' }),
    el('span', 'proj-docs'),
    projChatsArrow(project, item),
  );
  opensByRightClick(row, more);
  item.append(row, el('div', 'proj-chats'));
  wireProjectDrag(item, row, project);
  const { tree, open } = project.enabled ? treeOf(project) : lockOf(project);
  mountProjectTree({ project, item, tree: el('div', '', tree), open });
  showAvailability(item);
  return item;
}

function treeOf({ path }: ProjectEntry) {
  const root = createBranch(path, 1, async () => {
    // A folder that was away when the list was saved is accepted only now.
    await sundrel().setProjects(enabledPaths());
    return sundrel().listDir(path);
  });
  return { tree: root.box, open: () => void root.setOpen(true) };
}

function lockOf(project: ProjectEntry) {
  const switchOn = () => {
    project.enabled = true;
    changeProjects();
  };
  const lock = makeTreeEmpty('files.projOff', 1);
  return {
    tree: el('div', 'tree-children', lock, button('btn small', switchOn, t('files.projOn'))),
    open() {},
  };
}

export function onFsChangedApply({ root, dirs, all }: FsChange): void {
  if (!root) return;
  const isChanged = (folder: string) => (all ? isAtOrBelow(folder, root) : dirs?.includes(folder) === true);
  // Where the system doesn't say what changed, the whole folder may have come or gone.
  tellProjectsChanged(all ? undefined : root);
  followMdImages(isChanged);
  for (const refresh of viewerRefreshers) refresh(isChanged);
  refreshOpenDirs(isChanged);
}
