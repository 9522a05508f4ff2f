// The copy for a command that is no run: only the plan's targets and the files that the command names.
import { lstatSync } from 'node:fs';
import { dirname, join, resolve, sep } from 'node:path';
import { codeOf } from '../../../../shared/errors.ts';
import { textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { isExistingFile, isFolder } from '../../../core/look-up.ts';
import { isWithin, pathResolved, resolveSafe } from '../../../core/safe/index.ts';
import { fail } from '../../../core/task-values.ts';
import type { CopyChange } from '../../actions/manifest.ts';
import { ownTemp, removeFolder } from '../../evidence/runs/native-run-check.ts';
import { shellParts } from '../../task-policy/shell-parts.ts';
import { extended, type Pending, pendingOf, publishChanges } from '../command-answer.ts';
import { isPlainPath } from '../sandbox/command-envelope.ts';
import type { CommandPolicy, CommandRequest, CommandRunResult } from '../sandbox/job-types.ts';
import { shellLineOf } from '../shell-line.ts';
import { type CommandCopy, type CopySettings, keepForRecovery, placeInProject } from './command-copy.ts';
import { makeCopyFolder } from './copy-folder.ts';
import {
  type SnapshotScope,
  sameSnapshot,
  type WorkingSnapshot,
  workingSnapshot,
} from './working-snapshot.ts';

/**
 * Makes a temporary folder in which a command can run instead of the project, and carries its
 * changes back only after it has succeeded. The plan's targets and the words of the command choose
 * what a first snapshot reads, and that baseline fills the copy. The caller gets the moved input
 * and policy, hands the command's result to `finish` and calls `dispose` at the end. `finish`
 * compares the copy with the baseline, and the project too if there are changes, then publishes or
 * answers with a pending code. Both share the folder, the result and the flag that tells whether
 * anything was published.
 */
const UNSUPPORTED = 'TASK_WORKCOPY_UNSUPPORTED_CHANGE';
const MISSES_FILE = /ENOENT|No such file or directory/;
const NAMED_ONLY =
  "The command ran in a copy that holds only the files it names as words of their own, not those named inside a script or by a pattern. If the missing file is in the project, add its path as a word, as in node -e '…' data.txt.";

/** A named folder comes with all it holds; the project as a whole never does. */
export function commandNamedFiles(command: CommandRequest, root: string): string[] {
  // Without a shell line the arguments count as words just as they stand. A line that `shellParts`
  // can't split names no files at all.
  const line = shellLineOf(command);
  const words = line === undefined ? command.argv : (shellParts(line) ?? []).flatMap((part) => part.words);
  // Words count from the command's folder: with `app` as cwd, `data.txt` means `app/data.txt`,
  // once even if it is named twice. A path that `resolveSafe` leads elsewhere is dropped, since
  // the copy is filled by the path as named.
  return [...new Set(words)]
    .filter(pathResolved)
    .map((word) => resolve(command.cwd, word))
    .filter((path) => path !== root && isWithin(path, root) && resolveSafe(path) === path)
    .filter((path) => isExistingFile(path) || isFolder(path) || isNewPlace(path));
}

/** For `mkdir src/new` the copy needs `src`, else the command would make that too, and it could not be published. */
function isNewPlace(path: string): boolean {
  // A word too long for a path can't be looked up.
  const isTaken = orElse(() => lstatSync(path, { throwIfNoEntry: false }) !== undefined, true);
  if (isTaken || !isPlainPath(path)) return false;
  const parent = dirname(path);
  // Goes up until a folder exists: for `src/new/deep` with only `src` there, `src/new` is asked
  // next, and its parent `src` ends the search. A taken name on the way, such as a file, ends it
  // with false.
  return isFolder(parent) || isNewPlace(parent);
}

export async function prepareWorkingCopy(
  settings: CopySettings,
  input: CommandRequest,
  policy: CommandPolicy,
  alive: () => void,
): Promise<CommandCopy> {
  const { root } = settings;
  const publish = settings.publish ?? fail('TASK_WORKCOPY_CONFIGURATION');
  const { cwd, executable, denyPaths, mayWrite, movedTo } = placeInProject(settings, input, policy);
  const scope = scopeOf(settings, { argv: input.argv, executable, cwd });
  // Runs once for the baseline and again before publishing, with the very same scope, so that the
  // two can be compared. Without a scope it reads the whole project; with one, a change outside it
  // goes unnoticed and holds nothing back.
  const lookAtProject = () => workingSnapshot(root, denyPaths, alive, scope);

  const folder = makeCopyFolder();
  // Outside the copy, so that a temporary file is never published.
  const scratch = ownTemp('command-tmp');
  let baseline: WorkingSnapshot;
  try {
    if (isWithin(folder.path, root)) fail('TASK_WORKCOPY_SCOPE');
    folder.probe();
    baseline = await lookAtProject();
    await folder.fill(baseline, alive);
  } catch (error) {
    // Waits for both removals even if one fails, so that the caller gets the error that stopped
    // the preparation and not one from the tidying.
    await Promise.allSettled([folder.remove(), removeFolder(scratch)]);
    throw error;
  }

  let ran: CommandRunResult | undefined;
  let isPublished = false;
  const pending: Pending = (code, publication, files) =>
    pendingOf(input, ran, { code, publication, files, keptAt: folder.path });

  async function finish(result: CommandRunResult): Promise<CommandRunResult> {
    ran = result;
    if (result.outcome !== 'SUCCEEDED') {
      const failed = pending('TASK_WORKCOPY_COMMAND_NOT_SUCCEEDED');
      return MISSES_FILE.test(textOf(result.value?.stderr)) ? extended(failed, { note: NAMED_ONLY }) : failed;
    }
    // Read without a scope, because the command may have written where none of its words point. A
    // link or special file in the copy becomes a pending answer; any other error, such as a closed
    // turn, is thrown on.
    const after = await workingSnapshot(folder.path, [], alive).catch((error) => {
      if (codeOf(error) !== 'TASK_WORKCOPY_LINK_OR_SPECIAL') throw error;
    });
    if (!after) return pending(UNSUPPORTED);
    const obstacle = obstacleOf(baseline, after);
    if (obstacle) return pending(obstacle);
    const changes = manifestOf(root, baseline, after);
    // A command that only read can't undo what others did to the project meanwhile.
    if (changes.length > 0 && !sameSnapshot(baseline, await lookAtProject()))
      return pending('TASK_WORKCOPY_SOURCE_CHANGED');
    // One change outside the allowed places holds back all of them, so a command is never
    // published in part here.
    if (!changes.every(mayWrite)) return pending('TASK_WORKCOPY_OUTSIDE_WRITE_SCOPE');
    const published = await publishChanges(changes, publish, pending, alive);
    if (published.held) return published.held;
    isPublished = true;
    return extended(
      result,
      {},
      { appliedFiles: changes.length, omittedFiles: baseline.omitted.size, ...published.proof },
    );
  }

  const moved = movedTo(folder.path);
  // The copy must come first: `holdsOnlyCopy` takes `places[0]` as the folder in which the command
  // has to run.
  const places = [folder.path, scratch] as const;
  return {
    pending,
    places,
    readOnly: [],
    input: moved.input,
    policy: {
      ...policy,
      readRoots: places,
      writeRoots: [...moved.writeRoots, scratch],
      scratchRoot: scratch,
      denyPaths: moved.denyPaths,
    },
    finish,
    /** What a command did and nobody published stays for a while. */
    async dispose(dispatched) {
      await removeFolder(scratch);
      await (dispatched && !isPublished ? keepForRecovery(folder.remove) : folder.remove());
    },
  };
}

function scopeOf({ root, targets }: CopySettings, command: CommandRequest): SnapshotScope | undefined {
  const planned = targets();
  // No targets from the plan means no scope, and then the snapshot takes the whole project. An
  // empty list is a scope, and a narrow one.
  if (planned === null || planned === undefined) return undefined;
  if (!Array.isArray(planned)) fail('TASK_WORKCOPY_CONFIGURATION');
  const contents = [...planned, command.executable]
    .filter(isPlainPath)
    .filter((path) => isWithin(path, root));
  return { frames: [command.cwd], contents: [...contents, ...commandNamedFiles(command, root)] };
}

/** What the command did that no publication can carry. */
function obstacleOf(before: WorkingSnapshot, after: WorkingSnapshot): string | undefined {
  // The copy was filled from a baseline whose entries are all plain text without secrets, so
  // something omitted now, such as a binary file, comes from the command and has no content to
  // publish.
  if (after.omitted.size > 0) return UNSUPPORTED;
  // A renamed file ends here too, since its old name is gone from the copy.
  if ([...before.entries.keys()].some((name) => !after.entries.has(name)))
    return 'TASK_WORKCOPY_DELETE_UNSUPPORTED';
  if ([...before.directories.keys()].some((name) => !after.directories.has(name))) return UNSUPPORTED;
  // Only what was there before is compared: `chmod +x` on an old file, 644 to 755, is an obstacle,
  // while a new file brings its own mode along in the manifest.
  const keepsModes =
    [...before.directories].every(([name, mode]) => after.directories.get(name) === mode) &&
    [...before.entries].every(([name, { mode }]) => after.entries.get(name)?.mode === mode);
  return keepsModes ? undefined : 'TASK_WORKCOPY_MODE_CHANGE';
}

/** New folders first, from the top down. */
function manifestOf(root: string, before: WorkingSnapshot, after: WorkingSnapshot): CopyChange[] {
  const depth = (name: string) => name.split(sep).length;
  const folders = [...after.directories]
    .filter(([name]) => !before.directories.has(name))
    .sort(([one], [other]) => depth(one) - depth(other) || one.localeCompare(other))
    .map(
      ([name, mode]): CopyChange => ({
        path: join(root, name),
        operation: 'create_directory',
        beforeRevision: null,
        content: null,
        mode,
      }),
    );
  const files = [...after.entries].flatMap(([name, { content, revision, mode }]): CopyChange[] => {
    const path = join(root, name);
    // A revision is the hash of the bytes, so none means a new file, and an equal one means that
    // nothing is to be written, even after a `touch`. An edit carries no mode, because
    // `obstacleOf` has already turned away every changed one.
    const beforeRevision = before.entries.get(name)?.revision;
    if (!beforeRevision) return [{ path, operation: 'create_file', beforeRevision: null, content, mode }];
    return beforeRevision === revision ? [] : [{ path, operation: 'edit_file', beforeRevision, content }];
  });
  return [...folders, ...files];
}
