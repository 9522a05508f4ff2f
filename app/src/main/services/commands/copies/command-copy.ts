import type { Pending, Publisher } from '../command-answer.ts';
import type { CommandPolicy, CommandRequest, CommandRunResult } from '../sandbox/job-types.ts';

export interface CommandCopy {
  /** The answer for a command whose changes were not published. */
  readonly pending: Pending;
  /** All that the command may write. */
  readonly places: readonly string[];
  readonly readOnly: readonly string[];
  readonly input: CommandRequest;
  readonly policy: CommandPolicy;
  /** Of the same command, whose changes were held: it needn't run again. */
  readonly earlier: CommandRunResult | undefined;
  /** Right before the start, since the card may have stayed open for long. */
  begin(): void;
  finish(result: CommandRunResult): Promise<CommandRunResult>;
  dispose(): Promise<void>;
}

export interface CopySettings {
  readonly root: string;
  /** Null for a command without a task. */
  readonly publish: Publisher | null;
  /** What the person has agreed to by name, as real paths: git's ignore rules don't keep it from the project. */
  readonly named?: readonly string[];
  readonly ownPrograms?: readonly string[];
  isOwnFile?(path: string, orBefore?: boolean): boolean;
}

/** More of them in one run of the workspace would fill the disk: each command that fails after a change leaves one. */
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
