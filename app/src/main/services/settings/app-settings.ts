/*
 * Registers the window's requests about version, autostart, cache size, cache clearing and phone
 * reminders, and sends the news of an update the other way. A request passes through `serve` to a
 * handler, whose work runs inside `answer`, so that failures come back as `ok: false`. The shell's
 * abilities come in through `deps`, while caches and reminders are handled by the neighbouring
 * modules.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { settingsBridge, type VersionAnswer } from '../../../shared/channels/settings.ts';
import { whyNotSaved } from '../../core/not-saved.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { userDataDir } from '../../core/user-data.ts';
import { write as writeReminders } from './schedule-phone.ts';
import { cacheSize, clearCaches } from './shell-caches.ts';

interface AppSettingsDeps {
  readonly app: {
    readonly isPackaged: boolean;
    getVersion(): string;
    getAppPath(): string;
    getLoginItemSettings(): { openAtLogin: boolean };
    setLoginItemSettings(settings: { openAtLogin: boolean }): void;
  };
  /**
   * Without it, `clearCaches` throws before touching a folder, and the window gets an error
   * record.
   */
  readonly trashItem?: (path: string) => Promise<unknown>;
  /** Where the bot bridge listens. */
  readonly botSocketPath: () => string;
}

export function register<Event>(registry: Registry<Event>, deps: AppSettingsDeps): void {
  const { app } = deps;

  /** Every answer is a record: no exception reaches the window. */
  async function answer<T>(work: () => T | Promise<T>): Promise<T | { ok: false; error: string }> {
    try {
      // The `await` matters: a promise returned bare would reject outside this `try`, and the
      // error would escape the record.
      return await work();
    } catch (error) {
      return { ok: false, error: whyNotSaved(error) };
    }
  }

  const autostart = () => ({ ok: true, on: app.getLoginItemSettings().openAtLogin }) as const;

  serve(registry, settingsBridge, {
    appGetVersion: () =>
      answer(() => ({
        ok: true,
        version: app.getVersion(),
        // A file left from an older build says nothing about code that runs from its sources.
        ...(app.isPackaged && buildPassport(app.getAppPath())),
      })),
    appAutostartGet: () => answer(autostart),
    appAutostartSet: (_event, on) =>
      answer(() => {
        app.setLoginItemSettings({ openAtLogin: Boolean(on) });
        // Read back after setting, because the system may refuse the change without an error.
        return autostart();
      }),
    diskUsage: () => answer(async () => ({ ok: true, bytes: await cacheSize(userDataDir()) })),
    clearCache: () =>
      answer(async () => ({ ok: true, ...(await clearCaches(userDataDir(), deps.trashItem)) })),
    schedulePhone: (_event, reminders) => answer(() => writeReminders(deps.botSocketPath(), reminders)),
  });
}

export interface UpdateWindow {
  isDestroyed(): boolean;
  readonly webContents?: { send(channel: string, payload: unknown): void } | null;
}

/** Tells the window that a newer version exists. Whether it was told. */
export function notifyUpdateAvailable(window: UpdateWindow | null | undefined, version: unknown): boolean {
  const text = String(version ?? '').trim();
  // A destroyed window must be ruled out before `webContents` is touched, since Electron objects
  // can throw once destroyed.
  if (text === '' || !window || window.isDestroyed() || !window.webContents) return false;
  window.webContents.send(settingsBridge.onUpdateAvailable.channel, { version: text });
  return true;
}

function buildPassport(appPath: string): Pick<VersionAnswer, 'builtAt' | 'hash'> {
  try {
    const { builtAt, hash } = JSON.parse(readFileSync(join(appPath, 'data', 'build-info.json'), 'utf8'));
    // Spreading `false` adds nothing, so a field of the wrong type is absent from the answer
    // rather than undefined.
    return { ...(typeof builtAt === 'string' && { builtAt }), ...(typeof hash === 'string' && { hash }) };
  } catch {
    return {};
  }
}
