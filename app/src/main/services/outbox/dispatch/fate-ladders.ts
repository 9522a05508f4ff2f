import type { OutboxRecord, OutboxState, TransitionExtra } from '../outbox-types.ts';
import { setFlag, spinExceeded, transition } from '../records/outbox-record.ts';
import { TERMINAL } from '../records/outbox-states.ts';
import { retryLadder, type TimerPort } from './outbox-ladder.ts';
import { request } from './outbox-pump.ts';
import * as turns from './outbox-turns.ts';

export interface LadderConfig {
  log(text: string): void;
  timer: TimerPort;
}

let cfg: LadderConfig;

export function init(config: LadderConfig): void {
  cfg = config;
}

/** For a message whose step to its engine, or whose question, was not written: asks for its lane again. */
export function scheduleAdvanceRetry(r: OutboxRecord, isHeld: (r: OutboxRecord) => boolean): void {
  if (r.advanceRetryOn) return;
  if (spinExceeded(r)) {
    cfg.log(`лестницы записи ${r.qid} исчерпали общий потолок — дальше события окна и сверка`);
    return;
  }
  setFlag(r, 'advanceRetryOn', true);
  const isWaiting = () => r.state === 'queued' && !r.cancelPending;
  const end = () => {
    setFlag(r, 'advanceRetryOn', false);
    return true;
  };
  retryLadder(
    cfg.timer,
    () => {
      if (!isWaiting() || isHeld(r)) return end();
      request(r.agent, r.chatId, 'advance-retry');
      return !isWaiting() && end();
    },
    () => {
      end();
      cfg.log(
        `шаг к отправке не записался после всех повторов (${r.qid}) — запись ждёт события окна честной queued`,
      );
    },
  );
}

/** For a message whose fate was not written: tries again while nothing else has decided it. */
export function scheduleFateRetry(r: OutboxRecord, next: OutboxState, extra: TransitionExtra): void {
  if (spinExceeded(r)) {
    cfg.log(`лестницы записи ${r.qid} исчерпали общий потолок — доберёт сверка следующего запуска`);
    return;
  }
  const { state, attemptId } = r;
  retryLadder(
    cfg.timer,
    () => {
      if (r.state !== state || r.attemptId !== attemptId || TERMINAL.has(state) || r.cancelPending)
        return true;
      // Its turn still runs and will decide; the ladder keeps its place.
      if (r.appTurnId && turns.has(r.appTurnId)) return false;
      if (!transition(r, next, extra)) return false;
      if (next === 'queued') request(r.agent, r.chatId, 'fate-queued');
      return true;
    },
    () =>
      cfg.log(
        `судьба записи не записалась после всех повторов (${r.qid} → ${next}) — доберёт сверка следующего запуска`,
      ),
  );
}
