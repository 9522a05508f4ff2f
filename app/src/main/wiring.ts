import { t } from './core/i18n.ts';
import type { PageCall, Window } from './core/shell-types.ts';
import { userDataDir } from './core/user-data.ts';
import * as approvedRoots from './services/access/approved-roots.ts';
import * as chatStore from './services/chats/chat-store/index.ts';
import * as turnDraft from './services/chats/turn-draft.ts';
import * as turnReplay from './services/chats/turn-replay.ts';
import * as turnRescue from './services/chats/turn-rescue.ts';
import * as files from './services/files/index.ts';
import * as outbox from './services/outbox/outbox.ts';
import * as outboxChannels from './services/outbox/outbox-channels.ts';
import type { Shell } from './shell/index.ts';
import { wireClaude } from './wiring-claude.ts';

/** What every service may ask of the running workspace, always as it is now. */
export interface Workspace {
  validateSender(event: PageCall): boolean;
  getMainWindow(): Window | undefined;
  getEnabledRoots(): readonly string[];
}

/** Hands every service its neighbours, in the order in which they rely on each other. */
export function wireServices(shell: Shell, workspace: Workspace) {
  const { ipcMain } = shell;
  const { getEnabledRoots } = workspace;

  approvedRoots.init({});
  files.configurePlaces({ getEnabledRoots });

  chatStore.register(ipcMain, { ...workspace, getUserDataDir: userDataDir });
  turnRescue.configure({ append: chatStore.appendMessage, hasSaved: chatStore.hasMessage });

  const claude = wireClaude(workspace);
  outbox.configure({
    dataDir: userDataDir,
    uploadsDir: files.ensureUploadsDir,
    chatStore,
    saveAnswer: turnRescue.saveWithRetry,
    hasLiveTurn: turnRescue.hasLive,
    turnDraft,
    turnReplay,
    engines: {
      claude: { start: claude.startFromOutbox, inject: claude.relayFromOutbox, busy: claude.busyInstance },
    },
    policySnap: () => ({ perm: 'ask' }),
    currentAcct: () => '',
    isInUploads: files.isInUploads,
    fileNote: (name, path) => t('main.outbox.fileAtt', { name, path }),
  });
  outboxChannels.register(ipcMain, { ...workspace, listOrphans: turnRescue.listOrphans });
  claude.register(ipcMain, workspace);
  return { claude };
}
