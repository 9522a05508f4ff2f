// Checks a command against its policy, and resolves both into the one job that may run.
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join } from 'node:path';
import { recordOf, textOf } from '../../../../shared/values.ts';
import { isExistingFile, isFolder } from '../../../core/look-up.ts';
import {
  isWithin,
  isWithinAny,
  pathResolved,
  resolveSafe,
  secretProjectDenyGlobs,
} from '../../../core/safe/index.ts';
import { copy, fail, frozen, record, text } from '../../../core/task-values.ts';
import { withPartNotes } from '../../evidence/turn/part-notes.ts';
import { shellLineOf } from '../shell-line.ts';
import {
  type CommandPolicy,
  type CommandRequest,
  type ProjectView,
  type SandboxJob,
  systemReadRoots,
} from './job-types.ts';
import { closedPlaces, personPrograms, programReadRoots, shownBeside } from './person-programs.ts';
import { personCustoms } from './person-shell.ts';

/**
 * The policy's `timeoutMs` may go up to ten minutes when it carries a `run`, and up to two minutes
 * otherwise. A larger value is refused, not cut down.
 */
export const RUN_TIMEOUT_MS = 600_000;
export const COMMAND_TIMEOUT_MS = 120_000;
export const OUTPUT_MAX_BYTES = 65_536;
const ARGUMENTS_MAX = 128;
const ARGUMENT_MAX = 16_384;
const COMMAND_MAX_BYTES = 65_536;
const ROOTS_MAX = 64;
const RUN_ROOTS_MAX = 4;

/**
 * To be kept in step with the fields of `ProjectView`, since `resolveView` checks a view against
 * this list.
 */
const VIEW_FIELDS = ['project', 'road', 'masks', 'changes', 'work', 'folders', 'readOnly', 'home'];

const MISSING = {
  at: 'executable',
  rule: 'The program or folder does not exist here. This tool runs system programs, and tests and builds with the project dependencies read-only, in an isolated copy (network only in Full access + Autonomous). Installing packages, deleting files and committing are left to the user: finish the rest and give them the command.',
};

function demand(holds: boolean, code = 'TASK_COMMAND_POLICY'): asserts holds {
  if (!holds) fail(code);
}
/**
 * Fractions, NaN, zero and numbers given as strings all fail here, so a limit is never rounded or
 * converted.
 */
const isUpTo = (value: number, max: number) => Number.isInteger(value) && value >= 1 && value <= max;

/** A sandbox's profile would take a star or a bracket for a pattern. */
export const isPlainPath = (path: unknown): path is string =>
  pathResolved(path) && isAbsolute(path) && !/[*?[\]{}]/.test(path);

export function assertSandboxPlatform(platform: string = process.platform): void {
  demand(platform === 'darwin' || platform === 'linux', 'TASK_SANDBOX_PLATFORM_UNVERIFIED');
}

function realPath(path: unknown): string {
  text(path);
  // The path is checked before and after it is resolved: a link with a plain name may lead to a
  // folder whose name holds a star or a bracket.
  const real = isPlainPath(path) && resolveSafe(path);
  return isPlainPath(real) ? real : fail('TASK_COMMAND_PATH');
}

/**
 * One bad entry refuses the whole list. Order and duplicates are kept.
 */
function realPaths(list: readonly string[], max: number): string[] {
  demand(Array.isArray(list) && list.length <= max);
  return list.map(realPath);
}

function resolveCommand(given: unknown): CommandRequest {
  const command = copy(given);
  record(command, ['executable', 'argv', 'cwd']);
  const [executable, cwd] = [realPath(command.executable), realPath(command.cwd)];
  if (!isFolder(cwd) || !isExistingFile(executable)) fail('TASK_COMMAND_PATH', MISSING);
  const { argv } = command;
  demand(Array.isArray(argv) && argv.length <= ARGUMENTS_MAX, 'TASK_COMMAND_ARGUMENTS');
  for (const word of argv) {
    text(word, ARGUMENT_MAX, true);
    // The system ends an argument at a NUL, so a word that holds one could not reach the program
    // whole.
    demand(!word.includes('\0'), 'TASK_COMMAND_ARGUMENTS');
  }
  const resolved = { executable, argv, cwd };
  // Measured in bytes of the JSON with the resolved paths, so an `é` counts two and a line break,
  // written as `\n`, counts two as well. Words that each pass their own check can still be too
  // much together.
  demand(Buffer.byteLength(JSON.stringify(resolved)) <= COMMAND_MAX_BYTES, 'TASK_COMMAND_ARGUMENTS');
  return resolved;
}

function resolveRun(run: NonNullable<CommandPolicy['run']>, writeRoots: readonly string[], home: string) {
  record(run, ['libraryRoots', 'programDirs']);
  const libraryRoots = realPaths(run.libraryRoots, RUN_ROOTS_MAX);
  const programDirs = realPaths(run.programDirs, RUN_ROOTS_MAX);
  for (const root of [...libraryRoots, ...programDirs]) demand(root !== '/' && isFolder(root));
  // No overlap in either direction, so that the libraries stay read-only: with the write root
  // /p/work, both /p/work/lib and /p are refused as library roots.
  for (const root of libraryRoots)
    demand(root !== home && !writeRoots.some((write) => isWithin(root, write) || isWithin(write, root)));
  // A program folder may open more than itself, as `programReadRoots` can answer /opt/tool for
  // /opt/tool/bin. The folders as given go on the search path.
  return { readRoots: [...libraryRoots, ...programReadRoots(programDirs)], programDirs };
}

/** The project is only read, and all that is shown writable in its place is among the write roots. */
function resolveView(view: ProjectView, readRoots: readonly string[], writeRoots: readonly string[]) {
  record(view, VIEW_FIELDS);
  const { project, changes, folders } = view;
  demand(readRoots.includes(project) && !writeRoots.some((write) => isWithin(write, project)));
  // Compared as plain strings with write roots that are already resolved, so a view has to carry
  // resolved paths. One that still leads through a link is refused.
  demand([changes, ...folders.map(({ from }) => from)].every((path) => writeRoots.includes(path)));
  return view;
}

/**
 * The runner calls this once to prepare and again before the start, and compares the hashes of
 * both jobs. The result may therefore depend on nothing but the arguments and the state of the
 * machine: a time or a random name in it would make each dispatch fail as changed.
 */
export function validateCommandEnvelope(given: unknown, givenPolicy: CommandPolicy): SandboxJob {
  const { platform } = process;
  assertSandboxPlatform();
  const command = resolveCommand(given);
  const policy = copy(givenPolicy);
  // Optional fields are listed when present, so that the check below fits policies with and
  // without them.
  const optional = ['scratchRoot', 'run', 'network', 'attached', 'view'].filter(
    (key) => key in recordOf(policy),
  );
  record(policy, ['readRoots', 'writeRoots', 'denyPaths', 'timeoutMs', 'maxOutputBytes', ...optional]);
  // A policy that says nothing about the network passes, and its job gets `networkOpen: false`.
  demand([undefined, 'OPEN', 'DENIED'].includes(policy.network));
  const readRoots = realPaths(policy.readRoots, ROOTS_MAX);
  const writeRoots = realPaths(policy.writeRoots, ROOTS_MAX);
  const denyPaths = realPaths(policy.denyPaths, ROOTS_MAX);

  const home = resolveSafe(homedir());
  const keys = ['.ssh', '.gnupg', '.aws'].map((name) => join(home, name));
  // The home as a whole is refused, a folder in it is not: ~/work passes, while ~ and ~/.ssh/old
  // fail.
  for (const root of [...readRoots, ...writeRoots])
    demand(root !== '/' && root !== home && !isWithinAny(root, keys) && isFolder(root));
  for (const path of [command.cwd, ...writeRoots]) demand(isWithinAny(path, readRoots));
  const scratch = policy.scratchRoot === undefined ? null : realPath(policy.scratchRoot);
  // A `run` needs a scratch folder, and that folder must itself be listed as a write root; lying
  // inside one is not enough.
  demand(scratch === null ? policy.run === undefined : writeRoots.includes(scratch));
  const run = policy.run === undefined ? undefined : resolveRun(policy.run, writeRoots, home);
  const view = policy.view ? resolveView(policy.view, readRoots, writeRoots) : null;
  const { timeoutMs, maxOutputBytes } = policy;
  demand(
    isUpTo(timeoutMs, run ? RUN_TIMEOUT_MS : COMMAND_TIMEOUT_MS) && isUpTo(maxOutputBytes, OUTPUT_MAX_BYTES),
  );

  const programs = personPrograms();
  // Not those of a project that is on the search path itself: it is shown by its copy or its layer alone.
  const shownElsewhere = view ? [...denyPaths, view.project] : denyPaths;
  const besideRoots = shownBeside(policy).filter((root) => !isWithinAny(root, shownElsewhere));
  const ownRoots = [...readRoots, ...(run?.readRoots ?? []), ...besideRoots];
  // The program itself is opened to the command, so it may not be a closed file.
  const isShown = isWithinAny(command.executable, ownRoots);
  const isSystem = isWithinAny(command.executable, systemReadRoots(platform));
  // A program under a shown root skips this check. One of the system is held against the policy's
  // denied paths, and one from elsewhere also against the closed places. The refusal reads like
  // that of a missing program.
  if (!isShown && isWithinAny(command.executable, isSystem ? denyPaths : [...denyPaths, ...closedPlaces()]))
    fail('TASK_COMMAND_PATH', MISSING);
  const denyList = [
    ...denyPaths,
    ...(platform === 'darwin' ? secretMasks([...readRoots, ...writeRoots, ...ownRoots]) : []),
    // What the sandbox runtime would open by itself.
    ...['/tmp/claude', '/private/tmp/claude', join(home, '.npm/_logs'), join(home, '.claude/debug')],
  ];
  // The program is named by itself because it may lie outside all the roots.
  const allowRead = [...systemReadRoots(platform), ...ownRoots, command.executable];
  const line = shellLineOf(command);
  // Reading is closed from `/` down, and `allowRead` names what is opened again. In `env` the
  // later entry wins, so `PATH` stands last and no custom of the person can replace it. The
  // person's folders come before those of the run: of two programs with the same name, theirs is
  // found first.
  return frozen<SandboxJob>({
    command,
    shellLine: line === undefined ? null : withPartNotes(line, basename(command.executable)),
    program: asCalled(recordOf(given).executable, command.executable, allowRead),
    env: {
      ...programs.env,
      ...personCustoms(),
      PATH: [...programs.path, ...(run?.programDirs ?? [])].join(':'),
    },
    config: {
      network: { allowedDomains: [], deniedDomains: [], allowLocalBinding: false, allowUnixSockets: [] },
      filesystem: {
        denyRead: ['/', ...denyList],
        allowRead,
        allowWrite: writeRoots,
        denyWrite: view ? [view.project, ...denyList] : denyList,
      },
      enableWeakerNestedSandbox: false,
      enableWeakerNetworkIsolation: false,
    },
    timeoutMs,
    maxOutputBytes,
    scratch,
    run: run !== undefined,
    networkOpen: policy.network === 'OPEN',
    view,
  });
}

/** Anchored at each folder: a bare mask would also close the system's certificates. */
const secretMasks = (roots: readonly string[]): string[] =>
  [...new Set(roots)].flatMap((root) => secretProjectDenyGlobs().map((mask) => join(root, mask)));

/** `cargo` and a virtual environment's `python` are links, and the program asks by which name it was called. */
function asCalled(called: unknown, real: string, readable: readonly string[]): string {
  const path = textOf(called);
  // Only the folder is resolved, and the last name stays as called. If /x/bin/python links to
  // /y/python3, the place is /x/bin/python. It is used when the command may read there; otherwise
  // the resolved file is.
  const place = join(resolveSafe(dirname(path)), basename(path));
  return isWithinAny(place, readable) ? place : real;
}

/** A bare program name as its path, found as the person's terminal would find it. */
export function programPath<Value>(
  value: Value,
  dirs: readonly string[] = personPrograms().path,
): Value | string {
  // Anything but a bare name comes back unchanged, such as a path with a slash or a word that
  // starts with a dash.
  if (typeof value !== 'string' || !/^[A-Za-z0-9][A-Za-z0-9._+-]*$/.test(value)) return value;
  // The first folder that has the file wins. A name found nowhere is returned as it came, and
  // `realPath` later refuses it because it is not absolute.
  return dirs.map((dir) => join(dir, value)).find(isExistingFile) ?? value;
}
