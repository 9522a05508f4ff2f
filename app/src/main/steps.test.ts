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

test.each([
  ['the end of what is being saved', true, 1, false],
  ['a second request', true, 2, true],
  ['nothing once the window is closed', false, 1, true],
])('a quit waits for %s', async (_for, isOpen, requests, isSoon) => {
  let isQuitting = false;
  let finish = () => {};
  const saved = new Promise<void>((resolve) => {
    finish = resolve;
  });
  const app = Object.assign(new EventEmitter(), {
    whenReady: async () => {},
    quit: () => app.emit('before-quit', { preventDefault() {} }),
    exit: vi.fn(),
  });
  const workspace = {
    shell: { app },
    getMainWindow: () => ({ isDestroyed: () => !isOpen }),
    isQuitting: () => isQuitting,
    beginQuit() {
      isQuitting = true;
    },
  };
  runSteps(workspace as unknown as Workspace, { start: [], quit: [], last: [] }, () => saved);
  for (let request = 0; request < requests; request++) app.quit();
  expect(isQuitting).toBe(isSoon);
  finish();
  await expect.poll(() => app.exit.mock.calls).toEqual([[0]]);
});
