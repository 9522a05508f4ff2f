import { delimiter, join } from 'node:path';
import { CMD_VERBS, type CmdLink, cmdParse, cmdSimpleForm } from '../../../shared/cmd-parse.ts';
import { isExecutable, isFolder } from '../../core/look-up.ts';
import { buildEnv, multiNamed, resolveSafe } from '../../core/safe/index.ts';
import { lstatSync } from '../../core/safe/patient-fs.ts';
import { absArg, type RawCommand } from './command-targets.ts';

export { isFolder as isDir } from '../../core/look-up.ts';
export { commandPlaces, commandTarget, commandTargets } from './command-targets.ts';

interface BulkOptions {
  /** The command's real working folder; without it a relative path proves nothing. */
  cwd?: string | undefined;
  /** The path belt of the project files. */
  isSafePath?(path: string): boolean;
}

// The person and the agent can write into the other program folders.
const SYS_BIN_DIRS = ['/bin/', '/usr/bin/'];
const OPERANDS = 2;
const BELT_CODES = ['list', 'read', 'search', 'mkdir'];
/** They show names only, or make a new folder. */
const NO_CONTENT_VERBS = ['list', 'mkdir'];
const MAX_LENGTH = 4096;

/** Whether such commands may be allowed in bulk: proven to destroy nothing, carry nothing away and stay in the belt. */
export function commandBulkSafe(raw: RawCommand, { cwd, isSafePath }: BulkOptions): boolean {
  if (!cmdReadable(raw) || !isSafePath) return false;
  const { code, links } = cmdParse(raw);
  if (!links?.every((link) => isSystemProg(link.word, link.prog))) return false;
  const inBelt = (path: string) => {
    const absolute = absArg(path, cwd);
    return absolute !== '' && isSafePath(absolute);
  };
  if (!links.every((link) => link.paths.every(inBelt))) return false;

  if (BELT_CODES.includes(code)) {
    // A bare `ls` or a recursive search goes to a folder that nobody named.
    const namesItsObject = (link: CmdLink, index: number) =>
      link.paths.length > 0 || (index > 0 && !link.deep);
    const showsNoSecretContent = (link: CmdLink) =>
      NO_CONTENT_VERBS.includes(CMD_VERBS.get(link.prog) ?? '') ||
      link.paths.every((path) => contentProvable(absArg(path, cwd)));
    return links.every(namesItsObject) && links.every(showsNoSecretContent);
  }
  if (code === 'copy') {
    const [source, target] = bareOperands(links);
    return !!source && !!target && contentProvable(absArg(source, cwd)) && !pathTaken(absArg(target, cwd));
  }
  return false;
}

/** Whether a bare copy or move would make an existing file disappear. A fact for the card's label only. */
export function commandTargetTaken(raw: RawCommand, { cwd }: Pick<BulkOptions, 'cwd'> = {}): boolean {
  if (!cmdReadable(raw)) return false;
  const { code, links } = cmdParse(raw);
  if (!links || (code !== 'copy' && code !== 'move')) return false;
  const target = absArg(bareOperands(links)[1] ?? '', cwd);
  return target !== '' && !isFolder(target) && pathTaken(target);
}

function cmdReadable(raw: RawCommand): boolean {
  const length = typeof raw === 'string' ? raw.length : raw.join(' ').length;
  return length <= MAX_LENGTH && cmdSimpleForm(raw);
}

function bareOperands(links: CmdLink[]): string[] {
  const paths = links.length === 1 ? (links[0]?.paths ?? []) : [];
  return paths.length === OPERANDS ? paths : [];
}

// A folder would be read through and through; a second name may belong to a file outside the belt.
const contentProvable = (path: string) => path !== '' && !isFolder(path) && multiNamed(path) === false;

// A dangling link is taken too: writing goes through it. So is whatever the disk won't tell.
function pathTaken(path: string): boolean {
  try {
    return lstatSync(path, { throwIfNoEntry: false }) !== undefined;
  } catch {
    return true;
  }
}

/** Whether the word runs the system's own program: as found along the search path and as its link resolves. */
function isSystemProg(word: string, prog: string): boolean {
  if (!prog) return false;
  const place = word === prog ? firstOnPath(prog) : word;
  const isSystems = (path: string) => SYS_BIN_DIRS.some((folder) => path === folder + prog);
  return isSystems(place) && isSystems(resolveSafe(place));
}

/** As a shell looks: a folder that this user can't enter holds no program. */
function firstOnPath(prog: string): string {
  const folders = (buildEnv().PATH ?? '').split(delimiter);
  const found = folders.map((folder) => join(folder || '.', prog)).find(isExecutable);
  return found ?? '';
}
