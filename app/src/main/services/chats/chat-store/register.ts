import { chatsBridge } from '../../../../shared/channels/chats.ts';
import { textOf } from '../../../../shared/values.ts';
import { type Registry, serve, withArguments } from '../../../core/serve.ts';
import type { WindowHandle } from '../../../core/shell-types.ts';
import { appendMessage } from './append-message.ts';
import { forgetIndexes } from './chat-index.ts';
import { deleteChat } from './delete-chat.ts';
import { chatsDiskUsage, deleteBackups } from './disk-usage.ts';
import { findChats } from './find-chats.ts';
import { validAgent, validId } from './ids.ts';
import { listChats } from './list-chats.ts';
import { loadChat } from './load-chat.ts';
import { migrateChats } from './migrate-chats.ts';
import { patchMessage } from './patch-message.ts';
import { setUserDataDir } from './places.ts';
import { refuseMissing } from './refusals.ts';
import { replaceChat } from './replace-chat.ts';
import { configureSpaceWarning } from './space-warning.ts';
import { updateMeta } from './update-meta.ts';

export interface ChatStoreDeps {
  getUserDataDir(): string;
  getMainWindow(): WindowHandle | null | undefined;
  /** An agent works for this chat, perhaps one that no window shows. */
  isAnswered?(agent: string, chatId: string): boolean;
  /** Removes what goes with a chat that is deleted. Its messages are still there to tell what that is. */
  removeBelongings?(agent: string, chatId: string): Promise<void>;
  /** The person deleted a chat. A full disk may keep it until the window asks again. */
  onDeleted?(agent: string, chatId: string): void;
  onBranched?(fromId: string, branchId: string): void;
  /** A window has saved what belongs to this answer beside its text. */
  onWorkSaved?(cid: string): void;
  /** Size of the chats folder from which the window is warned. */
  readonly warnDirBytes?: number;
}

/** Nothing of the store finds its folder before this has run. */
export function register<Event>(registry: Registry<Event>, deps: ChatStoreDeps): void {
  setUserDataDir(deps.getUserDataDir);
  forgetIndexes();
  configureSpaceWarning((bytes) => {
    const window = deps.getMainWindow();
    if (window && !window.isDestroyed())
      window.webContents.send(chatsBridge.onChatsSpaceWarning.channel, { bytes });
  }, deps.warnDirBytes);

  serve(registry, chatsBridge, {
    chatsList: withArguments(listChats),
    chatsLoad: withArguments(loadChat),
    chatsFind: (_event, query) => findChats(textOf(query)),
    chatsAppend: withArguments(appendMessage),
    chatsPatch: (_event, agent, chatId, address, set) => {
      const answer = patchMessage(agent, chatId, address, set);
      // Every answer has a time, whatever else it has.
      if (answer.ok && typeof address === 'object' && set.dur !== undefined) deps.onWorkSaved?.(address.cid);
      return answer;
    },
    chatsUpdateMeta: withArguments(updateMeta),
    chatsReplace: withArguments(replaceChat),
    chatsBranched: (_event, fromId, branchId) => {
      if (validId(fromId) && validId(branchId)) deps.onBranched?.(fromId, branchId);
    },
    chatsDelete: async (_event, agent, chatId) => {
      const isAnswered = () => deps.isAnswered?.(agent, chatId) === true;
      if (!isAnswered() && validAgent(agent) && validId(chatId)) await deps.removeBelongings?.(agent, chatId);
      // The answer would bring the chat back. The window asks again.
      if (isAnswered()) return refuseMissing('агент ещё отвечает');
      const answer = deleteChat(agent, chatId);
      deps.onDeleted?.(agent, chatId);
      return answer;
    },
    chatsMigrate: withArguments(migrateChats),
    chatsDiskUsage: withArguments(chatsDiskUsage),
    chatsDeleteBackups: withArguments(deleteBackups),
  });
}
