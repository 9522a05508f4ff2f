import { STOP_MARK, type TurnError } from '../../../../shared/turn-events.ts';
import { recordOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { log } from '../../../core/log.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { waitsForOthers } from '../../engines/promised-answer.ts';
import type { EngineAnswer, InjectFrame } from '../../outbox/engine-port.ts';
import type { Frame, Relay } from '../claude-types.ts';
import { stopLiveSubAgents } from '../stream/claude-sub-agents.ts';
import { extractUsage, spentWith } from '../stream/claude-usage-ctx.ts';
import { askDoor } from './claude-answer-door.ts';
import { clearIdle, noteLife } from './claude-idle.ts';
import { graceKill } from './claude-kill.ts';
import {
  endRelayHold,
  hasWaitingRelay,
  holdForRelays,
  joinedRelays,
  recallRelays,
  relayMessage,
} from './claude-relay.ts';
import { failureOf, planNext, planWithoutSession } from './claude-retry.ts';
import { closeStdin, send } from './claude-run-io.ts';
import { type ClaudeRun, isCurrent, isOver, isStopped, type NextRun } from './claude-run-state.ts';
import { flushStream } from './claude-run-text.ts';
import { endSubWait, holdForSubAgents, noteReportTaken } from './claude-sub-wait.ts';
import { reportTaskStatus } from './claude-tasks.ts';

/** The program's `result`: one answer is over. `is_error` decides, since failures of the service come as "success". */
export function endOfAnswer(run: ClaudeRun, result: Frame): void {
  // The program first notes that a command of the last answer ended with it; our message comes next.
  if (isEmpty(run) && !result.is_error && recordOf(result.origin).kind === 'task-notification') return;
  flushStream(run);
  // No new message replaces one that broke off for good.
  run.abandonedFrom = undefined;
  run.spent = spentWith(result, run.spent);
  noteReportTaken(run, result);
  if (isStopped(run)) endStopped(run);
  else if (result.is_error && !goesOnByItself(run, result)) giveUp(run, failedWith(run, result), result);
  else {
    run.result = result;
    settle(run);
    return;
  }
  release(run);
}

/** After a passing failure the program takes up the message that waits in it, in the session that holds all the rest. */
const goesOnByItself = (run: ClaudeRun, result: Frame): boolean =>
  hasWaitingRelay(run) && isCurrent(run) && planNext(run, failedWith(run, result), result) !== undefined;

export const failedWith = (run: ClaudeRun, result: Frame): string =>
  resultText(result) || run.stderr || t('main.claude.noReason');

function resultText({ result, errors }: Frame): string {
  if (typeof result === 'string' && result.trim()) return result;
  return Array.isArray(errors) ? errors.filter((error) => typeof error === 'string').join('\n') : '';
}

/** What may still stand between a result and the end of the turn; each hold comes back here when it is over. */
function settle(run: ClaudeRun): void {
  const { payload } = run;
  if (isOver(run) || !run.result || run.result.is_error) return;
  if (!payload.compact) {
    const again = () => settle(run);
    if (holdForRelays(run, again)) return;
    if (isEmpty(run) && isCurrent(run) && !payload.emptyRetry && !payload.bare) {
      logEmptyResult(run, run.result);
      handOver(run, planWithoutSession(run));
      release(run);
      return;
    }
    if (holdForSubAgents(run, again)) return;
    // The agent answers the word with another result. Should its program end first, this one stands.
    if (askDoor(run)) return;
  }
  deliver(run);
  release(run);
}

const isEmpty = ({ gotText, hadTool }: ClaudeRun) => !gotText && !hadTool;

function logEmptyResult({ id, usedResume, payload, subAgentContinued }: ClaudeRun, result: Frame): void {
  const facts = { id, usedResume, hadSession: Boolean(payload.opts.sessionId), subAgentContinued };
  log('[claude] empty answer:', JSON.stringify(facts), redactSecrets(resultText(result)).slice(0, 300));
}

export function deliver(run: ClaudeRun): void {
  if (!run.result) return;
  const { compacted, payload, sessionId } = run;
  const usage = extractUsage(run.result, run.lastUsage, run.lastModel, run.spent);
  const compact = compacted ?? { ok: false, error: redactSecrets(resultText(run.result)) };
  run.clean = true;
  run.login?.worked();
  reportTaskStatus(run);
  finish(run, { type: 'done', text: '', sessionId, usage, ...(payload.compact && { compact }) });
}

/** The one terminal of a turn. */
function finish(
  run: ClaudeRun,
  terminal: { type: 'done' | 'error'; text: string } & Record<string, unknown>,
): void {
  if (run.finished) return;
  // What broke off goes on with all that the agent had heard.
  leave(run, terminal.type === 'error' ? joinedRelays(run) : undefined);
  run.finished = true;
  if (terminal.type === 'error') run.failure = terminal.text;
  // Messages that waited for a compaction go out on its end: its process must have left the window by then.
  if (run.payload.compact) run.lastWord = () => send(run, terminal);
  else send(run, terminal);
}

/** Another process goes on with the turn: the window sees no end, and the queue hears of none. */
function handOver(run: ClaudeRun, next: NextRun): void {
  leave(run, next.payload.soFar?.joined);
  stopLiveSubAgents(run, t('main.claude.subReasonRetry'));
  run.next = next;
}

function leave(run: ClaudeRun, joined?: readonly Relay[]): void {
  run.task?.close();
  clearIdle(run);
  endRelayHold(run);
  endSubWait(run);
  // After the person's stop the queue drops them with their question.
  if (!isStopped(run)) recallRelays(run, joined);
  if (isCurrent(run)) run.core.ports.permissions.cancelFor(run.iid, 'turn-end');
}

export function endStopped(run: ClaudeRun): void {
  if (run.proc.stoppedByUser) finish(run, { type: 'done', text: STOP_MARK, interrupted: true });
  else finish(run, { type: 'done', text: '', steer: true });
}

/** An error ends the turn, unless it may quietly go on. */
export function giveUp(run: ClaudeRun, text: string, result?: Frame): void {
  const next = isCurrent(run) && !isStopped(run) ? planNext(run, text, result) : undefined;
  if (next) handOver(run, next);
  else fail(run, failureOf(run, text, result));
}

export function fail(run: ClaudeRun, failure: TurnError): void {
  const error = redactSecrets(failure.text);
  if (run.payload.compact) finish(run, { type: 'done', text: '', compact: { ok: false, error } });
  else finish(run, { type: 'error', ...failure, text: error });
}

/** A closed input lets the program exit. */
function release(run: ClaudeRun): void {
  closeStdin(run);
  graceKill(run);
}

/** A second message while a result waits for sub-agents is the push that they would have given. */
export function relay(run: ClaudeRun, message: InjectFrame): EngineAnswer {
  const receipt = relayMessage(run, message);
  if (receipt.ok && run.result) {
    endSubWait(run);
    noteLife(run);
    settle(run);
  }
  return receipt;
}

/** The agent speaks after a result: the answer goes on, and the next result decides. */
export function goOn(run: ClaudeRun): void {
  log('[claude] the turn goes on after its answer:', run.id);
  run.result = undefined;
  // The message that its result waited for came too late for these words: they are the whole answer to the one before.
  if (run.relayHold) {
    run.answersAt.push(run.shown.length);
    send(run, { type: 'phase', phase: 'answered' });
    send(run, { type: 'phase', phase: 'next' });
  } else if (waitsForOthers(run.shown.slice(run.stepsAt.at(-1)))) {
    // Beside that it may tell what the first helper has found, and says it no second time.
    for (const places of [run.stepsAt, run.answersAt]) places.push(run.shown.length);
    send(run, { type: 'phase', phase: 'answered' });
  }
  endRelayHold(run);
  endSubWait(run);
}
