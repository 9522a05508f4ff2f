import { awakeLimit } from '../../../core/awake-limit.ts';
import { t } from '../../../core/i18n.ts';
import type { ClaudeProc } from '../claude-types.ts';
import { hasLiveSubAgents, stopLiveSubAgents } from '../stream/claude-sub-agents.ts';
import { armGuard, type ClaudeRun } from './claude-run-state.ts';

export const KILL_GRACE_MS = 4_000;
const INSURANCE_DELAY_MS = 3_000;
const QUIET_LOOKS_MAX = (10 * 60_000) / INSURANCE_DELAY_MS;

/** Told to end, and still there. */
const ending = new Set<ClaudeProc>();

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
  ending.add(proc);
  return new Promise((gone) => {
    const timer = awakeLimit(() => {
      if (!exited(proc)) signal(proc, 'SIGKILL');
    }, graceMs);
    timer.unref();
    proc.child.once('exit', () => {
      clearTimeout(timer);
      ending.delete(proc);
      gone();
    });
    signal(proc, 'SIGTERM');
  });
}

/** Also a program that was stopped a moment ago has its last words to say, and may hold the login. */
export const endStopping = (graceMs: number): Promise<unknown> =>
  Promise.all([...ending].map((proc) => killProcSafely(proc, graceMs)));

/** After the end the program exits by itself; one that stays is ended, unless its sub-agents still work. */
export function graceKill(run: ClaudeRun): void {
  armGuard(run, INSURANCE_DELAY_MS, () => {
    if (hasLiveSubAgents(run)) {
      run.quietLooks += 1;
      if (run.quietLooks < QUIET_LOOKS_MAX) {
        graceKill(run);
        return;
      }
      stopLiveSubAgents(run, t('main.claude.subReasonSubagentSilent'));
    }
    void killProcSafely(run.proc);
  });
}
