// What a line would leave among the person's own files, outside the open projects. No road of an agent leads there.
import { homedir } from 'node:os';
import { isAbsolute } from 'node:path';
import { programName, scanLooseSegments } from '../../../control-core/commands/step-effect-report.ts';
import { isWithin, isWithinAny, resolveSafe } from '../../core/safe/index.ts';
import { realRoots } from '../files/places.ts';

/** Where people keep files, besides their home. */
const DISKS = ['/media', '/mnt', '/run/media', '/Volumes'];
const HOME = /^(?:~|\$HOME|\$\{HOME\})(?=\/|$)/;
const WRITES_LAST = ['cp', 'mv', 'tee'];

/**
 * Hidden folders belong to programs. A relative name is the agent's own, in its folder: from the folder in which this
 * program was started, mostly the person's home, it would seem to lie there.
 */
export const isPersonsPlace = (path: string): boolean =>
  isAbsolute(path) &&
  !path.includes('/.') &&
  [homedir(), resolveSafe(homedir()), ...DISKS].some((place) => path !== place && isWithin(path, place));

/** Whether the line copies, moves or prints something to such a place. */
export function leavesProjects(line: string): boolean {
  const written = (scanLooseSegments(line) ?? []).flatMap(({ words: [program = '', ...rest], redirects }) => [
    ...redirects.map(({ target }) => target),
    ...(WRITES_LAST.includes(programName(program)) ? rest.slice(-1) : []),
  ]);
  return written
    .map((name) => name.replace(HOME, homedir()))
    .some((path) => isPersonsPlace(path) && !isWithinAny(resolveSafe(path), realRoots()));
}
