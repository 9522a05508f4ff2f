// npm run films [-- -t NAME]: records the films of the intro cards and the slides from the running workspace.
import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['app/test/films/all.ts'],
    globalSetup: 'scripts/build-first.mjs',
    testTimeout: 600_000,
    hookTimeout: 240_000,
    expect: { poll: { timeout: 60_000 } },
  },
});
