import type { TurnError } from '../../../../shared/turn-events.ts';
import { t } from '../../../core/i18n.ts';
import { stopLiveSubAgents } from '../stream/claude-sub-agents.ts';
import { answeredAttempts } from './claude-relay.ts';
import { reportEnd } from './claude-report.ts';
import { scheduleNext } from './claude-retry.ts';
import { deliver, endStopped, fail, failedWith, giveUp } from './claude-run-end.ts';
import { closeStdin } from './claude-run-io.ts';
import { type ClaudeRun, isCurrent, isOver, isStopped } from './claude-run-state.ts';
import { flushStream } from './claude-run-text.ts';

/** The program could not be started, or its pipes broke. The close that follows cleans up. */
export function onProcessError(run: ClaudeRun, error: Error): void {
  if (isOver(run)) return;
  flushStream(run);
  fail(run, { text: t('main.claude.startFail', { err: error.message }) });
  closeStdin(run);
}

export function onClose(run: ClaudeRun, code: number | null, signalName: string | null): void {
  if (run.closed) return;
  run.closed = true;
  for (const timer of run.guards) clearTimeout(timer);
  if (!isOver(run)) endWithoutResult(run, code ?? signalName ?? '?');
  else if (run.next && (isStopped(run) || !isCurrent(run))) endInsteadOfNext(run, run.next.failure);
  const stopped = run.proc.stoppedByUser;
  stopLiveSubAgents(run, t(stopped ? 'main.claude.subReasonStopPressed' : 'main.claude.subReasonEnded'));

  // The window is free before the queue hears of the end, else its next message would find it busy.
  if (isCurrent(run)) run.win.proc = undefined;
  run.lastWord?.();
  if (run.next) scheduleNext(run, run.next);
  run.core.syncPower();
  if (!run.next) report(run);
}

/** By the system, when the memory runs out: its cage ends with the number, and without one the signal is named. */
const KILLED: readonly (number | string)[] = [137, 'SIGKILL'];

function endWithoutResult(run: ClaudeRun, code: number | string): void {
  flushStream(run);
  if (isStopped(run)) endStopped(run);
  else if (run.result?.is_error) giveUp(run, failedWith(run, run.result), run.result);
  // While sub-agents work, the answer is not the last word yet.
  else if (run.result && !run.subWait) deliver(run);
  else if (run.endless) fail(run, { text: t('main.claude.endless') });
  else if (run.idleTimeout) fail(run, { text: t('main.claude.idle') });
  else if (KILLED.includes(code)) fail(run, { text: t('main.claude.killed') });
  else giveUp(run, run.stderr.trim() || t('main.claude.exited', { code }));
}

/** The person stopped the turn, or another took its window, before it could go on. */
function endInsteadOfNext(run: ClaudeRun, failure: TurnError): void {
  run.next = undefined;
  if (isStopped(run)) endStopped(run);
  else fail(run, failure);
}

function report(run: ClaudeRun): void {
  const { clean, shown, sessionId } = run;
  reportEnd(run.core, run.payload, {
    clean,
    stopped: isStopped(run) && !clean,
    answer: shown,
    answeredAttempts: answeredAttempts(run),
    failure: run.failure,
    native: { claudeSessionId: sessionId },
  });
}
