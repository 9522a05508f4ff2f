// What vanishes from a project for a command: the files of secrets that git doesn't show anyway, and whatever is closed
// to every agent.
import { relative } from 'node:path';
import { isSecretFile, isWithin } from '../../../core/safe/index.ts';
import { untracked } from '../../engines/project-secrets.ts';
import { closedFolders, closedNames, isRepository } from '../../files/index.ts';
import { closedPlaces } from '../sandbox/person-programs.ts';

/** Hidden before they exist: a file that appears in the project while a command runs is visible to it. */
const ALWAYS = ['.env', '.env.local', '.env.production', '.npmrc', 'auth.json'];

export function hiddenNames(project: string, denied: readonly string[]): string[] {
  const closed = [...denied, ...closedFolders(), ...closedPlaces()]
    .filter((path) => path !== project && isWithin(path, project))
    .map((path) => relative(project, path));
  const secrets = closedNames(project).filter((name) => !isRepository(name) && isSecretFile(name));
  return [...closed, ...untracked(project, [...new Set([...ALWAYS, ...secrets])])];
}
