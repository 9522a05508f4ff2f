import { retryLadder, type TimerPort } from '../dispatch/outbox-ladder.ts';
import { questionFact } from '../dispatch/outbox-question.ts';
import type { OutboxRecord } from '../outbox-types.ts';
import { intendQOrphan, setFlag, transition } from '../records/outbox-record.ts';
import { TERMINAL } from '../records/outbox-states.ts';

interface DiscardConfig {
  log(text: string): void;
  timer: TimerPort;
}

let cfg: DiscardConfig;

export function init(config: DiscardConfig): void {
  cfg = config;
}

/** True once the message is canceled on disk. Until then it is banned from sending, and the line is tried again. */
export function discardRec(r: OutboxRecord, reason: string): boolean {
  if (TERMINAL.has(r.state)) return true;
  // In every other state a turn took the message, and its question belongs to the history.
  if (!r.qOrphan && (r.state === 'queued' || r.state === 'needs_decision')) {
    const fact = questionFact(r);
    if (fact === 'present' || fact === 'unknown') intendQOrphan(r, true);
  }
  const cancel = () => {
    const done = TERMINAL.has(r.state) || transition(r, 'canceled', { reason });
    if (done) setFlag(r, 'cancelPending', false);
    return done;
  };
  if (cancel()) return true;
  if (!r.cancelPending) {
    setFlag(r, 'cancelPending', true);
    retryLadder(
      cfg.timer,
      () => !r.cancelPending || cancel(),
      () =>
        cfg.log(
          `строка отмены не легла после всех повторов (${r.qid}) — запрет отправки держится до перезапуска`,
        ),
    );
  }
  return false;
}
