import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { diskReader } from '../../core/disk-reader.ts';
import { resolveSafe } from '../../core/safe/index.ts';
import { leaveOutOfVersions } from './left-out.ts';
import { isSavedAtHome } from './run-git.ts';

/** For each busy repository, the end of the operation that asked last. */
const repoLocks = new Map<string, Promise<unknown>>();

/** The root of the repository that holds the folder, mostly found without starting git; outside any, the folder itself. */
export async function repoRootOf(dir: string): Promise<string | undefined> {
  if (!dir) return undefined;
  const disk = diskReader(dir);
  const start = (await disk.realPath(dir).catch(() => undefined)) ?? resolve(dir);
  const home = resolveSafe(homedir());
  for (let folder = start; ; folder = dirname(folder)) {
    if (await disk.stat(join(folder, '.git')).catch(() => undefined)) return folder;
    const above = dirname(folder);
    if (above === folder || (above === home && !(await isSavedAtHome(start)))) return start;
  }
}

/**
 * Runs the operations on one repository strictly in turn, readers too: a status takes git's index lock as well.
 * A handler holds it around all its runs; the runner never takes it.
 */
export async function withRepoLock<Result>(dir: string, operation: () => Promise<Result>): Promise<Result> {
  const key = await repoRootOf(dir);
  if (key === undefined) return operation();
  const result = (repoLocks.get(key) ?? Promise.resolve())
    .then(() => leaveOutOfVersions(key, dir))
    .then(() => operation());
  const gate = result.catch(() => undefined);
  repoLocks.set(key, gate);
  try {
    return await result;
  } finally {
    if (repoLocks.get(key) === gate) repoLocks.delete(key);
  }
}
