/*
 * Checks that a failing or hanging step holds up no other, and when a quit waits for saving. The
 * quit cases drive `runSteps` through a bare event emitter in place of the shell, with a save
 * whose end the test decides.
 */
import { EventEmitter } from 'node:events';
import { expect, test, vi } from 'vitest';
import { runSteps, startInOrder, stopInOrder } from './steps.ts';
import type { Workspace } from './wiring/workspace.ts';

const broken = {
  name: 'broken',
  run() {
    throw new Error('no');
  },
};

test('a failing start-up step does not keep the next from running', async () => {
  const seen: string[] = [];
  // It pushes only after an await, so 'slow' comes before 'last' only if each step is awaited.
  const slow = { name: 'slow', run: async () => void seen.push(await Promise.resolve('slow')) };
  await startInOrder([slow, broken, { name: 'last', run: () => seen.push('last') }]);
  expect(seen).toEqual(['slow', 'last']);
});

test('stopping begins every step at once and does not wait for one that never ends', async () => {
  const seen: string[] = [];
  const hanging = { name: 'hanging', run: () => new Promise(() => seen.push('hanging')) };
  const soon = { name: 'soon', run: async () => void seen.push(await Promise.resolve('soon')) };
  await stopInOrder([hanging, broken, soon], 50);
  expect(seen).toEqual(['hanging', 'soon']);
});

// Columns: quit requests, whether the save succeeds, whether quitting has begun before the save
// ends, and whether it has begun after.
test.each([
  ['waits for the end of what is being saved', 1, true, false, true],
  ['waits no longer when it is asked for again', 2, true, true, true],
  ['leaves the window open with the word that a file is not saved', 1, false, false, false],
])('a quit %s', async (_does, requests, isWhole, isSoon, isOver) => {
  let isQuitting = false;
  let finish: (isWhole: boolean) => void = () => {};
  const saving = new Promise<boolean>((resolve) => {
    finish = resolve;
  });
  // Only the first call answers a pending save; later ones answer undefined, which lets the quit
  // go ahead.
  const saved = vi.fn<() => typeof saving | undefined>().mockReturnValueOnce(saving);
  const app = Object.assign(new EventEmitter(), {
    whenReady: async () => {},
    quit: () => app.emit('before-quit', { preventDefault() {} }),
    exit: vi.fn(),
  });
  const workspace = {
    shell: { app },
    // A window is there, so a failed save keeps the workspace open.
    getMainWindow: () => ({}),
    isQuitting: () => isQuitting,
    beginQuit() {
      isQuitting = true;
    },
  };
  runSteps(workspace as unknown as Workspace, { start: [], quit: [], last: [] }, saved);
  for (let request = 0; request < requests; request++) app.quit();
  expect(isQuitting).toBe(isSoon);
  finish(isWhole);
  // `runSteps` attached its handler to this promise first, so that has run by the time this line
  // goes on.
  await saving;
  expect(isQuitting).toBe(isOver);
  // The next one has nothing to wait for.
  app.quit();
  // The exit follows several promises, hence the poll. Exactly one call shows that repeated
  // requests end the process once.
  await expect.poll(() => app.exit.mock.calls).toEqual([[0]]);
});
