import { rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { ConfirmDangerous } from '../../access/native-confirm.ts';
import { fillDisk } from '../../files/testing/full-disk.ts';
import { FIRST, refusalOf } from '../testing/plans.ts';
import { startSeal } from '../testing/seal.ts';
import { openStore } from '../testing/store.ts';
import { openChat } from '../testing/turn.ts';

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

test.each([0, 1])(
  'with %i tasks before, a task that the full disk takes but its seal does not is refused, and no start asks about it',
  async (before) => {
    const { store, reopen, directory, context } = openStore();
    const confirm = vi.fn<ConfirmDangerous>();
    const create = (chat: number) =>
      refusalOf(() => store.create({ ...context, conversationRef: `chat ${chat}` }, FIRST));
    await startSeal(directory, confirm);
    for (let chat = 0; chat < before; chat += 1) expect(create(chat)).toBe('passed');
    const room = join(dirname(directory), 'room');
    writeFileSync(room, '');
    fillDisk(join(dirname(directory), 'control-seal.json'), 'ENOSPC', room);
    expect(create(before)).toBe('ENOSPC');
    rmSync(room);
    expect(await startSeal(directory, confirm)).toEqual({ state: 'INTACT' });
    expect(create(before)).toBe('passed');
    expect(await startSeal(directory, confirm)).toEqual({ state: 'INTACT' });
    expect(refusalOf(() => reopen().activeTask(context))).toBe('passed');
    expect(confirm).not.toHaveBeenCalled();
  },
);

test('a message that an agent got while the disk was full holds its work up only until there is room', async () => {
  const { startTurn, message } = openChat('auto');
  const { edit, tools } = startTurn();
  expect(await edit('Old', 'Bakery')).toMatchObject({ ok: true });
  tools.prepareSource('attempt', message('Also a page with the timetable.'));
  disk.isFull = true;
  tools.reconcileSources();
  expect(await edit('Bakery', 'Baker')).toMatchObject({ code: 'TASK_DISK_FULL' });
  disk.isFull = false;
  expect(await edit('Bakery', 'Baker')).toMatchObject({ ok: true });
});
