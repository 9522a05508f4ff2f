import type { ChatFolder } from '../../shared/channels/phone.ts';
import { sundrel } from '../base/sundrel.ts';
import { calls } from '../state/calls/index.ts';
import { findLoadedChat } from '../state/chats.ts';
import { addSettingsTab } from '../state/settings.ts';
import { ovrelOpenFreshChat } from './ovrel-new-chat.ts';

export function startPhone(): void {
  addSettingsTab('pult', async ({ onClose }) => (await import('./ovrel-panel.ts')).buildOvrelBlock(onClose));
  sundrel()?.onOvrelNewChat?.((request) => void ovrelOpenFreshChat(request));
  sundrel()?.onOvrelChatFolder?.(moveChat);
}

function moveChat({ agent, chatId, folder }: ChatFolder): void {
  const chat = findLoadedChat(agent, chatId);
  if (chat) chat.cwd = folder;
  calls.refreshProjectChats();
}
