/*
 * Builds the popup menu of a chat and carries out what is picked there. The main menu leads to a
 * second one, which moves the chat to a project or changes its icon, and to a delete dialog.
 * Before that dialog opens, the chat's studio is looked into over the bridge, so that the text can
 * tell of work which would go out of reach. The changes themselves are left to the chat actions.
 */
import { ask } from '../base/ask.ts';
import { confirmDialog } from '../base/dialog.ts';
import { t } from '../base/i18n.ts';
import { menuRow, menuSep, menuTitle, openMenuPop } from '../base/menu-pop.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { calls } from '../state/calls/index.ts';
import { chatDisplayTitle } from '../state/chat-record.ts';
import type { Chat } from '../state/chats.ts';
import { chatProjectPath, projects, projectTitle } from '../state/projects.ts';
import {
  deleteAgentChat,
  exportChatFile,
  mayDeleteChat,
  moveChat,
  setArchived,
  startChatRename,
} from './chat-actions.ts';
import { copyChatLink } from './chat-links.ts';
import { iconMark, iconSvg } from './icon-mark.ts';
import { buildIconPicker } from './icon-picker.ts';
import { persistChatMeta } from './persist-chat.ts';

/** A row with one of the outline icons and a text of the dictionary. */
export const actionRow = (sign: string, key: string, action: () => unknown, danger = false): HTMLElement =>
  menuRow(iconSvg(sign), t(key), action, { danger });

/**
 * The flag is read again after `setArchived`, so the second line sees the new state: archiving
 * shows a toast, bringing a chat back shows none.
 */
function switchArchived(agent: string, chat: Chat): void {
  setArchived(agent, chat, !chat.archived);
  if (chat.archived) flashStatus(t('chat.archived'));
}

/**
 * `anchor` only places this menu. `row` outlives it, and so serves the rename, the project menu
 * and the delete dialog.
 */
export function projectChatMenu(anchor: HTMLElement, row: HTMLElement, agent: string, chat: Chat): void {
  openMenuPop(anchor, [
    actionRow('pencil', 'chat.rename', () =>
      startChatRename(row, agent, chat, () => calls.refreshProjectChats()),
    ),
    actionRow('folder', 'projChats.moveTitle', () => openChatProjectMenu(row, agent, chat)),
    actionRow('archive', chat.archived ? 'chat.unarchive' : 'chat.archive', () =>
      switchArchived(agent, chat),
    ),
    actionRow('link', 'chat.copyLink', () => copyChatLink(agent, chat)),
    actionRow('download', 'chat.export', () => exportChatFile(agent, chat)),
    menuSep(),
    actionRow('trash', 'common.delete', () => confirmChatDelete(row, agent, chat), true),
  ]);
}

/** Where the chat belongs, and how it is marked. */
function openChatProjectMenu(anchor: HTMLElement, agent: string, chat: Chat): void {
  // An empty `path` stands for no project, and is ticked when `chatProjectPath` gives an empty
  // path too.
  const option = (mark: Node | null, title: string, path: string) => {
    const move = () => moveChat(agent, chat, path);
    // Two projects may have the same name.
    return Object.assign(menuRow(mark, title, move, { checked: path === chatProjectPath(chat) }), {
      title: path,
    });
  };
  openMenuPop(anchor, [
    menuTitle('projChats.moveTitle'),
    ...projects.map((project) => option(iconMark(project, 'folder'), projectTitle(project), project.path)),
    option(null, t('projChats.none'), ''),
    menuSep(),
    menuTitle('projChats.look'),
    buildIconPicker(chat, () => persistChatMeta(agent, chat)),
  ]);
}

/** Only the chat leads to its film and its pages. A studio that can't be looked into may hold some. */
async function hasWorkInStudio({ studio }: Chat): Promise<boolean> {
  if (!studio) return false;
  const [listing, film] = await Promise.all([
    ask(() => sundrel().studioList(studio)),
    ask(() => sundrel().videoLoadCut(studio)),
  ]);
  // The order matters: `docs` is read only once the listing is known to be ok and not gone. A film
  // that can't be read doesn't count by itself, since the listing has answered by then.
  return !listing.ok || listing.gone || listing.docs.length > 0 || (film.ok && film.text !== '');
}

/**
 * Nothing is asked when `mayDeleteChat` refuses, and nothing is deleted until the dialog is
 * confirmed.
 */
async function confirmChatDelete(trigger: HTMLElement, agent: string, chat: Chat): Promise<void> {
  if (!mayDeleteChat(agent, chat)) return;
  const lines = [t('chat.deleteAskHint', { name: chatDisplayTitle(chat) })];
  // The empty string makes a blank line after the hint. An unarchived chat with a film gets four
  // lines: hint, blank, studio, archive; an archived one gets the first three.
  if (await hasWorkInStudio(chat))
    lines.push('', t('chat.deleteStudio'), ...(chat.archived ? [] : [t('chat.deleteArchive')]));
  const text = lines.join('\n');
  if (await confirmDialog({ title: t('chat.deleteAsk'), text, yes: t('common.delete'), trigger }))
    deleteAgentChat(agent, chat);
}
