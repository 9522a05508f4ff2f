import type { Devices, MediaAddresses, WindowDriver } from '../core/device-types.ts';
import type { ImageFacility } from '../core/img.ts';
import type {
  Cancellable,
  ChannelRegistry,
  Dialogs,
  MenuEntry,
  Page,
  Window,
  WindowOptions,
} from '../core/shell-types.ts';
import type { Workers } from '../core/workers.ts';

/** The running program: its events, its places and its end. */
interface Application {
  /** Switches of the browser engine, chosen before the shell is ready. */
  readonly commandLine: { appendSwitch(name: string, value?: string): void };
  /** These three on macOS. */
  readonly dock?: { setIcon(path: string): void } | undefined;
  show?(): void;
  focus?(options: { steal: boolean }): void;
  readonly isPackaged: boolean;
  /** Windows and menus may be made from then on. Electron gets there only after the program's first module has run. */
  whenReady(): Promise<void>;
  /** As "ru-RU", the dearest first. */
  getPreferredSystemLanguages(): string[];
  getVersion(): string;
  /** The folder that holds `data/`. */
  getAppPath(): string;
  getPath(name: 'home' | 'desktop' | 'documents' | 'downloads'): string;
  getLoginItemSettings(): { openAtLogin: boolean };
  setLoginItemSettings(settings: { openAtLogin: boolean }): void;
  /** Takes the links of a scheme from any other copy: ask when a sign-in begins, not at every start. */
  setAsDefaultProtocolClient(scheme: string): boolean;
  /** Asks `before-quit`; a listener that refuses calls `exit` itself when it has finished. */
  quit(): void;
  /** Closes every window without asking, then ends the process. */
  exit(code?: number): unknown;
  /** Starts the workspace again after its end. */
  relaunch(): void;
  on(event: 'before-quit', listener: (event: Cancellable) => void): unknown;
  on(event: 'window-all-closed', listener: () => void): unknown;
  on(event: 'second-instance', listener: () => void): unknown;
  /** A `varnolt:` link. Any program of this machine can send one. */
  on(event: 'open-url', listener: (event: Cancellable, url: string) => void): unknown;
  on(event: 'activate', listener: () => void): unknown;
}

/** The whole desktop shell. Whoever uses it can't tell which one it is. */
export interface Shell extends Devices {
  readonly app: Application;
  readonly ipcMain: ChannelRegistry;
  readonly BrowserWindow: new (options?: WindowOptions) => Window;
  readonly Menu: {
    buildFromTemplate(entries: MenuEntry[]): { popup(options: { window: Window }): void };
    setApplicationMenu(menu: never): void;
  };
  readonly dialog: Dialogs;
  readonly utilityProcess: Workers;
  /** The bridge script for the main window. */
  readonly preload: string;
  /** The folder in which the browser writes down what pages store. */
  readonly pageStorage: string;
  readonly media: MediaAddresses;
  readonly clipboard: {
    writeText(text: string): unknown;
    /** As PNG; nothing when the clipboard holds no picture. */
    readImage(): Promise<Buffer | undefined>;
  };
  readonly powerSaveBlocker: {
    start(type: 'prevent-app-suspension'): number;
    stop(id: number): unknown;
    isStarted(id: number): boolean;
  };
  readonly powerMonitor: { on(event: 'resume', listener: () => void): unknown };
  /** Reads what earlier builds stored through the system's keychain. */
  readonly safeStorage?: { decryptString(blob: Buffer): string };
  readonly nativeImage?: ImageFacility;
  openExternal(address: string): Promise<void>;
  /** Opens a file or folder with the system's program for it. That may run it: the caller decides what is safe. */
  openPath(path: string): Promise<void>;
  showItemInFolder(path: string): Promise<void>;
  /** Lets this page, and no other, ask to record the screen. */
  allowScreen(page: Page): void;
  /** The workspace's open windows, the detached ones too; never a dialog of the shell. */
  windows(): Window[];
  drive(window: Window): WindowDriver;
  trashItem(path: string): Promise<void>;
}
