import type { ChildProcess } from 'node:child_process';
import { type Dirent, existsSync, readdirSync, readFileSync, readlinkSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { Duplex } from 'node:stream';
import { orElse } from '../../core/attempt.ts';
import { killed } from '../../core/killed.ts';
import { disk, isWithin, isWithinAny, pathResolved, resolveSafe } from '../../core/safe/index.ts';
import { tieGroup } from '../../core/tied-to-parent.ts';
import type { CageRules } from './cage-rules.ts';
import { busSockets, containerSockets, sessionPlaces } from './closed-places.ts';

export const BWRAP = '/usr/bin/bwrap';

// Without the dropped rights root could unmount a closed folder; another pid space hides /proc/<parent>/root;
// a session of its own keeps the agent from typing into the terminal that the workspace was started from.
const BASE = ['--die-with-parent', '--new-session', '--unshare-pid', '--cap-drop', 'ALL'];
// In a workspace that root has started, the kernel's settings could be written, and one of them names a program to run.
const KERNEL = ['--ro-bind', '/proc/sys', '/proc/sys'];
const WORLD = ['--ro-bind', '/', '/', '--dev', '/dev', '--proc', '/proc', ...KERNEL];

// Sockets without a file, such as the X server's second one, lie in no folder that could be closed. Kernels from 6.12 on
// keep a program from those that were opened outside its own landlock; an older one leaves them open.
const PERL = '/usr/bin/perl';
const NO_ABSTRACT_SOCKETS = `
  my ($create, $enter, $wish) = (444, 446, pack('QQQ', 0, 0, 1));
  my $rules = syscall($create, $wish, 24, 0);
  syscall($enter, $rules, 0) if $rules >= 0;
  delete $ENV{PERL_BADLANG};
  exec { $ARGV[0] } @ARGV or die "$ARGV[0]: $!\\n";
`;

const TEMPORARY_MAX = 200;

interface Mount {
  path: string;
  args: string[];
}

export function bwrapArgs(rules: CageRules, cwd?: string): string[] {
  const deny = real([...rules.deny, ...present(sessionPlaces())]);
  const readable = real([...rules.readable, ...present([process.env.SSH_AUTH_SOCK ?? ''])]);
  const closed = deny.filter((path) => kind(path) === 'folder');
  const sockets = orderSockets().filter((path) => !isWithinAny(path, closed));
  const alone = [...deny.filter((path) => !closed.includes(path)), ...sockets];
  const frozen = foldersOf(alone).filter(
    (folder) => folder !== '/' && !isWithinAny(folder, [...closed, ...rules.projects]),
  );
  const covered = alone.filter((path) => kind(path) === 'file' && !frozen.includes(dirname(path)));

  const mounts = [
    ...frozen.flatMap((folder) => freeze(folder, [...deny, ...sockets, ...frozen], readable)),
    ...closed.map((path) => ({ path, args: ['--perms', '0111', '--tmpfs', path] })),
    ...covered.map((path) => ({ path, args: ['--ro-bind', '/dev/null', path] })),
    ...rules.blanks.map(({ from, at }) => ({ path: at, args: ['--ro-bind', from, at] })),
    ...present(readable.filter((path) => isWithinAny(path, closed))).map(readOnly),
    ...rules.writable.map((path) => ({ path, args: ['--bind', path, path] })),
    ...present(rules.projects.filter((path) => isWithinAny(path, rules.writable))).map(readOnly),
  ];
  // An outer folder first, else it would cover what lies in it.
  mounts.sort((a, b) => a.path.length - b.path.length);
  return [
    ...BASE,
    ...WORLD,
    ...mounts.flatMap(({ args }) => args),
    // Last, because the reopened folders' mount points are made inside the closed ones.
    ...[...frozen, ...closed].flatMap((folder) => ['--remount-ro', folder]),
    ...(cwd ? ['--chdir', cwd] : []),
    ...withoutAbstractSockets(),
  ];
}

/** The sockets at which programs outside the cage take orders. One that appears later is open to a cage of before. */
export const orderSockets = (): string[] => real(present([...busSockets(), ...containerSockets()]));

/** Ends the arguments of a cage that shares the host's network; the program follows. */
export const withoutAbstractSockets = (): string[] => [
  // Else perl complains of a language that isn't installed, in the agent's name.
  ...['--setenv', 'PERL_BADLANG', '0'],
  '--',
  ...(existsSync(PERL) ? [PERL, '-e', NO_ABSTRACT_SOCKETS] : []),
];

/**
 * Stands before the program. A cage dies with its parent only once it is complete, so the program starts only when the
 * parent has answered after that. A write alone proves nothing: a killed process keeps its pipes for some milliseconds.
 * While its cage is built, bubblewrap may tell nobody anything (`--info-fd`): it would end where the parent is gone, and
 * leave its other half waiting for ever.
 */
export function whileParentLives(fd: number, first = ''): string[] {
  return ['/bin/sh', '-c', `${first}echo >&${fd} && read -r _ <&${fd} && exec "$@" ${fd}>&-`, 'sh'];
}

/** The parent's end of that pipe. Answers whether the cage was completed. */
export function answerCage(cage: ChildProcess, fd: number): () => boolean {
  // Killed with its parent while its other half waits for a word from it, bubblewrap would leave that waiting for ever.
  tieGroup(cage);
  const pipe = cage.stdio?.[fd] as Duplex | null | undefined;
  let isComplete = false;
  pipe
    ?.on('error', () => {})
    .once('data', () => {
      isComplete = true;
      pipe.end('\n');
    });
  // Whoever still builds the cage is alone then, and nothing would end the program.
  cage.once('exit', () => pipe?.destroy());
  return () => isComplete;
}

/** The program's process, or the one that started it. Nothing before there is one. */
export function firstInside(cage: number): number | undefined {
  const children = orElse(() => readFileSync(`/proc/${cage}/task/${cage}/children`, 'utf8'), '');
  return Number.parseInt(children, 10) || undefined;
}

/**
 * The end of a cage's first process is the end of all in it. Until the cage is complete that one belongs to the group,
 * and doesn't end with its parent. False when the end can't be confirmed.
 */
export function killCage(cage: number): boolean {
  const first = firstInside(cage);
  return [-cage, ...(first ? [first] : [])].map(killed).every(Boolean);
}

/**
 * Shows a folder as it is now, without its closed places. A cover over a closed file falls off when the file is
 * replaced, as git and the shells do with theirs, and a key folder made later would never have had one.
 */
function freeze(folder: string, closed: string[], readable: string[]): Mount[] {
  const entries = newest(
    folder,
    readdirSync(folder, { withFileTypes: true }).filter(
      (entry) => !closed.includes(join(folder, entry.name)),
    ),
    readable,
  );
  return [{ path: folder, args: ['--tmpfs', folder] }, ...entries.flatMap((entry) => shown(folder, entry))];
}

/**
 * Each mount takes longer than the one before, and the system's temporary folder may hold thousands of files. What is
 * open to the agent, such as the copies of what its commands left, comes first.
 */
function newest(folder: string, entries: Dirent[], readable: string[]): Dirent[] {
  if (folder !== resolveSafe(tmpdir()) || entries.length <= TEMPORARY_MAX) return entries;
  const changed = (path: string) =>
    readable.some((open) => isWithin(open, path))
      ? Number.MAX_VALUE
      : orElse(() => statSync(path).mtimeMs, 0);
  return entries
    .map((entry) => ({ entry, at: changed(join(folder, entry.name)) }))
    .sort((a, b) => b.at - a.at)
    .slice(0, TEMPORARY_MAX)
    .map(({ entry }) => entry);
}

function shown(folder: string, entry: Dirent): Mount[] {
  const path = join(folder, entry.name);
  if (!entry.isSymbolicLink()) return [{ path, args: ['--ro-bind-try', path, path] }];
  try {
    return [{ path, args: ['--symlink', readlinkSync(path), path] }];
  } catch {
    return [];
  }
}

const readOnly = (path: string): Mount => ({ path, args: ['--ro-bind', path, path] });
const foldersOf = (paths: string[]) => present([...new Set(paths.map((path) => dirname(path)))]);
const present = (paths: string[]) => paths.filter((path) => kind(path) !== 'none');
// A mount on a link would stop the start.
const real = (paths: string[]) => [...new Set(paths.map(resolveSafe))].filter(pathResolved);

function kind(path: string): 'folder' | 'file' | 'none' {
  try {
    const found = disk().stat(path);
    if (!found) return 'none';
    return found.isDirectory() ? 'folder' : 'file';
  } catch {
    return 'none';
  }
}
