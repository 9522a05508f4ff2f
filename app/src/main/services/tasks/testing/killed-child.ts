// Appends one event, and kills itself, as kill -9 does, just before its n-th step on the disk.
import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { createTaskAggregateStore } from '../memory/task-aggregate-store.ts';
import { sourceOf } from './plans.ts';
import { startSeal } from './seal.ts';

/**
 * `fatal` counts from 1 across all five functions together, not for each by itself.
 */
const [directory = '', taskId = '', fatal = ''] = process.argv.slice(2);
await startSeal(directory);
const store = createTaskAggregateStore({ directory });
/**
 * The store is opened and read before the functions are swapped, so step 1 is the first one that
 * the append takes.
 */
const { revision } = store.read(taskId);
let steps = 0;
for (const name of ['openSync', 'writeSync', 'fsyncSync', 'renameSync', 'unlinkSync'] as const) {
  const real = fs[name] as (...args: unknown[]) => unknown;
  const counted = (...args: unknown[]) => {
    steps += 1;
    // The count rises before the real call, so with `fatal` 3 two steps are carried out and the
    // third is not.
    if (steps === Number(fatal)) process.kill(process.pid, 'SIGKILL');
    return real(...args);
  };
  Object.assign(fs, { [name]: counted });
}
// Modules that import these functions from `node:fs` by name see the counted ones only after this
// sync.
syncBuiltinESMExports();
store.addSource(taskId, revision, sourceOf(`killed-${fatal}`));
