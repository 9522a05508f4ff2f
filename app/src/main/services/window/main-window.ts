import type {
  MessageBoxOptions,
  Page,
  PageCall,
  Rectangle,
  Window,
  WindowOptions,
} from '../../core/shell-types.ts';
import { windowGround } from '../../core/window-ground.ts';
import { installContextMenu, type MenuMaker } from './context-menu.ts';
import {
  type DetachShell,
  detachWindowOptions,
  installDetachedWindows,
  isDetachRequest,
} from './detached-windows.ts';
import { isSameFileNav, webOpener } from './nav-guard.ts';
import { installCloseGuard, installCrashGuard } from './window-guards.ts';
import { type WindowEngine, windowTurns } from './window-turns.ts';

const SIZE = { width: 1440, height: 900, minWidth: 820, minHeight: 420 };

interface MainWindowDeps {
  readonly shell: DetachShell & {
    readonly BrowserWindow: new (options: WindowOptions) => Window;
    /** The bridge script. */
    readonly preload: string;
    readonly Menu: MenuMaker;
  };
  readonly indexPath: string;
  /** Where it stood before. */
  readonly place?: Partial<Rectangle>;
  readonly isQuitting: () => boolean;
  /** Whose turns the window's close and crash concern. */
  readonly engines: readonly WindowEngine<Page>[];
  /** Whether a studio works whose file would be lost with the window. */
  readonly isMaking?: () => boolean;
  readonly hasLooseWords?: () => boolean;
}

/** Opens the workspace's one window with a bridge, held on its own page and guarded while an agent works. */
export function createMainWindow(deps: MainWindowDeps): Window {
  const { shell, indexPath, isQuitting, engines, isMaking, hasLooseWords } = deps;
  const window = new shell.BrowserWindow({
    ...SIZE,
    ...deps.place,
    title: 'VARNOLT',
    backgroundColor: windowGround(),
    titleBarStyle: 'hiddenInset',
    webPreferences: { preload: shell.preload, contextIsolation: true, nodeIntegration: false, sandbox: true },
  });
  const page = window.webContents;
  const sendOut = webOpener(shell.openExternal);
  holdOnPage(page, indexPath, sendOut);
  page.setWindowOpenHandler((details) => {
    if (isDetachRequest(details)) {
      return { action: 'allow', overrideBrowserWindowOptions: detachWindowOptions() };
    }
    sendOut(details.url);
    return { action: 'deny' };
  });
  installDetachedWindows(window, shell);

  const { windowBusy, stopWindowTurns } = windowTurns(engines, page);
  const showDialog = (owner: Window, options: MessageBoxOptions) =>
    shell.dialog.showMessageBox(owner, options);
  const guards = {
    ...{ isQuitting, isBusy: windowBusy, isMaking, hasLooseWords },
    ...{ stopAll: stopWindowTurns, showDialog },
  };
  installCloseGuard(window, guards);
  installCrashGuard(window, { stopAll: stopWindowTurns, showDialog });
  installContextMenu(window, shell.Menu);
  return window;
}

/** The page stays; a link to the web opens in the person's browser. */
function holdOnPage(page: Page, indexPath: string, sendOut: (address: string) => void): void {
  const refuseForeign = (event: { preventDefault(): void }, address: string) => {
    if (isSameFileNav(address, indexPath)) return;
    event.preventDefault();
    sendOut(address);
  };
  page.on('will-navigate', refuseForeign);
  page.on('will-redirect', refuseForeign);
}

/** Hears of every load of the workspace's page. Of a foreign one, too, the shell tells the start before it is refused. */
export function onPageLoad(page: Page, indexPath: string, listener: () => void): void {
  page.on('did-start-navigation', ({ url, isMainFrame, isSameDocument }) => {
    if (isMainFrame && !isSameDocument && isSameFileNav(url, indexPath)) listener();
  });
}

/** True only for a call from the page of the window that `getMainWindow` answers. */
export const createSenderCheck =
  (getMainWindow: () => Window | undefined) =>
  (event: PageCall): boolean => {
    const window = getMainWindow();
    return window !== undefined && !window.isDestroyed() && event.sender === window.webContents;
  };
