import type { TurnError } from '../../../../shared/turn-events.ts';
import { textOf } from '../../../../shared/values.ts';
import { attempt } from '../../../core/attempt.ts';
import { t } from '../../../core/i18n.ts';
import { forgetPendingItems } from '../approvals/codex-item-facts.ts';
import type { CodexCore } from '../codex-core.ts';
import type { Frame } from '../server/codex-frames.ts';
import { noteCodexLogin } from '../server/codex-login-status.ts';
import { answerWordToCodex } from '../stream/codex-answer.ts';
import { atTurnEnd } from '../stream/codex-final-answer.ts';
import { stopUnconfirmedSubAgents } from '../stream/codex-sub-agents.ts';
import { drainMsgStreams, keepHeld, partialOf } from '../stream/codex-text.ts';
import { codexError, isLoginRefused } from './codex-errors.ts';
import { clearTurnIdle } from './codex-idle.ts';
import { remember } from './codex-registry.ts';
import { reportFinalStatus } from './codex-task-tools.ts';
import { type CodexTurn, isStopWanted, send } from './codex-turn.ts';

/** One failing neighbour must not keep a turn alive: its chat's queue would wait for ever. */
const tell = (step: () => unknown): void => attempt('[codex] конец хода', step);

function report(
  core: CodexCore,
  turn: CodexTurn,
  kind: 'clean' | 'stopped' | 'failed',
  failure?: string,
): void {
  const { threadId, turnId, acct, ourId, relayAcked, ag } = turn;
  const clean = kind === 'clean';
  const answered = relayAcked.filter((steer) => steer.answered).map(({ steerId }) => steerId);
  tell(() =>
    core.ports.outbox.turnEnded('codex', ourId, {
      clean,
      stopped: kind === 'stopped',
      answer: partialOf(turn),
      answeredAttempts: clean ? answered : [],
      failure,
      native: { codexThreadId: threadId, codexTurnId: turnId, codexAcct: acct },
    }),
  );
  const outcome = kind === 'stopped' ? 'STOPPED' : 'ERROR';
  if (!clean) tell(() => core.ports.observeControlShadowCodexRoute(ag, outcome));
}

/** The server may end a turn before the agent could hear that its answer is held. */
function goesOn(core: CodexCore, turn: CodexTurn): boolean {
  const { held, relayAcked } = turn;
  if (!held || held.isHeard || isStopWanted(turn)) return false;
  held.isHeard = true;
  // A second message that the agent has not seen gets a turn of its own, at once.
  const isFree = relayAcked.every(({ answered }) => answered);
  if (isFree) core.goOn(turn, held);
  return isFree;
}

/** The server's word on how its turn ended. The first end counts; a later one changes nothing. */
export function applyTurnStatus(core: CodexCore, turn: CodexTurn, { status, error }: Frame): void {
  if (turn.finished) return;
  const { threadId, acct, ourId } = turn;
  const isStopped = status === 'interrupted' || (status === 'failed' && isStopWanted(turn));
  drainMsgStreams(core, turn);
  atTurnEnd(turn, answerWordToCodex(core));
  if (!isStopped && status !== 'failed' && goesOn(core, turn)) return;
  // That answer was whole, however the attempt to correct it ended.
  const isAnswered = keepHeld(turn, status === 'completed');
  stopUnconfirmedSubAgents(core, turn, isStopped || status === 'failed');
  if (isStopped) {
    const unconfirmed = turn.stopUnconfirmed && { stopUnconfirmed: true as const };
    send(turn, { type: 'done', threadId, acct, interrupted: true, ...unconfirmed });
    report(core, turn, 'stopped');
  } else if (status === 'failed' && !isAnswered) {
    if (isLoginRefused(error)) tell(() => noteCodexLogin(false));
    const failure = codexError(error);
    tell(() => turn.task?.stop());
    send(turn, { type: 'error', ...failure });
    report(core, turn, 'failed', failure.text);
  } else {
    tell(() => noteCodexLogin(!isLoginRefused(error)));
    tell(() => reportFinalStatus(turn));
    send(turn, { type: 'done', threadId, acct });
    // Their answer isn't proven, so they go again before the rest is counted as answered.
    for (const { steerId, answered } of turn.relayAcked)
      if (!answered) tell(() => core.ports.outbox.injectRecall('codex', ourId, steerId, 'turnFailed'));
    report(core, turn, 'clean');
  }
  finishTurn(core, turn);
}

/** Ends a turn that the server didn't end: the shown part is saved, and the person reads why. */
export function failTurn(core: CodexCore, turn: CodexTurn, error: TurnError): void {
  if (turn.finished) return;
  drainMsgStreams(core, turn);
  keepHeld(turn, false);
  tell(() => turn.task?.stop());
  send(turn, { type: 'error', ...error });
  report(core, turn, 'failed', error.text);
  finishTurn(core, turn);
}

/** No late answer to a second message may bring its text back as a turn of its own. */
export function cancelSteers(core: CodexCore, turn: CodexTurn): void {
  turn.steersCancelled = true;
  remember(core.cancelledAsks, turn.ourId);
}

/** No word of the server will come for a turn that the person has stopped: the stop holds. */
export function settleStop(core: CodexCore, turn: CodexTurn): void {
  if (isStopWanted(turn)) stopNotConfirmed(core, turn);
}

export function failTurnServerDown(core: CodexCore, turn: CodexTurn): void {
  settleStop(core, turn);
  if (turn.finished) return;
  cancelSteers(core, turn);
  tell(() => core.ports.permissions.cancelFor(turn.instanceId, 'restart'));
  failTurn(core, turn, { text: t('main.codex.connLost') });
}

/** The server never confirmed the stop; the window hears that the workspace closed the turn itself. */
export function stopNotConfirmed(core: CodexCore, turn: CodexTurn): void {
  if (turn.finished) return;
  turn.stopUnconfirmed = true;
  applyTurnStatus(core, turn, { status: 'interrupted' });
}

function finishTurn(core: CodexCore, turn: CodexTurn): void {
  const { ourId, turnId, instanceId } = turn;
  const { outbox, liveTurns, permissions } = core.ports;
  atTurnEnd(turn, answerWordToCodex(core));
  turn.held?.told(false);
  turn.finished = true;
  tell(() => turn.task?.close());
  forgetPendingItems(turn);
  clearTurnIdle(turn);
  clearTimeout(turn.stopTimer);
  turn.stopTimer = undefined;
  core.codexTurns.delete(ourId);
  if (textOf(turnId)) {
    core.turnToOur.delete(turnId);
    core.earlyByTurn.delete(turnId);
    remember(core.closedTurnIds, turnId);
  }
  tell(() => permissions.cancelFor(instanceId, 'turn-end'));
  tell(() => liveTurns.discard('codex', ourId));
  core.syncPower();
  // Last: the queue may start the window's next turn at once.
  tell(() => outbox.turnClosed('codex', ourId));
}
