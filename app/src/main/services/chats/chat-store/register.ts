import { type ChatRefusal, chatsBridge } from '../../../../shared/channels/chats.ts';
import { type Registry, serve } from '../../../../shared/channels/contract.ts';
import { t } from '../../../core/i18n.ts';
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
import { refuse } from './refusals.ts';
import { replaceChat } from './replace-chat.ts';
import { configureSpaceWarning } from './space-warning.ts';
import { updateMeta } from './update-meta.ts';

export interface ChatStoreDeps<Event> {
  validateSender(event: Event): boolean;
  getUserDataDir(): string;
  getMainWindow(): WindowHandle | null | undefined;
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

  const guarded =
    <Args extends unknown[], Answer>(work: (...args: Args) => Answer) =>
    (event: Event, ...args: Args): Answer | ChatRefusal =>
      deps.validateSender(event) ? work(...args) : refuse(t('main.untrustedWindow'));
  serve(registry, chatsBridge, {
    chatsList: guarded(listChats),
    chatsLoad: guarded(loadChat),
    chatsAppend: guarded(appendMessage),
    chatsPatch: guarded(patchMessage),
    chatsUpdateMeta: guarded(updateMeta),
    chatsReplace: guarded(replaceChat),
    chatsDelete: guarded(deleteChat),
    chatsMigrate: guarded(migrateChats),
    chatsDiskUsage: guarded(chatsDiskUsage),
    chatsDeleteBackups: guarded(deleteBackups),
  });
}
