import { type ChildProcess, spawn } from 'node:child_process';
import { delimiter, isAbsolute, join } from 'node:path';
import { attempt } from '../../../core/attempt.ts';
import { awakeLimit } from '../../../core/awake-limit.ts';
import { t } from '../../../core/i18n.ts';
import { isExecutable, isExistingFile } from '../../../core/look-up.ts';
import { whatIsFull } from '../../../core/not-saved.ts';
import { buildEnv } from '../../../core/safe/index.ts';
import { tiedToParent } from '../../../core/tied-to-parent.ts';

const BIN_DIRS = ['/opt/homebrew/bin', '/usr/local/bin', '/usr/bin', '/bin'];
export const RUN_MS = 600_000;
export const PROBE_MS = 30_000;
const OUTPUT_MAX = 16 * 2 ** 20;
/** ffmpeg first flushes its encoders when it is asked to end; one that is stuck never does. */
const GRACE_MS = 3000;
/** ffmpeg 5 exits with 0 although it could not finish its file, as on a full disk. */
const UNFINISHED = /Error (writing trailer|closing file)/;
/** Every ffmpeg says one of these where a stream changes on the way and its filters can't follow. */
const CHANGED = /Error reinitializing filters|Changing audio frame properties/;
/** What it says of sound whose channels have no places, as in the copy of a camcorder's surround sound. */
const UNPLACED = /Unsupported channel layout "(\d+) channels"/;
const NO_SPACE = 'No space left on device';
const TOO_BIG = 'File too large';

/** Else one of the program's libraries starts a thread for every core at each run, for work that never comes. */
const NO_HELPERS = { OPENBLAS_NUM_THREADS: '1' };

/** Else the system's programs tell their errors in the person's language, in which nobody knows a full disk again. */
const IN_ENGLISH = { LC_ALL: '', LC_MESSAGES: 'C' };

/** The last two are the system's own. */
type Program = 'ffmpeg' | 'ffprobe' | 'cp' | 'sync';

export interface FfResult {
  readonly ok: boolean;
  /** The standard output of a run without progress, as text and as it came. */
  readonly stdout?: string;
  readonly bytes?: Buffer;
  readonly missing?: boolean;
  readonly stopped?: boolean;
  /** There was no room for the file, or the disk takes none as large. */
  readonly unwritten?: boolean;
  /** A stream changed on the way, and the filters couldn't follow. */
  readonly changed?: boolean;
  /** How many channels its sound has, when they have no places. */
  readonly unplaced?: string | undefined;
  /** The program's last words, or that the disk is full. */
  readonly error?: string;
}

const found = new Map<Program, string>();
const running = new Set<ChildProcess>();

/** Only hits are remembered: a program installed meanwhile is found by the next call. */
function bin(name: Program): string {
  const file = process.platform === 'win32' ? `${name}.exe` : name;
  const path =
    found.get(name) ??
    [...BIN_DIRS, ...(process.env.PATH ?? '').split(delimiter)]
      .filter((folder) => isAbsolute(folder))
      .map((folder) => join(folder, file))
      .find((path) => isExistingFile(path) && isExecutable(path));
  if (path) found.set(name, path);
  return path ?? '';
}

export const has = (): boolean => !!bin('ffmpeg') && !!bin('ffprobe');

export function killAll(): void {
  for (const child of running) child.kill('SIGKILL');
}

/** The seconds of the last progress line in a chunk. Both keys count microseconds. */
function progressIn(chunk: Buffer): number | undefined {
  const last = [...chunk.toString('latin1').matchAll(/^out_time_[um]s=(\d+)$/gm)].at(-1);
  return last && Number(last[1]) / 1e6;
}

const succeeded = (bytes: Buffer): FfResult => ({
  ok: true,
  bytes,
  get stdout() {
    return bytes.toString();
  },
});

function lastWords(text: string): string {
  if (text.includes(NO_SPACE)) return whatIsFull();
  if (text.includes(TOO_BIG)) return t('main.files.tooBigForDisk');
  return text.trim().split(/\r?\n/).slice(-2).join(' ').slice(0, 300);
}

/**
 * Without `onTime`, `ms` limits the whole run. With it, `ms` limits the silence between two reports,
 * so that a long render runs for as long as it moves.
 */
export async function run(...[name, args, ...rest]: Parameters<typeof runOnce>): Promise<FfResult> {
  const made = await runOnce(name, args, ...rest);
  // Asked for as many channels, it gives each its usual place.
  if (made.unplaced)
    return runOnce(name, [...args.slice(0, -1), '-ac', made.unplaced, ...args.slice(-1)], ...rest);
  if (!made.changed || args.includes('-reinit_filter')) return made;
  // A damaged packet of sound claims channels that no filter takes. Such sound is left out, however much it is.
  const kept = args.flatMap((arg) => (arg === '-i' ? ['-flags:a', 'drop_changed', arg] : [arg]));
  return runOnce(name, ['-max_error_rate', '1', ...kept], ...rest);
}

function runOnce(
  name: Program,
  args: readonly string[],
  stop?: AbortSignal,
  ms = RUN_MS,
  onTime?: (seconds: number) => void,
  cwd?: string,
): Promise<FfResult> {
  const path = bin(name);
  if (!path) return Promise.resolve({ ok: false, missing: true });
  if (stop?.aborted) return Promise.resolve({ ok: false, stopped: true, error: '' });
  return new Promise((resolve) => {
    const all = onTime ? ['-progress', 'pipe:1', '-nostats', ...args] : args;
    const child = spawn(...tiedToParent(path, all), {
      cwd,
      env: { ...buildEnv(), ...NO_HELPERS, ...IN_ENGLISH },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    running.add(child);
    const output: Buffer[] = [];
    let outputSize = 0;
    let said = '';
    let failure = '';
    let grace: NodeJS.Timeout | undefined;

    function end(why: string, signal: NodeJS.Signals = 'SIGTERM'): void {
      failure ||= why;
      child.kill(signal);
      grace ??= setTimeout(() => {
        child.kill('SIGKILL');
        // What hangs on a dead disk can't be killed either.
        grace = setTimeout(settle, GRACE_MS, null);
      }, GRACE_MS);
    }
    const limit = awakeLimit(() => end(`${name} timed out`, onTime ? 'SIGKILL' : 'SIGTERM'), ms);
    const onStop = () => end(`${name} was stopped`);
    stop?.addEventListener('abort', onStop);

    function settle(code: number | null): void {
      running.delete(child);
      clearTimeout(limit);
      clearTimeout(grace);
      stop?.removeEventListener('abort', onStop);
      if (code === 0 && !failure && !UNFINISHED.test(said)) resolve(succeeded(Buffer.concat(output)));
      else {
        const unwritten = UNFINISHED.test(said) || [NO_SPACE, TOO_BIG].some((why) => said.includes(why));
        const error = lastWords(said || failure);
        const [, unplaced] = UNPLACED.exec(said) ?? [];
        const changed = CHANGED.test(said);
        resolve({ ok: false, stopped: !!stop?.aborted, unwritten, changed, unplaced, error });
      }
    }

    child.stdout?.on('data', (chunk: Buffer) => {
      if (onTime) {
        limit.refresh();
        const seconds = progressIn(chunk);
        if (seconds !== undefined) attempt('[ffmpeg] progress', () => onTime(seconds));
        return;
      }
      outputSize += chunk.length;
      if (outputSize > OUTPUT_MAX) end(`${name} printed too much`);
      else output.push(chunk);
    });
    child.stderr?.setEncoding('utf8').on('data', (text: string) => {
      said = (said + text).slice(-2000);
    });
    child.on('error', (error) => {
      failure ||= error.message;
      settle(-1);
    });
    child.on('close', settle);
  });
}
