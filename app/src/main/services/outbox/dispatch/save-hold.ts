import type { Hold, OutboxRecord, OutboxState, TransitionExtra } from '../outbox-types.ts';
import { getRec, noteHold, setFlag, transition } from '../records/outbox-record.ts';
import { TERMINAL } from '../records/outbox-states.ts';
import { retryLadder, type TimerPort } from './outbox-ladder.ts';
import { request } from './outbox-pump.ts';
import { takeBackQuestion, writeQuestion } from './outbox-question.ts';

export interface SaveHoldConfig {
  log(text: string): void;
  timer: TimerPort;
  moveAttsToVault(rec: OutboxRecord): { ok: boolean };
  /** Tries again to write a fate whose line failed. */
  fateRetry(r: OutboxRecord, next: OutboxState, extra: TransitionExtra): void;
}

let cfg: SaveHoldConfig;

export function init(config: SaveHoldConfig): void {
  cfg = config;
}

const IN_FLIGHT: ReadonlySet<OutboxState> = new Set(['dispatching', 'sent', 'accepted']);

export const isInFlight = ({ state }: { readonly state: OutboxState }): boolean => IN_FLIGHT.has(state);

/** No engine will take the message under this attempt any more. False for a message that the queue doesn't know. */
export function isAttemptOver(qid: string, attemptId: string): boolean {
  const r = getRec(qid);
  return r !== undefined && (r.attemptId !== attemptId || !isInFlight(r));
}

/** An answer covers it; what the disk still refuses is written later. */
export const isAnswered = (r: OutboxRecord): boolean => Boolean(r.pendComplete || r.ansPending);

/** The engine has the message, but its line in the chat is not proven: neither sent again nor finished meanwhile. */
export function markSaveHold(r: OutboxRecord): void {
  if (r.hold !== 'save') setHold(r, 'save');
}

export function clearSaveHold(r: OutboxRecord): void {
  setHold(r, null);
  if (r.pendComplete) complete(r);
  else if (r.pendRequeue && !r.cancelPending) {
    setFlag(r, 'pendRequeue', false);
    if (giveBack(r, 'turnFailed')) request(r.agent, r.chatId, 'save-unblocked');
    else cfg.fateRetry(r, 'queued', { reason: 'turnFailed' });
  }
}

function setHold(r: OutboxRecord, hold: Hold | null): void {
  noteHold(r, hold, 'строка холда не легла', true);
}

/** Puts the question of a message that joined a running turn into the chat, now or by the ladder. */
export function keepQuestion(r: OutboxRecord): void {
  if (r.qSaved || r.hold === 'save' || writeKept(r)) return;
  markSaveHold(r);
  retryLadder(
    cfg.timer,
    () => {
      if (TERMINAL.has(r.state) || r.hold !== 'save' || r.qSaved) return true;
      if (!writeKept(r)) return false;
      clearSaveHold(r);
      return true;
    },
    () =>
      cfg.log(
        `вопрос принятого досыла не записан после всех повторов (${r.qid}) — блок остаётся до сверки следующего запуска`,
      ),
  );
}

function writeKept(r: OutboxRecord): boolean {
  const kept = cfg.moveAttsToVault(r).ok && !writeQuestion(r);
  if (kept) setFlag(r, 'qSaved', true);
  return kept;
}

/** Returns a message to the queue; its question leaves the chat until it is sent again. */
export function giveBack(r: OutboxRecord, reason: string): boolean {
  const asked = r.qSaved || r.state === 'accepted';
  return transition(r, 'queued', { reason, ...(asked && takeBackQuestion(r)) });
}

/** The answer names the message. */
export function settleCompleted(r: OutboxRecord): void {
  if (!isInFlight(r)) return;
  if (r.hold === 'save') setFlag(r, 'pendComplete', true);
  else complete(r);
}

function complete(r: OutboxRecord): void {
  const extra: TransitionExtra = r.appTurnId ? { appTurnId: r.appTurnId } : {};
  const steps: OutboxState[] = r.state === 'accepted' ? ['completed'] : ['accepted', 'completed'];
  const failed = steps.find((next) => !transition(r, next, extra));
  // Until the line stands, the flag keeps the message from being sent again.
  setFlag(r, 'pendComplete', failed !== undefined);
  if (failed) cfg.fateRetry(r, failed, extra);
}
