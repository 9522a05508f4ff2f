import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { parseRecord, textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { namesIn } from '../../../core/look-up.ts';
import { isSafeArg } from '../../../core/safe/index.ts';
import { userDataDir } from '../../../core/user-data.ts';
import { isFinished, type Task } from './plan-items.ts';

/**
 * What the program itself keeps of a chat's list, one file a task: after a restart the agent goes on with it. A new task
 * and those made along with it, which stand there already, are told one by one.
 */
export function keptTasks(listId: string, newId = Infinity): Map<string, Task> {
  const tasks = new Map<string, Task>();
  if (!isSafeArg(listId)) return tasks;
  const folder = join(userDataDir(), 'claude-home/tasks', listId);
  const ids = namesIn(folder).map((name) => Number(/^(\d+)\.json$/.exec(name)?.[1] ?? Infinity));
  let changedAt = 0;
  for (const id of ids.filter((id) => id < newId).sort((a, b) => a - b)) {
    const file = join(folder, `${id}.json`);
    const task = parseRecord(orElse(() => readFileSync(file, 'utf8'), ''));
    const times = orElse(() => statSync(file), undefined);
    const text = textOf(task?.subject);
    if (!text || !times) continue;
    // The program keeps finished plans too. This task came after one, and began the next.
    if (isFinished(tasks) && changedAt <= times.birthtimeMs) tasks.clear();
    changedAt = Math.max(changedAt, times.mtimeMs);
    tasks.set(String(id), { text, status: textOf(task?.status) });
  }
  return tasks;
}
