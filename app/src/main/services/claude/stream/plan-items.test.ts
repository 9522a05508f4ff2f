/*
 * Builds up a task list call by call, as an agent would, and checks what the plan shows after each
 * step, including a restart that reads task files from a temporary folder.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { keptTasks } from './kept-tasks.ts';
import { createdTaskId, createTaskPlan } from './plan-items.ts';

test('a task after a finished plan starts a new plan', () => {
  const plan = createTaskPlan();
  plan.add('1', 'read');
  plan.add('2', 'write');
  // The id comes as a number here; `update` turns it into a string before the lookup, so it still
  // finds '2'.
  expect(plan.update({ taskId: 2, status: 'in_progress', subject: 'write it' })).toEqual([
    { text: 'read', status: 'todo' },
    { text: 'write it', status: 'doing' },
  ]);
  expect(plan.update({ taskId: '9', status: 'completed' })).toBeUndefined();
  plan.update({ taskId: '1', status: 'deleted' });
  plan.update({ taskId: '2', status: 'completed' });
  // With 1 deleted and 2 completed, no open task is left, so `add` clears the list first.
  expect(plan.add('3', 'check')).toEqual([{ text: 'check', status: 'todo' }]);
});

test('tasks that are made at once after a restart stand in their order', () => {
  const data = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', data);
  const folder = join(data, 'claude-home/tasks/c1');
  mkdirSync(folder, { recursive: true });
  const subjects = ['plan', 'read', 'write'];
  for (const [at, subject] of subjects.entries())
    writeFileSync(join(folder, `${at + 1}.json`), JSON.stringify({ subject, status: 'pending' }));
  // The bound 2 takes only task 1 from the folder, though all three files exist.
  const plan = createTaskPlan(keptTasks('c1', 2));
  plan.add('2', 'read');
  expect(plan.add('3', 'write').map(({ text }) => text)).toEqual(subjects);
});

test.each([
  [{ task: { id: 7 } }, 'Task #1 created', '7'],
  [undefined, [{ text: 'Task' }, { text: '#12 created' }], '12'],
  [null, 'created', ''],
])('the id of a created task: %j %j', (result, content, id) => {
  expect(createdTaskId(result, content)).toBe(id);
});
