import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { t } from './core/i18n.ts';
import { configureImages } from './core/img.ts';
import { log, warn } from './core/log.ts';
import type { Window } from './core/shell-types.ts';
import { userDataDir } from './core/user-data.ts';
import * as chatStore from './services/chats/chat-store/index.ts';
import * as turnDraft from './services/chats/turn-draft.ts';
import * as turnReplay from './services/chats/turn-replay.ts';
import * as turnRescue from './services/chats/turn-rescue.ts';
import { removeCredsFile } from './services/claude/claude-creds-file.ts';
import { keepLoginFresh } from './services/claude/claude-login-keeper.ts';
import { cancelLogins } from './services/connections/connections.ts';
import { withdrawCodexServers } from './services/engines/codex-config-toml.ts';
import { stopInstall } from './services/engines/engine-install.ts';
import * as files from './services/files/index.ts';
import * as outbox from './services/outbox/outbox.ts';
import * as appMenu from './services/settings/app-menu.ts';
import * as power from './services/settings/power.ts';
import * as secretBox from './services/settings/secret-box.ts';
import { installGlobalErrorNet } from './services/window/error-net.ts';
import { createMainWindow, createSenderCheck, onPageLoad } from './services/window/main-window.ts';
import { openShell, type Shell } from './shell/index.ts';
import { tellStartFailure } from './shell/start-failure.ts';
import { type Step, startInOrder, stopInOrder } from './steps.ts';
import { wireServices } from './wiring.ts';

const QUIT_WAIT_MS = 2_000;
const PROGRAM = dirname(fileURLToPath(import.meta.url));
const INDEX = join(PROGRAM, 'renderer', 'index.html');
const ICON = join(PROGRAM, '..', 'app', 'assets', 'icon', 'icon.png');

const shell = await open();
if (shell) run(shell);

async function open(): Promise<Shell | undefined> {
  try {
    return await openShell({ dataFolder: userDataDir() });
  } catch (error) {
    tellStartFailure(error, process.env);
    process.exit(1);
  }
}

function run(shell: Shell): void {
  // Now, for the browser engine reads its switches before the shell is ready.
  secretBox.avoidKeychainIfMigrated(shell.app);
  secretBox.configure(shell);
  configureImages(shell.nativeImage);
  let mainWindow: Window | undefined;
  let quitting = false;
  const validateSender = createSenderCheck(() => mainWindow);

  const openWindow = () => {
    const engines = [
      { name: 'claude', ...claude },
      { name: 'codex', ...codex },
    ];
    mainWindow = createMainWindow({ shell, indexPath: INDEX, isQuitting: () => quitting, engines });
    mainWindow.on('closed', () => {
      mainWindow = undefined;
    });
    // A page that loads anew has lost every running turn from its screen.
    onPageLoad(mainWindow.webContents, INDEX, () => {
      for (const { orphanAll } of [turnRescue, turnReplay, outbox]) orphanAll();
    });
    return mainWindow.loadFile(INDEX);
  };

  let enabledRoots: readonly string[] = [];
  const { claude, codex, updater } = wireServices(shell, {
    validateSender,
    getMainWindow: () => mainWindow,
    getEnabledRoots: () => enabledRoots,
    setEnabledRoots: (roots) => {
      enabledRoots = roots;
    },
  });

  installGlobalErrorNet({
    reportDir: () => join(userDataDir(), 'crash-reports'),
    onCrash: () => {
      void claude.killClaude();
      // Unlike at a quit each turn gets its end: the person may go on.
      codex.restartAppServer();
    },
    relaunch: () => {
      shell.app.relaunch();
      shell.app.quit();
    },
    async showDialog(title, message) {
      const buttons = [t('main.errnet.restart'), t('main.errnet.continue')];
      const { response } = await shell.dialog.showMessageBox({
        type: 'error',
        title,
        message,
        buttons,
        defaultId: 0,
        cancelId: 1,
      });
      return response === 0;
    },
  });

  const reopen = () => {
    if (!mainWindow && !quitting) openWindow().catch((error) => warn('[window]', error));
  };
  const tellPage = () => mainWindow?.webContents.send('power:resumed');
  const start: readonly Step[] = [
    // An installed workspace has its icon from its bundle.
    { name: 'dock icon', run: () => shell.app.isPackaged || shell.app.dock?.setIcon(ICON) },
    { name: 'menu', run: () => appMenu.install({ menu: shell.Menu }) },
    {
      name: 'secrets',
      run: () => log('[secret-box]', JSON.stringify(secretBox.migrateLegacy(files.writeFileAtomic))),
    },
    // What a crash left in the clear: tool servers' keys and a login.
    { name: 'codex servers', run: withdrawCodexServers },
    { name: 'claude login', run: removeCredsFile },
    // Before the window asks for its chats: a waiting message may be all there is of one.
    { name: 'queue', run: outbox.load },
    { name: 'main window', run: openWindow },
    { name: 'updates', run: updater.start },
    {
      name: 'wake',
      run: () =>
        watchWake([claude.rearmIdleWatchdogs, codex.rearmIdleWatchdogs, () => keepLoginFresh(), tellPage]),
    },
    // Last: a press on the Dock's icon during the start must not open a second window.
    {
      name: 'dock',
      run() {
        shell.app.on('activate', reopen);
        shell.app.on('second-instance', reopen);
      },
    },
  ];
  const stop: readonly Step[] = [
    { name: 'queue', run: outbox.close },
    { name: 'updates', run: updater.stop },
    { name: 'installer', run: stopInstall },
    { name: 'logins', run: cancelLogins },
    { name: 'killClaude', run: claude.killClaude },
    { name: 'killAppServer', run: codex.killAppServer },
    { name: 'drafts', run: turnDraft.flush },
    { name: 'watchers', run: () => files.syncWatchRoots([]) },
  ];

  // Whoever starts the workspace while it is still ending gets it once it has ended.
  shell.app.on('second-instance', () => (quitting ? shell.app.relaunch() : mainWindow?.focus()));
  // On macOS the workspace stays in the Dock without a window.
  shell.app.on('window-all-closed', () => process.platform !== 'darwin' && shell.app.quit());
  shell.app.on('before-quit', (event) => {
    event.preventDefault();
    if (quitting) return;
    quitting = true;
    // The engines' last answers are in their chats by then.
    const chats = { name: 'chats', run: chatStore.saveIndexes };
    void stopInOrder(stop, QUIT_WAIT_MS)
      .then(() => stopInOrder([chats], QUIT_WAIT_MS))
      .then(() => shell.app.exit(0));
  });
  // Not awaited: the shell becomes ready only once this module has run.
  void shell.app.whenReady().then(() => startInOrder(start));
}

function watchWake(listeners: readonly (() => void)[]): void {
  for (const listener of listeners) power.onResume(listener);
  power.watchResume();
}
