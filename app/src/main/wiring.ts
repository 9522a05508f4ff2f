import * as i18n from './core/i18n.ts';
import { openPty } from './core/open-pty.ts';
import type { PageCall, Window } from './core/shell-types.ts';
import { userDataDir } from './core/user-data.ts';
import * as approvedRoots from './services/access/approved-roots.ts';
import { getPolicy } from './services/access/perm-policy.ts';
import * as chatExport from './services/chats/chat-export.ts';
import * as chatStore from './services/chats/chat-store/index.ts';
import * as turnDraft from './services/chats/turn-draft.ts';
import * as turnReplay from './services/chats/turn-replay.ts';
import * as turnRescue from './services/chats/turn-rescue.ts';
import { setOnAuthChanged } from './services/claude/claude-oauth.ts';
import { codexEnv } from './services/codex/codex-home.ts';
import * as connections from './services/connections/connections.ts';
import { currentAccountFp } from './services/engines/codex-thread-accts.ts';
import * as engineInstall from './services/engines/engine-install.ts';
import * as files from './services/files/index.ts';
import * as outbox from './services/outbox/outbox.ts';
import * as outboxChannels from './services/outbox/outbox-channels.ts';
import * as appSettings from './services/settings/app-settings.ts';
import * as power from './services/settings/power.ts';
import type { Shell } from './shell/index.ts';
import { wireAccess } from './wiring-access.ts';
import { attachmentsOf, wireClaude } from './wiring-claude.ts';
import { wireCodex } from './wiring-codex.ts';

/** What every service may ask of the running workspace, always as it is now. */
export interface Workspace {
  validateSender(event: PageCall): boolean;
  getMainWindow(): Window | undefined;
  getEnabledRoots(): readonly string[];
}

/** Hands every service its neighbours, in the order in which they rely on each other. */
export function wireServices(shell: Shell, workspace: Workspace) {
  const { ipcMain, dialog, app } = shell;
  const { getEnabledRoots } = workspace;

  ipcMain.handle('ui:lang', (event, lang: string) =>
    workspace.validateSender(event) ? i18n.setUiLang(lang, event.sender.session) : i18n.uiLang(),
  );
  approvedRoots.init({});
  files.register(ipcMain, {
    ...workspace,
    dialog,
    getProjectDir: () => getEnabledRoots()[0] ?? app.getPath('documents'),
    getDocumentsDir: () => app.getPath('documents'),
    approveRoot: approvedRoots.approve,
    isApprovedRoot: approvedRoots.isApprovedRoot,
  });
  power.configure(shell);
  appSettings.register(ipcMain, { ...workspace, app, trashItem: shell.trashItem, botSocketPath });
  wireAccess(shell, workspace);

  chatExport.register(ipcMain, { ...workspace, dialog });

  chatStore.register(ipcMain, { ...workspace, getUserDataDir: userDataDir });
  turnRescue.configure({ append: chatStore.appendMessage, hasSaved: chatStore.hasMessage });

  const claude = wireClaude(workspace);
  const codex = wireCodex(attachmentsOf);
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
      codex: { start: codex.startFromOutbox, inject: codex.steerFromOutbox, busy: codex.busyInstance },
    },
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
    // Until the engine can ask its program, nobody counts as logged in.
    codex: { ...codex, codexEnv, codexLoginStatus: async () => ({ ok: false, detail: '' }) },
    openPty,
  });
  setOnAuthChanged(() => workspace.getMainWindow()?.webContents.send('connections:changed'));
  return { claude, codex };
}

/** The socket of the bot process, which is started apart from the workspace. */
const botSocketPath = () =>
  process.env.VARNOLT_LIVE_SESSION_SOCKET ?? `/tmp/varnolt-live-session-${process.getuid?.() ?? 0}.sock`;
