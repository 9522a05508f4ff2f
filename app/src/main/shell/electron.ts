/*
 * Builds the shell on Electron from a data folder, a program folder and an environment. It must
 * run before Electron is ready, since the engine's switches and the media scheme are registered on
 * the way. The hooks for new windows are also set before the shell is returned, so they catch the
 * first window too. The members of the returned object hand their work to Electron, directly or
 * through neighbouring modules, and windows that come back in are cast to Electron's own type.
 */
import { join } from 'node:path';
import type * as Electron from 'electron';
import type {
  Dialogs,
  MenuEntry,
  MessageBoxOptions,
  OpenDialogOptions,
  SaveDialogOptions,
} from '../core/shell-types.ts';
import { devtoolsAddress, STORE_SOON } from './chromium/browser.ts';
import { allowScreen, driveWindow, electronDevices, electronMedia, readImage } from './electron-devices.ts';
import { inSight } from './in-sight.ts';
import { testSwitches } from './launch.ts';
import { outsideAddress } from './outside-address.ts';
import { programPlaces } from './program.ts';
import type { Shell } from './types.ts';
import { electronWorkers } from './workers.ts';

/**
 * The dialogs without a parent window. Electron's `dialog` is checked against this shape first,
 * because the cast to `Dialogs` that follows checks nothing.
 */
interface FreeDialogs {
  showMessageBox(options: MessageBoxOptions): Promise<{ response: number }>;
  showOpenDialog(options: OpenDialogOptions): Promise<{ canceled: boolean; filePaths: string[] }>;
  showSaveDialog(options: SaveDialogOptions): Promise<{ canceled: boolean; filePath: string }>;
  showErrorBox(title: string, content: string): void;
}
interface MenuMaker {
  buildFromTemplate(entries: MenuEntry[]): object;
}
type Listener = (event: unknown, ...args: unknown[]) => unknown;

interface ElectronOptions {
  dataFolder: string;
  programFolder: string;
  env: NodeJS.ProcessEnv;
}

/** Electron itself. Nothing when another copy owns the data folder: that one hears `second-instance`. */
export async function createElectronShell(options: ElectronOptions): Promise<Shell | undefined> {
  // Under plain Node this import would begin a download.
  const electron: typeof Electron = await import('electron');
  const { app, BrowserWindow, clipboard, dialog, ipcMain, Menu, powerMonitor, powerSaveBlocker, shell } =
    electron;
  // The lock belongs to the data folder, so the folder must be set first: copies with different
  // folders may then run side by side.
  app.setPath('userData', options.dataFolder);
  if (!app.requestSingleInstanceLock()) {
    app.quit();
    return undefined;
  }
  app.commandLine.appendSwitch(STORE_SOON);
  app.on('browser-window-created', (_event, window) => {
    const bounds = window.getBounds();
    // On a work area 1920 wide that starts at 0, a window 800 wide at x 1800 moves to 1120.
    window.setBounds(inSight(bounds, electron.screen.getDisplayMatching(bounds).workArea));
  });
  watchFromOutside(app, options);
  return {
    // Started by a script's name, Electron would answer its own place and version.
    app: Object.assign(app, programPlaces(options.programFolder)),
    BrowserWindow,
    ...electronDevices(electron),
    media: electronMedia(electron),
    clipboard: { writeText: (text) => clipboard.writeText(text), readImage: () => readImage(electron) },
    powerSaveBlocker,
    powerMonitor,
    utilityProcess: electronWorkers(electron, options.programFolder),
    safeStorage: electron.safeStorage,
    nativeImage: electron.nativeImage,
    preload: join(options.programFolder, 'bridge', 'preload.cjs'),
    pageStorage: join(options.dataFolder, 'Local Storage', 'leveldb'),
    ipcMain: {
      handle: (channel, answer) => ipcMain.handle(channel, answer as Listener),
      on: (channel, listener) => ipcMain.on(channel, listener as Listener),
    },
    // Every window that comes back here was made by Electron; the rest of their shape is checked.
    dialog: dialog satisfies FreeDialogs as unknown as Dialogs,
    Menu: Menu satisfies MenuMaker as unknown as Shell['Menu'],
    // Being async turns a throw from `outsideAddress` into a rejected promise, like a failure of
    // the opening itself.
    openExternal: async (address) => shell.openExternal(outsideAddress(address)),
    async openPath(path) {
      // Electron does not reject here but resolves with the text of the error, which is empty on
      // success.
      const failure = await shell.openPath(path);
      if (failure) throw new Error(failure);
    },
    showItemInFolder: async (path) => shell.showItemInFolder(path),
    allowScreen: (page) => allowScreen(electron, page as Electron.WebContents),
    windows: () => BrowserWindow.getAllWindows(),
    drive: (window) => driveWindow(window as Electron.BrowserWindow),
    trashItem: (path) => shell.trashItem(path),
  };
}

/** Headless or driven by tests, as the other shell is. */
function watchFromOutside(app: Electron.App, { dataFolder, env }: ElectronOptions): void {
  if (env.VARNOLT_HEADLESS === '1') app.on('browser-window-created', (_event, window) => window.hide());
  if (env.VARNOLT_DEVTOOLS !== '1') return;
  // Port 0 lets the engine pick a free one, so the address is known only later and has to be
  // announced.
  app.commandLine.appendSwitch('remote-debugging-port', '0');
  for (const word of testSwitches(env)) {
    // Only the first equals sign divides: `--a=b=c` sets the switch `a` to `b=c`.
    const [name = '', ...value] = word.replace(/^--/, '').split('=');
    app.commandLine.appendSwitch(name, value.join('='));
  }
  const announce = async () => process.stdout.write(`devtools ${await devtoolsAddress(dataFolder)}\n`);
  // The first window alone is announced, and only after its page has loaded, so whoever reads the
  // line finds a page to drive.
  app.once('browser-window-created', (_event, window) =>
    window.webContents.once('did-finish-load', () => void announce()),
  );
}
