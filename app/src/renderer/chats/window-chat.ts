import { followFocus } from '../frame/side-drawers.ts';
import { putUnsentAway } from '../send/unsent-text.ts';
import type { Chat } from '../state/chats.ts';
import { colOfInstance } from '../windows/lookups.ts';
import { openClaudeChat, startNewClaudeChat } from './claude-chats.ts';
import { openCodexChat, startNewCodexChat } from './codex-chats.ts';
import { openProviderChat, startNewProviderChat } from './provider-chats.ts';

/** Every way to a saved chat in a window. */
export function openChatInWindow(agent: string, instanceId: string, chat: Chat): void {
  if (agent === 'claude') openClaudeChat(instanceId, chat);
  else if (agent === 'codex') openCodexChat(instanceId, chat);
  else openProviderChat(agent, instanceId, chat);
  followFocus();
}

/** Every way to a new chat in a window. A turn that runs there ends in its own chat. */
export function startNewChatInWindow(agent: string, instanceId: string): void {
  const col = colOfInstance(instanceId);
  if (col) {
    putUnsentAway(col);
    delete col.dataset.awaitedChat;
  }
  if (agent === 'claude') startNewClaudeChat(instanceId);
  else if (agent === 'codex') startNewCodexChat(instanceId);
  else startNewProviderChat(agent, instanceId);
}
