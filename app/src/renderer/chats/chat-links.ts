// A chat is handed to another agent by a link: when the message leaves, the linked conversation goes with it as a quote.
import type { ChatMessage } from '../../shared/chat-records.ts';
import { textOf } from '../../shared/values.ts';
import { copyWithFlash } from '../base/clipboard.ts';
import { t } from '../base/i18n.ts';
import { chatDisplayTitle } from '../state/chat-record.ts';
import type { Chat } from '../state/chats.ts';
import type { Quote } from '../state/windows.ts';
import { agentLabel } from '../windows/agents.ts';
import { chatStoreEnsureLoaded } from './chat-loading.ts';
import { findPoolChat } from './chat-pool.ts';
import { saidIn } from './said-in-chat.ts';

const CHAT_LINK = /varnolt:\/\/chat\/([a-z0-9]+)\/([a-z0-9]+)/gi;
const CHAT_LINK_MAX = 3;
const CHAT_LINK_MAX_CHARS = 60_000;

const chatLinkOf = (agent: string, chat: Chat): string => `varnolt://chat/${agent}/${chat.id}`;

export const copyChatLink = (agent: string, chat: Chat): Promise<void> =>
  copyWithFlash(chatLinkOf(agent, chat), 'chat.linkCopied');

/** The files stay in their chat. By their names the other agent knows what to ask for. */
function wordsOf({ role, text, attachments = [] }: ChatMessage): string {
  const speaker = t(role === 'user' ? 'export.you' : 'export.agent');
  const files = attachments.map(({ name }) => name).join(', ');
  return [speaker, textOf(text).trim(), ...(files ? [`(Attached there, not here: ${files})`] : [])].join(
    '\n',
  );
}

/** A long one keeps its end, which matters most. */
function transcriptOf({ messages }: Chat): string {
  const whole = saidIn(messages)
    .filter(({ text }) => textOf(text).trim())
    .map(wordsOf)
    .join('\n\n');
  if (whole.length <= CHAT_LINK_MAX_CHARS) return whole;
  return `…\n${whole.slice(-CHAT_LINK_MAX_CHARS).replace(/^[\udc00-\udfff]/, '')}`;
}

/** A link that leads to no text stays plain text, and doesn't count. */
export async function chatSendQuotes(text: string): Promise<readonly Quote[]> {
  const quotes: Quote[] = [];
  const seen = new Set<Chat>();
  for (const [, agent = '', id] of text.matchAll(CHAT_LINK)) {
    if (quotes.length === CHAT_LINK_MAX) break;
    const found = findPoolChat(agent.toLowerCase(), id);
    if (!found || seen.has(found.chat)) continue;
    seen.add(found.chat);
    await chatStoreEnsureLoaded(found.agent, found.chat);
    const transcript = transcriptOf(found.chat);
    const title = `# ${chatDisplayTitle(found.chat)} (${agentLabel(found.agent)})`;
    if (transcript) quotes.push({ text: [t('chat.linked'), title, '', transcript].join('\n') });
  }
  return quotes;
}
