import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { parseRecord, textOf } from '../../../../shared/values.ts';
import { attempt, orElse } from '../../../core/attempt.ts';
import { namesIn } from '../../../core/look-up.ts';
import { isSafeArg } from '../../../core/safe/index.ts';
import { userDataDir } from '../../../core/user-data.ts';
import { writeFileAtomic } from '../../files/index.ts';
import type { Task } from './plan-items.ts';

/** Holds the number of the plan's first task: the program keeps those of finished plans, too. */
const START_FILE = 'plan-start';

const folderOf = (listId: string) =>
  join(userDataDir(), 'claude-home/tasks', isSafeArg(listId) ? listId : '-');

export const notePlanStart = (listId: string, taskId: string): void =>
  attempt('[claude] start of the plan not kept', () =>
    writeFileAtomic(join(folderOf(listId), START_FILE), taskId),
  );

/**
 * What the program itself keeps of a chat's list, one file a task: after a restart the agent goes on with it. A new task
 * and those made along with it, which stand there already, are told one by one.
 */
export function keptTasks(listId: string, newId = Infinity): Map<string, Task> {
  const tasks = new Map<string, Task>();
  const folder = folderOf(listId);
  const start = Number(orElse(() => readFileSync(join(folder, START_FILE), 'utf8'), '0'));
  const ids = namesIn(folder).map((name) => Number(/^(\d+)\.json$/.exec(name)?.[1] ?? Infinity));
  for (const id of ids.filter((id) => start <= id && id < newId).sort((a, b) => a - b)) {
    const task = parseRecord(orElse(() => readFileSync(join(folder, `${id}.json`), 'utf8'), ''));
    const text = textOf(task?.subject);
    if (text) tasks.set(String(id), { text, status: textOf(task?.status) });
  }
  return tasks;
}
