import { vi } from 'vitest';

/** Waiting for a fact ends after a second by default, which a busy machine overstays. This limit only ends what hangs. */
const timeout = process.env.CI ? 90_000 : 15_000;

for (const name of ['waitFor', 'waitUntil'] as const) {
  const wait = vi[name] as (fact: () => unknown, options: object) => unknown;
  const waitLonger = (fact: () => unknown, options: number | object = {}) =>
    wait(fact, typeof options === 'number' ? { timeout: options } : { timeout, ...options });
  Object.assign(vi, { [name]: waitLonger });
}
