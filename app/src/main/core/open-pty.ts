import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { closeSync, constants, openSync } from 'node:fs';
import { createRequire } from 'node:module';
import { promisify } from 'node:util';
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
  /** The shell has started a program that is still there, also one in the background. */
  isRunning(): Promise<boolean>;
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

/** The program's side of the terminal, as a file. */
const sideOf = (terminal: IPty): string => (terminal as IPty & { readonly ptsName: string }).ptsName;

/**
 * Holds the program's side of the terminal until the program has ended. Once nobody holds it, Node takes the next piece
 * for the last, and the rest of what was printed right before the end is lost.
 */
function holdUntilExit(terminal: IPty): void {
  const side = openSync(sideOf(terminal), constants.O_RDWR | constants.O_NOCTTY);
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
    async isRunning() {
      const args = ['-o', 'pgid=,stat=', '-t', sideOf(terminal)];
      const { stdout } = await promisify(execFile)('ps', args).catch(() => ({ stdout: '' }));
      // A shell puts each into a group of its own, but not what draws its prompt. Those that have ended are "Z".
      const groups = stdout.matchAll(/^ *(\d+) +[^Z\s]/gm);
      return [...groups].some(([, group]) => Number(group) !== terminal.pid);
    },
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

/** Runs a program, names its end on the terminal, and keeps that open until the name has come back. */
const HOLD = `trap exit TERM
"$@"; code=$?
printf '\\033]%s\\007' "$0"
while read -r word && [ "$word" != "$0" ]; do :; done
exit $code`;

/**
 * For a program whose last words count. The library stops reading 200 ms after a program's end, which a busy machine
 * may oversleep: so a shell keeps the terminal until everything was read.
 */
export function openPtyToTheEnd(openPty: OpenPty, ...[program, args, options]: Parameters<OpenPty>): Pty {
  const end = `end-${randomUUID()}`;
  const terminal = openPty('/bin/sh', ['-c', HOLD, end, program, ...args], options);
  let tail = '';
  let ended = false;
  terminal.onData((chunk) => {
    if (ended) return;
    tail += Buffer.from(chunk as Uint8Array).toString('latin1');
    ended = tail.includes(end);
    tail = tail.slice(-end.length);
    // On a line of its own: what was typed last may still wait for its Enter.
    if (ended) terminal.write(`\n${end}\n`);
  });
  return terminal;
}
