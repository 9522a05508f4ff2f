import type { ChildProcess, StdioOptions } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { constants } from 'node:os';
import { answerCage, firstInside, killCage, whileParentLives } from './cage-linux.ts';

type Start = (args: string[], stdio: StdioOptions) => ChildProcess;

/**
 * Starts bubblewrap so that a polite signal reaches the program inside. Sent to bubblewrap itself, it would
 * end the program at once, in the middle of whatever it writes.
 */
export function signalProgramInside(
  start: Start,
  cage: readonly string[],
  command: readonly string[],
  stdio: StdioOptions,
): ChildProcess {
  const streams = Array.isArray(stdio) ? [...stdio] : [stdio, stdio, stdio];
  while (streams.length < 3) streams.push('pipe');
  const lifeFd = streams.length;
  const args = ['--as-pid-1', ...cage, ...whileParentLives(lifeFd), ...command];
  const child = start(args, [...streams, 'pipe']);
  answerCage(child, lifeFd);

  const signalCage = child.kill.bind(child);
  child.kill = (signal = 'SIGTERM') => {
    if (!child.pid || child.exitCode !== null || child.signalCode !== null) return signalCage(signal);
    const program = firstInside(child.pid);
    if (program && handles(program, signal)) {
      try {
        process.kill(program, signal);
      } catch {}
    } else {
      // First, so that the end is told by the signal's own name.
      signalCage(signal);
      killCage(child.pid);
    }
    Object.assign(child, { killed: true });
    return true;
  };
  return child;
}

/** The first process of a pid space never gets a signal that it doesn't handle: then the cage ends it. */
function handles(pid: number, signal: NodeJS.Signals | number): boolean {
  const bit = (typeof signal === 'number' ? signal : constants.signals[signal]) - 1;
  try {
    const masks = readFileSync(`/proc/${pid}/status`, 'utf8').matchAll(/^Sig(?:Ign|Cgt):\s*([0-9a-f]+)/gm);
    return [...masks].some(([, mask]) => (BigInt(`0x${mask}`) >> BigInt(bit)) & 1n);
  } catch {
    return false;
  }
}
