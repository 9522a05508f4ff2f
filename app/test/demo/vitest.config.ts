// npm run tour: takes the README's pictures from the demo.
import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['app/test/demo/tour.ts'],
    globalSetup: 'scripts/build-first.mjs',
    testTimeout: 900_000,
    hookTimeout: 240_000,
  },
});
