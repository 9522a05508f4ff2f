import { execFile } from 'node:child_process';
import { buildEnv } from '../../core/safe/index.ts';

const MAX_OUTPUT = 4 * 1024 * 1024;

interface ToolRun {
  readonly ok: boolean;
  readonly stdout: string;
  /** What the tool complained of, or why it could not run. */
  readonly stderr: string;
}

/** Runs one of the system's tools. A failure is an answer, never an exception. */
export type RunTool = (program: string, args: readonly string[]) => Promise<ToolRun>;

/** A namesake earlier on the search path may not judge a signature. */
const SYSTEM_ONLY = ['codesign', 'ditto', 'plutil'];

export const toolsOf =
  (platform: string): RunTool =>
  (program, args) =>
    new Promise((resolve) => {
      const command =
        platform === 'darwin' && SYSTEM_ONLY.includes(program) ? `/usr/bin/${program}` : program;
      execFile(command, args, { env: buildEnv(), maxBuffer: MAX_OUTPUT }, (error, stdout, stderr) =>
        resolve({ ok: error === null, stdout, stderr: stderr.trim() || (error?.message ?? '') }),
      );
    });
