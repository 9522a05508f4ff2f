import type { ChatMessage } from '../../shared/chat-records.ts';
import { tellingName } from '../../shared/telling-name.ts';
import { chatTitleFrom, NEW_CHAT_SENTINEL } from '../../shared/utils-text.ts';
import { t } from '../base/i18n.ts';
import { newBotMessage, newUserMessage } from '../state/chat-record.ts';
import type { Chat } from '../state/chats.ts';
import type { PendingClaude } from '../state/turns.ts';
import type { Attachment, Quote } from '../state/windows.ts';
import { chatStoreInit } from './chat-loading.ts';
import { ensureChat } from './ensure-chat.ts';
import { persistChatMessage } from './persist-chat.ts';

// The window writes the chats of agents by key itself: the question before it leaves, the answer at its end.

export function ensureProviderChat(agent: string, instanceId: string): Chat {
  void chatStoreInit(agent);
  return ensureChat(agent, instanceId);
}

/** Answers the question's place in the chat. */
export function recordProviderQuestion(
  agent: string,
  instanceId: string,
  turn: PendingClaude | null,
  text: string,
  quotes: readonly Quote[],
  atts: readonly Attachment[],
  { cid, goesOnWith }: { readonly cid?: string; readonly goesOnWith?: ChatMessage | undefined } = {},
): number {
  const chat = turn?.chat ?? ensureProviderChat(agent, instanceId);
  const msg = newUserMessage(
    text,
    quotes.map((quote) => quote.text),
    atts,
  );
  if (cid) msg.cid = cid;
  if (goesOnWith?.cid) msg.goesOnWith = goesOnWith.cid;
  if (turn) {
    // The answer goes into this chat, too, whatever the window shows by then.
    turn.chat = chat;
    const { cid: messageRef = '', text: words = '' } = goesOnWith ?? msg;
    turn.userSource = Object.freeze({ messageRef, conversationRef: chat.id, text: words });
  }
  const index = chat.messages.push(msg) - 1;
  if (!chat.title || chat.title === NEW_CHAT_SENTINEL)
    chat.title = chatTitleFrom(
      text || quotes[0]?.text || tellingName(atts[0]?.name) || t('chat.fallbackMessage'),
    );
  save(agent, chat, msg);
  return index;
}

/** The answer with all that belongs to its line; nothing for a turn without a chat. */
export function recordProviderAnswer(
  agent: string,
  turn: Pick<PendingClaude, 'chat'> & { readonly sources?: ChatMessage['sources'] | null },
  text: string,
  extras: Partial<ChatMessage>,
): ChatMessage | null {
  const { chat, sources } = turn;
  if (!chat) return null;
  const msg = { ...newBotMessage(text, sources ?? []), ...extras };
  if (msg.shots) msg.shots = msg.shots.slice(0, SHOTS_MAX);
  chat.messages.push(msg);
  save(agent, chat, msg);
  return msg;
}

const SHOTS_MAX = 50;

function save(agent: string, chat: Chat, msg: ChatMessage): void {
  chat.updatedAt = Date.now();
  persistChatMessage(agent, chat, msg);
}
