import type { ChildProcess, StdioOptions } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { constants } from 'node:os';
import type { Duplex, Readable } from 'node:stream';
import { answerCage, whileParentLives } from './cage-linux.ts';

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
  const infoFd = streams.length;
  const lifeFd = infoFd + 1;
  const args = ['--as-pid-1', '--info-fd', String(infoFd), ...cage, ...whileParentLives(lifeFd), ...command];
  const child = start(args, [...streams, 'pipe', 'pipe']);
  answerCage(child.stdio?.[lifeFd] as Duplex | undefined);

  let info = '';
  let pid = 0;
  let early: NodeJS.Signals | number | undefined;
  const source = child.stdio?.[infoFd] as Readable | null | undefined;
  source?.on('error', () => {});
  source?.on('data', (chunk) => {
    info += chunk;
    pid = Number(/"child-pid":\s*([0-9]+)\D/.exec(info)?.[1] ?? 0);
    if (!pid || early === undefined) return;
    // Once: more may follow in the next piece, and a second signal would disturb the program's own end.
    const signal = early;
    early = undefined;
    child.kill(signal);
  });

  const signalCage = child.kill.bind(child);
  child.kill = (signal = 'SIGTERM') => {
    if (child.exitCode !== null || child.signalCode !== null) return signalCage(signal);
    if (!pid) {
      early = signal;
      return true;
    }
    const isPolite = handles(pid, signal);
    // The inner process dies with the outer one only once its cage is complete: before that it would live on alone.
    if (!isPolite) signalCage(signal);
    try {
      process.kill(pid, isPolite ? signal : 'SIGKILL');
    } catch {}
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
