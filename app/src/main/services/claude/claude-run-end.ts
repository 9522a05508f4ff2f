import { t } from '../../core/i18n.ts';
import { warn } from '../../core/log.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { friendlyClaudeError } from './claude-errors.ts';
import { clearIdle } from './claude-idle.ts';
import { buildUserFrame } from './claude-relay.ts';
import { closeStdin, writeFrame } from './claude-run-io.ts';
import { armGuard, type ClaudeRun, isCurrent } from './claude-run-state.ts';
import { flushStream, send } from './claude-run-text.ts';
import { killProcSafely } from './claude-stop.ts';
import type { Frame } from './claude-types.ts';
import { extractUsage } from './claude-usage-ctx.ts';

const STOP_MARK = '⏹ Остановлено';
const ROUTE = 'ROUTE-BINDING-CLAUDE-CLI-ANSWER-V1';
const INSURANCE_DELAY_MS = 3_000;

/** The program's `result`: one answer is over. `is_error` decides, since failures of the service come as "success". */
export function endOfAnswer(run: ClaudeRun, result: Frame): void {
  if (run.finished) return;
  flushStream(run);
  if (result.is_error) {
    fail(run, friendlyClaudeError(resultText(result) || run.stderr || t('main.claude.noReason')));
    release(run);
    return;
  }
  run.result = result;
  const word = askDoor(run);
  if (!word) deliver(run);
  else void word.then((held) => held || deliver(run));
}

function resultText({ result, errors }: Frame): string {
  if (typeof result === 'string' && result.trim()) return result;
  return Array.isArray(errors) ? errors.filter((error) => typeof error === 'string').join('\n') : '';
}

/** The answer door judges once; with its word the agent writes on in the same turn. A failing door changes nothing. */
function askDoor(run: ClaudeRun): Promise<boolean> | undefined {
  if (run.judged || !run.shown) return undefined;
  run.judged = true;
  const { prompt } = run.payload;
  const asked = run.core.ports.holdWordForAnswer({
    providerId: 'claude',
    requestId: run.id,
    text: run.shown,
    question: prompt,
    handToAgent: (word) => !run.finished && writeFrame(run, buildUserFrame(word)),
  });
  const held = (word: string | undefined) => {
    if (word) run.result = undefined;
    return Boolean(word);
  };
  return asked?.then(held, () => false);
}

function deliver(run: ClaudeRun): void {
  if (run.finished || !run.result) return;
  const usage = extractUsage(run.result, run.lastUsage, run.lastModel);
  run.clean = true;
  finish(run, { type: 'done', text: '', sessionId: run.sessionId, usage });
  release(run);
}

/** The one terminal of a turn. */
function finish(
  run: ClaudeRun,
  terminal: { type: 'done' | 'error'; text: string } & Record<string, unknown>,
): void {
  if (run.finished) return;
  run.finished = true;
  clearIdle(run);
  if (isCurrent(run)) run.core.ports.permissions.cancelFor(run.iid, 'turn-end');
  send(run, terminal);
}

const fail = (run: ClaudeRun, text: string) => finish(run, { type: 'error', text: redactSecrets(text) });

/** A closed input lets the program exit; one that stays is ended. */
function release(run: ClaudeRun): void {
  closeStdin(run);
  armGuard(run, INSURANCE_DELAY_MS, () => void killProcSafely(run.proc));
}

/** The program could not be started, or its pipes broke. The close that follows cleans up. */
export function onProcessError(run: ClaudeRun, error: Error): void {
  fail(run, t('main.claude.startFail', { err: error.message }));
  closeStdin(run);
}

export function onClose(run: ClaudeRun, code: number | null, signalName: string | null): void {
  if (run.closed) return;
  run.closed = true;
  for (const timer of run.guards) clearTimeout(timer);
  clearIdle(run);
  if (!run.finished) endWithoutResult(run, code ?? signalName ?? '?');
  // The window is free before the queue hears of the end, else its next message would find it busy.
  if (isCurrent(run)) {
    run.win.proc = undefined;
    run.core.syncPower();
  }
  report(run);
}

function endWithoutResult(run: ClaudeRun, code: number | string): void {
  flushStream(run);
  if (run.proc.stoppedByUser) finish(run, { type: 'done', text: STOP_MARK, interrupted: true });
  else if (run.result) deliver(run);
  else if (run.idleTimeout) fail(run, t('main.claude.idle'));
  else fail(run, run.stderr.trim() ? friendlyClaudeError(run.stderr) : t('main.claude.exited', { code }));
}

function report(run: ClaudeRun): void {
  const { outbox, liveTurns, observeControlShadowRoute } = run.core.ports;
  const stopped = run.proc.stoppedByUser && !run.clean;
  const end = {
    clean: run.clean,
    stopped,
    answer: run.shown,
    answeredAttempts: [],
    native: { claudeSessionId: run.sessionId },
  };
  const steps = [
    () => outbox.turnEnded('claude', run.id, end),
    () => run.clean || observeControlShadowRoute(ROUTE, stopped ? 'STOPPED' : 'ERROR'),
    () => liveTurns.discard('claude', run.id),
    () => outbox.turnClosed('claude', run.id),
  ];
  for (const step of steps) {
    try {
      step();
    } catch (error) {
      warn('[claude] отчёт о конце хода:', redactSecrets(String(error)));
    }
  }
}
