// Every command sees the whole project, and none can write it: what it changed comes back only through the publisher.
import { homedir } from 'node:os';
import { dirname, isAbsolute, join, relative, resolve } from 'node:path';
import { messageOf } from '../../../../shared/errors.ts';
import { textOf } from '../../../../shared/values.ts';
import { whileAnswering } from '../../../core/folder-looks.ts';
import { warn } from '../../../core/log.ts';
import { namesIn } from '../../../core/look-up.ts';
import { disk, isThere, isWithin, redactSecrets, resolveSafe } from '../../../core/safe/index.ts';
import { fail, hash } from '../../../core/task-values.ts';
import { noteUnchanged } from '../../actions/hand-work.ts';
import type { CopyChange } from '../../actions/manifest.ts';
import { blanksFor } from '../../engines/blank-secrets.ts';
import { trackedSecrets } from '../../engines/project-secrets.ts';
import { fileSnapshot } from '../../evidence/reads/disk-snapshots.ts';
import {
  appliedAnswer,
  extended,
  isOvertaken,
  type Pending,
  type Publisher,
  pendingOf,
  publishChanges,
  ranWellWord,
  thrownAnswer,
} from '../command-answer.ts';
import { commandLine } from '../command-network.ts';
import { installWord } from '../refused-commands.ts';
import { isPlainPath, RUN_TIMEOUT_MS } from '../sandbox/command-envelope.ts';
import type { CommandPolicy, CommandRequest, CommandRunResult } from '../sandbox/job-types.ts';
import { programReadRoots, shownBeside } from '../sandbox/person-programs.ts';
import { secretsOpened } from '../secrets-opened.ts';
import { writtenLine } from '../written-line.ts';
import { buildApart, publishBuild } from './build-apart.ts';
import { cageLimitOf } from './cage-limit.ts';
import { changesOf } from './changes-of.ts';
import { type CommandCopy, type CopySettings, keepForRecovery } from './command-copy.ts';
import { openCopiedProject } from './copied-project.ts';
import { keepOrder } from './file-times.ts';
import { clearFolders } from './gone-folders.ts';
import { builtBy } from './ignored-files.ts';
import { takeLinks } from './ignored-links.ts';
import { bringBuild, isBuildStore, keepBuild, releasesIn } from './kept-build.ts';
import { changedNames, isHalfDone } from './left-out.ts';
import { changesLibrary, LIBRARIES } from './libraries.ts';
import { isLockFile, withoutFirstLocks } from './lock-files.ts';
import { addTo } from './open-files.ts';
import type { Found } from './open-project.ts';
import { takeModes } from './own-modes.ts';
import { openLayer } from './project-layer.ts';
import { takeProgram } from './release-program.ts';
import { type TurnPlaces, writtenAtHome, writtenSince } from './turn-places.ts';
import { NAMED_MAX, PYTHON_LIBRARIES, unseenFiles } from './unseen-files.ts';

const NOT_RUN_AGAIN =
  'This is the result of the first run. Nothing has changed since, so the command did not run a second time.';
const BUILT = 'The program is in the project, as the command left it:';
const ALL_KEPT = 'All changes are in the project.';
/** How far the times of files may lag behind the clock. */
const CLOCK_STEP_MS = 10;
/** Caches, and the libraries with theirs: nobody misses them in the next command. */
const UNNAMED = /(?:^|\/)(?:__pycache__|\.pytest_cache|\.mypy_cache|node_modules|\.git)\/?$/;

/** What a linter leaves is a fault, and what it has mended is mended. */
const MENDS = / --(?:fix|write|autocorrect)/;
const SCRIPT = /[^\s'"`;&|<>()=]+\.(?:py|[cm]?[jt]s|rb|pl|php|R|sh)\b/g;
const RELEASES = /\brelease\b|\bcargo .*\s-r\b/;

interface CommandRun {
  /** It tests or builds the project: what it changed before that counts, unless it only tries that out. */
  readonly isCheck: boolean;
  readonly isTryOut?: boolean;
  readonly isTest: boolean;
  /** Nothing in the line is meant to change the project: the files that it leaves behind are by-products. */
  readonly onlyRuns: boolean;
  /** What its tests said holds, whatever becomes of the files that it changed. */
  readonly runsFirst: boolean;
  /** Whatever does more than look gets more time: nobody can tell how long `make soak` takes. */
  readonly isLong: boolean;
  readonly programDirs: readonly string[];
  readonly places: TurnPlaces;
}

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

export async function prepareCopy(
  settings: CopySettings,
  input: CommandRequest,
  policy: CommandPolicy,
  alive: () => void,
  { isLong, isCheck, isTest, isTryOut, onlyRuns, runsFirst, programDirs, places }: CommandRun,
): Promise<CommandCopy> {
  const { root, publish, named } = settings;
  const isOnlyCheck = isCheck && onlyRuns;
  // The reports of tests are nobody's wish.
  const keepsIgnored = !isOnlyCheck || (!isTest && publish !== null);
  const { command, denied, mayWrite } = placed(settings, input, policy);
  const own = await places.open(policy.network === 'OPEN');
  const { ownPrograms = [] } = settings;
  const line = writtenLine(input);
  const ownNames = /\/tmp\b/.test(commandLine(input)) ? [...ownPrograms, ...namesIn(own.tmp)] : ownPrograms;
  // Whoever names a secret has asked the person.
  const isSearch = !isLong && secretsOpened(command, true).length === 0;
  const blanks = isSearch ? blanksFor(trackedSecrets([root])) : [];
  const asked = {
    root,
    command,
    denied,
    alive,
    places: own,
    named,
    keepsIgnored,
    isOnlyCheck,
    attached: policy.attached,
    ownPrograms: ownNames,
    isOwnFile: settings.isOwnFile,
    blanks,
  };
  // With the network a second run may bring something new.
  const key = policy.network === 'OPEN' ? null : hash(command);
  const earlier = key ? await whileAnswering(root, places.held.take(key, root, own)) : undefined;
  const project = earlier?.project ?? (await openLayer(asked)) ?? (await openCopiedProject(asked));

  const [changesAt = ''] = project.places;
  /** Then only what the command has written lies there. A copy holds all. */
  const isLayer = project.policy.view?.road.endsWith('OVERLAY') === true;
  // An install has a word of its own.
  const tellsLibraries = isLayer && !installWord(input);

  let ran: CommandRunResult | undefined;
  let startedMs = earlier?.startedMs ?? 0;
  let endedMs = 0;
  /** What it wrote and never reaches the project. */
  let dropped: readonly string[] = [];
  /** The programs that cargo has made for use. */
  let releases: ReadonlyMap<string, string> = new Map();
  /** Where its changes are kept for recovery, unless they are in the project. */
  let keptAt: string | undefined;
  /** Its changes wait for the same call, which needs no second run unless the project has changed since `asOfMs`. */
  let isHeld = false;
  let asOfMs = 0;
  const pending: Pending = (code, publication, files) =>
    pendingOf(input, ran, { code, publication, files, keptAt });

  /** The agent reads the project's own paths, wherever the command worked. */
  function inOwnPaths(result: CommandRunResult): CommandRunResult {
    const { movedTo } = project;
    if (!movedTo) return result;
    const told = (stream: 'stdout' | 'stderr') => textOf(result.value?.[stream]).replaceAll(movedTo, root);
    return extended(result, { stdout: told('stdout'), stderr: told('stderr') });
  }

  /** As `sqlite3` opens a database for writing that it only reads. */
  function isOnlyOpened(name: string): boolean {
    const [left, own] = [changesAt, root].map((folder) => disk().stat(join(folder, name)));
    return own?.isFile() === true && left?.size === own.size && left.mtimeMs === own.mtimeMs;
  }

  async function collect(): Promise<Found> {
    const found = (await whileAnswering(root, project.collect())) ?? fail('TASK_PROJECT_SILENT');
    const builds = found.dropped
      .map((name) => name.replace(/\/$/, ''))
      .filter((name) => isBuildStore(root, name));
    const isAsInProject =
      onlyRuns && !('code' in found) && found.changes.every(({ relative }) => isLockFile(relative));
    await keepBuild(changesAt, own.builds, builds, isAsInProject ? undefined : startedMs);
    if (RELEASES.test(commandLine(input))) releases = releasesIn(root, own.builds);
    const others = found.dropped.filter((name) => !builds.includes(name.replace(/\/$/, '')));
    return { ...found, dropped: [...others, ...releases.keys()] };
  }

  /** What never reaches the project, and the next command will miss. */
  const isMissed = (name: string) =>
    (!UNNAMED.test(name) || (tellsLibraries && changesLibrary(changesAt, name))) &&
    !isThere(join(root, name, PYTHON_LIBRARIES)) &&
    !isOnlyOpened(name);

  /** Where links of the project lead, as far as it may be read. */
  const linked = () =>
    (project.policy.view?.readOnly ?? []).flatMap(({ from, at }) =>
      from === at && !isWithin(at, root) ? [at] : [],
    );

  async function finish(ended: CommandRunResult): Promise<CommandRunResult> {
    const result = inOwnPaths(ended);
    const { diskFilled } = result.summary;
    ran = result;
    endedMs = earlier?.endedMs ?? Date.now();
    // From here on nothing that it changed is lost, whatever throws.
    keptAt = publish ? changesAt : undefined;
    const found = await collect();
    dropped = found.dropped;
    const isEmpty = !('code' in found) && found.changes.length + found.directories.length === 0;
    if (isEmpty || diskFilled) keptAt = undefined;
    const shown = [root, ...shownBeside(policy), ...linked()];
    const temporaryFiles = diskFilled ? [] : writtenSince(startedMs, own, shown, input.argv.join(' '));
    const homeFiles = writtenAtHome(startedMs, own, shown);
    // What lies in /tmp would go on filling the disk.
    if (diskFilled) places.empty();
    const { toldClosed } = places;
    const sight = { root, shown, linked: linked(), hidden: project.hidden(), toldClosed, isLong, startedMs };
    const scripts = input.argv
      .flatMap((word) => word.match(SCRIPT) ?? [])
      .slice(0, NAMED_MAX)
      .map(readScript);
    const unseen = unseenFiles({ ...input, cwd: command.cwd }, result, sight, scripts.join('\n'));
    // `npm run build && node dist/main.js` runs its own build, whatever the person's watcher has built meanwhile.
    const changedMeanwhile = (unseen.changedMeanwhile ?? []).filter(
      (name) => !(isLayer && isThere(join(changesAt, name))),
    );
    const settled = await settle(result, found);
    const onlyWrote =
      !('code' in found) && found.changes.every(({ operation }) => operation === 'create_file');
    const droppedFiles = dropped.filter(isMissed).slice(0, NAMED_MAX);
    const told = { ...unseen, changedMeanwhile, droppedFiles, temporaryFiles, homeFiles };
    return extended(settled, {
      ...(publish && ranWellWord(result, settled, { onlyRuns, onlyWrote })),
      ...Object.fromEntries(Object.entries(told).filter(([, names]) => names.length > 0)),
    });
  }

  /** As the command left it: in its layer, in the project, or in its /tmp. */
  function readScript(name: string): string | undefined {
    const path = resolve(command.cwd, name);
    const places = isWithin(path, root)
      ? [join(changesAt, relative(root, path)), path]
      : [join(own.tmp, relative('/tmp', path))];
    const found = places.find(isThere);
    return found && fileSnapshot(found)?.text;
  }

  /** Whether the command worked, and if so what becomes of its changes. */
  async function settle(result: CommandRunResult, found: Found): Promise<CommandRunResult> {
    const lost = onlyRuns ? [] : found.altered.filter((name) => !isLockFile(name));
    // If `npm test && rm a` counted as passed, its file would count as deleted.
    const isDeletion = 'code' in found && found.code === 'TASK_WORKCOPY_DELETE_UNSUPPORTED';
    const loss = lost.length > 0 && (!runsFirst || isDeletion) ? { isChangeLost: true } : {};
    const unapplied = (code: string, files: readonly string[]) =>
      extended(pending(code, 'NOT_APPLIED', files), loss);
    // `sed -i s/a/b/ x && npm test`: the tests failed, and the edit is made all the same.
    const mayKeep = result.outcome === 'FAILED' && !(await isHalfDone(root, changesAt, found, line, result));
    const hasEdited = mayKeep && (!onlyRuns || MENDS.test(line)) && !('code' in found);
    if (result.outcome !== 'SUCCEEDED' && !(hasEdited && found.changes.length > 0)) {
      // What a run leaves behind, such as an empty cache folder, is nobody's wish.
      const files = onlyRuns ? [] : await changedNames(root, changesAt, found, line);
      const failed = unapplied('TASK_WORKCOPY_COMMAND_NOT_SUCCEEDED', files);
      return failed.value?.refusal ? failed : extended(failed, limitOf(result));
    }
    alive();
    noteUnchanged(root, changesAt, found.unchanged ?? [], line);
    if (!publish) {
      // What a script has printed is its answer, whatever else it wrote. And nobody could be in its way.
      if (lost.length > 0 && isCheck && !isTryOut)
        return 'code' in found && found.code !== 'TASK_WORKCOPY_SOURCE_CHANGED'
          ? unapplied(found.code, found.files)
          : unapplied('TASK_WORKCOPY_NO_PLAN', lost);
      const counts = {
        appliedFiles: 0,
        ...(!('code' in found) && { notAppliedFiles: found.directories.length + found.changes.length }),
      };
      const unkeptFiles = onlyRuns
        ? []
        : (await changedNames(root, changesAt, found, line)).slice(0, NAMED_MAX);
      return extended(result, { ...counts, ...(unkeptFiles.length > 0 && { unkeptFiles }) }, counts);
    }
    if ('code' in found) {
      const otherFiles = found.otherFiles.slice(0, NAMED_MAX);
      return extended(unapplied(found.code, found.files), otherFiles.length > 0 ? { otherFiles } : {});
    }
    const all = withoutFirstLocks(await changesOf(found, root, line, ownNames), input.argv, named);
    if (!all.every(mayWrite)) return pending('TASK_WORKCOPY_OUTSIDE_WRITE_SCOPE');
    const { work, build } = buildApart(all);
    const published = await publishHeld(work, publish);
    if (published.held) return extended(published.held, loss);
    const built = await publishBuild(build, (changes) => publishHeld(changes, publish));
    if (built.held && work.length === 0) return extended(built.held, loss);
    if (built.held) dropped = [...dropped, ...build.map(({ path }) => relative(root, path))];
    const changes = [...work, ...built.brought];
    isHeld = false;
    keptAt = undefined;
    await keepOrder(root, changesAt, changes, startedMs);
    const hasFailed = result.outcome === 'FAILED';
    const builds = hasFailed ? [] : await takePrograms();
    addTo(root, changesAt, found.additions);
    takeModes(root, changesAt, found.ownFiles ?? []);
    const links = await takeLinks(root, changesAt, found.links ?? [], builtBy(line));
    dropped = dropped.filter((name) => !links.includes(name));
    const missed = dropped.filter(isMissed).length;
    const notes = [
      builds.length > 0 && `${BUILT} ${builds.join(', ')}.`,
      hasFailed && missed === 0 && ALL_KEPT,
      clearFolders(root, found.goneFolders),
      dropped.some((name) => LIBRARIES.test(name)) && installWord(input),
    ];
    // With them all has left that lay there, also where that is too much to be named.
    const goneFolders = found.goneFolders.filter(
      (name) => !isThere(join(root, name)) && !found.goneFolders.includes(dirname(name)),
    );
    const applied = extended(
      appliedAnswer(result, changes, { root, notes, missed, proof: published.proof }),
      goneFolders.length > 0 ? { goneFolders } : {},
    );
    return hasFailed && result.value?.exitCode !== 0 ? extended(applied, limitOf(result)) : applied;
  }

  function limitOf(result: CommandRunResult): { cageLimit?: string } {
    const cageLimit = cageLimitOf(result, root, publish !== null, linked());
    return cageLimit ? { cageLimit } : {};
  }

  /** Those that cargo has made for use. Answers which are in the project now. */
  async function takePrograms(): Promise<string[]> {
    const taken: string[] = [];
    // What a script of the agent puts there is no program of cargo's.
    const isBuilt = builtBy(line, ownPrograms);
    for (const [name, made] of releases) {
      const isTaken =
        isBuilt(name) &&
        (await takeProgram(made, join(root, name)).catch((error) =>
          warn('[commands] a program stays away:', redactSecrets(messageOf(error))),
        ));
      if (isTaken) taken.push(name);
    }
    dropped = dropped.filter((name) => !taken.includes(name));
    return taken;
  }

  /** Notes whether the changes are held, so that the same command, called once more, need not run again. */
  async function publishHeld(changes: readonly CopyChange[], publish: Publisher) {
    const overtaken = () => changes.filter(isOvertaken).map(({ path }) => relative(root, path));
    // What is refused with an error, as when the person wrote meanwhile, is held like the rest.
    const published = await publishChanges(changes, publish, pending, alive).catch((error) => ({
      held: thrownAnswer(error, pending, overtaken()),
    }));
    const { value, summary } = published.held ?? {};
    // A file that has changed since can't take what this run made of it.
    isHeld = value?.publication === 'NOT_APPLIED' && summary?.code !== 'TASK_FILE_REVISION_CHANGED';
    // Not held, they would be in the project by now, whatever else changed there during the run.
    asOfMs = earlier?.asOfMs ?? (value?.doorWord ? endedMs - CLOCK_STEP_MS : startedMs);
    // All is written, and somebody else has written there, too.
    if (published.held && summary?.code === 'TASK_WORKCOPY_APPLY_UNCONFIRMED')
      return { held: appliedAnswer(published.held, changes, { root, notes: [], missed: 0, proof: {} }) };
    // "16 passed" would read as if its changes were made, too. The same call brings it back.
    if (published.held && key && isHeld && summary?.code === 'TASK_COMMAND_CONTEXT_CHANGED')
      return { held: extended(published.held, { stdout: '', stderr: '' }) };
    if (!published.held || !value?.doorWord) return published;
    // Once these are changed, by whatever tool, this call has not failed.
    const files = changes.filter(({ content }) => content !== null).map(({ path }) => relative(root, path));
    return { held: extended(published.held, { files: files.slice(0, NAMED_MAX) }) };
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
      bringBuild(root, own.builds, changesAt, isLayer);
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
