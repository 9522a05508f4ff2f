import { existsSync, realpathSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';

/** For each busy repository, the end of the operation that asked last. */
const repoLocks = new Map<string, Promise<unknown>>();

export function realPathOf(dir: string): string {
  try {
    return realpathSync.native(dir);
  } catch {
    return resolve(dir);
  }
}

/** The root of the repository that holds the folder, found without starting git; outside any, the folder itself. */
export function repoRootOf(dir: string): string | undefined {
  if (!dir) return undefined;
  const start = realPathOf(dir);
  for (let folder = start; ; folder = dirname(folder)) {
    if (existsSync(join(folder, '.git'))) return folder;
    if (dirname(folder) === folder) return start;
  }
}

/**
 * Runs the operations on one repository strictly in turn, readers too: a status takes git's index lock as well.
 * A handler holds it around all its runs; the runner never takes it.
 */
export async function withRepoLock<Result>(dir: string, operation: () => Promise<Result>): Promise<Result> {
  const key = repoRootOf(dir);
  if (key === undefined) return Promise.resolve().then(operation);
  const result = (repoLocks.get(key) ?? Promise.resolve()).then(() => operation());
  const gate = result.catch(() => undefined);
  repoLocks.set(key, gate);
  try {
    return await result;
  } finally {
    if (repoLocks.get(key) === gate) repoLocks.delete(key);
  }
}
