// No engine may outlive the workspace: the server holds gigabytes.
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { buildEnv } from '../../core/safe/build-env.ts';
import { ENGINE_REL } from './whisper-files.ts';

interface ProcessRow {
  readonly pid: number;
  readonly ppid: number;
  readonly command: string;
}

export interface OrphanOptions {
  readonly list?: () => readonly ProcessRow[] | Promise<readonly ProcessRow[]>;
  readonly kill?: (pid: number) => unknown;
  readonly selfPid?: number;
}

async function listProcesses(): Promise<ProcessRow[]> {
  const options = { env: buildEnv(), maxBuffer: 8 * 2 ** 20, timeout: 10_000 };
  const { stdout } = await promisify(execFile)('ps', ['-axo', 'pid=,ppid=,command='], options).catch(() => ({
    stdout: '',
  }));
  return [...stdout.matchAll(/^ *(\d+) +(\d+) +(\S.*)$/gm)].map(([, pid, ppid, command = '']) => ({
    pid: Number(pid),
    ppid: Number(ppid),
    command: command.trimEnd(),
  }));
}

/** Ends the servers that earlier runs left, and counts them. One under a live parent is another workspace's. */
export async function endOrphans(options: OrphanOptions, spared?: number): Promise<number> {
  const { list = listProcesses, selfPid = process.pid } = options;
  const { kill = (pid: number) => process.kill(pid, 'SIGTERM') } = options;
  let ended = 0;
  for (const { pid, ppid, command } of await list()) {
    if (!Number.isInteger(pid) || pid <= 0 || pid === selfPid || pid === spared) continue;
    if (ppid !== 1 || !command.includes(ENGINE_REL)) continue;
    try {
      kill(pid);
      ended += 1;
    } catch {
      // Another user's, or gone meanwhile.
    }
  }
  return ended;
}
