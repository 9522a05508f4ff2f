// The fallback engine: a process of its own, asked in JSON lines. The sound goes by a file.
import { type ChildProcessWithoutNullStreams as Engine, spawn } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { messageOf } from '../../../shared/errors.ts';
import { parseRecord, textOf } from '../../../shared/values.ts';
import { SAMPLE_RATE } from '../../../shared/voice/samples.ts';
import { attempt } from '../../core/attempt.ts';
import { awakeLimit } from '../../core/awake-limit.ts';
import { findScriptRuntime } from '../../core/cli-paths.ts';
import { t } from '../../core/i18n.ts';
import { lineReader } from '../../core/line-reader.ts';
import { log, warn } from '../../core/log.ts';
import { buildEnv } from '../../core/safe/index.ts';
import { tiedToParent } from '../../core/tied-to-parent.ts';
import { recognizeTimeoutMs, timeoutText } from './whisper-request.ts';

export type AsrResult =
  | { readonly ok: true; readonly text: string }
  /** `unserved`: asking again won't help, since the engine lacks the language or its program. */
  | { readonly ok: false; readonly error: string; readonly unserved?: boolean };

interface AsrDeps {
  readonly script: string;
  getSafeDir(): string;
  readonly timeoutMs?: (seconds: number) => number;
}

interface Instance {
  readonly engine: Engine;
  /** Its own, so that a late answer or the exit of an old engine never touches the requests of a new one. */
  readonly pending: Map<unknown, (result: AsrResult) => void>;
}

const resultOf = ({ ok, text, error, unserved }: Record<string, unknown>): AsrResult =>
  ok
    ? { ok: true, text: textOf(text) }
    : { ok: false, error: textOf(error) || t('main.voice.asrFailed'), unserved: unserved === true };

export function createAsrClient({ script, getSafeDir, timeoutMs = recognizeTimeoutMs }: AsrDeps) {
  let current: Instance | undefined;
  let lastId = 0;

  function ensureAsrEngine(): Instance {
    if (current) return current;
    // An outside interpreter can't read inside the application's archive.
    const path = script.replace(/\.asar(?=\/)/, '.asar.unpacked');
    const engine = spawn(...tiedToParent(findScriptRuntime(), [path]), {
      cwd: getSafeDir(),
      env: buildEnv(),
    });
    const own: Instance = { engine, pending: new Map() };
    const onLine = (line: string) => {
      const reply = parseRecord(line);
      if (reply) own.pending.get(reply.id)?.(resultOf(reply));
    };
    const onEnd = (line: string) => {
      log(line);
      killAsrEngine(own);
    };
    engine.on('error', (error) => onEnd(`[asr-engine] ошибка запуска: ${error.message}`));
    engine.on('exit', (code) => onEnd(`[asr-engine] завершился, код ${code}`));
    engine.stdout.on('data', lineReader(onLine));
    engine.stderr.on('data', (chunk: Buffer) => warn(`[asr-engine] ${String(chunk).trim()}`));
    // The write that failed hears of it itself.
    engine.stdin.on('error', () => undefined);
    current = own;
    return own;
  }

  /** Whoever waits for this engine is told at once. */
  function killAsrEngine(target = current): void {
    if (!target) return;
    target.engine.kill('SIGKILL');
    if (current === target) current = undefined;
    for (const finish of [...target.pending.values()]) finish({ ok: false, error: t('main.voice.asrGone') });
  }

  function ask(instance: Instance, request: { readonly id: number }, limitMs: number): Promise<AsrResult> {
    return new Promise((resolve) => {
      const finish = (result: AsrResult) => {
        clearTimeout(timer);
        instance.pending.delete(request.id);
        resolve(result);
      };
      // Left alive, it would catch every later dictation too.
      const giveUp = (error: string) => {
        finish({ ok: false, error });
        killAsrEngine(instance);
      };
      const timer = awakeLimit(() => giveUp(timeoutText(limitMs)), limitMs);
      instance.pending.set(request.id, finish);
      instance.engine.stdin.write(`${JSON.stringify(request)}\n`, (error) => {
        if (error) giveUp(t('main.voice.sendFailed', { err: messageOf(error) }));
      });
    });
  }

  async function recognize(
    samples: Float32Array,
    lang: string,
    terms: readonly string[],
  ): Promise<AsrResult> {
    const instance = ensureAsrEngine();
    lastId += 1;
    // A folder of its own: in the shared one anybody could foresee the name.
    const folder = mkdtempSync(join(tmpdir(), 'varnolt-asr-'));
    try {
      const request = { id: lastId, file: join(folder, `plv_asr_${lastId}.f32`), lang, terms };
      writeFileSync(request.file, samples, { mode: 0o600, flag: 'wx' });
      return await ask(instance, request, timeoutMs(samples.length / SAMPLE_RATE));
    } finally {
      attempt('[asr-engine] temporary file', () => rmSync(folder, { recursive: true, force: true }));
    }
  }

  return { ensureAsrEngine, killAsrEngine, recognize };
}

export type AsrClient = ReturnType<typeof createAsrClient>;
