import { sundrel } from '../base/sundrel.ts';
import { calls } from '../state/calls.ts';
import { newChatObject } from '../state/chat-record.ts';
import { type Chat, chatsOf } from '../state/chats.ts';
import { ctxRingUpdaters } from '../state/ctx-rings.ts';
import { xInst } from '../state/windows.ts';
import { colOfInstance, feedOf, groupOf } from '../windows/lookups.ts';
import { renderTabs } from '../windows/tabs.ts';
import { chatStoreEnsureLoaded, chatStoreInit } from './chat-loading.ts';
import { followChat, showChat } from './show-chat.ts';

const AGENT = 'codex';

export const initCodexChats = (): Promise<void> => chatStoreInit(AGENT);

/** The window's chat; a window without one gets a new chat, which is stored with its first message. */
export function ensureCodexChat(instanceId: string): Chat {
  const inst = xInst(instanceId);
  if (!inst.chat) {
    inst.chat = newChatObject(AGENT, Date.now());
    chatsOf(AGENT).unshift(inst.chat);
  }
  return inst.chat;
}

/** Empties the window for a new chat. The old thread goes too, or the next turn would continue it. */
export function startNewCodexChat(instanceId: string): void {
  const inst = xInst(instanceId);
  inst.chat = null;
  inst.threadId = null;
  sundrel().outboxDetach(instanceId);
  const col = colOfInstance(instanceId);
  feedOf(col)?.replaceChildren();
  ctxRingUpdaters.get(instanceId)?.({ used: 0, window: 0 });
  if (col) calls.buildWelcomeInto?.(col);
  renderTabs(groupOf(col));
}

/** Shows a saved chat in a window. Messages that aren't loaded yet follow, if the window still shows it then. */
export function openCodexChat(instanceId: string, chat: Chat): void {
  const inst = xInst(instanceId);
  void chatStoreEnsureLoaded(AGENT, chat).then((merged) => {
    if (merged && inst.chat === chat) openCodexChat(instanceId, chat);
  });
  inst.chat = chat;
  inst.threadId = chat.threadId ?? null;
  const col = colOfInstance(instanceId);
  const feed = feedOf(col);
  if (!feed) return;
  showChat(AGENT, instanceId, chat, feed);
  void followChat(AGENT, instanceId, chat, feed);
  renderTabs(groupOf(col));
}
