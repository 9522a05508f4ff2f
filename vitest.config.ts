import { readdirSync, readFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { delimiter } from 'node:path';
import { defineConfig } from 'vitest/config';
import { LongFirst } from './app/test/long-first.ts';

const testsThatName = (sign: RegExp, folder: string, recursive: boolean) =>
  readdirSync(folder, { recursive, encoding: 'utf8' })
    .map((name) => `${folder}/${name}`)
    .filter((file) => file.endsWith('.test.ts') && sign.test(readFileSync(file, 'utf8')));

// Zero leaves the number to the whole run, and so to the command line.
const maxWorkers = 0;
// A process of its own costs more than most files' tests, so they take turns in a few.
const shared = { maxWorkers, isolate: false, setupFiles: ['app/test/fresh-start.ts'] };

/** These need their own: for a page, a mocked module, real programs, or a package that sets globals. */
const apart = [
  'app/src/renderer/**/*.test.ts',
  ...testsThatName(/@vitest-environment|vi\.(do)?[mM]ock\(|clips\.ts|MayRun|unpdf/, 'app/src', true),
  ...testsThatName(/@vitest-environment|vi\.(do)?[mM]ock\(/, 'app/test', false),
];

export default defineConfig({
  test: {
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['app/src/**/*.test.ts'],
          exclude: apart,
          ...shared,
          // None of these takes a minute on an idle machine.
          testTimeout: 300_000,
        },
      },
      {
        extends: true,
        test: {
          name: 'apart',
          include: apart,
          maxWorkers,
          setupFiles: ['app/src/renderer/state/testing/quiet-rooms.ts'],
        },
      },
      {
        extends: true,
        test: {
          name: 'window',
          include: ['app/test/**/*.test.ts'],
          exclude: [...apart, '**/node_modules/**'],
          globalSetup: 'scripts/build-first.mjs',
          ...shared,
        },
      },
    ],
    env: {
      // No test may meet the person's real bot.
      VARNOLT_LIVE_SESSION_SOCKET: '/nonexistent/bot.sock',
      // Else each start of ffmpeg starts a thread for every core, for a library that it never uses.
      OPENBLAS_NUM_THREADS: '1',
      // Else a bash that a test starts takes its pipe for a remote login, and reads the person's own .bashrc first.
      SHLVL: '1',
      // A manager of Python's versions stands there, which starts fifty programs before each Python.
      PATH: (process.env.PATH ?? '')
        .split(delimiter)
        .filter((folder) => !folder.endsWith('/shims'))
        .join(delimiter),
    },
    setupFiles: ['app/test/own-data.ts', 'app/test/own-timers.ts', 'app/test/patience.ts'],
    sequence: { sequencer: LongFirst },
    // A window with its agent keeps more than one core busy: with a worker for each core they hold each other up.
    maxWorkers: Math.max(4, Math.ceil(availableParallelism() * 0.75)),
    // Real programs and windows take their time on a busy machine: these limits only end what hangs. The longest test
    // takes three minutes on an idle one.
    testTimeout: 1_800_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: process.env.CI ? 240_000 : 60_000 } },
  },
});
