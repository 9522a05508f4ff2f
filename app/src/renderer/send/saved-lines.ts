import type { ChatMessage } from '../../shared/chat-records.ts';
import { inlineFollowups } from '../../shared/inline-follow-ups.ts';
import type { AnswerSaved, OutboxEvent } from '../../shared/outbox-events.ts';
import { drawAnswer, drawQuestion } from '../chats/draw-message.ts';
import { calls } from '../state/calls/index.ts';
import { findLoadedChat } from '../state/chats.ts';
import type { Chat } from '../state/windows.ts';
import { feedOf } from '../windows/lookups.ts';
import { nameChat } from './name-chat.ts';
import { cancelQueueTagOnRow, rowWith, waitingRows, windowsOfChat } from './queue-row.ts';
import { liveTurnOf, placeInLiveTurn } from './submit.ts';

// The main process writes the journal of Claude's and Codex's chats. What is loaded here follows it.

export function mirrorSavedQuestion({ agent, chatId, msg }: Extract<OutboxEvent, { kind: 'saved' }>): void {
  const chat = findLoadedChat(agent, chatId);
  if (!chat?.messages || chat.messages.some(({ cid }) => cid === msg.cid)) return;
  chat.messages.push(msg);
  for (const col of windowsOfChat(agent, chatId)) placeQuestion(agent, col, chat, msg);
  nameChat(agent, chat, msg);
  chat.updatedAt = Date.now();
  calls.refreshProjectChats();
}

/** A message that is saved during a turn has joined it; it may have been written in another window. */
function placeQuestion(agent: string, col: HTMLElement, chat: Chat, msg: ChatMessage): void {
  const { instanceId = '' } = col.dataset;
  const feed = feedOf(col);
  if (!feed) return;
  const find = () => rowWith(feed, 'qid', msg.cid ?? '');
  if (!liveTurnOf(agent, instanceId)) {
    // Its own turn begins in another window: it may have waited above an earlier answer.
    const waited = find();
    if (waited?.parentElement === feed)
      feed.append(waited, ...waitingRows(feed).filter((row) => row !== waited));
    return;
  }
  if (!find()) drawQuestion(feed, agent, chat, msg);
  const row = find();
  if (row) placeInLiveTurn(agent, instanceId, row);
}

export function mirrorDroppedQuestion({
  agent,
  chatId,
  qid,
}: Extract<OutboxEvent, { kind: 'dropped' }>): void {
  const chat = findLoadedChat(agent, chatId);
  const at = chat?.messages?.findIndex(({ cid }) => cid === qid) ?? -1;
  if (at >= 0) chat?.messages.splice(at, 1);
  // As any message that no agent took up: "Stopped" would read as if it were kept.
  for (const col of windowsOfChat(agent, chatId)) {
    const row = col.querySelector<HTMLElement>(`.bubble-row.user[data-qid="${CSS.escape(qid)}"]`);
    if (row?.querySelector('.queue-tag.canceled')) cancelQueueTagOnRow(row, 'queue.canceledUnsent');
  }
}

/** The window where the turn ran has shown it live; any other that shows the chat gets it now, with its questions. */
export function mirrorSavedAnswer({ agent, chatId, msg }: AnswerSaved): void {
  const chat = findLoadedChat(agent, chatId);
  const line = putOrFillAnswer(chat, msg);
  if (!chat || !line) return;
  const inline = inlineFollowups(chat.messages);
  for (const col of windowsOfChat(agent, chatId)) {
    const feed = feedOf(col);
    if (!feed || feed.querySelector(`.bubble[data-cid="${CSS.escape(line.cid ?? '')}"]`)) continue;
    for (const question of chat.messages) {
      const { cid = '' } = question;
      const row = rowWith(feed, 'qid', cid);
      // One that joined the turn comes with the answer.
      if (inline.has(cid) && row?.parentElement === feed) row.remove();
      else if (!inline.has(cid) && !row && line.sourceQids?.includes(cid))
        drawQuestion(feed, agent, chat, question);
    }
    drawAnswer(feed, agent, col.dataset.instanceId ?? '', chat, line, inline);
  }
  calls.refreshProjectChats();
}

/**
 * The one way an answer enters the loaded chat. The window and the main process tell of the same answer in either
 * order: the second only fills what the first left empty.
 */
export function putOrFillAnswer(chat: Chat | null | undefined, msg: ChatMessage): ChatMessage | null {
  if (!chat?.messages || !msg.cid) return null;
  chat.updatedAt = Date.now();
  const known = chat.messages.find(({ cid }) => cid === msg.cid);
  if (!known) {
    chat.messages.push(msg);
    return msg;
  }
  const missing = Object.entries(msg).filter(
    ([field, value]) => value != null && known[field as keyof ChatMessage] == null,
  );
  Object.assign(known, Object.fromEntries(missing));
  if (!known.text && msg.text) known.text = msg.text;
  return known;
}
