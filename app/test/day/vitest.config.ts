// For `npm run day`, which plays all that `npm test` takes a diagonal of.
import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['app/test/day/all.ts'],
    globalSetup: 'scripts/build-first.mjs',
    maxConcurrency: 2,
    reporters: ['verbose'],
    testTimeout: 900_000,
    hookTimeout: 240_000,
    expect: { poll: { timeout: 180_000 } },
  },
});
