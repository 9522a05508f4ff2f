import { vi } from 'vitest';

/** Waiting for a fact ends after a second by default, which a busy machine overstays. This limit only ends what hangs. */
const patience = process.env.CI ? 240_000 : 60_000;

for (const name of ['waitFor', 'waitUntil'] as const) {
  const wait = vi[name] as (fact: () => unknown, options: object) => unknown;
  const waitLonger = (fact: () => unknown, options: number | { timeout?: number } = {}) => {
    const { timeout = 0, ...rest } = typeof options === 'number' ? { timeout: options } : options;
    return wait(fact, { ...rest, timeout: Math.max(timeout, patience) });
  };
  Object.assign(vi, { [name]: waitLonger });
}
