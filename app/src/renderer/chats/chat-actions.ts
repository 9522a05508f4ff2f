// What a person does with a chat as a whole.
import { textOf } from '../../shared/values.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus, flashUnsaved } from '../base/toast.ts';
import { selectFoldersProject } from '../frame/side-drawers.ts';
import { dropUnsent } from '../send/unsent-text.ts';
import { calls } from '../state/calls/index.ts';
import { applyChatRename, chatDisplayTitle } from '../state/chat-record.ts';
import { type Chat, chatsOf } from '../state/chats.ts';
import { isCompaction, pendingOf } from '../state/turns.ts';
import { knownInst } from '../state/windows.ts';
import { groupOf, openWindowsOf } from '../windows/lookups.ts';
import { renderTabs } from '../windows/tabs.ts';
import { tintMessages } from '../windows/user-bubble.ts';
import { isWholeChat } from './chat-loading.ts';
import { persistChatDelete, persistChatMeta } from './persist-chat.ts';
import { clearRunning } from './running-turns.ts';
import { saidIn } from './said-in-chat.ts';
import { startNewChatInWindow } from './window-chat.ts';

/** No path takes the chat out of its project. That of a chat in sight is the open one. */
export function moveChat(agent: string, chat: Chat, path: string): void {
  // The chat's agent goes on where it worked.
  if (!path && chat.project) chat.workFolder = chat.project;
  if (path) chat.project = path;
  else delete chat.project;
  persistChatMeta(agent, chat);
  tintMessages();
  const isInSight = openWindowsOf(agent).some(
    (col) =>
      !col.classList.contains('is-bg') && knownInst(agent, col.dataset.instanceId ?? '')?.chat === chat,
  );
  if (path && isInSight) selectFoldersProject(path);
}

export function setArchived(agent: string, chat: Chat, isArchived: boolean): void {
  chat.archived = isArchived;
  persistChatMeta(agent, chat);
}

export async function exportChatFile(agent: string, chat: Chat): Promise<void> {
  if (!(await isWholeChat(agent, chat))) return flashStatus(t('export.fail'));
  const messages = saidIn(chat.messages, true).map(({ role, text, attachments = [] }) => {
    const names = attachments.map(({ name }) => name).join(', ');
    return { role, text: [names && t('export.files', { names }), textOf(text)].filter(Boolean).join('\n\n') };
  });
  if (!messages.some(({ text }) => text.trim())) return flashStatus(t('export.empty'));
  const labels = { you: t('export.you'), agent: t('export.agent') };
  const answer = await sundrel()
    .exportChat({ title: chatDisplayTitle(chat), messages, labels })
    .catch(() => undefined);
  if (answer?.ok) flashStatus(t('export.done'));
  flashUnsaved(answer, t('export.fail'));
}

/** Says no while the chat is being answered: the answer would have nowhere to go. */
export function mayDeleteChat(agent: string, chat: Chat): boolean {
  const isAnswered = [...pendingOf(agent).values()].some((turn) => !isCompaction(turn) && turn.chat === chat);
  if (isAnswered) flashStatus(t('chat.deleteBusy'));
  return !isAnswered;
}

export function deleteAgentChat(agent: string, chat: Chat): void {
  if (!mayDeleteChat(agent, chat)) return;
  const list = chatsOf(agent);
  if (list.includes(chat)) list.splice(list.indexOf(chat), 1);
  for (const col of openWindowsOf(agent)) {
    const { instanceId = '' } = col.dataset;
    if (knownInst(agent, instanceId)?.chat !== chat) continue;
    // Beside the next chat its documents would seem to be that one's.
    calls.closePlanWindowOf(col);
    startNewChatInWindow(agent, instanceId);
  }
  dropUnsent(agent, chat.id);
  clearRunning(chat.id);
  persistChatDelete(agent, chat.id);
}

/** The row's title becomes a field. A name left as it was shown is not stored, so an automatic title stays one. */
export function startChatRename(row: HTMLElement, agent: string, chat: Chat, onDone: () => void): void {
  const title = row.querySelector('.chat-title');
  if (!title) return;
  const shown = chatDisplayTitle(chat);
  const field = el('input', 'chat-rename');
  field.value = shown;
  field.setAttribute('aria-label', t('chat.rename'));
  let isOver = false;
  const end = (isKept: boolean) => {
    if (isOver) return;
    isOver = true;
    if (document.activeElement === field) row.focus();
    field.replaceWith(title);
    row.draggable = true;
    if (isKept && field.value.trim().replace(/\s+/g, ' ') !== shown) {
      persistChatMeta(agent, applyChatRename(chat, field.value));
      for (const col of openWindowsOf(agent)) renderTabs(groupOf(col));
    }
    onDone();
  };
  field.addEventListener('blur', () => end(true));
  field.addEventListener('click', (event) => event.stopPropagation());
  field.addEventListener('keydown', (event) => {
    if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    event.stopPropagation();
    end(event.key === 'Enter');
  });
  // Else the pointer would drag the row instead of selecting text.
  row.draggable = false;
  title.replaceWith(field);
  field.focus();
  field.select();
}
