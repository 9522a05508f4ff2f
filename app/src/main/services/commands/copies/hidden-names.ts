// What vanishes from a project for a command: the files of secrets that git doesn't show anyway, and whatever is closed
// to every agent.
import { join, relative } from 'node:path';
import { isSecretFile, isSurelySecret, isWithin } from '../../../core/safe/index.ts';
import { keptSecret } from '../../engines/project-secrets.ts';
import { closedFolders, closedNames, isRepository } from '../../files/index.ts';
import { closedPlaces } from '../sandbox/person-programs.ts';

/** Hidden before they exist: a file that appears in the project while a command runs is visible to it. */
const ALWAYS = ['.env', '.env.local', '.env.production', '.npmrc', 'auth.json'];

/** Python's libraries, in a virtual environment of any name. What they call "passwords" is a list of bad ones. */
const LIBRARIES = /(?:^|\/)site-packages\//;

const isSecret = (path: string) => (LIBRARIES.test(path) ? isSurelySecret : isSecretFile)(path);

export function hiddenNames(project: string, denied: readonly string[]): string[] {
  const closed = [...denied, ...closedFolders(), ...closedPlaces()]
    .filter((path) => path !== project && isWithin(path, project))
    .map((path) => relative(project, path));
  const secrets = closedNames(project).filter((name) => !isRepository(name) && isSecret(join(project, name)));
  return [...closed, ...keptSecret(project, [...new Set([...ALWAYS, ...secrets])])];
}
