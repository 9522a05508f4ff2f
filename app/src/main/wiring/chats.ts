import { messageOf } from '../../shared/errors.ts';
import { warn } from '../core/log.ts';
import { userDataDir } from '../core/user-data.ts';
import * as chatExport from '../services/chats/chat-export.ts';
import * as chatStore from '../services/chats/chat-store/index.ts';
import * as turnDraft from '../services/chats/turn-draft.ts';
import * as turnReplay from '../services/chats/turn-replay.ts';
import * as turnRescue from '../services/chats/turn-rescue.ts';
import * as files from '../services/files/index.ts';
import * as outbox from '../services/outbox/outbox.ts';
import type { Workspace } from './workspace.ts';

export function wireChats({ shell, registry, getMainWindow }: Workspace) {
  chatExport.register(registry, { getMainWindow, dialog: shell.dialog });
  chatStore.register(registry, {
    getMainWindow,
    getUserDataDir: userDataDir,
    isAnswered: turnRescue.hasLive,
    onWorkSaved: turnReplay.saved,
    async removeFiles(agent, chatId) {
      try {
        const attached = files.chatUploads(agent, chatId, outbox.attachedFiles(agent, chatId));
        files.removeUploads(agent, chatId, await chatStore.ownFilesOf(agent, chatId, attached));
      } catch (error) {
        warn(`[chat-store] attachments of ${agent}/${chatId}:`, messageOf(error));
      }
    },
    onDeleted(agent, chatId) {
      for (const forget of [outbox.discardChat, turnRescue.dropChat, turnDraft.clearChat])
        forget(agent, chatId);
    },
  });
  turnRescue.configure({ append: chatStore.appendMessage, hasSaved: chatStore.hasMessage });
  return { flushDrafts: turnDraft.flush, saveIndexes: chatStore.saveIndexes };
}
