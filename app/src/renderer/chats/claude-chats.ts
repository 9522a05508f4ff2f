import { sundrel } from '../base/sundrel.ts';
import type { Chat } from '../state/chats.ts';
import { cInst } from '../state/windows.ts';
import { chatStoreInit } from './chat-loading.ts';
import { ensureChat } from './ensure-chat.ts';
import { followChat, showChat, showNewChat } from './show-chat.ts';

const AGENT = 'claude';

export const initClaudeChats = (): Promise<void> => chatStoreInit(AGENT);

export const ensureClaudeChat = (instanceId: string): Chat => ensureChat(AGENT, instanceId);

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
  if (feed) void followChat(AGENT, instanceId, chat, feed);
}
