import { startNewClaudeChat } from './claude-chats.ts';
import { startNewCodexChat } from './codex-chats.ts';
import { startNewProviderChat } from './provider-chats.ts';

/** Every way to a new chat in a window. A turn that runs there ends in its own chat. */
export function startNewChatInWindow(agent: string, instanceId: string): void {
  if (agent === 'claude') startNewClaudeChat(instanceId);
  else if (agent === 'codex') startNewCodexChat(instanceId);
  else startNewProviderChat(agent, instanceId);
}
