import type { ChatFolder } from '../../shared/channels/phone.ts';
import { sundrel } from '../base/sundrel.ts';
import { moveChat } from '../chats/chat-actions.ts';
import { findLoadedChat } from '../state/chats.ts';
import { addSettingsTab } from '../state/settings.ts';
import { ovrelOpenFreshChat } from './ovrel-new-chat.ts';

export function startPhone(): void {
  addSettingsTab('pult', async ({ onClose }) => (await import('./ovrel-panel.ts')).buildOvrelBlock(onClose));
  sundrel()?.onOvrelNewChat?.((request) => void ovrelOpenFreshChat(request));
  sundrel()?.onOvrelChatFolder?.(moveToFolder);
}

/** What the person chose at the desk gives way to what they choose now. */
function moveToFolder({ agent, chatId, folder }: ChatFolder): void {
  const chat = findLoadedChat(agent, chatId);
  if (!chat) return;
  chat.cwd = folder;
  moveChat(agent, chat, '');
}
