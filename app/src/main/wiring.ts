/*
 * Sets up the main process's services in one synchronous pass, so no page call is handled halfway
 * through. Services that others borrow from are prepared early: approved roots before the entry
 * and file channels, the chat store and both engines before the outbox is configured. The window
 * and the enabled roots are reached through functions, so a service sees their present state and
 * not that of startup. The caller gets both engines and the updater back.
 */
import { join } from 'node:path';
import * as i18n from './core/i18n.ts';
import { openPty } from './core/open-pty.ts';
import type { OpenDialogOptions, PageCall, Window } from './core/shell-types.ts';
import { userDataDir } from './core/user-data.ts';
import * as approvedRoots from './services/access/approved-roots.ts';
import { getPolicy } from './services/access/perm-policy.ts';
import * as chatExport from './services/chats/chat-export.ts';
import * as chatStore from './services/chats/chat-store/index.ts';
import * as turnDraft from './services/chats/turn-draft.ts';
import * as turnReplay from './services/chats/turn-replay.ts';
import * as turnRescue from './services/chats/turn-rescue.ts';
import { setOnAuthChanged } from './services/claude/claude-oauth.ts';
import * as connections from './services/connections/connections.ts';
import { currentAccountFp } from './services/engines/codex-thread-accts.ts';
import * as engineInstall from './services/engines/engine-install.ts';
import * as files from './services/files/index.ts';
import * as outbox from './services/outbox/outbox.ts';
import * as outboxChannels from './services/outbox/outbox-channels.ts';
import * as appSettings from './services/settings/app-settings.ts';
import * as power from './services/settings/power.ts';
import * as translate from './services/translate/translate.ts';
import * as updates from './services/updates/updater.ts';
import * as copyText from './services/window/copy-text.ts';
import * as entryChannels from './services/window/entry-channels.ts';
import type { Shell } from './shell/index.ts';
import { wireAccess } from './wiring-access.ts';
import { wireClaude, wireCodex } from './wiring-engines.ts';

/** What every service may ask of the running workspace, always as it is now. */
export interface Workspace {
  validateSender(event: PageCall): boolean;
  /**
   * Undefined while there is no window, so ask at the moment of use and handle that case.
   */
  getMainWindow(): Window | undefined;
  /**
   * Order matters: the file service below takes the first root as the project directory.
   */
  getEnabledRoots(): readonly string[];
  setEnabledRoots(roots: readonly string[]): void;
}

/** Hands every service its neighbours, in the order in which they rely on each other. */
export function wireServices(shell: Shell, workspace: Workspace) {
  const { ipcMain, dialog, app } = shell;
  // Taken off its object here, and spread into new objects below, so the workspace's functions
  // must work without this and be the object's own properties.
  const { getEnabledRoots } = workspace;

  const getDocumentsDir = () => app.getPath('documents');
  const fallbackDir = join(userDataDir(), 'no-project');
  approvedRoots.init({});
  entryChannels.register(ipcMain, {
    ...workspace,
    getDocumentsDir,
    fallbackDir,
    gate: approvedRoots.gate,
    // The workspace takes the new list before the file watchers are matched to the same list.
    enableRoots(roots) {
      workspace.setEnabledRoots(roots);
      files.syncWatchRoots(roots);
    },
    async pickFolder(start) {
      const options: OpenDialogOptions = {
        defaultPath: start,
        properties: ['openDirectory', 'createDirectory'],
      };
      // The window is looked up for each pick. With one, the dialog is attached to it; without
      // one, it opens by itself. An empty selection gives undefined.
      const window = workspace.getMainWindow();
      const { filePaths } = await (window
        ? dialog.showOpenDialog(window, options)
        : dialog.showOpenDialog(options));
      return filePaths[0];
    },
  });
  copyText.register(ipcMain, { ...workspace, clipboard: shell.clipboard });
  files.register(ipcMain, {
    ...workspace,
    dialog,
    getProjectDir: () => getEnabledRoots()[0],
    getDocumentsDir,
    approveRoot: approvedRoots.approve,
    isApprovedRoot: approvedRoots.isApprovedRoot,
  });
  power.configure(shell);
  // botSocketPath is passed as a function, so the environment is read when it is called. A set
  // variable wins; otherwise the name ends in the user id, such as 501.sock, or 0.sock where the
  // platform has no getuid.
  appSettings.register(ipcMain, { ...workspace, app, trashItem: shell.trashItem, botSocketPath });
  wireAccess(shell, workspace);

  chatExport.register(ipcMain, { ...workspace, dialog });
  translate.register(ipcMain, workspace);

  chatStore.register(ipcMain, {
    ...workspace,
    getUserDataDir: userDataDir,
    onDeleted(agent, chatId) {
      for (const forget of [outbox.discardChat, turnRescue.dropChat, turnDraft.clearChat])
        forget(agent, chatId);
    },
  });
  // The rescue service saves through the chat store, and the outbox below saves answers through
  // the rescue service.
  turnRescue.configure({ append: chatStore.appendMessage, hasSaved: chatStore.hasMessage });

  const claude = wireClaude(workspace);
  const codex = wireCodex();
  // Needs both engines built already. Each fills the same three slots, so the outbox can treat
  // them alike although the functions behind inject have different names.
  outbox.configure({
    dataDir: userDataDir,
    uploadsDir: files.uploadsDir,
    chatStore,
    saveAnswer: turnRescue.saveWithRetry,
    hasLiveTurn: turnRescue.hasLive,
    turnDraft,
    turnReplay,
    engines: {
      claude: { start: claude.startFromOutbox, inject: claude.relayFromOutbox, busy: claude.busyInstance },
      codex: { start: codex.startFromOutbox, inject: codex.steerFromOutbox, busy: codex.busyInstance },
    },
    // Reads the policy at the moment of the call, so the snapshot holds what applied then.
    policySnap: (agent) => ({ perm: getPolicy(agent) }),
    wokeRecently: power.wokeRecently,
    currentAcct: currentAccountFp,
    isInUploads: files.isInUploads,
    fileNote: (name, path) => i18n.t('main.outbox.fileAtt', { name, path }),
  });
  outboxChannels.register(ipcMain, { ...workspace, listOrphans: turnRescue.listOrphans });
  claude.register(ipcMain, workspace);
  codex.register(ipcMain, workspace);
  connections.register(ipcMain, {
    ...workspace,
    openExternal: shell.openExternal,
    installer: engineInstall,
    killClaude: claude.killClaude,
    codex,
    openPty,
  });
  // Looks up the window when the login changes; with no window the message is dropped.
  setOnAuthChanged(() => workspace.getMainWindow()?.webContents.send('connections:changed'));
  const updater = updates.register(ipcMain, { ...workspace, app });
  return { claude, codex, updater };
}

/** The socket of the bot process, which is started apart from the workspace. */
const botSocketPath = () =>
  process.env.VARNOLT_LIVE_SESSION_SOCKET ?? `/tmp/varnolt-live-session-${process.getuid?.() ?? 0}.sock`;
