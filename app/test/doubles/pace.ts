import { setTimeout as wait } from 'node:timers/promises';

export interface Pace {
  /** From now on slow answers no longer take their time, the one under way included. */
  hurry(): void;
}

export function createPace(): Pace & { pause(ms: number): Promise<void> } {
  const hurried = new AbortController();
  return {
    hurry: () => hurried.abort(),
    async pause(ms) {
      if (ms > 0) await wait(ms, undefined, { signal: hurried.signal }).catch(() => undefined);
    },
  };
}
