import type { Page, PageCall, Window, WindowOptions } from '../../core/shell-types.ts';
import { isSameFileNav } from './nav-guard.ts';

const SIZE = { width: 1440, height: 900, minWidth: 820, minHeight: 420 };
/** The page's own ground in its dark look. */
export const DARK_GROUND = '#0e0f11';

export interface MainWindowDeps {
  BrowserWindow: new (options: WindowOptions) => Window;
  /** The bridge script. */
  preload: string;
  indexPath: string;
  openExternal(address: string): Promise<unknown>;
}

export const isWebAddress = (address: string): boolean => /^https?:/i.test(address);

/** Opens the workspace's one window with a bridge, held on its own page. */
export function createMainWindow({
  BrowserWindow,
  preload,
  indexPath,
  openExternal,
}: MainWindowDeps): Window {
  const window = new BrowserWindow({
    ...SIZE,
    title: 'VARNOLT',
    backgroundColor: DARK_GROUND,
    titleBarStyle: 'hiddenInset',
    webPreferences: { preload, contextIsolation: true, nodeIntegration: false, sandbox: true },
  });
  const page = window.webContents;
  holdOnPage(page, indexPath);
  page.setWindowOpenHandler(({ url }) => {
    if (isWebAddress(url)) void openExternal(url).catch(() => undefined);
    return { action: 'deny' };
  });
  return window;
}

function holdOnPage(page: Page, indexPath: string): void {
  const refuseForeign = (event: { preventDefault(): void }, address: string) => {
    if (!isSameFileNav(address, indexPath)) event.preventDefault();
  };
  page.on('will-navigate', refuseForeign);
  page.on('will-redirect', refuseForeign);
}

/** True only for a call from the page of the window that `getMainWindow` answers. */
export const createSenderCheck =
  (getMainWindow: () => Window | undefined) =>
  (event: PageCall): boolean => {
    const window = getMainWindow();
    return window !== undefined && !window.isDestroyed() && event.sender === window.webContents;
  };
