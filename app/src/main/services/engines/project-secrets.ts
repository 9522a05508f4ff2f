// The files of secrets that an engine's cage closes inside the projects. The door sees only the names that a line
// spells out: `grep -r TOKEN .` names none.
import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { orElse } from '../../core/attempt.ts';
import { buildEnv, isSurelySecret } from '../../core/safe/index.ts';
import { isSkippedName } from '../files/index.ts';

// The look runs before every turn, so it stays near the top: as far down as `apps/web/config/.env`.
const DEPTH_MAX = 3;
const FOLDERS_MAX = 400;
const FILES_MAX = 64;
const GIT_TIMEOUT_MS = 2000;

function secretNames(root: string): string[] {
  const names: string[] = [];
  const folders = [{ folder: '', depth: 0 }];
  for (const { folder, depth } of folders) {
    for (const entry of orElse(() => readdirSync(join(root, folder), { withFileTypes: true }), [])) {
      const name = join(folder, entry.name);
      if (entry.isFile() && isSurelySecret(name)) names.push(name);
      const goesOn = entry.isDirectory() && depth < DEPTH_MAX && folders.length < FOLDERS_MAX;
      if (goesOn && !isSkippedName(entry.name)) folders.push({ folder: name, depth: depth + 1 });
    }
  }
  return names.slice(0, FILES_MAX);
}

/** Git would show a tracked file all the same, and would take a closed one for a change. */
function untracked(root: string, names: readonly string[]): string[] {
  if (names.length === 0) return [];
  const { stdout } = spawnSync(
    'git',
    ['-c', 'core.fsmonitor=false', '--literal-pathspecs', 'ls-files', '-z', '--', ...names],
    { cwd: root, env: { ...buildEnv(), GIT_NO_LAZY_FETCH: '1' }, encoding: 'utf8', timeout: GIT_TIMEOUT_MS },
  );
  const tracked = (stdout ?? '').split('\0');
  return names.filter((name) => !tracked.includes(name));
}

export const projectSecrets = (roots: readonly string[]): string[] =>
  roots.flatMap((root) => untracked(root, secretNames(root)).map((name) => join(root, name)));
