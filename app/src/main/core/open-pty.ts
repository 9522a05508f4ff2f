import { spawn } from 'node-pty';
import { codeOf } from '../../shared/errors.ts';

/** A program under a pseudo-terminal, in a process group of its own. */
export interface Pty {
  onData(listener: (chunk: string | Uint8Array) => void): unknown;
  onExit(listener: () => void): unknown;
  write(text: string): void;
  /** Ends the whole group. */
  stop(): void;
}

export type OpenPty = (
  program: string,
  args: readonly string[],
  options: { env: Record<string, string>; cwd: string; cols: number; rows: number },
) => Pty;

export const openPty: OpenPty = (program, args, options) => {
  const terminal = spawn(program, [...args], { name: 'xterm-256color', ...options });
  return {
    onData: (listener) => terminal.onData(listener),
    onExit: (listener) => terminal.onExit(listener),
    write: (text) => terminal.write(text),
    stop() {
      try {
        process.kill(-terminal.pid, 'SIGTERM');
      } catch (error) {
        // The group is gone already.
        if (codeOf(error) !== 'ESRCH') throw error;
      }
    },
  };
};
