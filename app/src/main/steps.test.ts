import { expect, test } from 'vitest';
import { startInOrder, stopInOrder } from './steps.ts';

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
