/*
 * Puts together the Chromium shell that the rest of the main process uses in Electron's shape. A
 * browser that is already starting is handed to one `Host`, which gives pages to windows, while
 * channels, page files, media and the injected bridge are made once and shared by all of them.
 * Each window gets a `Contents` first, the host connects that to a page, and the window is built
 * around it. Windows that go through `keep` are counted, and when the last of them closes the app
 * is told.
 */
import { join } from 'node:path';
import { bridge } from '../../../shared/channels/index.ts';
import { messageOf } from '../../../shared/errors.ts';
import { attempt } from '../../core/attempt.ts';
import { warn } from '../../core/log.ts';
import type { Window, WindowOptions } from '../../core/shell-types.ts';
import { lastTheme } from '../../core/window-ground.ts';
import { Channels } from '../channels.ts';
import { openExternal, openPath, showItemInFolder } from '../linux/open-external.ts';
import { createPowerMonitor, createPowerSaveBlocker } from '../linux/power.ts';
import { hasScreen } from '../linux/screen.ts';
import { trashItem } from '../linux/trash.ts';
import { ICON_PIXELS, keepWindowIcons } from '../linux/window-icon.ts';
import { programPlaces } from '../program.ts';
import { BrowserEnded, NoScreen, tellStartFailure } from '../start-failure.ts';
import { nodeWorkers } from '../workers.ts';
import { App } from './app.ts';
import { BigLines } from './big-lines.ts';
import { type Browser, devtoolsAddress } from './browser.ts';
import { answerNow, receiveCall } from './calls.ts';
import { createClipboard } from './clipboard.ts';
import { Contents } from './contents.ts';
import { createDialogs } from './dialogs.ts';
import { driveWindow } from './driver.ts';
import { Host } from './host.ts';
import { createInjection } from './injection.ts';
import { createMedia } from './media.ts';
import { Menu } from './menu.ts';
import { createOrigin } from './origin.ts';
import { ChromiumWindow } from './window.ts';

export interface ChromiumOptions {
  dataFolder: string;
  /** The built page and bridge: `renderer/` and `bridge/`. */
  programFolder: string;
  env: NodeJS.ProcessEnv;
  /** Called last, when no window is left. */
  endProcess(code: number): void;
}

/** What was done before this module was read. */
interface Begun {
  profile: string;
  devtools: boolean;
  headless: boolean;
  /** Already starting. */
  browser: Browser;
  /**
   * Starts a further browser when the one in `browser` has ended and a page is needed again.
   */
  launch(): Browser;
  chooseSpelling(languages: readonly string[]): void;
  releaseFolder(): void;
}

export type ChromiumShell = Awaited<ReturnType<typeof createChromiumShell>>;

export async function createChromiumShell(options: ChromiumOptions & Begun) {
  const { programFolder, env, profile, devtools, headless } = options;
  const channels = new Channels();
  // Opened before all else, because its address goes into both the page's policy and the injected
  // scripts.
  const lines = await BigLines.open();
  // The page's own policy lets it reach no other address of this machine.
  const openRoad = (html: string) =>
    html.replace("connect-src 'self'", `connect-src 'self' ${lines.address}`);
  // The page's own script comes late: until then a light workspace would be dark.
  const inTheme = (html: string) => html.replace('<html', `<html data-theme="${lastTheme()}"`);
  const icon = join(programPlaces(programFolder).getAppPath(), 'assets', 'icon', 'icon.png');
  const origin = createOrigin(join(programFolder, 'renderer'), icon, (html) => inTheme(openRoad(html)));
  const injection = createInjection(join(programFolder, 'bridge'), bridge, lines.address);
  const media = createMedia();
  const windows = new Set<ChromiumWindow>();
  let lastId = 0;

  const newContents = () =>
    new Contents(++lastId, {
      lines,
      chooseSpelling: options.chooseSpelling,
      fileAddress: origin.fileAddress,
      // Fetches the immediate answers anew for the coming page, so that it doesn't start with
      // those of the page before.
      prepare: (page, target) => injection.refresh(target, (channel) => answerNow(channels, page, channel)),
      call: (page, message) => void receiveCall(channels, page, message),
    }).on('alive', giveIcons);

  /** Begun by the first page that has loaded: it draws the icon. */
  let icons: ReturnType<typeof keepWindowIcons> | undefined;
  const giveIcons = () =>
    void icons?.then((give) => give?.()).catch((error) => warn('[icon]', messageOf(error)));
  // Draws the pixels once for all windows: later calls find `icons` set and only hand the icons
  // out again. If the drawing fails, `icons` is emptied, so the next page that finishes loading
  // tries again.
  const drawIcon = (contents: Contents) => {
    icons ??= contents.evaluate(ICON_PIXELS).then(
      (pixels) => keepWindowIcons(env, pixels as number[]),
      // The page went away meanwhile: the next one draws it.
      () => (icons = undefined),
    );
    giveIcons();
  };

  // Counts a window until it closes. The boxes that dialogs open don't pass through here, so
  // closing one never emits `window-all-closed`.
  const keep = (window: ChromiumWindow): ChromiumWindow => {
    windows.add(window);
    window.on('closed', () => {
      windows.delete(window);
      if (windows.size === 0) app.emit('window-all-closed');
    });
    return window;
  };

  // The callbacks name `app`, which is declared further down, so none of them may run before that.
  // The host gets its browser only after `app` exists.
  const host = new Host({
    launch: options.launch,
    // The host waits for this before it ends the lost pages, so the failure is already marked and
    // told by then. A headless run skips the look for a screen, since having none explains nothing
    // there.
    async gaveUp() {
      app.hasFailed = true;
      tellStartFailure(headless || (await hasScreen(env)) ? new BrowserEnded() : new NoScreen(), env);
    },
    origin,
    media,
    injection,
    // The page exists already, opened by another page, so it is connected instead of opened, and
    // without the bridge. The opener hears of its window only once that is counted.
    adopt(opener, request, target, options) {
      const contents = newContents();
      host.connect(contents, target, false);
      opener.emit('did-create-window', keep(new ChromiumWindow(contents, host, origin, options)), request);
    },
  });
  const app = new App({ ...options, quit: () => host.quit() });
  const dialog = createDialogs({
    env,
    openBox() {
      const contents = newContents();
      host.openPage(contents, false);
      return new ChromiumWindow(contents, host, origin, {});
    },
  });
  // The first page of this browser waits for the first window. Without this step the host would
  // launch a second browser for it.
  host.take(options.browser);
  if (!headless) attempt('[icon]', () => app.setIcon(icon));

  /** In Electron's shape, so that callers write `new shell.BrowserWindow(options)` for either shell. */
  class BrowserWindow extends ChromiumWindow {
    /**
     * The page is requested before `super`, which needs the contents; `this` can't be used until
     * then. Only the presence of `preload` counts, not its value: any path gives the page the
     * bridge, and none leaves it bare.
     */
    constructor(options: WindowOptions = {}) {
      const contents = newContents();
      host.openPage(contents, options.webPreferences?.preload !== undefined);
      super(contents, host, origin, options);
      keep(this);
      if (!headless) contents.on('did-finish-load', () => drawIcon(contents));
      if (devtools) contents.once('did-finish-load', () => void announce());
    }
  }

  let announced = false;
  async function announce(): Promise<void> {
    // Set before the wait for the address, so a second window that loads meanwhile prints nothing.
    if (announced) return;
    announced = true;
    process.stdout.write(`channels ${channels.names().join(' ')}\n`);
    process.stdout.write(`devtools ${await devtoolsAddress(profile)}\n`);
  }

  return {
    app,
    ipcMain: channels,
    BrowserWindow,
    Menu,
    dialog,
    utilityProcess: nodeWorkers(programFolder),
    preload: 'bridge',
    pageStorage: join(profile, 'Default', 'Local Storage', 'leveldb'),
    openExternal,
    openPath,
    showItemInFolder,
    clipboard: createClipboard(() => [...windows]),
    media: media.addresses,
    // A fresh array each time, so a caller can close windows while going through it.
    windows: () => [...windows],
    drive: (window: Window) => driveWindow(window as ChromiumWindow),
    // The browser shows a picker of its own, and this system guards no device.
    allowScreen: (): void => undefined,
    mediaAccess: async () => 'granted' as const,
    openPrivacy: async () => false,
    trashItem,
    powerSaveBlocker: createPowerSaveBlocker(),
    powerMonitor: createPowerMonitor(),
  };
}
