// For `npm run kills`, which is too long for the suite.
import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['app/test/kills/play.ts'],
    globalSetup: 'scripts/build-first.mjs',
    disableConsoleIntercept: true,
    testTimeout: 0,
    hookTimeout: 240_000,
  },
});
