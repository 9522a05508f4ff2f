/*
 * Registers chat export and the chat store, and ties deletion, branching and rescue to the
 * services that hold data about a chat. The engines come later: the caller must pass them to
 * connect, because until then a deletion has no Codex to forget the conversation with.
 */
import { userDataDir } from '../core/user-data.ts';
import * as chatExport from '../services/chats/chat-export.ts';
import * as chatStore from '../services/chats/chat-store/index.ts';
import * as turnDraft from '../services/chats/turn-draft.ts';
import * as turnReplay from '../services/chats/turn-replay.ts';
import * as turnRescue from '../services/chats/turn-rescue.ts';
import { followBranch } from '../services/evidence/reads/taken-back.ts';
import type { Desk } from '../services/media/media-desk.ts';
import * as outbox from '../services/outbox/outbox.ts';
import { detachedPage } from '../services/window/detached-windows.ts';
import { removeBelongings } from './chat-removal.ts';
import type { Engines } from './engines.ts';
import type { Workspace } from './workspace.ts';

export function wireChats({ registry, getMainWindow }: Workspace, desk: Desk) {
  let codex: Engines['codex'] | undefined;
  chatExport.register(registry, desk, detachedPage);
  chatStore.register(registry, {
    getMainWindow,
    getUserDataDir: userDataDir,
    isAnswered: turnRescue.hasLive,
    onBranched: followBranch,
    onWorkSaved: turnReplay.saved,
    // Reads codex when a chat is deleted. Passing the variable's value at registration would fix
    // it at undefined.
    removeBelongings: (agent, chatId) => removeBelongings(agent, chatId, codex),
    onDeleted(agent, chatId) {
      // Runs in list order: waiting messages, then the rescued turn, then the draft.
      for (const forget of [outbox.discardChat, turnRescue.dropChat, turnDraft.clearChat])
        forget(agent, chatId);
    },
  });
  turnRescue.configure({ append: chatStore.appendMessage, hasSaved: chatStore.hasMessage });
  return {
    flushDrafts: turnDraft.flush,
    saveIndexes: chatStore.saveIndexes,
    connect(engines: Engines): void {
      codex = engines.codex;
    },
  };
}
