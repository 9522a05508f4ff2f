// For `npm run hour`, which goes on for as long as somebody uses the workspace.
import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['app/test/hour/hour.ts'],
    globalSetup: 'scripts/build-first.mjs',
    disableConsoleIntercept: true,
    testTimeout: 0,
    hookTimeout: 240_000,
  },
});
