import { dirname, join, resolve } from 'node:path';
import { orElse } from '../../core/attempt.ts';
import { disk, isThere } from '../../core/safe/index.ts';

const textAt = (path: string): string => orElse(() => disk().bytes(path).toString(), '');

/** Where git keeps the state of the work tree that holds this folder, if any does. */
export function repositoryOf(folder: string): string | undefined {
  const place = join(folder, '.git');
  if (!isThere(place)) return dirname(folder) === folder ? undefined : repositoryOf(dirname(folder));
  // A linked work tree and a submodule have a file there, which names the folder.
  const named = /^gitdir: (.+)$/m.exec(textAt(place))?.[1];
  return named ? resolve(folder, named) : place;
}

/** The branch on which a folder is, as git notes it; empty without one. */
export function branchAt(folder: string): string {
  const repository = repositoryOf(folder);
  return repository ? textAt(join(repository, 'HEAD')) : '';
}
