// The two buttons of a project's row, each with its menu.
import { iconButton } from '../base/buttons.ts';
import { icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { menuRow, menuSep, menuTitle, openMenuPop } from '../base/menu-pop.ts';
import { flashUndo } from '../base/toast.ts';
import { openProjectEditor } from '../frame/project-editor.ts';
import { moveUnsent } from '../send/unsent-text.ts';
import { chatDisplayTitle } from '../state/chat-record.ts';
import { changeProjects, chatProjectPath, type ProjectEntry, projects } from '../state/projects.ts';
import { agentLabel } from '../windows/agents.ts';
import { moveChat, setArchived } from './chat-actions.ts';
import { actionRow } from './chat-menu.ts';
import { allAgentChats, chatAgents, chatsByProject } from './chat-pool.ts';
import { newChatInProject } from './open-chat.ts';

/**
 * Counts only chats that pass the filter in `projectNewChatBtn`: with 15 to offer, the menu lists
 * the first 12 and leaves out 3.
 */
const PROJECT_ATTACH_SHOWN = 12;

/**
 * `content` is a function so that the rows are built at each click, from the chats and the pin as
 * they are then. A ready list would keep the state from when the button was made.
 */
function menuButton(sign: string, key: string, content: () => HTMLElement[]): HTMLElement {
  const anchor = iconButton(sign, t(key), () => openMenuPop(anchor, content()), 'row-btn on-hover');
  anchor.setAttribute('aria-haspopup', 'menu');
  return anchor;
}

function agentRow(agent: string, label: string, action: () => void): HTMLElement {
  const row = menuRow(icon(agent, 'mark-agent'), label, action);
  row.dataset.agent = agent;
  return row;
}

export const projectNewChatBtn = (project: ProjectEntry): HTMLElement =>
  menuButton('newchat', 'projChats.add', () => {
    // The filter has to come before the cut: archived chats and those already in this project
    // would otherwise use up places among the 12.
    const others = allAgentChats()
      .filter(({ chat }) => !chat.archived && chatProjectPath(chat) !== project.path)
      .slice(0, PROJECT_ATTACH_SHOWN)
      .map(({ agent, chat }) =>
        agentRow(agent, chatDisplayTitle(chat), () => moveChat(agent, chat, project.path)),
      );
    // With no chat to attach, the separator and the second title go too, so no heading stands over
    // an empty part.
    return [
      menuTitle('projChats.newTitle'),
      ...chatAgents().map((agent) => {
        const row = agentRow(agent, agentLabel(agent), () => newChatInProject(agent, project));
        // Tells these rows from the ones below, which also carry `data-agent` but move a chat that
        // exists.
        row.dataset.begins = 'chat';
        return row;
      }),
      ...(others.length > 0 ? [menuSep(), menuTitle('projChats.attachTitle'), ...others] : []),
    ];
  });

/** `trigger` gets the focus back from the editor: the button itself shows only under the pointer. */
export const projectMoreBtn = (project: ProjectEntry, trigger: HTMLElement): HTMLElement =>
  menuButton('more', 'projMenu.title', () => [
    actionRow('pin', project.pinned ? 'projMenu.unpin' : 'projMenu.pin', () => togglePin(project)),
    actionRow('settings', 'projMenu.edit', () => openProjectEditor({ project, trigger })),
    actionRow('archive', 'projMenu.archive', () => archiveChatsOf(project)),
    menuSep(),
    actionRow('close', 'projMenu.remove', () => removeProject(project), true),
  ]);

function togglePin(project: ProjectEntry): void {
  // An unpinned project has no `pinned` field at all, rather than a false one. The entry is
  // changed in place, so `changeProjects` has to follow.
  if (project.pinned) delete project.pinned;
  else project.pinned = true;
  changeProjects();
}

function archiveChatsOf({ path }: ProjectEntry): void {
  // Read once, before anything is archived: the undo goes through this same list, and so leaves
  // alone chats that were archived earlier. A project without chats has no entry in the map and
  // gives an empty list.
  const listed = chatsByProject().get(path) ?? [];
  const archive = (isArchived: boolean) => {
    for (const { agent, chat } of listed) setArchived(agent, chat, isArchived);
  };
  archive(true);
  // The list shows no archived chats: to bring one back, a person has to search for it.
  flashUndo(t('projMenu.archived', { n: listed.length }), () => archive(false));
}

/** Takes the folder from the agents. Neither the folder nor its chats are touched. */
function removeProject(project: ProjectEntry): void {
  // Without the check, an entry that is no longer in the list would give index -1, and `splice(-1,
  // 1)` would take out the last project instead.
  if (projects.includes(project)) projects.splice(projects.indexOf(project), 1);
  moveUnsent(project.path);
  changeProjects();
}
