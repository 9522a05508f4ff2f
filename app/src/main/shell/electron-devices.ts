/*
 * Gives the main process its devices through Electron: a media scheme for players, access to
 * camera, microphone and screen, the clipboard's picture, and control of a window. Electron is
 * imported as a type only and its module or objects come in as arguments, so loading this code
 * does not load Electron. The media scheme takes two steps: its privileges are registered at once,
 * its answers only when the app is ready. Input reaches a window through its web contents, while
 * questions about the page run in a separate script world.
 */
import type * as Electron from 'electron';
import type { DeviceKind, Devices, MediaAddresses, MediaAnswer, WindowDriver } from '../core/device-types.ts';
import { characterAfter, insideExpression } from './driving.ts';

const SCHEME = 'vntmedia';
const MEDIA = `${SCHEME}://v/`;

/** To be called before Electron is ready: later a scheme gets no privileges, and a player asks for no ranges. */
export function electronMedia({ app, protocol }: typeof Electron): MediaAddresses {
  const privileges = { standard: true, secure: true, stream: true, corsEnabled: true, supportFetchAPI: true };
  protocol.registerSchemesAsPrivileged([{ scheme: SCHEME, privileges }]);
  const listen = (answer: MediaAnswer) =>
    protocol.handle(SCHEME, ({ url, headers }) =>
      answer(url.slice(MEDIA.length).split(/[/?#]/)[0] ?? '', headers.get('range') ?? undefined),
    );
  return {
    handle: (answer) => void app.whenReady().then(() => listen(answer)),
    address: (key) => MEDIA + key,
  };
}

const PRIVACY_SETTINGS = 'x-apple.systempreferences:com.apple.preference.security?';
const PANES: Readonly<Record<DeviceKind, string>> = {
  screen: 'Privacy_ScreenCapture',
  microphone: 'Privacy_Microphone',
  camera: 'Privacy_Camera',
};

export function electronDevices({ shell, systemPreferences }: typeof Electron): Devices {
  const statusOf = (kind: DeviceKind) => {
    try {
      // Off macOS everything counts as granted, so there `mediaAccess` asks nobody and
      // `openPrivacy` opens nothing.
      return process.platform === 'darwin' ? systemPreferences.getMediaAccessStatus(kind) : 'granted';
    } catch {
      // Passes as granted in `mediaAccess`, yet still lets `openPrivacy` open the settings.
      return 'unknown';
    }
  };
  return {
    async mediaAccess(kind) {
      const status = statusOf(kind);
      if (status === 'denied' || status === 'restricted') return 'denied';
      // When the question itself fails, opening the device tells the truth.
      const allowed =
        status !== 'not-determined' || (await systemPreferences.askForMediaAccess(kind).catch(() => true));
      return allowed ? 'granted' : 'denied';
    },
    async openPrivacy(kind) {
      if (statusOf(kind) === 'granted') return false;
      // True tells that access was not granted, even when the settings failed to open.
      await shell.openExternal(PRIVACY_SETTINGS + PANES[kind]).catch(() => undefined);
      return true;
    },
  };
}

/** The system's picker where there is one, else the first screen; for this page's own frame alone. */
export function allowScreen({ desktopCapturer }: typeof Electron, page: Electron.WebContents): void {
  page.session.setDisplayMediaRequestHandler(
    async ({ frame }, answer) => {
      if (page.isDestroyed() || frame !== page.mainFrame) return answer(null);
      // A failed listing counts as no screen, and the request is refused.
      const [video] = await desktopCapturer.getSources({ types: ['screen'] }).catch(() => []);
      answer(video ? { video } : null);
    },
    { useSystemPicker: true },
  );
}

export async function readImage({ clipboard }: typeof Electron): Promise<Buffer | undefined> {
  const item = (await clipboard.read()).find(({ types }) => types.includes('image/png'));
  return item && Buffer.from(await (await item.getType('image/png')).arrayBuffer());
}

/** Any number but those of the page's world and the bridge's. */
const OWN_WORLD = 1_001;

export function driveWindow(window: Electron.BrowserWindow): WindowDriver {
  const page = window.webContents;
  return {
    async size() {
      const { width, height } = window.getContentBounds();
      return { width, height };
    },
    async capture({ maxWidth, quality }) {
      const full = window.isMinimized() ? undefined : await page.capturePage();
      if (!full || full.isEmpty()) return undefined;
      const image =
        full.getSize().width > maxWidth ? full.resize({ width: maxWidth, quality: 'good' }) : full;
      const size = image.getSize();
      // The scale leads from picture pixels back to window points, so it needs the width after
      // shrinking: a window 1200 wide, pictured at 2400 and shrunk to 800, has scale 1.5, and x
      // 400 in the picture is 600 in the window.
      return { jpeg: image.toJPEG(quality), ...size, scale: window.getContentBounds().width / size.width };
    },
    async sendInputEvent(event) {
      if (!('keyCode' in event))
        return page.sendInputEvent(event.type === 'mouseWheel' ? { ...event, canScroll: true } : event);
      // Keys go to what has the focus, so the page must take it before the press and its
      // character.
      page.focus();
      page.sendInputEvent(event);
      const keyCode = characterAfter(event);
      if (keyCode) page.sendInputEvent({ ...event, type: 'char', keyCode });
    },
    insertText(text) {
      page.focus();
      return page.insertText(text);
    },
    async edit(command) {
      page.focus();
      page[command]();
    },
    isInside: (selector, point) =>
      page.executeJavaScriptInIsolatedWorld(OWN_WORLD, [{ code: insideExpression(selector, point) }]),
  };
}
