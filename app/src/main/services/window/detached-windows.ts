import type {
  Cancellable,
  ChannelRegistry,
  Dialogs,
  OpenRequest,
  Page,
  Window,
  WindowOptions,
} from '../../core/shell-types.ts';
import { windowGround } from '../../core/window-ground.ts';
import { webOpener } from './nav-guard.ts';

const DETACH_NAME_RE = /^vnt-media-\d{1,6}$/;
/** Below this width the Media window's sheet and its chat don't fit side by side. */
const DETACH_MIN = { minWidth: 820, minHeight: 420 };

export interface DetachShell {
  readonly ipcMain: ChannelRegistry;
  readonly dialog: Dialogs;
  readonly openExternal: (address: string) => Promise<unknown>;
}

const detachedPages = new Set<Page>();
const byName = new Map<string, Window>();
let mainWindow: Window | undefined;
/** The window that had focus last: while the workspace isn't in front, no window has it. */
let lastActive: Window | undefined;
let sheetsOnMain = 0;
let wired = false;

export const isDetachedWc = (page: Page): boolean => detachedPages.has(page);

export const detachedPage = (name: unknown): Page | undefined => byName.get(String(name))?.webContents;

export const isDetachRequest = (details: OpenRequest | null | undefined): boolean =>
  details?.url === 'about:blank' && DETACH_NAME_RE.test(details.frameName);

/** A detached window shows what the main page puts into it: no bridge, no system, no page of its own. */
export const detachWindowOptions = (): WindowOptions => ({
  ...DETACH_MIN,
  backgroundColor: windowGround(),
  titleBarStyle: 'hiddenInset',
  trafficLightPosition: { x: 14, y: 11 },
  webPreferences: { contextIsolation: true, nodeIntegration: false, sandbox: true, webSecurity: true },
});

/** Lets views of the main window live in windows of their own, which stay above it and close with it. */
export function installDetachedWindows(main: Window, shell: DetachShell): void {
  mainWindow = main;
  if (!wired) {
    wired = true;
    routeDialogs(shell.dialog);
    shell.ipcMain.on('detach:dock', (event, name: unknown) => {
      if (event.sender === mainWindow?.webContents) byName.get(String(name))?.minimize();
    });
  }
  main.on('focus', () => {
    lastActive = main;
  });
  main.on('closed', () => {
    for (const window of [...byName.values()]) if (!window.isDestroyed()) window.close();
  });
  main.webContents.on('did-create-window', (window, { frameName }) => {
    if (!DETACH_NAME_RE.test(frameName)) return window.destroy();
    lockDown(window.webContents, shell.openExternal);
    keepAbove(window, main);
    keepTrack(window, frameName, main);
  });
}

function keepTrack(window: Window, name: string, main: Window): void {
  const page = window.webContents;
  detachedPages.add(page);
  byName.set(name, window);
  window.on('focus', () => {
    lastActive = window;
  });
  window.on('restore', () => {
    if (!main.isDestroyed()) main.webContents.send('detach:restored', name);
  });
  window.on('closed', () => {
    detachedPages.delete(page);
    if (byName.get(name) === window) byName.delete(name);
  });
}

function lockDown(page: Page, openExternal: DetachShell['openExternal']): void {
  const sendOut = webOpener(openExternal);
  const stay = (event: Cancellable, address: string) => {
    event.preventDefault();
    sendOut(address);
  };
  page.setWindowOpenHandler(({ url }) => {
    sendOut(url);
    return { action: 'deny' };
  });
  page.on('will-navigate', stay);
  page.on('will-redirect', stay);
}

function keepAbove(window: Window, main: Window): void {
  const raise = () => {
    const shown = !window.isDestroyed() && window.isVisible() && !window.isMinimized();
    if (shown && sheetsOnMain === 0) window.moveTop();
  };
  main.on('focus', raise);
  window.on('closed', () => {
    if (!main.isDestroyed()) main.removeListener('focus', raise);
  });
}

type Show = (...args: unknown[]) => Promise<unknown>;

/** Brings a dialog of the main window to the detached window in which the person works. */
function routeDialogs(dialog: Dialogs): void {
  const shows = dialog as unknown as Record<string, Show>;
  for (const name of ['showSaveDialog', 'showOpenDialog', 'showMessageBox']) {
    const show = (shows[name] as Show).bind(dialog);
    shows[name] = async (...args) => {
      const [owner, ...rest] = args;
      if (!mainWindow || owner !== mainWindow) return show(...args);
      const target = lastActive?.isDestroyed() ? undefined : lastActive;
      if (target && isDetachedWc(target.webContents)) return show(target, ...rest);
      // Counted before the dialog opens: a focus that changes now must not cover it.
      sheetsOnMain += 1;
      try {
        if (byName.size > 0 && !mainWindow.isDestroyed()) mainWindow.moveTop();
        return await show(...args);
      } finally {
        sheetsOnMain -= 1;
      }
    };
  }
}
