import { sundrel } from '../base/sundrel.ts';
import { showChatFill } from '../composer/ring/feed-ring.ts';
import { type Chat, chatsOf } from '../state/chats.ts';
import { cInst } from '../state/windows.ts';
import { chatStoreInit } from './chat-loading.ts';
import { ensureChat } from './ensure-chat.ts';
import { persistChatMeta } from './persist-chat.ts';
import { followChat, showChat, showNewChat } from './show-chat.ts';

const AGENT = 'claude';

export const initClaudeChats = (): Promise<void> => chatStoreInit(AGENT);

/** The chat that a message is about to go into. A branch that has yet to fork its session would remember that message. */
export function ensureClaudeChat(instanceId: string): Chat {
  const chat = ensureChat(AGENT, instanceId);
  if (!chat.sessionId || chat.forkPending) return chat;
  for (const branch of chatsOf(AGENT)) {
    if (branch.forkPending && branch.sessionId === chat.sessionId)
      persistChatMeta(AGENT, Object.assign(branch, { sessionId: null, forkPending: false }));
  }
  return chat;
}

/** Empties the window for a new chat. A turn that runs stays with its own chat. */
export function startNewClaudeChat(instanceId: string): void {
  const inst = cInst(instanceId);
  inst.chat = null;
  inst.session = null;
  // The queue forgets which chat this window showed: no question to the person goes astray.
  sundrel().outboxDetach(instanceId);
  inst.ringUpdate?.({ used: 0, window: 0 });
  showNewChat(AGENT, instanceId);
}

export function openClaudeChat(instanceId: string, chat: Chat): void {
  cInst(instanceId).session = chat.sessionId ?? null;
  const feed = showChat(AGENT, instanceId, chat, () => openClaudeChat(instanceId, chat));
  showChatFill(AGENT, instanceId, chat);
  if (feed) void followChat(AGENT, instanceId, chat, feed);
}
