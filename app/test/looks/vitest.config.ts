// npm run looks [-- FILE] [-- -t NAME]: walks the views in every look, lists what is wrong and saves pictures in .shots/looks/.
// LOOKS=hy,en keeps to some looks, VIEWS=settings to the views whose names match.
// PRESS=tab also presses every button of such views once, which may leave a later view unreachable.
import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['app/test/looks/*.walk.ts'],
    globalSetup: 'scripts/build-first.mjs',
    fileParallelism: false,
    disableConsoleIntercept: true,
    testTimeout: 1_800_000,
    hookTimeout: 240_000,
    expect: { poll: { timeout: 60_000 } },
  },
});
