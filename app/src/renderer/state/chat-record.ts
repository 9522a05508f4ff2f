import { AGENT_NAMES } from '../../shared/agent-names.ts';
import type { AnswerSource, ChatMessage, StoredAttachment } from '../../shared/chat-records.ts';
import { pickString, STRINGS } from '../../shared/strings-dict.ts';
import { NEW_CHAT_SENTINEL } from '../../shared/utils-text.ts';
import { t } from '../base/i18n.ts';
import type { Chat } from './chats.ts';

const CID_ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_-';

/** Random: two messages with one id would be taken for the same. */
export const newCid = (): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(21)), (byte) => CID_ALPHABET[byte & 63]).join('');

export function newChatObject(agent: string, now: number): Chat {
  const base = { title: NEW_CHAT_SENTINEL, messages: [], createdAt: now, updatedAt: now, archived: false };
  if (agent === 'codex') return { id: `x${now}`, threadId: null, ...base };
  if (agent === 'claude') return { id: `c${now}`, sessionId: null, ...base };
  return { id: `p${now}`, ...base };
}

export function newUserMessage(
  text: string,
  quotes?: readonly string[],
  attachments?: readonly StoredAttachment[],
): ChatMessage {
  const slim = slimAttachments(attachments);
  return {
    role: 'user',
    cid: newCid(),
    text,
    ts: Date.now(),
    ...(quotes?.length && { quotes }),
    ...(slim && { attachments: slim }),
  };
}

/** Made when the answer is finished: its time is now. */
export const newBotMessage = (text: string, sources?: readonly AnswerSource[]): ChatMessage => ({
  role: 'bot',
  cid: newCid(),
  text,
  ts: Date.now(),
  rating: null,
  comment: null,
  ...(sources?.length && { sources }),
});

/** What of a live attachment is stored: never a picture's own data. */
function slimAttachments(list?: readonly StoredAttachment[] | null): readonly StoredAttachment[] | undefined {
  if (!list?.length) return undefined;
  return list.map(({ name = '', kind = '', path, content = '', truncated = false }) =>
    path && kind !== 'text'
      ? { name, kind, path }
      : { name, kind, content, truncated, ...(path && { path }) },
  );
}

export const normalizeChats = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** An empty name gives the chat its automatic title back. */
export function applyChatRename(chat: Chat, raw?: string | null): Chat {
  const name = (raw ?? '').trim().replace(/\s+/g, ' ');
  if (name) chat.customTitle = name;
  else delete chat.customTitle;
  return chat;
}

export function chatDisplayTitle({ customTitle, title }: Chat): string {
  const shown = customTitle || title;
  if (!shown) return t('chat.untitled');
  if (shown === NEW_CHAT_SENTINEL) return t('agent.newChat');
  // A branch keeps the prefix of the language it was made in.
  const prefix = ['ru', 'en', 'hy']
    .map((lang) => pickString(STRINGS, 'chat.branchPrefix', lang))
    .find((made) => shown.startsWith(made) && shown.length > made.length);
  return prefix ? t('chat.branchPrefix') + shown.slice(prefix.length) : shown;
}

/** A copy of the chat up to one of its answers, or nothing where it can't branch. Codex branches only from the end. */
export function newBranchChat(agent: string, source: Chat, msg: ChatMessage, now: number): Chat | null {
  const at = source.messages.indexOf(msg);
  const fromEnd = agent === 'codex';
  if (at === -1 || !(fromEnd || msg.sid)) return null;
  const copied = structuredClone(fromEnd ? source.messages : source.messages.slice(0, at + 1));
  for (const message of copied) {
    if (message.role === 'bot') Object.assign(message, { rating: null, comment: null });
  }
  return {
    ...newChatObject(agent, now),
    title: t('chat.branchPrefix') + chatDisplayTitle(source),
    messages: copied,
    ...(source.project && { project: source.project }),
    // A branch of a chat without a project has none either.
    ...(source.workFolder && { workFolder: source.workFolder }),
    ...(fromEnd ? { acct: source.acct ?? null } : { sessionId: msg.sid ?? null, forkPending: true }),
  };
}

/** A linked chat is known by the form of its quote, whatever the language in which it was sent. */
export function chatQuoteLabel(text: string): string | undefined {
  const [, title, agent = ''] = /^.+\n# (.+ \((.+)\))\n\n/.exec(text) ?? [];
  return Object.values(AGENT_NAMES).includes(agent) ? `💬 ${title}` : undefined;
}
