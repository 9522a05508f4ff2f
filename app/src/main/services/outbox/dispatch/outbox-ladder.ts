import { SAVE_RETRY_MS } from '../records/outbox-states.ts';

/** A detached one-shot timer: what waits never keeps the process alive. */
type Timer = (run: () => void, ms: number) => NodeJS.Timeout;

/** Gives the timer of the current wiring: what was armed under an earlier one does nothing. */
export type TimerPort = () => Timer;

/** Tries again until `settled` answers true: after 2, 10 and 30 seconds, then each minute for a day. */
export function retryLadder(timer: TimerPort, settled: () => boolean, giveUp: () => void, step = 0): void {
  const wait = SAVE_RETRY_MS[step];
  if (wait === undefined) {
    giveUp();
    return;
  }
  timer()(() => {
    if (!settled()) retryLadder(timer, settled, giveUp, step + 1);
  }, wait);
}
