import type { ChildProcess, StdioOptions } from 'node:child_process';
import type { Readable } from 'node:stream';

type Start = (args: string[], stdio: StdioOptions) => ChildProcess;

/**
 * Starts bubblewrap so that a polite signal reaches the program inside. Sent to bubblewrap itself, it would
 * end the program at once, in the middle of whatever it writes.
 */
export function signalProgramInside(
  start: Start,
  args: readonly string[],
  stdio: StdioOptions,
): ChildProcess {
  const streams = Array.isArray(stdio) ? [...stdio] : [stdio, stdio, stdio];
  while (streams.length < 3) streams.push('pipe');
  const infoFd = streams.length;
  const child = start(['--as-pid-1', '--info-fd', String(infoFd), ...args], [...streams, 'pipe']);

  let info = '';
  let pid = 0;
  const source = child.stdio?.[infoFd] as Readable | null | undefined;
  source?.on('error', () => {});
  source?.on('data', (chunk) => {
    info += chunk;
    pid = Number(/"child-pid":\s*([0-9]+)\D/.exec(info)?.[1] ?? 0);
  });

  const signalCage = child.kill.bind(child);
  child.kill = (signal = 'SIGTERM') => {
    const ended = child.exitCode !== null || child.signalCode !== null;
    if (!pid || ended || signal === 'SIGKILL' || signal === 9) return signalCage(signal);
    try {
      return process.kill(pid, signal);
    } catch {
      return signalCage(signal);
    }
  };
  return child;
}
