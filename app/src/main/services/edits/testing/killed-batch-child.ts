// Commits one batch, or undoes the one that was interrupted, and kills itself, as kill -9 does, right after the change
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
const interrupted = edits.recoveryPlan(at('a.md'));
if (interrupted) edits.recoverExact(at('a.md'), interrupted, yes);
else edits.decideBatch(threeChanges(), IDENTITY, yes, yes);
