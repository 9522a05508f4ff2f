import { createRequire } from 'node:module';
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

// Loaded at its first use: it is compiled on each machine, and where that failed the rest must still start.
const nodePty = () => createRequire(import.meta.url)('node-pty') as typeof import('node-pty');

export const openPty: OpenPty = (program, args, options) => {
  const terminal = nodePty().spawn(program, [...args], { name: 'xterm-256color', ...options });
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
