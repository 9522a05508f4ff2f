import { setTimeout as wait } from 'node:timers/promises';

export interface Pace {
  /** From now on slow answers no longer take their time, the one under way included. */
  hurry(): void;
  /** Done while the next slow piece is said, which takes as long as this. */
  meanwhile(happens: () => Promise<void>): void;
}

export function createPace(): Pace & { pause(ms: number): Promise<void> } {
  const hurried = new AbortController();
  const events: (() => Promise<void>)[] = [];
  return {
    hurry: () => hurried.abort(),
    meanwhile: (happens) => void events.push(happens),
    async pause(ms) {
      if (ms <= 0) return;
      await events.shift()?.();
      await wait(ms, undefined, { signal: hurried.signal }).catch(() => undefined);
    },
  };
}
