import { isUtf8 } from 'node:buffer';
import { execFile, spawn } from 'node:child_process';
import type { Readable } from 'node:stream';
import { promisify } from 'node:util';
import { awakeLimit } from '../../core/awake-limit.ts';
import { t } from '../../core/i18n.ts';
import { readableText } from '../files/text-file.ts';

/** Long enough for a slow push; a hanging hook or a dead network never holds a channel for good. */
const GIT_TIMEOUT_MS = 120_000;
const OUTPUT_MAX_BYTES = 12 * 1024 * 1024;
/** Asked to end, git takes its locks away. Killed at once it would leave them, and refuse every later save. */
const END_GRACE_MS = 2000;
/** Neither 0 nor 1, which some commands use for a plain "no". */
const NO_ANSWER = -1;

export interface GitRunResult {
  readonly code: number;
  readonly stdout: string;
  readonly stderr: string;
}

/**
 * One git process, with a cap on its output and on its time. Never rejects. With `runsOn` the time counts anew as long
 * as it works: stopped among thousands of files, it would leave the folder without a part of them.
 */
export function spawnGit(
  args: readonly string[],
  cwd: string,
  env: Record<string, string>,
  { runsOn = false } = {},
): Promise<GitRunResult> {
  return new Promise<GitRunResult>((resolve, reject) => {
    // Git itself goes into the folder: this process would wait for a dead disk there before it could go on.
    // A repository's configuration may name any program as its monitor.
    const child = spawn('git', ['-C', cwd, '-c', 'core.fsmonitor=false', ...args], {
      cwd: '/',
      env,
      detached: true,
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    child.on('error', reject);
    const { pid } = child;
    if (pid === undefined) return;

    let hasEnded = false;
    const end = (code: number, said?: string) => {
      hasEnded = true;
      clearTimeout(timer);
      resolve({ code, stdout: stdout(), stderr: said ?? stderr() });
    };
    const stop = (code: number, said?: string) => {
      child.stdout.destroy();
      child.stderr.destroy();
      const finish = () => {
        clearTimeout(lastTimer);
        signalGroup(pid, 'SIGKILL');
        end(code, said);
      };
      const lastTimer = awakeLimit(finish, END_GRACE_MS);
      // It may have ended before, and only a helper still holds its output open.
      if (child.exitCode !== null || child.signalCode !== null) return finish();
      child.on('exit', finish);
      signalGroup(pid, 'SIGTERM');
    };
    const min = Math.round(GIT_TIMEOUT_MS / 60_000);
    let worked = 0;
    const timer = awakeLimit(async () => {
      const before = worked;
      if (runsOn) worked = await secondsWorked(pid);
      if (hasEnded) return;
      if (worked === before) stop(1, t('main.git.timeout', { min }));
      else timer.refresh();
    }, GIT_TIMEOUT_MS);
    const stdout = gather(child.stdout, () => stop(NO_ANSWER));
    const stderr = gather(child.stderr, () => stop(NO_ANSWER));
    child.on('close', (code) => end(code ?? 1));
  }).catch(() => ({ code: NO_ANSWER, stdout: '', stderr: '' }));
}

/** Of the processor's time, by git and all that it started. What waits for an answer uses none. */
async function secondsWorked(group: number): Promise<number> {
  const { stdout } = await promisify(execFile)('ps', ['-axo', 'pgid=,time=']).catch(() => ({ stdout: '' }));
  return [...stdout.matchAll(/^ *(\d+) +([\d:.-]+)/gm)]
    .filter(([, pgid]) => Number(pgid) === group)
    .flatMap(([, , time = '']) =>
      time.split(/[-:]/).reduce((sum, part) => sum * 60 + Math.floor(Number(part)), 0),
    )
    .reduce((sum, seconds) => sum + seconds, 0);
}

function gather(stream: Readable, onOverflow: () => void): () => string {
  const chunks: Buffer[] = [];
  let bytes = 0;
  stream.on('data', (chunk: Buffer) => {
    chunks.push(chunk);
    bytes += chunk.length;
    if (bytes > OUTPUT_MAX_BYTES) onOverflow();
  });
  return () => textOf(Buffer.concat(chunks, Math.min(bytes, OUTPUT_MAX_BYTES)));
}

/** Each file of a diff may have an encoding of its own. */
function textOf(output: Buffer): string {
  if (output.indexOf('diff --git ') !== 0 || isUtf8(output)) return output.toString();
  const files = output.toString('latin1').split(/^(?=diff --git )/m);
  return files.map((file) => readableText(Buffer.from(file, 'latin1'))).join('');
}

/** The hooks and helpers that git started go with it. */
function signalGroup(pid: number, signal: NodeJS.Signals): void {
  try {
    process.kill(-pid, signal);
  } catch {
    // Already gone.
  }
}
