import { sundrel } from '../base/sundrel.ts';
import { calls } from '../state/calls.ts';
import { newChatObject } from '../state/chat-record.ts';
import { type Chat, chatsOf } from '../state/chats.ts';
import { cInst } from '../state/windows.ts';
import { colOf, colOfInstance, feedOf, groupOf } from '../windows/lookups.ts';
import { renderTabs } from '../windows/tabs.ts';
import { chatStoreEnsureLoaded, chatStoreInit } from './chat-loading.ts';
import { followChat, showChat } from './show-chat.ts';

const AGENT = 'claude';

export const initClaudeChats = (): Promise<void> => chatStoreInit(AGENT);

/** The window's chat; a window without one gets a new chat, which is stored with its first message. */
export function ensureClaudeChat(instanceId: string): Chat {
  const inst = cInst(instanceId);
  if (!inst.chat) {
    inst.chat = newChatObject(AGENT, Date.now());
    chatsOf(AGENT).unshift(inst.chat);
  }
  return inst.chat;
}

/** Empties the window for a new chat. A turn that runs stays with its own chat. */
export function startNewClaudeChat(instanceId: string): void {
  const inst = cInst(instanceId);
  inst.chat = null;
  inst.session = null;
  // The queue forgets which chat this window showed: no question to the person goes astray.
  sundrel().outboxDetach(instanceId);
  const col = colOfInstance(instanceId) ?? colOf(AGENT);
  feedOf(col)?.replaceChildren();
  inst.ringUpdate?.({ used: 0, window: 0 });
  if (col) calls.buildWelcomeInto?.(col);
  renderTabs(groupOf(col));
}

/** Shows a saved chat in a window. Messages that aren't loaded yet follow, if the window still shows it then. */
export function openClaudeChat(instanceId: string, chat: Chat): void {
  const inst = cInst(instanceId);
  void chatStoreEnsureLoaded(AGENT, chat).then((merged) => {
    if (merged && inst.chat === chat) openClaudeChat(instanceId, chat);
  });
  inst.chat = chat;
  inst.session = chat.sessionId ?? null;
  const col = colOfInstance(instanceId) ?? colOf(AGENT);
  const feed = feedOf(col);
  if (!feed) return;
  showChat(AGENT, instanceId, chat, feed);
  void followChat(AGENT, instanceId, chat, feed);
  renderTabs(groupOf(col));
}
