import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { LongFirst } from './app/test/long-first.ts';

export default defineConfig({
  test: {
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['app/src/**/*.test.ts'],
          setupFiles: ['app/src/renderer/state/testing/quiet-rooms.ts'],
        },
      },
      {
        extends: true,
        test: { name: 'window', include: ['app/test/**/*.test.ts'], globalSetup: 'scripts/build-first.mjs' },
      },
    ],
    // No test may meet the person's real bot.
    env: { VARNOLT_LIVE_SESSION_SOCKET: '/nonexistent/bot.sock' },
    setupFiles: ['app/test/page-timers.ts', 'app/test/patience.ts'],
    sequence: { sequencer: LongFirst },
    // The long tests wait for programs more than they work: a small machine can run some more of them.
    maxWorkers: Math.max(4, availableParallelism()),
    // Real programs and windows take their time on a busy machine: these limits only end what hangs.
    testTimeout: 600_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: process.env.CI ? 90_000 : 15_000 } },
  },
});
