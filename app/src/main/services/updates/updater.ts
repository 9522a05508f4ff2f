/*
 * Finds a newer release for the packaged macOS workspace and hands it to the installer when asked.
 * A check, timed or requested, reads the feed and keeps a newer release in `latest`; an install
 * takes it from there, so it is refused until some check has found one. While agents are busy an
 * install can be queued, and a poll then starts it once they are idle. Failures of the feed or the
 * installer come back as refusal codes, and a finished install makes the workspace quit shortly
 * after.
 */
import { join } from 'node:path';
import {
  type UpdateCheck,
  type UpdateError,
  type UpdateInstall,
  type UpdateProgress,
  type UpdateRefusal,
  updatesBridge,
} from '../../../shared/channels/updates.ts';
import { messageOf } from '../../../shared/errors.ts';
import { warn } from '../../core/log.ts';
import { fetchWithTimeout } from '../../core/net.ts';
import { outsideAddress, outsideService, SERVICES_FILE } from '../../core/outside-services.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { userDataDir } from '../../core/user-data.ts';
import { notifyUpdateAvailable, type UpdateWindow } from '../settings/app-settings.ts';
import { agentBusy } from '../settings/power.ts';
import { mayReplace, runningBundle } from './bundle.ts';
import { FEED_LIMIT_MS, FEED_PATH, isNewer, parseFeed, UNCACHED } from './feed.ts';
import { installUpdate } from './install.ts';
import { refusalCodeOf } from './refusal.ts';
import { type RunTool, toolsOf } from './run-tool.ts';

const FIRST_CHECK_MS = 30_000;
/**
 * Counted from the start, not from the first check: checks come after 30 seconds, 6 hours, 12
 * hours and so on.
 */
const CHECK_EVERY_MS = 6 * 60 * 60 * 1000;
const IDLE_POLL_MS = 5_000;
/** Lets the answer reach the window. */
const QUIT_AFTER_MS = 600;

/** Where the workspace runs. */
interface Machine {
  readonly platform: string;
  readonly executable: string;
  readonly pid: number;
  readonly runTool: RunTool;
}

interface UpdaterDeps {
  readonly app: { readonly isPackaged: boolean; getVersion(): string; quit(): void };
  readonly getMainWindow: () => UpdateWindow | null | undefined;
  readonly machine?: Machine;
}

const thisMachine = (): Machine => ({
  platform: process.platform,
  executable: process.execPath,
  pid: process.pid,
  runTool: toolsOf(process.platform),
});

/** Keeps an installed workspace up to date. Answers what begins and ends its checks. */
export function register<Event>(registry: Registry<Event>, deps: UpdaterDeps) {
  const { app, getMainWindow, machine = thisMachine() } = deps;
  // In an unpackaged run or on another system both check and install refuse with `disabled`, and
  // start sets no timers.
  const isOn = app.isPackaged && machine.platform === 'darwin';
  // A check that fails leaves this as it was; a readable feed with nothing newer clears it.
  let latest: ReturnType<typeof parseFeed>;
  // Stays true after a successful install, so another one is refused as `busy` until the workspace
  // quits.
  let installing = false;
  let checks: NodeJS.Timeout[] = [];
  let idleWait: NodeJS.Timeout | undefined;

  const refuse = (error: UpdateError): UpdateRefusal => ({ ok: false, error });
  const note = (work: string, error: unknown) => warn(`[updater] ${work}:`, redactSecrets(messageOf(error)));

  async function check(manual: boolean): Promise<UpdateCheck> {
    if (!isOn) return refuse('disabled');
    const address = outsideAddress('updateHost', FEED_PATH);
    if (!address || !outsideService('updateBundleId')) {
      if (manual) note('check', `${SERVICES_FILE} must name updateHost and updateBundleId`);
      return refuse('notSet');
    }
    try {
      const response = await fetchWithTimeout(address, UNCACHED, FEED_LIMIT_MS);
      if (!response.ok) throw new Error(`The feed answers with status ${response.status}`);
      const feed = parseFeed(await response.json(), address);
      if (!feed) return refuse('badFeed');
      const current = app.getVersion();
      latest = isNewer(feed.version, current) ? feed : undefined;
      if (!latest) return { ok: true, current, available: null };
      const { version, notes, size } = latest;
      notifyUpdateAvailable(getMainWindow(), version);
      return { ok: true, current, available: { version, notes, size } };
    } catch (error) {
      // An error status and a body that isn't JSON end here too and count as `network`. Only a
      // requested check is logged.
      if (manual) note('check', error);
      return refuse('network');
    }
  }

  function tell(event: { readonly channel: string }, news: UpdateProgress | UpdateError): void {
    const window = getMainWindow();
    // Progress can come after the window was closed, and sending to a destroyed window would
    // throw.
    if (!window || window.isDestroyed()) return;
    window.webContents?.send(event.channel, news);
  }

  const progress = (stage: UpdateProgress['stage'], pct: number | null = null): void =>
    tell(updatesBridge.onUpdateProgress, { stage, pct });

  async function install(mode?: unknown): Promise<UpdateInstall> {
    if (!isOn) return refuse('disabled');
    const bundleId = outsideService('updateBundleId');
    if (!bundleId) return refuse('notSet');
    if (installing) return refuse('busy');
    if (!latest) return refuse('noUpdate');
    // With busy agents `now` goes ahead, `idle` is queued, and any other mode is refused.
    if (mode !== 'now' && agentBusy()) {
      if (mode !== 'idle') return refuse('agentsBusy');
      // A second request keeps the timer that is already running; a new one would leave the first
      // beyond the reach of stop.
      idleWait ??= setInterval(installWhenIdle, IDLE_POLL_MS);
      return { ok: true, queued: true };
    }
    const installed = runningBundle(machine.executable);
    if (!installed) return refuse('notInstalled');
    if (!mayReplace(installed)) return refuse('noWrite');
    // Set before the first await, so that a second call can't slip past the check above.
    installing = true;
    try {
      const folder = join(userDataDir(), 'updates');
      await installUpdate({ ...machine, feed: latest, folder, installed, bundleId, progress });
    } catch (error) {
      // Lets the person try again after a failure.
      installing = false;
      note('install', error);
      return refuse(refusalCodeOf(error));
    }
    setTimeout(() => app.quit(), QUIT_AFTER_MS);
    return { ok: true };
  }

  async function installWhenIdle(): Promise<void> {
    if (agentBusy()) return;
    // Cleared first, for an install may outlast a poll: each further tick would tell the window of
    // a `busy` failure.
    clearInterval(idleWait);
    idleWait = undefined;
    const answer = await install('now');
    // The request was answered long ago with `queued`, so a refusal now can reach the window only
    // as an event.
    if (!answer.ok) tell(updatesBridge.onUpdateFailed, answer.error);
  }

  serve(registry, updatesBridge, {
    updateCheck: () => check(true),
    updateInstall: (_event, mode) => install(mode),
  });

  return {
    start(): void {
      if (!isOn || checks.length > 0) return;
      // The trailing false is passed to check as `manual`.
      checks = [setTimeout(check, FIRST_CHECK_MS, false), setInterval(check, CHECK_EVERY_MS, false)];
    },
    stop(): void {
      // In Node clearTimeout ends intervals too, and it ignores undefined when no install is
      // waiting.
      for (const timer of [...checks, idleWait]) clearTimeout(timer);
      checks = [];
      idleWait = undefined;
    },
  };
}
