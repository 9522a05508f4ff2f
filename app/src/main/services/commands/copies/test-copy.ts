// The copy for a test or a build: every file that the project keeps, with its libraries readable, and no network.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { codeOf } from '../../../../shared/errors.ts';
import { textOf } from '../../../../shared/values.ts';
import { fail } from '../../../core/task-values.ts';
import type { CopyChange } from '../../actions/manifest.ts';
import { prepareRunCopy } from '../../evidence/runs/native-run-check.ts';
import { extended, type Pending, pendingOf, publishChanges } from '../command-answer.ts';
import { RUN_TIMEOUT_MS } from '../sandbox/command-envelope.ts';
import type { CommandPolicy, CommandRequest, CommandRunResult } from '../sandbox/job-types.ts';
import { programReadRoots } from '../sandbox/person-programs.ts';
import { type CommandCopy, type CopySettings, keepForRecovery, placeInProject } from './command-copy.ts';

/** Signs that the sandbox lacks a program, a module, a network or a right. */
const CAGE_ENVIRONMENT =
  /EPERM|EROFS|Operation not permitted|Read-only file system|command not found|\bspawn(Sync)? \S+ ENOENT|MODULE_NOT_FOUND|Cannot find module|ENOTFOUND|ENETUNREACH|EAI_AGAIN|getaddrinfo|ECONNREFUSED|xcode-select/;
const NOT_FOUND_EXIT = 127;
const CAGE_LIMIT_WORD =
  'The command could not run in the isolated copy because its environment is missing a program, network, module or permission. Diagnose the actual error and choose a supported approach within the confirmed task. Do not run it directly in the real project. If unresolved, report the unavailable check and continue independent work.';
const TOO_LARGE = {
  at: 'cwd',
  rule: 'The project is too large for a test copy (20,000 kept files or 256 MiB). Finish the rest and give the user the command to run in their terminal.',
};

/** A run has no network. By itself npm would try for more than a minute before it says so. */
const NPM_SETTINGS = 'fetch-retries=0\n';

const NOTHING_APPLIED = { appliedFiles: 0 };

/**
 * An unknown outcome is enough by itself. A failed run also needs exit code 127 or a telltale text
 * in either stream: exit 1 with `ENOTFOUND` on stderr counts, exit 1 with only a failed assertion
 * doesn't.
 */
const isCageFailure = ({ outcome, value }: CommandRunResult) =>
  outcome === 'UNKNOWN' ||
  (outcome === 'FAILED' &&
    (value?.exitCode === NOT_FOUND_EXIT ||
      CAGE_ENVIRONMENT.test(textOf(value?.stderr) + textOf(value?.stdout))));

/**
 * Makes the copy, points the command into it and returns the hooks around the run. `finish`
 * carries the changes back to the project; where `publish` is null it only counts them.
 */
export async function prepareTestCopy(
  settings: CopySettings,
  input: CommandRequest,
  policy: CommandPolicy,
  alive: () => void,
  programDirs: readonly string[],
): Promise<CommandCopy> {
  const { root, publish } = settings;
  const { mayWrite, movedTo } = placeInProject(settings, input, policy);
  // Only the size limit gets the advice of `TOO_LARGE`; any other error goes on as it came.
  const run = await prepareRunCopy(root, alive).catch((error) => {
    throw codeOf(error) === 'TASK_WORKCOPY_LIMIT' ? fail(codeOf(error), TOO_LARGE) : error;
  });
  const moved = movedTo(run.copy);
  try {
    // A folder without kept files, such as a build folder, is still a place for a command.
    mkdirSync(moved.input.cwd, { recursive: true });
    // The temporary folder is also the run's home.
    writeFileSync(join(run.scratch, '.npmrc'), NPM_SETTINGS);
  } catch (error) {
    // The caller has no `dispose` yet, so the copy must be removed here.
    await run.dispose();
    throw error;
  }

  // Unset until `finish` begins: a `pending` before that reports without a result.
  let ran: CommandRunResult | undefined;
  let isKept = false;
  const pending: Pending = (code, publication, files) => {
    // Once set it stays set, so a later `pending` with another publication can't give up a copy
    // that may be needed.
    isKept ||= publication === 'UNCONFIRMED' && publish !== null;
    return pendingOf(input, ran, { code, publication, files, keptAt: isKept ? run.copy : undefined });
  };

  async function finish(result: CommandRunResult): Promise<CommandRunResult> {
    ran = result;
    if (result.outcome !== 'SUCCEEDED') {
      const failed = pending('TASK_WORKCOPY_COMMAND_NOT_SUCCEEDED');
      // A refusal already has its own reason, so the advice about the environment is left out
      // there.
      const isLimit = publish && !failed.value?.refusal && isCageFailure(result);
      return extended(failed, isLimit ? { cageLimit: CAGE_LIMIT_WORD } : {});
    }
    // `alive` returns nothing, so it can stop the work only by throwing, here before anything is
    // collected.
    alive();
    const found = await run.collect();
    if (!publish) {
      // Two new folders and three changed files give `notAppliedFiles: 5`. If collecting ended in
      // a code, the number is left out and the run still counts as succeeded.
      const counts = {
        appliedFiles: 0,
        ...(!('code' in found) && { notAppliedFiles: found.directories.length + found.changes.length }),
      };
      return extended(result, counts, counts);
    }
    if ('code' in found) {
      // Others may work on the project meanwhile. A run that changed nothing can't undo any of that: its outcome stands.
      const isOvertaken = found.code === 'TASK_WORKCOPY_SOURCE_CHANGED' && (await run.isUntouched());
      return isOvertaken ? extended(result, NOTHING_APPLIED, NOTHING_APPLIED) : pending(found.code);
    }
    const folder = { operation: 'create_directory', beforeRevision: null, content: null } as const;
    // Folders stand before the files, and each path is joined to the real root: `dist/a.js` from
    // the copy becomes `a.js` in the project's own `dist`.
    const changes = [...found.directories.map((made) => ({ ...folder, ...made })), ...found.changes].map(
      ({ relative, ...change }): CopyChange => ({ path: join(root, relative), ...change }),
    );
    // All or nothing: a single change outside the scope holds back the whole set before
    // `publishChanges` is called.
    if (!changes.every(mayWrite)) return pending('TASK_WORKCOPY_OUTSIDE_WRITE_SCOPE');
    const published = await publishChanges(changes, publish, pending, alive);
    if (published.held) return published.held;
    // Folders count as applied files, too: one folder and two files give 3. Dropped output is
    // mentioned only if there was some.
    const counts = {
      appliedFiles: changes.length,
      ...(found.dropped > 0 && { ignoredOutputFiles: found.dropped }),
    };
    return extended(result, counts, { ...counts, ...published.proof });
  }

  // The command may read and write the same two places; libraries and program folders are added
  // for reading only.
  const places = [run.copy, run.scratch] as const;
  return {
    pending,
    places,
    readOnly: [...run.libraryRoots, ...programReadRoots(programDirs)],
    input: moved.input,
    policy: {
      readRoots: places,
      writeRoots: places,
      denyPaths: moved.denyPaths,
      timeoutMs: RUN_TIMEOUT_MS,
      maxOutputBytes: policy.maxOutputBytes,
      scratchRoot: run.scratch,
      run: { libraryRoots: run.libraryRoots, programDirs },
    },
    finish,
    // `isKept` is read when `dispose` is called, not when it is made, so an unconfirmed
    // publication during `finish` still decides what becomes of the copy.
    dispose: () => (isKept ? keepForRecovery(run.dispose) : run.dispose()),
  };
}
