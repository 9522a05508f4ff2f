import { join } from 'node:path';
import { bridge } from '../../../shared/channels/index.ts';
import type { WindowOptions } from '../../core/shell-types.ts';
import { Channels } from '../channels.ts';
import { App } from './app.ts';
import { devtoolsAddress, startBrowser } from './browser.ts';
import { receiveCall } from './calls.ts';
import { Contents } from './contents.ts';
import { Host } from './host.ts';
import { createInjection } from './injection.ts';
import { createOrigin } from './origin.ts';
import { openExternal } from './system.ts';
import { ChromiumWindow } from './window.ts';

export interface ChromiumOptions {
  dataFolder: string;
  /** The built page and bridge: `renderer/` and `bridge/`. */
  programFolder: string;
  env: NodeJS.ProcessEnv;
}

export function createChromiumShell({ dataFolder, programFolder, env }: ChromiumOptions) {
  const profile = join(dataFolder, 'browser');
  const devtools = env.VARNOLT_DEVTOOLS === '1';
  const headless = env.VARNOLT_HEADLESS === '1';
  const channels = new Channels();
  const origin = createOrigin(join(programFolder, 'renderer'), (html) => html);
  const windows = new Set<ChromiumWindow>();
  let lastId = 0;

  const newContents = () =>
    new Contents(++lastId, {
      fileAddress: origin.fileAddress,
      receive(page, message) {
        if (message.kind === 'invoke' || message.kind === 'send') void receiveCall(channels, page, message);
        else page.emit('window-state', message.kind);
      },
    });

  const keep = (window: ChromiumWindow): ChromiumWindow => {
    windows.add(window);
    window.on('closed', () => {
      windows.delete(window);
      if (windows.size === 0) app.emit('window-all-closed');
    });
    return window;
  };

  const host = new Host({
    launch: () => startBrowser({ profile, headless, devtools }),
    origin,
    injection: createInjection(join(programFolder, 'bridge'), bridge),
    channels,
    adopt(opener, request, target) {
      const contents = newContents();
      const connected = host.connect(contents, target, false).then(() => target);
      opener.emit(
        'did-create-window',
        keep(new ChromiumWindow(contents, host, origin, connected, {})),
        request,
      );
    },
  });
  const app = new App({ windows, quit: () => host.quit() });
  host.warmUp();

  /** In Electron's shape, so that callers write `new shell.BrowserWindow(options)` for either shell. */
  class BrowserWindow extends ChromiumWindow {
    constructor(options: WindowOptions = {}) {
      const contents = newContents();
      const page = host.openPage(contents, options.webPreferences?.preload !== undefined);
      super(contents, host, origin, page, options);
      keep(this);
      if (devtools) contents.once('did-finish-load', () => void announce());
    }
  }

  let announced = false;
  async function announce(): Promise<void> {
    if (announced) return;
    announced = true;
    process.stdout.write(`devtools ${await devtoolsAddress(profile)}\n`);
  }

  return { app, ipcMain: channels, BrowserWindow, preload: 'bridge', openExternal };
}
