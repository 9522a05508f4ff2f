import { expect, test, vi } from 'vitest';
import { refusalOf } from '../testing/plans.ts';
import { openStore } from '../testing/store.ts';

const disk = vi.hoisted(() => ({ isFull: false }));
vi.mock('node:fs', async (importOriginal) => {
  const fs = await importOriginal<typeof import('node:fs')>();
  const openSync: typeof fs.openSync = (path, flags, mode) => {
    if (disk.isFull && flags === 'wx') throw Object.assign(new Error('no space left'), { code: 'ENOSPC' });
    return fs.openSync(path, flags, mode);
  };
  return { ...fs, openSync };
});

test('after a full disk the memory goes on, and the step whose result it could not take down is over', async () => {
  const { store, confirm, startOf } = openStore();
  const task = await confirm();
  const start = startOf(task);
  store.recordActionStart(task.taskId, start);
  expect(store.cutOffActions(task.taskId)).toEqual([]);
  disk.isFull = true;
  const result = { ...start, outcome: 'FAILED', resultHash: start.inputHash } as const;
  expect(refusalOf(() => store.recordAction(task.taskId, result))).toBe('ENOSPC');
  disk.isFull = false;
  expect(store.cutOffActions(task.taskId)).toEqual([start]);
});
