/*
 * Ties the shared loading, creating and drawing of chats to one agent, and keeps the window's
 * thread id in step with the chat it shows. Both the start of a new chat and the opening of a
 * saved one change the window's state first and draw afterwards.
 */
import { sundrel } from '../base/sundrel.ts';
import { showChatFill } from '../composer/ring/feed-ring.ts';
import type { Chat } from '../state/chats.ts';
import { xInst } from '../state/windows.ts';
import { chatStoreInit } from './chat-loading.ts';
import { ensureChat } from './ensure-chat.ts';
import { followChat, showChat, showNewChat } from './show-chat.ts';

const AGENT = 'codex';

export const initCodexChats = (): Promise<void> => chatStoreInit(AGENT);

export const ensureCodexChat = (instanceId: string): Chat => ensureChat(AGENT, instanceId);

/** Empties the window for a new chat. The old thread goes too, or the next turn would continue it. */
export function startNewCodexChat(instanceId: string): void {
  const inst = xInst(instanceId);
  inst.chat = null;
  inst.threadId = null;
  sundrel().outboxDetach(instanceId);
  showNewChat(AGENT, instanceId);
}

export function openCodexChat(instanceId: string, chat: Chat): void {
  // A chat without a thread sets null here, so the id of the chat shown before does not stay
  // behind.
  xInst(instanceId).threadId = chat.threadId ?? null;
  const feed = showChat(AGENT, instanceId, chat, () => openCodexChat(instanceId, chat));
  showChatFill(AGENT, instanceId, chat);
  if (feed) void followChat(AGENT, instanceId, chat, feed);
}
