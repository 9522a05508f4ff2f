import { findLoadedChat } from '../state/chats.ts';
import { restoreChatInWindow } from '../windows/layout.ts';
import { openWindowsOf, winsInGroup } from '../windows/lookups.ts';
import { openAgentWindow } from '../windows/open-window.ts';
import { setActiveTab } from '../windows/tabs.ts';

/** Opens a chat on that screen: in the agent's window there, else in a new one, if the agent may have more. */
export function openChatInGroup(agent: string, chatId: string, screen: HTMLElement): void {
  if (!findLoadedChat(agent, chatId)) return;
  const col =
    winsInGroup(screen).find(({ dataset }) => dataset.agent === agent) ??
    openAgentWindow(agent, screen, openWindowsOf(agent).length > 0);
  const { instanceId } = col?.dataset ?? {};
  if (!instanceId) return;
  restoreChatInWindow(agent, instanceId, chatId);
  setActiveTab(screen, instanceId);
}
