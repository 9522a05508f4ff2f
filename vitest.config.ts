import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['app/**/*.test.ts'],
    testTimeout: 30_000,
    hookTimeout: 60_000,
    // Real programs and windows answer later on a busy machine.
    expect: { poll: { timeout: 10_000 } },
  },
});
