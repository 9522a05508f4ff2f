/*
 * Makes the list row of a chat and keeps it up to date. The first request for a chat builds the
 * elements and their listeners, and later ones run the kept paint function on the same element. A
 * row opens its chat by click or key, can be dragged, and has a button for the chat menu.
 */
import { iconButton } from '../base/buttons.ts';
import { el, icon } from '../base/el.ts';
import { keyActivate } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { opensByRightClick } from '../base/menu-pop.ts';
import { closePopup } from '../base/popup.ts';
import { chatDisplayTitle } from '../state/chat-record.ts';
import type { Chat } from '../state/chats.ts';
import { agentLabel } from '../windows/agents.ts';
import { CHAT_DRAG_TYPE } from '../windows/drop.ts';
import { projectChatMenu } from './chat-menu.ts';
import type { AgentChat } from './chat-pool.ts';
import { iconMark } from './icon-mark.ts';
import { openChatFromProject } from './open-chat.ts';
import { waitsForPerson } from './waiting-chats.ts';

/** A chat keeps its row, so a repaint costs only what changed, and an open menu keeps its anchor. */
const rows = new WeakMap<Chat, (snippet?: string) => HTMLElement>();

/**
 * Rows are found by the chat object, not its id: another object with the same id gets a row of its
 * own. The agent is fixed when the row is made.
 */
export function projectChatRow({ agent, chat, snippet }: AgentChat): HTMLElement {
  const paint = rows.get(chat) ?? makeRow(agent, chat);
  rows.set(chat, paint);
  return paint(snippet);
}

function makeRow(agent: string, chat: Chat): (snippet?: string) => HTMLElement {
  const mark = el('span', 'chat-mark');
  const title = el('span', 'chat-title cut');
  const said = el('small', 'chat-said cut');
  const archived = el('small', 'chat-archived', t('chat.archivedMark'));
  const waitMark = el('i', 'dot');
  // Without the stop, a click on the button would bubble to the row and open the chat as well.
  // `more` and `row` are declared further down, which works because this runs only on an event.
  const openMenu = (event: Event) => {
    event.stopPropagation();
    projectChatMenu(more, row, agent, chat);
  };
  const more = iconButton('more', t('projChats.chatMenu'), openMenu, 'row-btn on-hover');
  more.setAttribute('aria-haspopup', 'menu');
  const row = el('div', 'chat-row', mark, title, more);
  row.dataset.chatId = chat.id;
  opensByRightClick(row, more);
  const open = () => {
    closePopup();
    openChatFromProject(agent, chat);
  };
  keyActivate(row, open, 'listitem');
  row.addEventListener('click', open);
  row.draggable = true;
  // Drag data is text, so the chat travels as its agent and id, and the receiver has to look it
  // up.
  row.addEventListener('dragstart', ({ dataTransfer }) => {
    if (!dataTransfer) return;
    dataTransfer.setData(CHAT_DRAG_TYPE, JSON.stringify({ agent, chatId: chat.id }));
    dataTransfer.effectAllowed = 'move';
  });

  // Never equal to a real state, which has at least the six line breaks of the join, so the first
  // call always paints.
  let painted = '';
  return (snippet = '') => {
    const waits = waitsForPerson(chat);
    // Whatever the painting below reads of the chat must be listed here, or a change of it alone
    // would leave the old row standing.
    const state = [chat.customTitle, chat.title, chat.icon, chat.color, chat.archived, waits, snippet].join(
      '\n',
    );
    if (state === painted) return row;
    painted = state;
    title.textContent = chatDisplayTitle(chat);
    row.title = `${agentLabel(agent)} · ${title.textContent}`;
    if (waits) row.title += `\n${t('live.waitingAgent', { a: agentLabel(agent) })}`;
    mark.replaceChildren(iconMark(chat) ?? icon(agent, 'mark-agent'));
    row.classList.toggle('archived', Boolean(chat.archived));
    // Both marks go right before the button, this one first, so a row with both always reads
    // archived, dot, button, whichever came earlier.
    if (chat.archived) more.before(archived);
    else archived.remove();
    if (waits) more.before(waitMark);
    else waitMark.remove();
    said.textContent = snippet;
    if (snippet) row.append(said);
    else said.remove();
    return row;
  };
}
