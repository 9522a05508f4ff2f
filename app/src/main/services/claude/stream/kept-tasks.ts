import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { parseRecord, textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { namesIn } from '../../../core/look-up.ts';
import { isSafeArg } from '../../../core/safe/index.ts';
import { userDataDir } from '../../../core/user-data.ts';
import type { Task } from './plan-items.ts';

/** What the program itself keeps of a chat's list, one file a task: after a restart the agent goes on with it. */
export function keptTasks(listId: string): Map<string, Task> {
  const folder = join(userDataDir(), 'claude-home/tasks', isSafeArg(listId) ? listId : '-');
  const ids = namesIn(folder).flatMap((name) => /^(\d+)\.json$/.exec(name)?.[1] ?? []);
  return new Map(
    ids
      .sort((a, b) => Number(a) - Number(b))
      .flatMap((id) => {
        const task = parseRecord(orElse(() => readFileSync(join(folder, `${id}.json`), 'utf8'), ''));
        const text = textOf(task?.subject);
        return text ? [[id, { text, status: textOf(task?.status) }] as const] : [];
      }),
  );
}
