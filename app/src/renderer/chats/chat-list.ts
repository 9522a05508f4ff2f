/*
 * Fills the element chat-list with the unarchived chats of the agents, mixed and sorted by
 * byRecency, and opens a chat from its row by click, or hands it over by drag. A request to
 * refresh only marks the list as due. The chats are read a frame later and the old rows replaced,
 * so whether a drawing is due and whether the list is expanded are what lasts between two
 * drawings. The button for a new chat stands apart from that cycle.
 */
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { PROVIDER_CHAT_AGENTS } from '../state/agents.ts';
import { chatDisplayTitle } from '../state/chat-record.ts';
import { byRecency, type Chat, chatsOf } from '../state/chats.ts';
import { agentLabel } from '../windows/agents.ts';
import { CHAT_DRAG_TYPE } from '../windows/drop.ts';
import { allGroups, focusInput, winsInGroup } from '../windows/lookups.ts';
import { openAgentWindow } from '../windows/open-window.ts';
import { openChatInWindow, startNewChatInWindow } from './window-chat.ts';

const SHOWN = 30;
const AGENTS = ['claude', 'codex', ...PROVIDER_CHAT_AGENTS];

let isDue = false;
let isExpanded = false;

/** Every change of a chat asks for this: the list is drawn once for each frame. */
export function refreshProjectChats(): void {
  if (isDue) return;
  isDue = true;
  requestAnimationFrame(() => {
    // Cleared before the drawing, so that even one that throws doesn't block the next request.
    isDue = false;
    const list = document.getElementById('chat-list');
    if (list) drawList(list);
  });
}

function drawList(list: HTMLElement): void {
  const chats = AGENTS.flatMap((agent) => chatsOf(agent).map((chat) => ({ agent, chat })))
    .filter(({ chat }) => !chat.archived)
    .sort((a, b) => byRecency(a.chat, b.chat));
  // The rows are about to be replaced, and the focus would go with them, so its chat is remembered
  // by id. On the button for more this is undefined, and outside the list false: then nothing is
  // focused below.
  const focused =
    list.contains(document.activeElement) && (document.activeElement as HTMLElement).dataset.chatId;
  // An undefined end takes the whole list. Of 34 chats, 30 get a row and the button tells of 4
  // more.
  const rows = chats.slice(0, isExpanded ? undefined : SHOWN).map(chatRow);
  list.replaceChildren(...rows, ...(chats.length > SHOWN ? [moreButton(chats.length - SHOWN)] : []));
  if (focused) rows.find((row) => row.dataset.chatId === focused)?.focus();
}

function chatRow({ agent, chat }: { readonly agent: string; readonly chat: Chat }): HTMLButtonElement {
  const title = chatDisplayTitle(chat);
  const row = el('button', 'chat-row', icon(agent, 'mark-agent'), el('span', 'chat-title cut', title));
  row.type = 'button';
  row.title = `${agentLabel(agent)} · ${title}`;
  row.dataset.chatId = chat.id;
  row.addEventListener('click', () => openChat(agent, chat));
  row.draggable = true;
  row.addEventListener('dragstart', ({ dataTransfer }) => {
    if (!dataTransfer) return;
    dataTransfer.setData(CHAT_DRAG_TYPE, JSON.stringify({ agent, chatId: chat.id }));
    dataTransfer.effectAllowed = 'move';
  });
  return row;
}

function moreButton(hidden: number): HTMLButtonElement {
  const label = isExpanded ? t('projChats.less') : t('projChats.more', { n: hidden });
  const button = el('button', 'chats-more', label);
  button.type = 'button';
  button.addEventListener('click', () => {
    isExpanded = !isExpanded;
    refreshProjectChats();
  });
  return button;
}

function openChat(agent: string, chat: Chat): void {
  const col = openAgentWindow(agent);
  openChatInWindow(agent, col.dataset.instanceId ?? '', chat);
  focusInput(col);
}

/** The way to a new chat, at the head of the drawer. */
export function addNewChatButton(head: Element | null): void {
  const button = el('button', 'iconbtn', icon('newchat'));
  button.type = 'button';
  button.title = t('agent.newChat');
  button.dataset.i18nTitle = 'agent.newChat';
  button.addEventListener('click', () => {
    // In the window in front; with none open, in Claude's.
    const col =
      winsInGroup(allGroups()[0]).find((win) => !win.classList.contains('is-bg')) ??
      openAgentWindow('claude');
    const { agent = '', instanceId = '' } = col.dataset;
    startNewChatInWindow(agent, instanceId);
    focusInput(col);
  });
  // Without a head the button is made but stands nowhere.
  head?.append(button);
}
