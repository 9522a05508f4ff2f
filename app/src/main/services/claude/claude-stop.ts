import { SAFE_ARG } from '../../core/safe/index.ts';
import type { ClaudeCore } from './claude-core.ts';
import type { AppWindow, ClaudeProc } from './claude-types.ts';

export const KILL_GRACE_MS = 4_000;
export const QUIT_GRACE_MS = 1_500;

const exited = ({ child }: ClaudeProc) => child.exitCode !== null || child.signalCode !== null;

/** A failure means that the process is gone already. */
export function signal({ child }: ClaudeProc, name: 'SIGTERM' | 'SIGKILL'): void {
  try {
    child.kill(name);
  } catch {}
}

/** SIGTERM is a request only: what has not exited after the grace period is killed. */
export function killProcSafely(proc: ClaudeProc | undefined, graceMs = KILL_GRACE_MS): Promise<void> {
  if (!proc || exited(proc)) return Promise.resolve();
  return new Promise((gone) => {
    const timer = setTimeout(() => {
      if (!exited(proc)) signal(proc, 'SIGKILL');
    }, graceMs);
    timer.unref();
    proc.child.once('exit', () => {
      clearTimeout(timer);
      gone();
    });
    signal(proc, 'SIGTERM');
  });
}

interface PendingStarts {
  cancel(instanceId: string, byPerson?: boolean): boolean;
  cancelForWc(wc: AppWindow): void;
  cancelAll(): void;
}

/** Ends the turn of one window; true when there was one. Its close sends the terminal and the report. */
export function stopInstanceRun(core: ClaudeCore, starts: PendingStarts, instanceId: unknown): boolean {
  if (typeof instanceId !== 'string' || !SAFE_ARG.test(instanceId)) return false;
  const startCancelled = starts.cancel(instanceId, true);
  core.ports.permissions.cancelFor(instanceId, 'stop');
  const win = core.windows.winOf(instanceId);
  const proc = win?.proc;
  if (win && proc) {
    proc.stoppedByUser = true;
    proc.clearIdle();
    win.proc = undefined;
    void killProcSafely(proc);
  }
  core.syncPower();
  return startCancelled || proc !== undefined;
}

/** Ends every turn of one application window, which is closing or has crashed. */
export function stopTurnsForWc(core: ClaudeCore, starts: PendingStarts, wc: AppWindow | undefined): void {
  if (!wc) return;
  starts.cancelForWc(wc);
  for (const win of core.windows.all().filter((each) => each.wc === wc)) {
    stopInstanceRun(core, starts, win.instanceId);
    core.windows.remove(win);
  }
  core.syncPower();
}

/** Everything ends: at quit, and at a logout, where a process still holds the old token. */
export async function killClaude(core: ClaudeCore, starts: PendingStarts): Promise<void> {
  starts.cancelAll();
  const ends = core.windows.all().map((win) => {
    const { proc } = win;
    core.ports.permissions.cancelFor(win.instanceId, 'stop');
    proc?.clearIdle();
    win.proc = undefined;
    return killProcSafely(proc, QUIT_GRACE_MS);
  });
  core.windows.clear();
  core.syncPower();
  await Promise.all(ends);
}
