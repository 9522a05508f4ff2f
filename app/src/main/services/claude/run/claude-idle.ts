/*
 * Ends a run whose program is silent for too long. One timer is kept on `proc`; when it fires, the
 * run is marked as timed out and the program gets SIGTERM, then SIGKILL after the grace period.
 */
import { awakeLimit } from '../../../core/awake-limit.ts';
import { KILL_GRACE_MS, signal } from './claude-kill.ts';
import { armGuard, type ClaudeRun, isOver } from './claude-run-state.ts';

const CLAUDE_IDLE_MS = 600_000;
export const CLAUDE_TOOL_IDLE_MS = 1_800_000;

/**
 * One open call is enough for 30 minutes instead of 10. The number is read when the timer is
 * armed.
 */
const claudeIdleMs = (openTools: number): number => (openTools > 0 ? CLAUDE_TOOL_IDLE_MS : CLAUDE_IDLE_MS);

export function clearIdle({ proc }: ClaudeRun): void {
  clearTimeout(proc.idleTimer);
  proc.idleTimer = undefined;
}

export function armIdle(run: ClaudeRun): void {
  const { proc } = run;
  clearIdle(run);
  proc.idleTimer = awakeLimit(() => {
    proc.idleTimer = undefined;
    if (isOver(run) || proc.stoppedByUser) return;
    run.idleTimeout = true;
    signal(proc, 'SIGTERM');
    armGuard(run, KILL_GRACE_MS, () => signal(proc, 'SIGKILL'));
  }, claudeIdleMs(run.openToolIds.size));
  proc.idleTimer.unref();
}

/** After a sign of life: the silence is counted anew, unless somebody else is at work. */
export function noteLife(run: ClaudeRun): void {
  if (!isOver(run) && run.permHold === 0 && !run.subWait) armIdle(run);
}
