// What the workspace asks of the desktop shell, in Electron's shape. The shell's folder provides it; services use these types.

export interface Cancellable {
  preventDefault(): void;
}

export interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface WindowOptions {
  title?: string;
  x?: number;
  y?: number;
  width?: number;
  height?: number;
  minWidth?: number;
  minHeight?: number;
  backgroundColor?: string;
  titleBarStyle?: 'default' | 'hidden' | 'hiddenInset';
  trafficLightPosition?: { x: number; y: number };
  webPreferences?: {
    /** The bridge script: `preload` of the shell, or none for a page without a bridge. */
    preload?: string;
    contextIsolation?: boolean;
    nodeIntegration?: boolean;
    sandbox?: boolean;
    webSecurity?: boolean;
  };
}

export interface OpenRequest {
  url: string;
  frameName: string;
}

export type OpenAnswer =
  { action: 'deny' } | { action: 'allow'; overrideBrowserWindowOptions?: WindowOptions };

export interface MenuRequest {
  x: number;
  y: number;
  selectionText: string;
  isEditable: boolean;
  /** As `isEditable` where the shell doesn't tell. */
  canPaste?: boolean;
}

export interface Page {
  readonly id: number;
  readonly session: { setSpellCheckerLanguages(languages: string[]): void };
  send(channel: string, ...args: unknown[]): void;
  isDestroyed(): boolean;
  getURL(): string;
  reload(): void;
  /** With false, timers and animation frames keep their pace in a minimised window. */
  setBackgroundThrottling(allowed: boolean): void;
  printToPDF(options: { printBackground?: boolean; preferCSSPageSize?: boolean }): Promise<Buffer>;
  setWindowOpenHandler(handler: (details: OpenRequest) => OpenAnswer): void;
  on(event: 'will-navigate', listener: (event: Cancellable, url: string) => void): unknown;
  on(event: 'will-redirect', listener: (event: Cancellable, url: string) => void): unknown;
  on(event: 'did-create-window', listener: (window: Window, details: OpenRequest) => void): unknown;
  on(
    event: 'did-start-navigation',
    listener: (details: { url: string; isSameDocument: boolean; isMainFrame: boolean }) => void,
  ): unknown;
  on(event: 'did-finish-load', listener: () => void): unknown;
  on(
    event: 'did-fail-load',
    listener: (
      event: Cancellable,
      code: number,
      description: string,
      url: string,
      isMainFrame: boolean,
    ) => void,
  ): unknown;
  on(
    event: 'render-process-gone',
    listener: (event: Cancellable, details: { reason: string }) => void,
  ): unknown;
  on(event: 'context-menu', listener: (event: Cancellable, params: MenuRequest) => void): unknown;
}

export interface Window {
  readonly id: number;
  readonly webContents: Page;
  loadFile(path: string): Promise<void>;
  close(): void;
  /** Ends the window without asking anyone. */
  destroy(): void;
  isDestroyed(): boolean;
  focus(): void;
  isFocused(): boolean;
  /** Raises the window without giving it the focus. */
  moveTop(): void;
  minimize(): void;
  restore(): void;
  isMinimized(): boolean;
  isVisible(): boolean;
  /** Where it stands on the screen, and how large it is. */
  getNormalBounds(): Rectangle | Promise<Rectangle>;
  on(event: 'close', listener: (event: Cancellable) => void): unknown;
  on(event: 'closed', listener: () => void): unknown;
  on(event: 'focus', listener: () => void): unknown;
  on(event: 'blur', listener: () => void): unknown;
  on(event: 'minimize', listener: () => void): unknown;
  on(event: 'restore', listener: () => void): unknown;
  removeListener(event: 'focus', listener: () => void): unknown;
}

/** A page, as far as most services need one: somebody to tell. */
export type PageHandle = Pick<Page, 'send' | 'isDestroyed'>;

/** A window whose page is told something. */
export interface WindowHandle extends Pick<Window, 'isDestroyed'> {
  readonly webContents: Pick<Page, 'send'>;
}

export interface MessageBoxOptions {
  type?: 'none' | 'info' | 'error' | 'question' | 'warning';
  title?: string;
  message: string;
  detail?: string;
  buttons?: string[];
  defaultId?: number;
  /** The answer of Escape and of closing the dialog. */
  cancelId?: number;
}

interface FileFilter {
  name: string;
  extensions: string[];
}

export interface SaveDialogOptions {
  title?: string;
  defaultPath?: string;
  filters?: FileFilter[];
}

export interface OpenDialogOptions extends SaveDialogOptions {
  properties?: ('openFile' | 'openDirectory' | 'multiSelections' | 'createDirectory' | 'showHiddenFiles')[];
}

/** Each dialog belongs to the window given first, or to none. */
export interface Dialogs {
  showMessageBox(window: Window, options: MessageBoxOptions): Promise<{ response: number }>;
  showMessageBox(options: MessageBoxOptions): Promise<{ response: number }>;
  showOpenDialog(
    window: Window,
    options: OpenDialogOptions,
  ): Promise<{ canceled: boolean; filePaths: string[] }>;
  showOpenDialog(options: OpenDialogOptions): Promise<{ canceled: boolean; filePaths: string[] }>;
  showSaveDialog(
    window: Window,
    options: SaveDialogOptions,
  ): Promise<{ canceled: boolean; filePath: string }>;
  showSaveDialog(options: SaveDialogOptions): Promise<{ canceled: boolean; filePath: string }>;
  showErrorBox(title: string, content: string): void;
}

export type MenuRole =
  | 'about'
  | 'services'
  | 'hide'
  | 'hideOthers'
  | 'unhide'
  | 'quit'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'pasteAndMatchStyle'
  | 'delete'
  | 'selectAll'
  | 'reload'
  | 'forceReload'
  | 'toggleDevTools'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'
  | 'minimize'
  | 'zoom'
  | 'front'
  | 'close';

export interface MenuEntry {
  type?: 'normal' | 'separator' | 'submenu';
  label?: string;
  enabled?: boolean;
  role?: MenuRole;
  submenu?: MenuEntry[];
  click?: () => void;
}

/** A call from a page. An immediate channel answers through `returnValue`. */
export interface PageCall {
  readonly sender: Page;
  returnValue?: unknown;
}

export interface ChannelRegistry {
  handle(channel: string, answer: (event: PageCall, ...args: never[]) => unknown): void;
  on(channel: string, listener: (event: PageCall, ...args: never[]) => void): unknown;
}
