// `chmod +x run.sh` behind the call that has written it: an agent may make its own file a program later, too.
import { join } from 'node:path';
import { attempt } from '../../../core/attempt.ts';
import { chmodSync, statSync } from '../../../core/safe/patient-fs.ts';

const EXECUTABLE = 0o111;

export function takeModes(project: string, changes: string, names: readonly string[]): void {
  for (const name of names)
    attempt('[commands] a file is no program', () => {
      const { mode } = statSync(join(project, name));
      const more = statSync(join(changes, name)).mode & EXECUTABLE & ~mode;
      if (more) chmodSync(join(project, name), (mode & 0o777) | more);
    });
}
