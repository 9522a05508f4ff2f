import { expect, test } from 'vitest';
import { createdTaskId, createTaskPlan } from './plan-items.ts';

test('a task after a finished plan starts a new plan', () => {
  const plan = createTaskPlan();
  plan.add('1', 'read');
  plan.add('2', 'write');
  expect(plan.update({ taskId: 2, status: 'in_progress', subject: 'write it' })).toEqual([
    { text: 'read', status: 'todo' },
    { text: 'write it', status: 'doing' },
  ]);
  expect(plan.update({ taskId: '9', status: 'completed' })).toBeUndefined();
  plan.update({ taskId: '1', status: 'deleted' });
  plan.update({ taskId: '2', status: 'completed' });
  expect(plan.add('3', 'check')).toEqual([{ text: 'check', status: 'todo' }]);
});

test.each([
  [{ task: { id: 7 } }, 'Task #1 created', '7'],
  [undefined, [{ text: 'Task' }, { text: '#12 created' }], '12'],
  [null, 'created', ''],
])('the id of a created task: %j %j', (result, content, id) => {
  expect(createdTaskId(result, content)).toBe(id);
});
