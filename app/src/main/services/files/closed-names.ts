// The names in a project that a command or an agent's own shell may not see as they are.
import { basename, join } from 'node:path';
import { orElse } from '../../core/attempt.ts';
import { disk, isSecretFile } from '../../core/safe/index.ts';
import { isSkippedName } from './path-belt.ts';

const FOLDERS_MAX = 20_000;

/** A file of secrets, or the place of a repository. */
export const isClosedName = (name: string, isFolder: boolean): boolean =>
  name === '.git' || (!isFolder && isSecretFile(name));

/** For a project that nobody watches. */
export function walkClosedNames(root: string): string[] {
  const names: string[] = [];
  const folders = [''];
  for (const folder of folders) {
    for (const [name, isFolder] of orElse(() => disk().list(join(root, folder)), [])) {
      const path = join(folder, name);
      if (isClosedName(name, isFolder)) names.push(path);
      if (isFolder && folders.length < FOLDERS_MAX && !isSkippedName(name)) folders.push(path);
    }
  }
  return names;
}

export const isRepository = (name: string): boolean => basename(name) === '.git';
