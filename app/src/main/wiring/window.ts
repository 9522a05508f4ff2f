import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { appBridge } from '../../shared/channels/app.ts';
import { messageOf } from '../../shared/errors.ts';
import { headOf } from '../../shared/utils-text.ts';
import { t } from '../core/i18n.ts';
import { warn } from '../core/log.ts';
import { userDataDir } from '../core/user-data.ts';
import * as turnReplay from '../services/chats/turn-replay.ts';
import * as turnRescue from '../services/chats/turn-rescue.ts';
import * as outbox from '../services/outbox/outbox.ts';
import * as permissions from '../services/permissions/permissions.ts';
import { isBusy } from '../services/settings/power.ts';
import * as translate from '../services/translate/translate.ts';
import * as copyText from '../services/window/copy-text.ts';
import { registerKeptStorage } from '../services/window/kept-storage.ts';
import { registerLastEdits } from '../services/window/last-edits.ts';
import { createMainWindow, onPageLoad } from '../services/window/main-window.ts';
import { storageOnDisk } from '../services/window/storage-on-disk.ts';
import { lastPlace, savePlace } from '../services/window/window-place.ts';
import type { Engines } from './engines.ts';
import type { Memory } from './memory.ts';
import type { Providers } from './providers.ts';
import type { Workspace } from './workspace.ts';

/** The folder of the built program. */
const PROGRAM = dirname(fileURLToPath(import.meta.url));
const INDEX = join(PROGRAM, 'renderer', 'index.html');
/** On macOS the workspace stays in the Dock without a window. */
const LIVES_ON = process.platform === 'darwin';
/** Of a question that a reload closed: enough to know it again. */
const QUESTION_MAX = 300;
const ICON = join(PROGRAM, '..', 'app', 'assets', 'icon', 'icon.png');

export function wireWindow(
  workspace: Workspace,
  { claude, codex }: Engines,
  providers: Providers,
  memory: Memory,
) {
  const { shell, registry, getMainWindow, isQuitting } = workspace;
  const { app } = shell;
  copyText.register(registry, { clipboard: shell.clipboard });
  translate.register(registry);
  workspace.onPageLoaded(storageOnDisk(shell.pageStorage));

  const keptStorage = registerKeptStorage(
    registry,
    join(userDataDir(), 'window-storage'),
    shell.pageStorage,
    (isUnsaved) => getMainWindow()?.webContents.send(appBridge.onWordsUnsaved.channel, isUnsaved),
  );

  function open(): Promise<void> {
    const engines = [
      { name: 'claude', ...claude },
      { name: 'codex', ...codex },
      { name: 'providers', ...providers },
    ];
    const isMaking = () => !LIVES_ON && isBusy('studios');
    const window = createMainWindow({
      shell,
      indexPath: INDEX,
      place: lastPlace(),
      isQuitting,
      engines,
      isMaking,
      hasLooseWords: () => keptStorage.hasLooseWords() || memory.isUnsaved(),
    });
    workspace.setMainWindow(window);
    shell.allowScreen(window.webContents);
    for (const event of ['blur', 'close'] as const) window.on(event as 'blur', keepPlace);
    window.on('closed', () => workspace.setMainWindow(undefined));
    // A page that loads anew has lost every running turn from its screen.
    onPageLoad(window.webContents, INDEX, () => {
      for (const { orphanAll } of [turnRescue, turnReplay, outbox]) orphanAll();
      for (const { instanceId, label } of permissions.cancelForWc(window.webContents, 'reload'))
        turnReplay.note(instanceId, t('main.perm.closedByReload', { what: headOf(label, QUESTION_MAX) }));
    });
    return window.loadFile(INDEX);
  }

  const keepPlace = () => savePlace(getMainWindow()).catch((error) => warn('[window]', messageOf(error)));

  function reopen(): void {
    if (!getMainWindow() && !isQuitting()) open().catch((error) => warn('[window]', error));
  }

  // Whoever starts the workspace while it is still ending gets it once it has ended.
  app.on('second-instance', () => (isQuitting() ? app.relaunch() : getMainWindow()?.focus()));
  app.on('window-all-closed', () => LIVES_ON || app.quit());
  return {
    open,
    keepPlace,
    saveLastEdits: registerLastEdits(registry, getMainWindow),
    saveKeptStorage: keptStorage.save,
    // An installed workspace has its icon from its bundle.
    setDockIcon: () => app.isPackaged || app.dock?.setIcon(ICON),
    reopenOnRequest(): void {
      app.on('activate', reopen);
      app.on('second-instance', reopen);
    },
  };
}
