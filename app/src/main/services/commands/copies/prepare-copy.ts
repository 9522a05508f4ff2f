// Every command sees the whole project, and none can write it: what it changed comes back only through the publisher.
import { homedir } from 'node:os';
import { basename, isAbsolute, join, relative, resolve } from 'node:path';
import { recordOf, textOf } from '../../../../shared/values.ts';
import { whileAnswering } from '../../../core/folder-looks.ts';
import { disk, isThere, isWithin, resolveSafe } from '../../../core/safe/index.ts';
import { fail, hash } from '../../../core/task-values.ts';
import type { CopyChange } from '../../actions/manifest.ts';
import { linksLeft } from '../../actions/moved-links.ts';
import { fileSnapshot } from '../../evidence/reads/disk-snapshots.ts';
import type { Collection } from '../../evidence/runs/native-run-check.ts';
import {
  extended,
  isOvertaken,
  type Pending,
  pendingOf,
  publishChanges,
  thrownAnswer,
} from '../command-answer.ts';
import { answersByExit } from '../exit-answer.ts';
import { isPlainPath, RUN_TIMEOUT_MS } from '../sandbox/command-envelope.ts';
import {
  type CommandPolicy,
  type CommandRequest,
  type CommandRunResult,
  SYSTEM_READ_ROOTS,
} from '../sandbox/job-types.ts';
import { programReadRoots, shownBeside } from '../sandbox/person-programs.ts';
import { type CommandCopy, type CopySettings, keepForRecovery } from './command-copy.ts';
import { openCopiedProject } from './copied-project.ts';
import {
  linkedAwayIn,
  otherProjectsIn,
  ownPythonFor,
  PYTHON_LIBRARIES,
  personFilesIn,
  wordOfFolderAbove,
} from './folder-above.ts';
import { clearFolders } from './gone-folders.ts';
import { bringBuild, isBuildStore, keepBuild } from './kept-build.ts';
import { openLayer } from './project-layer.ts';
import { type TurnPlaces, writtenSince } from './turn-places.ts';

/** Signs that the sandbox lacks a program, a module, a network or a right. A module named by its path is the project's own. */
const CAGE_ENVIRONMENT =
  /EPERM|EROFS|EOVERFLOW|Operation not permitted|Read-only file system|Value too large for defined data type|command not found|\bspawn(Sync)? \S+ ENOENT|Cannot find (?:module|package) (?!['"][./])|ENOTFOUND|ENETUNREACH|EAI_AGAIN|getaddrinfo|ECONNREFUSED|xcode-select/;
const NOT_FOUND_EXIT = 127;
const CAGE_LIMIT_WORD =
  'The command could not run in the isolated copy because its environment is missing a program, network, module or permission. Diagnose the actual error and choose a supported approach within the confirmed task. Do not run it directly in the real project. If unresolved, report the unavailable check and continue independent work. A new package of this repository is found once it is built and the user has run the install.';
const NOT_RUN_AGAIN =
  'This is the result of the first run. Nothing has changed since, so the command did not run a second time.';
/** A lock file that `cargo test` has written says nothing about the tests. */
const RUN_SUCCEEDED =
  'The run itself succeeded. Only the files that it wrote were not taken over; go on without them unless they are part of the work.';
/** A script that was run only to see whether it works now writes its usual output, too. */
const FILES_HELD =
  'The command itself ended well, and its output counts. Only the files that it wrote are held; where the task does not need them, go on without them.';
const ALL_KEPT = 'All changes are in the project.';
const EXIT_IS_ANSWER = `Exit code 1 is only the last program's answer, such as a search that found nothing. ${ALL_KEPT}`;
/** Where programs have their settings and keys. */
const SETTINGS = /^\.env(?:\.|$)/;
const DROPPED_MAX = 30;
/** With more of them the number tells enough. */
const APPLIED_NAMED = 12;
/** By so much the times of files may lag behind. */
const CLOCK_STEP_MS = 10;
/** Caches, and the libraries with theirs: nobody misses them in the next command. */
const UNNAMED = /(?:^|\/)(?:__pycache__|\.pytest_cache|\.mypy_cache|node_modules|\.git)\/?$/;

interface CommandRun {
  /** It tests or builds the project: what it changed before that counts. */
  readonly isCheck: boolean;
  /** Nothing in the line is meant to change the project: the files that it leaves behind are by-products. */
  readonly onlyRuns: boolean;
  /** What its tests said holds, whatever becomes of the files that it changed. */
  readonly runsFirst: boolean;
  /** Whatever does more than look gets more time: nobody can tell how long `make soak` takes. */
  readonly isLong: boolean;
  readonly programDirs: readonly string[];
  readonly places: TurnPlaces;
}

const isCageFailure = ({ outcome, value }: CommandRunResult) =>
  outcome === 'UNKNOWN' ||
  (outcome === 'FAILED' &&
    (value?.exitCode === NOT_FOUND_EXIT ||
      CAGE_ENVIRONMENT.test(textOf(value?.stderr) + textOf(value?.stdout))));

/** The command by its real paths, so that a folder named through a link is the same folder. */
function placed({ root }: CopySettings, input: CommandRequest, policy: CommandPolicy) {
  if (!isAbsolute(textOf(root))) fail('TASK_WORKCOPY_CONFIGURATION');
  const real = (path: string) =>
    isPlainPath(path) && isPlainPath(resolveSafe(path)) ? resolveSafe(path) : fail('TASK_WORKCOPY_SCOPE');
  const writeRoots = policy.writeRoots.map(real);
  const command = { ...input, cwd: real(input.cwd) };
  real(input.executable);
  const isProject = real(root) === root && root !== '/' && root !== resolveSafe(homedir());
  const isInside = [command.cwd, ...writeRoots].every((path) => isWithin(path, root));
  if (!isProject || !policy.readRoots.map(real).includes(root) || !isInside) fail('TASK_WORKCOPY_SCOPE');
  return {
    command,
    denied: policy.denyPaths.map(real),
    mayWrite: ({ path }: CopyChange) => writeRoots.some((write) => isWithin(path, write)),
  };
}

/** With `sed -i … && cargo test` the tests pass on a change that goes with the copy. A lock file is a by-product. */
const isLockFile = (name: string) => /[.-]lock\b/.test(basename(name));
/** What these tools write at the first run of a project that has none, whatever they were asked for. */
const FIRST_LOCK = /^(?:Cargo|deno|uv)\.lock$/;
/** What names the packages: with a new one the lock file belongs to the change. */
const MANIFEST = /^(?:(?:Cargo|pyproject)\.toml|deno\.jsonc?)$/;

const changedNames = (found: Collection) =>
  'code' in found ? found.files : [...found.directories, ...found.changes].map(({ relative }) => relative);

export async function prepareCopy(
  settings: CopySettings,
  input: CommandRequest,
  policy: CommandPolicy,
  alive: () => void,
  { isLong, isCheck, onlyRuns, runsFirst, programDirs, places }: CommandRun,
): Promise<CommandCopy> {
  const { root, publish, named } = settings;
  const { command, denied, mayWrite } = placed(settings, input, policy);
  const own = await places.open(policy.network === 'OPEN');
  const asked = { root, command, denied, alive, places: own, named };
  // With the network a second run may bring something new.
  const key = policy.network === 'OPEN' ? null : hash(command);
  const earlier = key ? await whileAnswering(root, places.held.take(key, root, own)) : undefined;
  const project = earlier?.project ?? (await openLayer(asked)) ?? (await openCopiedProject(asked));

  const [changesAt = ''] = project.places;

  let ran: CommandRunResult | undefined;
  let dropped: readonly string[] = [];
  let keptAt: string | undefined;
  let startedMs = earlier?.startedMs ?? 0;
  let endedMs = 0;
  let asOfMs = 0;
  let isHeld = false;
  const pending: Pending = (code, publication, files) =>
    pendingOf(input, ran, { code, publication, files, keptAt });

  /** The agent reads the project's own paths, wherever the command worked. */
  function inOwnPaths(result: CommandRunResult): CommandRunResult {
    const { movedTo } = project;
    if (!movedTo) return result;
    const told = (stream: 'stdout' | 'stderr') => textOf(result.value?.[stream]).replaceAll(movedTo, root);
    return extended(result, { stdout: told('stdout'), stderr: told('stderr') });
  }

  /**
   * Those that the command asked for in vain: without a word the agent would take them for missing. A program that misses
   * its settings rarely names their file, so the first one that prints something tells of them, too.
   */
  function closedFiles(said: string, hasPrinted: boolean): string[] {
    const words = new Set(said.split(/[^\w.-]+/));
    const mayMiss = (name: string) =>
      isLong && hasPrinted && SETTINGS.test(basename(name)) && !places.toldClosed.has(name);
    const found = [...project.hidden()]
      .filter((name) => (words.has(basename(name)) || mayMiss(name)) && isThere(join(root, name)))
      .slice(0, DROPPED_MAX);
    for (const name of found) places.toldClosed.add(name);
    return found;
  }

  /** As `sqlite3` opens a database for writing that it only reads. */
  function isOnlyOpened(name: string): boolean {
    const [left, own] = [changesAt, root].map((folder) => disk().stat(join(folder, name)));
    return own?.isFile() === true && left?.size === own.size && left.mtimeMs === own.mtimeMs;
  }

  async function collect(): Promise<Collection> {
    const found = (await whileAnswering(root, project.collect())) ?? fail('TASK_PROJECT_SILENT');
    const builds = found.dropped
      .map((name) => name.replace(/\/$/, ''))
      .filter((name) => isBuildStore(root, name));
    const isAsInProject =
      onlyRuns && !('code' in found) && found.changes.every(({ relative }) => isLockFile(relative));
    await keepBuild(changesAt, own.builds, builds, isAsInProject ? undefined : startedMs);
    return { ...found, dropped: found.dropped.filter((name) => !builds.includes(name.replace(/\/$/, ''))) };
  }

  async function finish(ended: CommandRunResult): Promise<CommandRunResult> {
    const result = inOwnPaths(ended);
    ran = result;
    endedMs = earlier?.endedMs ?? Date.now();
    keptAt = publish ? project.places[0] : undefined;
    const found = await collect();
    dropped = found.dropped;
    const missed = dropped.filter(
      (name) => !UNNAMED.test(name) && !isThere(join(root, name, PYTHON_LIBRARIES)) && !isOnlyOpened(name),
    );
    const isEmpty = !('code' in found) && found.changes.length + found.directories.length === 0;
    const { diskFilled } = result.summary;
    if (isEmpty || diskFilled) keptAt = undefined;
    const linked = (project.policy.view?.readOnly ?? []).flatMap(({ from, at }) => (from === at ? [at] : []));
    const shown = [root, ...shownBeside(policy), ...linked];
    const temporary = diskFilled ? [] : writtenSince(startedMs, own, shown, input.argv.join(' '));
    // What lies in /tmp would go on filling the disk.
    if (diskFilled) places.empty();
    const printed = `${textOf(result.value?.stdout)} ${textOf(result.value?.stderr)}`;
    const said = [...input.argv, printed].join(' ');
    const closed = closedFiles(said, printed !== ' ');
    const others = otherProjectsIn(said, root).filter(
      (other) => !linked.some((path) => isWithin(path, other)),
    );
    const linkedAway = linkedAwayIn(said, root, command.cwd, [...shown, ...SYSTEM_READ_ROOTS]);
    const elsewhere = personFilesIn(said, root, shown);
    const ownPython = ownPythonFor(`${input.executable} ${said}`, root);
    const settled = await settle(result, found, missed.length);
    const isHeldAfterAll =
      publish && result.outcome === 'SUCCEEDED' && settled.value?.publication === 'NOT_APPLIED';
    const { doorWord } = recordOf(settled.value);
    const onlyWrote =
      !('code' in found) && found.changes.every(({ operation }) => operation === 'create_file');
    const ranWell = onlyRuns ? RUN_SUCCEEDED : onlyWrote && doorWord ? FILES_HELD : '';
    return extended(settled, {
      // First, since many an agent gives up at a refusal.
      ...(isHeldAfterAll && ranWell && { doorWord: [ranWell, textOf(doorWord)].filter(Boolean).join('\n') }),
      ...(closed.length > 0 && { closedFiles: closed }),
      ...(others.length > 0 && { otherProjects: others }),
      ...(linkedAway.length > 0 && { linkedAway }),
      ...(elsewhere.length > 0 && { personFiles: elsewhere.slice(0, DROPPED_MAX) }),
      ...(ownPython.length > 0 && { ownPython }),
      ...(missed.length > 0 && { droppedFiles: missed.slice(0, DROPPED_MAX) }),
      ...(temporary.length > 0 && { temporaryFiles: temporary }),
    });
  }

  /** Of a command that may well work in the person's own terminal. */
  function limitWord(result: CommandRunResult): string | undefined {
    const isLimit = isCageFailure(result);
    const lacksGit = textOf(result.value?.stderr).includes('not a git repository');
    const above = isLimit || lacksGit ? wordOfFolderAbove(root) : undefined;
    return above ?? (isLimit && publish ? CAGE_LIMIT_WORD : undefined);
  }

  /** As the command left it: in its layer, in the project, or in its /tmp. */
  function readScript(...steps: string[]): string | undefined {
    const path = resolve(command.cwd, ...steps);
    const places = isWithin(path, root)
      ? [join(changesAt, relative(root, path)), path]
      : [join(own.tmp, relative('/tmp', path))];
    const found = places.find(isThere);
    return found && fileSnapshot(found)?.text;
  }

  async function settle(
    result: CommandRunResult,
    found: Collection,
    missed: number,
  ): Promise<CommandRunResult> {
    const lost = onlyRuns ? [] : found.altered.filter((name) => !isLockFile(name));
    // If `npm test && rm a` counted as passed, its file would count as deleted.
    const isDeletion = 'code' in found && found.code === 'TASK_WORKCOPY_DELETE_UNSUPPORTED';
    const loss = lost.length > 0 && (!runsFirst || isDeletion) ? { isChangeLost: true } : {};
    const left = (code: string, files: readonly string[]) =>
      extended(pending(code, 'NOT_APPLIED', files), loss);
    // `sed -i s/a/b/ x; npm test | tail`: the tests failed, and the edit is made all the same.
    const endedItself = result.outcome === 'FAILED' && result.value?.exitCode === 0;
    const hasEdited = !onlyRuns && endedItself && !('code' in found) && found.changes.length > 0;
    if (result.outcome !== 'SUCCEEDED' && !hasEdited && !answersByExit(input, result, readScript)) {
      const failed = left('TASK_WORKCOPY_COMMAND_NOT_SUCCEEDED', changedNames(found));
      const cageLimit = !failed.value?.refusal && limitWord(result);
      return extended(failed, cageLimit ? { cageLimit } : {});
    }
    alive();
    if (!publish) {
      // What a script has printed is its answer, whatever else it wrote.
      if (lost.length > 0 && isCheck)
        return 'code' in found ? left(found.code, found.files) : left('TASK_WORKCOPY_NO_PLAN', lost);
      const counts = {
        appliedFiles: 0,
        ...(!('code' in found) && { notAppliedFiles: found.directories.length + found.changes.length }),
      };
      const unkeptFiles = onlyRuns ? [] : changedNames(found).slice(0, DROPPED_MAX);
      return extended(result, { ...counts, ...(unkeptFiles.length > 0 && { unkeptFiles }) }, counts);
    }
    if ('code' in found) {
      const otherFiles = found.otherFiles.slice(0, DROPPED_MAX);
      return extended(left(found.code, found.files), otherFiles.length > 0 ? { otherFiles } : {});
    }
    const folder = { operation: 'create_directory', beforeRevision: null, content: null } as const;
    const made = [...found.directories.map((one) => ({ ...folder, ...one })), ...found.changes].map(
      ({ relative, ...change }): CopyChange => ({
        path: join(root, relative),
        ...change,
        ...('movedFrom' in change && { movedFrom: join(root, change.movedFrom ?? '') }),
      }),
    );
    const says = (asked: RegExp) => input.argv.some((word) => asked.test(word));
    const addsPackage = says(/\badd\b/) && made.some(({ path }) => MANIFEST.test(basename(path)));
    // Outside the plan it would hold up the package, too.
    const mayJoin = (path: string) => !named?.length || named.some((place) => isWithin(path, place));
    const isAskedFor = (path: string) =>
      named?.includes(path) || says(/\block/) || (addsPackage && mayJoin(path));
    const changes = made.filter(
      ({ path, operation, movedFrom }) =>
        operation !== 'create_file' || movedFrom || !FIRST_LOCK.test(basename(path)) || isAskedFor(path),
    );
    if (!changes.every(mayWrite)) return pending('TASK_WORKCOPY_OUTSIDE_WRITE_SCOPE');
    // What is refused with an error, as when the person wrote meanwhile, is held like the rest.
    const published = await publishChanges(changes, publish, pending, alive).catch((error) => ({
      held: thrownAnswer(
        error,
        pending,
        changes.filter(isOvertaken).map(({ path }) => relative(root, path)),
      ),
    }));
    const { value, summary } = published.held ?? {};
    // A file that has changed since can't take what this run made of it.
    isHeld = value?.publication === 'NOT_APPLIED' && summary?.code !== 'TASK_FILE_REVISION_CHANGED';
    // Not held, they would be in the project by now, whatever else changed there during the run.
    asOfMs = earlier?.asOfMs ?? (value?.doorWord ? endedMs - CLOCK_STEP_MS : startedMs);
    if (published.held) return extended(published.held, loss);
    keptAt = undefined;
    const newFolders = changes.filter(({ operation }) => operation === 'create_directory').length;
    const counts = {
      appliedFiles: changes.length,
      ...(newFolders > 0 && { newFolders }),
      ...(missed > 0 && { ignoredOutputFiles: missed }),
    };
    const { note } = recordOf(result.value);
    const moved = changes.flatMap(({ path, movedFrom }) =>
      movedFrom ? [{ from: movedFrom, to: path }] : [],
    );
    const word = [
      textOf(note),
      result.outcome === 'FAILED' && (hasEdited ? ALL_KEPT : EXIT_IS_ANSWER),
      clearFolders(root, found.goneFolders),
      linksLeft(moved),
    ]
      .filter(Boolean)
      .join(' ');
    const names = changes.flatMap(({ operation, path }) =>
      operation === 'create_directory' ? [] : relative(root, path),
    );
    const few = names.length > 0 && names.length <= APPLIED_NAMED ? { appliedNames: names } : {};
    return extended(
      result,
      { ...counts, ...few, ...(word && { note: word }) },
      { ...counts, ...published.proof },
    );
  }

  async function dispose(): Promise<void> {
    if (!keptAt) return project.dispose();
    await project.removeOutput(dropped);
    return keepForRecovery(project.dispose);
  }

  return {
    pending,
    earlier: earlier && extended(earlier.result, { note: NOT_RUN_AGAIN }),
    places: project.places,
    readOnly: [...project.readOnly, ...programReadRoots(programDirs)],
    input: project.input,
    policy: {
      ...project.policy,
      timeoutMs: isLong ? RUN_TIMEOUT_MS : policy.timeoutMs,
      maxOutputBytes: policy.maxOutputBytes,
      ...(policy.network && { network: policy.network }),
      ...(policy.attached && { attached: policy.attached }),
      run: { libraryRoots: project.readOnly, programDirs },
    },
    begin() {
      if (earlier) return;
      bringBuild(root, own.builds, changesAt);
      project.begin();
      startedMs = Date.now() - CLOCK_STEP_MS;
    },
    finish,
    async dispose() {
      if (!isHeld || !key || !ran) return dispose();
      places.held.keep({ key, project, result: ran, startedMs, endedMs, asOfMs, dispose });
    },
  };
}
