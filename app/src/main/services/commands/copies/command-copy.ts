// What the working copy and the test copy share: their shape and their place.
import { homedir } from 'node:os';
import { isAbsolute, join, relative } from 'node:path';
import { textOf } from '../../../../shared/values.ts';
import { isWithin, resolveSafe } from '../../../core/safe/index.ts';
import { fail } from '../../../core/task-values.ts';
import type { CopyChange } from '../../actions/manifest.ts';
import type { Pending, Publisher } from '../command-answer.ts';
import { isPlainPath } from '../sandbox/command-envelope.ts';
import type { CommandPolicy, CommandRequest, CommandRunResult } from '../sandbox/job-types.ts';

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
