import { chatsBridge } from '../../../../shared/channels/chats.ts';
import { type Registry, serve } from '../../../../shared/channels/contract.ts';
import { forOwnPage } from '../../../core/own-page.ts';
import type { WindowHandle } from '../../../core/shell-types.ts';
import { appendMessage } from './append-message.ts';
import { forgetIndexes } from './chat-index.ts';
import { deleteChat } from './delete-chat.ts';
import { chatsDiskUsage, deleteBackups } from './disk-usage.ts';
import { listChats } from './list-chats.ts';
import { loadChat } from './load-chat.ts';
import { migrateChats } from './migrate-chats.ts';
import { patchMessage } from './patch-message.ts';
import { setUserDataDir } from './places.ts';
import { replaceChat } from './replace-chat.ts';
import { configureSpaceWarning } from './space-warning.ts';
import { updateMeta } from './update-meta.ts';

export interface ChatStoreDeps<Event> {
  validateSender(event: Event): boolean;
  getUserDataDir(): string;
  getMainWindow(): WindowHandle | null | undefined;
  /** The person deleted a chat. */
  onDeleted?(agent: string, chatId: string): void;
  /** Size of the chats folder from which the window is warned. */
  readonly warnDirBytes?: number;
}

/** Nothing of the store finds its folder before this has run. */
export function register<Event>(registry: Registry<Event>, deps: ChatStoreDeps<Event>): void {
  setUserDataDir(deps.getUserDataDir);
  forgetIndexes();
  configureSpaceWarning((bytes) => {
    const window = deps.getMainWindow();
    if (window && !window.isDestroyed())
      window.webContents.send(chatsBridge.onChatsSpaceWarning.channel, { bytes });
  }, deps.warnDirBytes);

  const guarded = forOwnPage(deps.validateSender);
  serve(registry, chatsBridge, {
    chatsList: guarded(listChats),
    chatsLoad: guarded(loadChat),
    chatsAppend: guarded(appendMessage),
    chatsPatch: guarded(patchMessage),
    chatsUpdateMeta: guarded(updateMeta),
    chatsReplace: guarded(replaceChat),
    chatsDelete: guarded((agent: string, chatId: string) => {
      const answer = deleteChat(agent, chatId);
      if (answer.ok) deps.onDeleted?.(agent, chatId);
      return answer;
    }),
    chatsMigrate: guarded(migrateChats),
    chatsDiskUsage: guarded(chatsDiskUsage),
    chatsDeleteBackups: guarded(deleteBackups),
  });
}
