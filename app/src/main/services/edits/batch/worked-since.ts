import { join, sep } from 'node:path';
import { silences } from '../../../core/safe/index.ts';
import { enabledRoots, isSkippedName, realRootOf, walkProjects } from '../../files/index.ts';

/** How long after a crash a program that watches the files, such as a compiler, may still write. */
const ECHO_MS = 60_000;
const ENTRIES_MAX = 300_000;

/** Whether somebody went on in the projects of these files after `time`, in other files or by git. Unknown means yes. */
export async function isWorkedSince(time: number, changed: readonly string[]): Promise<boolean> {
  const end = time + ECHO_MS;
  if (Date.now() < end) return false;
  const roots = enabledRoots().filter((root) =>
    changed.some((path) => path.startsWith(join(realRootOf(root), sep))),
  );
  const budget = { entries: ENTRIES_MAX, isSpent: false };
  const silencesBefore = silences();
  for await (const { root, folder, files, disk } of walkProjects(roots, isSkippedName, budget)) {
    // Git notes each commit, checkout and pull there.
    for (const name of folder === root ? ['.git/logs/HEAD', ...files] : files) {
      const stat = await disk.lstat(join(folder, name)).catch(() => undefined);
      if (stat && stat.mtimeMs > end) return true;
    }
  }
  return budget.isSpent || silences() > silencesBefore;
}
