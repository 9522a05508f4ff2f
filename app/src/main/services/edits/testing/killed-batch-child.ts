// Commits one batch, or settles the one that was interrupted, and kills itself, as kill -9 does, right after the change
// on disk that it is told.
import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { IDENTITY, idOf, openEdits } from './edits-fixture.ts';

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
else {
  // The first comes as the bytes of a picture or a long table do, of which the record holds only the place.
  const made = { at: join(home, 'made'), hash: sha256Hex('ONE'), size: 3 };
  fs.writeFileSync(made.at, 'ONE');
  const first = edits.proposeMade({ path: at('a.md'), beforeRevision: sha256Hex('one') }, made);
  edits.decideBatch([idOf(first), ...threeChanges().slice(1)], IDENTITY, yes, yes);
}
