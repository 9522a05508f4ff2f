import { setTimeout as wait } from 'node:timers/promises';

export interface Pace {
  /** From now on slow answers no longer take their time, the one under way included. */
  hurry(): void;
}

export function createPace(): Pace & { pause(ms: number): Promise<void> } {
  let isHurried = false;
  return {
    hurry() {
      isHurried = true;
    },
    async pause(ms) {
      if (ms > 0 && !isHurried) await wait(ms);
    },
  };
}
