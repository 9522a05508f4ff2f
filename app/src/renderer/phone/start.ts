/*
 * Ties requests that arrive through `sundrel()` to this page's chats and windows, and adds the
 * settings tab of the remote. The panel's module is imported only when that tab is built. New
 * chats and folder changes are carried out without a reply, while a request for quotes is answered
 * under its own token.
 */
import type { ChatFolder, QuotesRequest } from '../../shared/channels/phone.ts';
import { sundrel } from '../base/sundrel.ts';
import { moveChat } from '../chats/chat-actions.ts';
import { quotesFromAway } from '../send/perform-send.ts';
import { findLoadedChat } from '../state/chats.ts';
import { addSettingsTab } from '../state/settings.ts';
import { chatIdOfWindow } from '../state/windows.ts';
import { colOfInstance } from '../windows/lookups.ts';
import { ovrelOpenFreshChat } from './ovrel-new-chat.ts';

export function startPhone(): void {
  addSettingsTab('pult', async ({ onClose }) => (await import('./ovrel-panel.ts')).buildOvrelBlock(onClose));
  sundrel().onOvrelNewChat((request) => void ovrelOpenFreshChat(request));
  sundrel().onOvrelChatFolder(moveToFolder);
  sundrel().onOvrelQuotes((request) => void tellQuotes(request));
}

/**
 * An empty list is sent when the window is not found, shows another chat, or the quotes fail, so
 * the asker isn't left waiting in these cases.
 */
async function tellQuotes({ token, instanceId, chatId, text }: QuotesRequest): Promise<void> {
  const col = colOfInstance(instanceId);
  const isShown = col && chatIdOfWindow(col) === chatId;
  const quotes = isShown ? await quotesFromAway(col, text).catch(() => []) : [];
  sundrel().ovrelQuotesDone({ token, quotes });
}

/** What the person chose at the desk gives way to what they choose now. */
function moveToFolder({ agent, chatId, folder }: ChatFolder): void {
  const chat = findLoadedChat(agent, chatId);
  if (!chat) return;
  chat.cwd = folder;
  moveChat(agent, chat, '');
}
