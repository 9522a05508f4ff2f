// What a failed command lacked in its cage. In the person's own terminal it may well work.
import { homedir } from 'node:os';
import { dirname, join, relative } from 'node:path';
import { textOf } from '../../../../shared/values.ts';
import { isThere, resolveSafe } from '../../../core/safe/index.ts';
import { realRoots } from '../../files/index.ts';
import type { CommandRunResult } from '../sandbox/job-types.ts';

/** Signs that the cage lacks a program, a module, a network or a right. A module named by its path is the project's own. */
const LACKS =
  /EPERM|EROFS|EOVERFLOW|Operation not permitted|Read-only file system|Value too large for defined data type|command not found|\bsh: \d+: \S+: not found|Command "?[\w@/.-]+"? not found|\bspawn(Sync)? \S+ ENOENT|Cannot find (?:module|package) (?!['"][./])|(?:[Ff]ailed to|[Cc]ould not|Can't) resolve (?:import )?['"](?![./])|ENOTFOUND|ENETUNREACH|EAI_AGAIN|getaddrinfo|ECONNREFUSED|xcode-select/;
/** Git locks the history even to bring back one file of it. What to do then is told by a word of its own. */
export const HISTORY_CLOSED = /\.git\/[^\n]*: Read-only file system/;
const READ_ONLY = /Read-only file system|EROFS/;
const NOT_FOUND_EXIT = 127;
/** `npx` and `pnpm dlx` ask a registry for a program that isn't installed. */
const ASKED_REGISTRY = /npm (?:error|ERR!) request to|ERR_PNPM_META_FETCH_FAIL/;
const MISSING = /no such file|ENOENT|not found|not exist|cannot (?:find|read)/i;
/** Of a Go module and of a Cargo workspace: they name no whole path. */
const MISSING_ABOVE = /replacement directory \.\.\S* does not exist|failed to find a workspace root/;
const LIMIT_WORD =
  'The command could not run in the isolated copy because its environment is missing a program, network, module or permission. Diagnose the actual error and choose a supported approach within the confirmed task. Do not run it directly in the real project. If unresolved, report the unavailable check and continue independent work. A new package of this repository is found once it is built and the user has run the install.';

/** What the kernel says of a folder that lies under the command's layer. */
const NOT_RENAMED = /\bEXDEV\b|Invalid cross-device link/;
const RENAME_WORD =
  "Here no program can rename a folder of the project, or bring a file in from /tmp by renaming it, but `mv` can. The program isn't at fault: in the user's own terminal this works. Move that folder with mv in a line before it, or give the user the line for their terminal, with a cd to its folder.";

/** The repository of which the project is only a folder, such as one package of many. */
function repositoryAbove(root: string): string | undefined {
  const home = resolveSafe(homedir());
  for (let folder = root; folder !== dirname(folder) && folder !== home; folder = dirname(folder))
    if (isThere(join(folder, '.git'))) return folder === root ? undefined : folder;
  return undefined;
}

function wordOfRepository(above: string, root: string): string {
  const isOpen = realRoots().includes(above);
  const way = isOpen
    ? `${above} is an open project, too: run the line with that folder as \`cwd\`, behind \`cd "${relative(above, root)}" &&\`.`
    : `Ask the user to add ${above} as the project, and to go on in a chat there.`;
  return `This project is only a folder of the repository ${above}. A command sees nothing outside its project: not the packages installed there, not its other packages, not its git history. They are not missing, so do not suggest to install them. ${way}`;
}

/** Whether a command failed for lack of what the repository has beside the project, such as a shared `tsconfig.json`. */
function missesBeside(said: string, above: string, root: string): boolean {
  const own = relative(above, root);
  const isOwn = (path: string) => path.startsWith(own) && !/^[\w.-]/.test(path.slice(own.length));
  const beside = said.split(`${above}/`).slice(1);
  return MISSING_ABOVE.test(said) || (MISSING.test(said) && !beside.every(isOwn));
}

/** For a program that was asked for in vain, though the repository may well have it. */
export function uninstalledWord({ value }: CommandRunResult, root: string): string | undefined {
  const above = ASKED_REGISTRY.test(textOf(value?.stderr)) ? repositoryAbove(root) : undefined;
  return above && wordOfRepository(above, root);
}

const wordOfLinked = (linked: readonly string[]): string =>
  `Here a command can only read what the links, manifests and settings of this project lead to: ${linked.join(', ')}. That lies in another open project: run the line that changes it with its folder there as \`cwd\`.`;

/** `hasTask`: whether the agent may try another way within its task. `linked`: where links of the project lead. */
export function cageLimitOf(
  { outcome, value }: CommandRunResult,
  root: string,
  hasTask: boolean,
  linked: readonly string[],
): string | undefined {
  const [stdout, stderr] = [textOf(value?.stdout), textOf(value?.stderr)];
  const isLimit =
    outcome === 'UNKNOWN' ||
    (outcome === 'FAILED' &&
      (value?.exitCode === NOT_FOUND_EXIT || LACKS.test((stderr + stdout).replace(HISTORY_CLOSED, ''))));
  if (linked.length > 0 && READ_ONLY.test((stderr + stdout).replace(HISTORY_CLOSED, '')))
    return wordOfLinked(linked);
  const above = repositoryAbove(root);
  const lacksGit = stderr.includes('not a git repository');
  if (above && (isLimit || lacksGit || missesBeside(stderr + stdout, above, root)))
    return wordOfRepository(above, root);
  if (outcome === 'FAILED' && NOT_RENAMED.test(stderr)) return RENAME_WORD;
  return isLimit && hasTask ? LIMIT_WORD : undefined;
}
