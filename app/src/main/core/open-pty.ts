import { closeSync, constants, openSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { IPty } from 'node-pty';
import { codeOf, messageOf } from '../../shared/errors.ts';

/** The code of the error that says that this machine has no pseudo-terminal library. */
export const NO_PTY = 'NO_PTY';
const HANG_UP_GRACE_MS = 1000;

/** A program under a pseudo-terminal, in a process group of its own. */
export interface Pty {
  onData(listener: (chunk: string | Uint8Array) => void): unknown;
  onExit(listener: (exitCode: number) => void): unknown;
  write(text: string): void;
  /** Ends the whole group. */
  stop(): void;
}

/** What a terminal that a person works in needs besides. */
export interface TerminalPty extends Pty {
  resize(cols: number, rows: number): void;
  /** Stops reading: the program then waits as soon as it prints more. */
  pause(): void;
  resume(): void;
  /** Ends an interactive shell, which ignores `stop`. The shell passes it on to its jobs. */
  hangUp(): void;
}

export type OpenPty<Opened = Pty> = (
  program: string,
  args: readonly string[],
  options: { env: Record<string, string>; cwd: string; cols: number; rows: number },
) => Opened;

// Loaded at its first use: it is compiled on each machine, and where that failed the rest must still start.
function nodePty(): typeof import('node-pty') {
  try {
    return createRequire(import.meta.url)('node-pty');
  } catch (error) {
    throw Object.assign(new Error(messageOf(error)), { code: NO_PTY });
  }
}

/**
 * Holds the program's side of the terminal until the program has ended. Once nobody holds it, Node takes the next piece
 * for the last, and the rest of what was printed right before the end is lost.
 */
function holdUntilExit(terminal: IPty): void {
  const { ptsName } = terminal as IPty & { readonly ptsName: string };
  const side = openSync(ptsName, constants.O_RDWR | constants.O_NOCTTY);
  terminal.onExit(() => closeSync(side));
}

export const openPty: OpenPty<TerminalPty> = (program, args, options) => {
  const terminal = nodePty().spawn(program, [...args], { name: 'xterm-256color', ...options });
  holdUntilExit(terminal);
  function signalGroup(signal: NodeJS.Signals): void {
    try {
      process.kill(-terminal.pid, signal);
    } catch (error) {
      // The group is gone already.
      if (codeOf(error) !== 'ESRCH') throw error;
    }
  }
  return {
    onData: (listener) => terminal.onData(listener),
    onExit: (listener) => terminal.onExit(({ exitCode }) => listener(exitCode)),
    write: (text) => terminal.write(text),
    resize: (cols, rows) => terminal.resize(cols, rows),
    pause: () => terminal.pause(),
    resume: () => terminal.resume(),
    stop: () => signalGroup('SIGTERM'),
    hangUp() {
      signalGroup('SIGHUP');
      // The shell itself: in its first moment it has no group yet.
      const timer = setTimeout(() => terminal.kill('SIGKILL'), HANG_UP_GRACE_MS).unref();
      terminal.onExit(() => clearTimeout(timer));
    },
  };
};
