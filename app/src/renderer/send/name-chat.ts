import type { ChatMessage } from '../../shared/chat-records.ts';
import { tellingName } from '../../shared/telling-name.ts';
import { chatTitleFrom, NEW_CHAT_SENTINEL } from '../../shared/utils-text.ts';
import { t } from '../base/i18n.ts';
import { calls } from '../state/calls/index.ts';
import type { Chat } from '../state/chats.ts';
import { isAgentsName } from '../windows/agents.ts';
import { groupOf } from '../windows/lookups.ts';
import { renderTabs } from '../windows/tabs.ts';
import { windowsOfChat } from './queue-row.ts';

/** A new chat is called by its first message, also while that one waits. Opened for Media, it had the agent's name. */
export function nameChat(agent: string, chat: Chat, { text, attachments }: Partial<ChatMessage>): void {
  if (chat.title && chat.title !== NEW_CHAT_SENTINEL && !isAgentsName(agent, chat.title)) return;
  chat.title = chatTitleFrom(text || tellingName(attachments?.[0]?.name) || t('chat.fallbackAttachment'));
  calls.persistChatMeta(agent, chat);
  for (const col of windowsOfChat(agent, chat.id)) renderTabs(groupOf(col));
  calls.refreshProjectChats();
}
