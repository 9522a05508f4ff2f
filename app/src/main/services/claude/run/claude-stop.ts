import { t } from '../../../core/i18n.ts';
import { isSafeArg } from '../../../core/safe/index.ts';
import type { PageHandle } from '../../../core/shell-types.ts';
import type { ClaudeCore } from '../claude-core.ts';
import type { ClaudeWin } from '../claude-types.ts';
import { endStopping, killProcSafely } from './claude-kill.ts';
import { buryRetry } from './claude-retry.ts';

const QUIT_GRACE_MS = 1_500;

interface PendingStarts {
  cancel(instanceId: string, byPerson?: boolean): boolean;
  cancelForWc(wc: PageHandle): void;
  cancelAll(): void;
}

/** Ends the turn of one window; true when there was one. A process that is being ended sends its terminal at its close. */
export function stopInstanceRun(core: ClaudeCore, starts: PendingStarts, instanceId: unknown): boolean {
  if (!isSafeArg(instanceId)) return false;
  const startCancelled = starts.cancel(instanceId, true);
  core.ports.permissions.cancelFor(instanceId, 'stop');
  const win = core.windows.winOf(instanceId);
  const wasLive = win !== undefined && stopWin(core, win);
  core.syncPower();
  return startCancelled || wasLive;
}

function stopWin(core: ClaudeCore, win: ClaudeWin): boolean {
  const retryCancelled = buryRetry(core, win, 'stopped');
  const { proc } = win;
  if (!proc) return retryCancelled;
  proc.stoppedByUser = true;
  void detach(win, t('main.claude.subReasonStopPressed'));
  return true;
}

/** The window lets go of its process before it is killed: the late close then changes nothing of the window. */
export function detach(win: ClaudeWin, subAgentReason: string, graceMs?: number): Promise<void> {
  const { proc } = win;
  win.proc = undefined;
  try {
    proc?.letGo(subAgentReason);
  } catch {
    // A page that is being torn down must not keep the process alive.
  }
  return killProcSafely(proc, graceMs);
}

/** The person goes on differently: the turn ends without a word, and its session stays. */
export function steerInstance(core: ClaudeCore, instanceId: unknown): void {
  if (!isSafeArg(instanceId)) return;
  const win = core.windows.winOf(instanceId);
  if (win?.proc) {
    win.proc.steer = true;
    win.proc.interrupt();
    return;
  }
  buryRetry(core, win, 'steered');
  core.syncPower();
}

/** Ends every turn of one application window, which is closing or has crashed. */
export function stopTurnsForWc(core: ClaudeCore, starts: PendingStarts, wc: PageHandle | undefined): void {
  if (!wc) return;
  starts.cancelForWc(wc);
  for (const win of core.windows.all().filter((each) => each.wc === wc)) {
    core.ports.permissions.cancelFor(win.instanceId, 'stop');
    stopWin(core, win);
    core.windows.remove(win);
  }
  core.syncPower();
}

/** Everything ends: at quit, and at a logout, where a process still holds the old token. */
export async function killClaude(core: ClaudeCore, starts: PendingStarts): Promise<void> {
  starts.cancelAll();
  const stopped = endStopping(QUIT_GRACE_MS);
  const ends = core.windows.all().map((win) => {
    buryRetry(core, win, 'failed');
    core.ports.permissions.cancelFor(win.instanceId, 'stop');
    return detach(win, t('main.claude.subReasonAppClosing'), QUIT_GRACE_MS);
  });
  core.windows.clear();
  core.syncPower();
  await Promise.all([stopped, ...ends]);
}
