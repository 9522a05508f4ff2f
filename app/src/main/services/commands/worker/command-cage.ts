import type { ChildProcess } from 'node:child_process';
import { UTF8_LOCALE } from '../../../core/text.ts';
import type { SandboxJob } from '../sandbox/job-types.ts';

export interface CagedCommand {
  readonly child: ChildProcess;
  /** Ends the command and all that it started. False when that can't be confirmed. */
  kill(): boolean;
  /** Once the child has closed: false when the cage failed, and the command never ran. */
  hasRun(): boolean;
}

/** A sandbox that is ready for its one command. */
export interface CommandCage {
  start(): CagedCommand;
  /** Takes down whatever the preparation or the command left. */
  reset(): Promise<void>;
}

/** From nothing. A test gets a home in its scratch folder, for the caches and logs of the package tools. */
export function commandEnv({ env, run, scratch, command }: SandboxJob): Record<string, string> {
  return {
    ...env,
    LANG: 'C',
    // Else "sed 's/^..//'" cuts one letter of a Russian text instead of two, and nobody notices.
    LC_CTYPE: UTF8_LOCALE,
    TMPDIR: scratch ?? command.cwd,
    ...(run && scratch && { HOME: scratch }),
  };
}

/** A negative id names a process group. What is gone already counts as killed. */
export function killed(id: number): boolean {
  try {
    return process.kill(id, 'SIGKILL');
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ESRCH';
  }
}
