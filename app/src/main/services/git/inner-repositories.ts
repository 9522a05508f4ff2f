// Repositories that lie inside another one, such as its submodules. No version of the outer one holds their changes.
import { join } from 'node:path';
import { diskReader } from '../../core/disk-reader.ts';
import { repoRootOf } from './repo-lock.ts';
import { statusOf } from './repo-status.ts';
import { runGit } from './run-git.ts';

/** The first of them with something unsaved, from the outer one's root. */
export async function changedInside(dir: string): Promise<string | undefined> {
  const root = (await repoRootOf(dir)) ?? dir;
  const disk = diskReader(root);
  const { stdout } = await runGit(['ls-files', '--stage', '-z'], root);
  for (const [, name = ''] of stdout.matchAll(/(?<=^|\0)160000 [^\t]*\t([^\0]+)/g)) {
    const inner = join(root, name);
    // One that was never fetched is an empty folder, in which git would tell of the outer one.
    const own = await disk.stat(join(inner, '.git')).catch(() => undefined);
    if (own && (await statusOf(inner)).count > 0) return name;
  }
  return undefined;
}
