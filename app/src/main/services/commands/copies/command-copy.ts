// What the working copy and the test copy share: their shape, their place, and the way their changes reach the project.
import { homedir } from 'node:os';
import { isAbsolute, join, relative } from 'node:path';
import { recordOf, textOf } from '../../../../shared/values.ts';
import { isFolder } from '../../../core/look-up.ts';
import { isWithin, resolveSafe } from '../../../core/safe/index.ts';
import { fail, frozen } from '../../../core/task-values.ts';
import type { CopyChange } from '../../actions/manifest.ts';
import { readCurrent } from '../../edits/provider-edits.ts';
import { leftToUser } from '../left-to-user.ts';
import { isPlainPath } from '../sandbox/command-envelope.ts';
import type { CommandPolicy, CommandRequest, CommandRunResult } from '../sandbox/job-types.ts';

/** "UNCONFIRMED": publishing was tried, and some, none or all of the changes may be in the project. */
export type CommandPublication = 'NOT_APPLIED' | 'UNCONFIRMED';
export type Pending = (code: string, publication?: CommandPublication) => CommandRunResult;
export type Publisher = (changes: readonly CopyChange[]) => unknown;

export interface CommandCopy {
  /** The answer for a command whose changes were not published. */
  readonly pending: Pending;
  /** The copy, then the command's temporary folder: all that the command may write. */
  readonly places: readonly [copy: string, scratch: string];
  readonly readOnly: readonly string[];
  readonly input: CommandRequest;
  readonly policy: CommandPolicy;
  finish(result: CommandRunResult): Promise<CommandRunResult>;
  dispose(dispatched: boolean): Promise<void>;
}

export interface CopySettings {
  readonly root: string;
  /** Null would copy the whole project. */
  targets(): readonly string[] | null | undefined;
  /** Null for a test without a task. */
  readonly publish: Publisher | null;
}

/** More of them in one run of the workspace would fill the disk: each grep that finds nothing leaves one. */
const KEPT_MAX = 20;
const kept: (() => Promise<unknown>)[] = [];

/** Leaves a copy for recovery, until a later start sweeps it or enough newer ones are left. */
export async function keepForRecovery(remove: () => Promise<unknown>): Promise<void> {
  kept.push(remove);
  if (kept.length > KEPT_MAX)
    await kept
      .shift()?.()
      .catch(() => undefined);
}

const NO_DELETION = {
  at: 'command',
  rule: 'No command can delete a project file, and no plan can allow it; nothing of this command was applied. To rename a file use varnolt_file_move. Otherwise finish the rest and tell the user which files to delete.',
};

/** The command and its policy by their real paths, so that a folder named through a link is the same folder. */
export function placeInProject({ root }: CopySettings, input: CommandRequest, policy: CommandPolicy) {
  if (!isAbsolute(textOf(root))) fail('TASK_WORKCOPY_CONFIGURATION');
  const real = (path: string) =>
    isPlainPath(path) && isPlainPath(resolveSafe(path)) ? resolveSafe(path) : fail('TASK_WORKCOPY_SCOPE');
  const [cwd, executable] = [real(input.cwd), real(input.executable)];
  const [writeRoots, denyPaths] = [policy.writeRoots.map(real), policy.denyPaths.map(real)];
  const isInside = (path: string) => isWithin(path, root);
  const isProject = real(root) === root && root !== '/' && root !== resolveSafe(homedir());
  if (!isProject || !policy.readRoots.map(real).includes(root) || ![cwd, ...writeRoots].every(isInside))
    fail('TASK_WORKCOPY_SCOPE');
  return {
    cwd,
    executable,
    denyPaths,
    mayWrite: ({ path }: CopyChange) => writeRoots.some((write) => isWithin(path, write)),
    movedTo(copy: string) {
      const moved = (path: string) => (isInside(path) ? join(copy, relative(root, path)) : path);
      return {
        input: {
          executable: isInside(executable) ? moved(executable) : input.executable,
          argv: input.argv,
          cwd: moved(cwd),
        },
        writeRoots: writeRoots.map(moved),
        denyPaths: [root, ...denyPaths, ...denyPaths.filter(isInside).map(moved)],
      };
    },
  };
}

export const extended = (
  result: CommandRunResult,
  value: object,
  summary: object = {},
): CommandRunResult => ({
  outcome: result.outcome,
  value: { ...result.value, ...value },
  summary: { ...result.summary, ...summary },
});

/** A command that succeeded without its changes being published is never reported as a success. */
export function pendingOf(
  command: CommandRequest,
  result: CommandRunResult | undefined,
  code: string,
  publication: CommandPublication,
  keptAt?: string,
): CommandRunResult {
  const commandOutcome = result?.outcome ?? 'UNKNOWN';
  const refusal =
    code === 'TASK_WORKCOPY_DELETE_UNSUPPORTED'
      ? NO_DELETION
      : publication === 'NOT_APPLIED' && leftToUser(command, result);
  return {
    outcome: commandOutcome === 'SUCCEEDED' ? 'UNKNOWN' : commandOutcome,
    value: {
      ...result?.value,
      commandOutcome,
      publication,
      ...(keptAt && { recoveryDirectory: keptAt }),
      ...(refusal && { refusal }),
    },
    summary: { ...result?.summary, commandOutcome, publication, code },
  };
}

type Published =
  { readonly held: CommandRunResult } | { readonly held?: undefined; readonly proof: { impact?: unknown } };

export async function publishChanges(
  changes: readonly CopyChange[],
  publish: Publisher,
  pending: Pending,
  alive: () => void,
): Promise<Published> {
  if (changes.length === 0) return { proof: {} };
  alive();
  const answer = await publish(changes.map((change) => Object.freeze(change)));
  const { ok, impact, code, recoveryRef, text } = recordOf(answer);
  if (answer !== true && !(ok === true && recordOf(impact).verified === true)) {
    const isBatchFailure =
      /^TASK_BATCH_[A-Z_]+$/.test(textOf(code)) && /^[0-9a-f-]{36}$/.test(textOf(recoveryRef));
    // Here all was written, and only the proof of it is missing.
    const isWritten = code === 'TASK_IMPACT_RESULT_CHANGED';
    const refusal = isWritten ? 'TASK_WORKCOPY_APPLY_UNCONFIRMED' : 'TASK_WORKCOPY_CHANGES_NOT_APPLIED';
    const held = pending(isBatchFailure ? textOf(code) : refusal, 'UNCONFIRMED');
    return {
      held: extended(held, isBatchFailure ? { recoveryRef } : textOf(text) ? { doorWord: text } : {}),
    };
  }
  alive();
  if (!changes.every(isInProject)) return { held: pending('TASK_WORKCOPY_APPLY_UNCONFIRMED', 'UNCONFIRMED') };
  return { proof: answer === true ? {} : { impact: frozen(impact) } };
}

function isInProject({ path, content }: CopyChange): boolean {
  if (content === null) return isFolder(path);
  const now = readCurrent(path);
  return now.ok && now.content === content;
}
