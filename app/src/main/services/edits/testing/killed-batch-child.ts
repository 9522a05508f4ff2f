// Commits one batch, or settles the one that was interrupted, and kills itself, as kill -9 does, right after the change
// on disk that it is told.
import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { IDENTITY, openEdits } from './edits-fixture.ts';

const [home = '', killAt = ''] = process.argv.slice(2);
let changes = 0;
for (const name of ['writeSync', 'renameSync', 'linkSync', 'rmSync'] as const) {
  const real = fs[name] as (...args: unknown[]) => unknown;
  Object.assign(fs, {
    [name](...args: unknown[]) {
      const result = real(...args);
      changes += 1;
      if (changes === Number(killAt)) process.kill(process.pid, 'SIGKILL');
      return result;
    },
  });
}
syncBuiltinESMExports();

const { edits, at, threeChanges } = openEdits(home);
const yes = () => true;
if (edits.recoveryPlan(at('a.md'))) edits.settleInterrupted();
else edits.decideBatch(threeChanges(), IDENTITY, yes, yes);
