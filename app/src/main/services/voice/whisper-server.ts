// One whisper.cpp server on a loopback port for the whole run, so that its model is loaded once.
import { type ChildProcess, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { cpus } from 'node:os';
import { dirname, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { messageOf } from '../../../shared/errors.ts';
import { SAMPLE_RATE } from '../../../shared/voice/samples.ts';
import { t } from '../../core/i18n.ts';
import { log, warn } from '../../core/log.ts';
import { isExistingFile } from '../../core/look-up.ts';
import { buildEnv } from '../../core/safe/index.ts';
import { tiedToParent } from '../../core/tied-to-parent.ts';
import { endOrphans, type OrphanOptions } from './orphans.ts';
import { asFloats, type Samples, trimTrailingSilence } from './speech-edges.ts';
import { ENGINE_REL, modelPath } from './whisper-files.ts';
import {
  buildInferenceFields,
  HOST,
  inference,
  isHealthy,
  type Place,
  recognizeTimeoutMs,
} from './whisper-request.ts';

const READY_MS = 25_000;
const READY_POLL_MS = 100;
const THREADS_MAX = 8;

/** The code of the error of a server that doesn't come up at all. */
export const SERVER_DOWN = 'SERVER_DOWN';

interface WhisperDeps {
  /** The application's files. */
  readonly appFolder: string;
  getUserDataDir(): string;
  readonly timeoutMs?: (seconds: number) => number;
  readonly readyMs?: number | undefined;
}

/** Leaves processors to the agents' turns. */
const whisperThreads = (cores: number): number => Math.max(1, Math.min(THREADS_MAX, cores - 2));

async function pickFreePort(): Promise<number> {
  const probe = createServer().listen(0, HOST);
  await once(probe, 'listening');
  const { port } = probe.address() as AddressInfo;
  await once(probe.close(), 'close');
  return port;
}

export function createWhisperServer({
  appFolder,
  getUserDataDir,
  timeoutMs = recognizeTimeoutMs,
  readyMs = READY_MS,
}: WhisperDeps) {
  const enginePath = resolve(appFolder, ENGINE_REL);
  let server: (Place & { readonly child: ChildProcess }) | undefined;
  let starting: Promise<boolean> | undefined;
  /** Grows whenever a server is dropped: a start that began before that starts nothing. */
  let drops = 0;

  const available = () => isExistingFile(enginePath) && isExistingFile(modelPath(getUserDataDir()));

  function launch({ port, root }: Place): ChildProcess {
    const threads = whisperThreads(cpus().length || THREADS_MAX);
    const place = [
      '-m',
      modelPath(getUserDataDir()),
      '--host',
      HOST,
      '--port',
      String(port),
      '--request-path',
      root,
    ];
    // Greedy decoding, breaks only between words, no tokens for noises.
    const args = [...place, '-t', String(threads), '-bs', '1', '-sow', '-sns'];
    const child = spawn(...tiedToParent(enginePath, args), {
      cwd: dirname(enginePath),
      env: buildEnv(),
      stdio: ['ignore', 'ignore', 'pipe'],
    });
    const onEnd = (line: string) => {
      log(line);
      if (server?.child === child) server = undefined;
    };
    child.on('exit', (code) => onEnd(`[whisper-server] завершился, код ${code}`));
    child.on('error', (error) => onEnd(`[whisper-server] ошибка запуска: ${error.message}`));
    child.stderr?.on('data', (chunk: Buffer) => {
      const last = String(chunk).trim().split('\n').at(-1);
      if (last) log(`[whisper-server] ${last}`);
    });
    return child;
  }

  /** A server that isn't ready in time stays: the next dictation may find it loaded. */
  async function start(): Promise<boolean> {
    const dropsBefore = drops;
    const port = await pickFreePort();
    if (drops !== dropsBefore) return false;
    // The server asks no caller for a key, and any web page can reach its port: but none can guess this path.
    const place = { port, root: `/${randomUUID()}` };
    const own = { child: launch(place), ...place };
    server = own;
    for (const until = Date.now() + readyMs; server === own; await wait(READY_POLL_MS)) {
      if (await isHealthy(place)) break;
      if (Date.now() < until) continue;
      warn('[whisper-server] не вышел на готовность');
      return false;
    }
    if (server !== own) return false;
    warmUp(place);
    return true;
  }

  /** The first recognition builds the server's graph: nobody should wait for that. */
  function warmUp(place: Place): void {
    inference(place, new Float32Array(SAMPLE_RATE), buildInferenceFields('ru'), timeoutMs(1)).then(
      () => log('[whisper-server] прогрет — готов'),
      () => undefined,
    );
  }

  function ensure(): Promise<boolean> {
    if (starting) return starting;
    if (server || !available()) return Promise.resolve(server !== undefined);
    const own = start()
      .catch((error) => {
        warn(`[whisper-server] ошибка запуска: ${messageOf(error)}`);
        return false;
      })
      .finally(() => {
        if (starting === own) starting = undefined;
      });
    starting = own;
    return own;
  }

  /** The text as the engine wrote it, not yet cleaned. */
  async function transcribe(input: Samples, lang: unknown, terms?: readonly unknown[]): Promise<string> {
    const place = (await ensure()) && server;
    // One that is still loading its model, on a busy machine, may be in time for the next try.
    if (!place) throw Object.assign(new Error(t('main.wh.down')), !server && { code: SERVER_DOWN });
    const samples = asFloats(input);
    if (samples.length === 0) throw new Error(t('main.voice.emptyRec'));
    return inference(
      place,
      samples,
      buildInferenceFields(lang, terms),
      timeoutMs(samples.length / SAMPLE_RATE),
    );
  }

  /** No polite signal: the server has nothing to save, and would first finish the work that it hangs in. */
  function reset(): void {
    drops += 1;
    server?.child.kill('SIGKILL');
    server = undefined;
    starting = undefined;
  }

  return {
    available,
    ensure,
    transcribe,
    trimTrailingSilence,
    reset,
    kill: reset,
    cleanupOrphans: (options: OrphanOptions = {}) => endOrphans(options, server?.child.pid),
  };
}

export type WhisperServer = ReturnType<typeof createWhisperServer>;
