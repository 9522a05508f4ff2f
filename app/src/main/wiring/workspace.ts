import { isSilent } from '../core/safe/index.ts';
import type { Registry } from '../core/serve.ts';
import type { PageCall, Window } from '../core/shell-types.ts';
import type { OpenRoot } from '../services/files/index.ts';
import { createSenderCheck } from '../services/window/main-window.ts';
import type { Shell } from '../shell/index.ts';

/** What every area may ask of the running workspace, always as it is now. */
export interface Workspace {
  readonly shell: Shell;
  /** Answers the workspace's own page only. */
  readonly registry: Registry<PageCall>;
  getMainWindow(): Window | undefined;
  setMainWindow(window: Window | undefined): void;
  /** An event for the main window's page; without one it is dropped. */
  tellPage(channel: string, ...payload: [unknown?]): void;
  /** Runs whenever the main window's page has loaded: what it was told before is gone. */
  onPageLoaded(listener: () => void): void;
  /** Asks no disk, and leaves out those whose disk doesn't answer. */
  getEnabledRoots(): readonly string[];
  /** All open projects, also those that `getEnabledRoots` leaves out. */
  getOpenRoots(): readonly OpenRoot[];
  setOpenRoots(roots: readonly OpenRoot[]): void;
  tellRoots(): void;
  /** Runs after every change of the enabled projects, as soon as their disks have answered. */
  onRootsChanged(listener: (roots: readonly string[]) => void): void;
  isQuitting(): boolean;
  beginQuit(): void;
}

export function createWorkspace(shell: Shell): Workspace {
  let mainWindow: Window | undefined;
  let openRoots: readonly OpenRoot[] = [];
  let quitting = false;
  const rootListeners: ((roots: readonly string[]) => void)[] = [];
  const loadListeners: (() => void)[] = [];
  const getEnabledRoots = () => openRoots.map(({ root }) => root).filter((root) => !isSilent(root));
  return {
    shell,
    registry: {
      handle: (channel, answer) => shell.ipcMain.handle(channel, answer),
      on: (channel, listen) => shell.ipcMain.on(channel, listen),
      validateSender: createSenderCheck(() => mainWindow),
    },
    getMainWindow: () => mainWindow,
    setMainWindow(window) {
      mainWindow = window;
      for (const listener of loadListeners) window?.webContents.on('did-finish-load', listener);
    },
    tellPage: (channel, ...payload) => mainWindow?.webContents.send(channel, ...payload),
    onPageLoaded: (listener) => void loadListeners.push(listener),
    getEnabledRoots,
    getOpenRoots: () => openRoots,
    setOpenRoots(roots) {
      openRoots = roots;
    },
    tellRoots() {
      for (const listener of rootListeners) listener(getEnabledRoots());
    },
    onRootsChanged: (listener) => void rootListeners.push(listener),
    isQuitting: () => quitting,
    beginQuit() {
      quitting = true;
    },
  };
}
