import { STOP_MARK, type TurnError } from '../../../../shared/turn-events.ts';
import { agent, t } from '../../../core/i18n.ts';
import { type ClaudeCore, sendTo } from '../claude-core.ts';
import type { ClaudeTurnPayload, ClaudeWin, Frame, Relay } from '../claude-types.ts';
import { noteRefusedFlag } from '../launch/claude-flags.ts';
import { claudeError, isConnLost, isTransientClaudeError, TRANSIENT_BACKOFF_MS } from './claude-errors.ts';
import { answeredAttempts, joinedRelays } from './claude-relay.ts';
import { reportCut } from './claude-report.ts';
import type { ClaudeRun, NextRun } from './claude-run-state.ts';

const CONN_LOST_RETRY_DELAY_MS = 600;
const REPLAY_RETRY_DELAY_MS = 300;

/** How a failed turn may go on without troubling the person; nothing when the error must be shown. */
export function planNext(run: ClaudeRun, text: string, result?: Frame): NextRun | undefined {
  const { payload, attempt, forceNoResume } = run;
  const failure = claudeError(text);
  const again = { payload: withSoFar(run), forceNoResume, attempt, delayMs: 0, failure };

  if (noteRefusedFlag(text)) return { ...again, delayMs: REPLAY_RETRY_DELAY_MS };
  // A command to the program means nothing outside its session.
  if (isSessionMissing(run, text, result))
    return payload.bare ? undefined : { ...again, forceNoResume: true };
  if (isLoginRefused(result)) {
    // The next start renews the login, for all turns that wait for it at once.
    if (payload.loginRetry || !run.login?.refused()) return undefined;
    const goOn = continued(run, again);
    return { ...goOn, payload: { ...goOn.payload, loginRetry: true } };
  }
  const backoff = TRANSIENT_BACKOFF_MS[attempt];
  if (backoff !== undefined && isTransientClaudeError(result, text)) {
    return { ...continued(run, again), attempt: attempt + 1, delayMs: backoff };
  }
  if (payload.connLostRetry || !isConnLost(text)) return undefined;
  const goOn = continued(run, again);
  return { ...goOn, payload: { ...goOn.payload, connLostRetry: true }, delayMs: CONN_LOST_RETRY_DELAY_MS };
}

/** Only the program's own result tells: a tool server may write its "401" into the same stderr. */
const isLoginRefused = (result?: Frame): boolean => result?.api_error_status === 401;

/** What the person reads when the turn can't go on. */
export const failureOf = (run: ClaudeRun, text: string, result?: Frame): TurnError =>
  isLoginRefused(result) && run.login?.isOver() === false
    ? { text: t('main.claude.renewNoAnswer') }
    : claudeError(text);

/** The same question without its session, after an answer of nothing. */
export const planWithoutSession = (run: ClaudeRun): NextRun => ({
  payload: { ...withSoFar(run), emptyRetry: true },
  forceNoResume: true,
  attempt: 0,
  delayMs: 0,
  failure: claudeError(run.stderr),
});

const isSessionMissing = ({ usedResume }: ClaudeRun, text: string, result?: Frame): boolean =>
  usedResume &&
  (result?.startup_failure_reason === 'resume_target_not_found' || /no conversation found/i.test(text));

const questionOf = ({ soFar, prompt }: ClaudeTurnPayload): string => soFar?.question ?? prompt;

/** What the person wrote: not what they quote, which others may have written. */
export const wordsOf = (payload: ClaudeTurnPayload): string =>
  payload.opts.userSource?.text ?? questionOf(payload);

function withSoFar(run: ClaudeRun, joined: readonly Relay[] = []): ClaudeTurnPayload {
  const { payload, shown, stepsAt, gotText, hadTool, spent } = run;
  const soFar = { question: questionOf(payload), shown, stepsAt, gotText, hadTool, spent, joined };
  return { ...payload, soFar: { ...soFar, answeredAttempts: answeredAttempts(run) } };
}

/**
 * Goes on in the very session that broke: what was shown, done or heard must not come twice, and the session keeps the
 * question. A turn that never reached one, and a compaction, are asked again.
 */
function continued(run: ClaudeRun, again: NextRun): NextRun {
  const { sessionId } = run;
  const payload = withSoFar(run, joinedRelays(run));
  if (!sessionId || payload.compact) return again;
  const prompt = agent('main.claude.connLostContinue');
  const opts = { ...payload.opts, sessionId, fork: false };
  return { ...again, forceNoResume: false, payload: { ...payload, prompt, bare: true, opts } };
}

/** After the failed process has closed: the window is free, and the turn goes on after the pause. */
export function scheduleNext(run: ClaudeRun, next: NextRun): void {
  const { core, event, win, sessionId } = run;
  const { payload, forceNoResume, attempt, delayMs, failure } = next;
  const timer = setTimeout(() => {
    if (event.sender.isDestroyed()) buryRetry(core, win, 'failed');
    else {
      win.pendingRetry = undefined;
      core.runClaudeAsk(event, payload, forceNoResume, attempt);
    }
    core.syncPower();
  }, delayMs);
  timer.unref();
  win.pendingRetry = { payload, sender: event.sender, sessionId, failure, timer };
}

/** Ends a turn in its pause: one terminal to the window, one report to the queue. False when there was none. */
export function buryRetry(
  core: ClaudeCore,
  win: ClaudeWin | undefined,
  end: 'stopped' | 'steered' | 'failed',
): boolean {
  const retry = win?.pendingRetry;
  if (!retry) return false;
  win.pendingRetry = undefined;
  clearTimeout(retry.timer);
  const { id } = retry.payload;
  const terminals = {
    stopped: { id, type: 'done', text: STOP_MARK },
    steered: { id, type: 'done', text: '', steer: true },
    failed: { id, type: 'error', ...retry.failure },
  };
  sendTo(retry.sender, terminals[end]);
  reportCut(core, retry.payload, end !== 'failed', retry.sessionId);
  return true;
}
