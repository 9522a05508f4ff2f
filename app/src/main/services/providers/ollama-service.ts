/*
 * Talks to an Ollama server over HTTP: it lists the installed models, reads the window of a loaded
 * one, and downloads a model with progress. Both lists come through modelsAt, where a timeout, a
 * refusal or an unreadable answer ends as undefined instead of an exception. A download is a
 * stream of JSON lines: forEachJsonLine feeds them to ollamaPull, which sorts them into progress,
 * an error and the success mark. Its outcome is a result value whose error is already worded for
 * the person.
 */
import type { PullProgress } from '../../../shared/channels/providers.ts';
import { messageOf } from '../../../shared/errors.ts';
import { isValidOllamaModelName } from '../../../shared/ollama-model-name.ts';
import { countOf, listOf, parseRecord, recordOf, textOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { fetchWithTimeout } from '../../core/net.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { OLLAMA_LOADED_PATH, PROVIDERS } from './contract.ts';
import { type ByteStream, forEachLine, readJsonCapped, readTextCapped } from './provider-net.ts';

export { isValidOllamaModelName };

/** A local server answers at once or refuses at once: this only guards against a hung socket. */
const OLLAMA_TAGS_TIMEOUT_MS = 1500;
const RAW_ERROR_CHARS = 160;
const PULL_ERRORS = [
  [/no space|not enough (disk )?space|disk.*full/is, 'main.prov.ollamaNoSpace'],
  [
    /file does not exist|not found|no such model|pull model manifest|unknown model|invalid model/i,
    'main.prov.ollamaNotFound',
  ],
  [/fetch failed|dial tcp|connection refused|no route|i\/o timeout|network|tls/i, 'main.prov.ollamaNetwork'],
] as const;

type Base = string | null | undefined;
type PullResult =
  { readonly ok: true } | { readonly ok: false; readonly error: string; readonly canceled?: true };

export const ollamaDownError = (): string => t('main.prov.ollamaDown');

/**
 * Joined without a separator, so the slash between the two must come from one of them. An empty
 * base counts as none and gives the default server.
 */
export const ollamaAddress = (base: Base, path: string): string =>
  (base || PROVIDERS.ollama.serverUrlDefault) + path;

/** The records of one of the server's lists of models; nothing when it doesn't answer. */
async function modelsAt(fetchImpl: typeof fetch, base: Base, path: string) {
  try {
    const response = await fetchWithTimeout(
      ollamaAddress(base, path),
      undefined,
      OLLAMA_TAGS_TIMEOUT_MS,
      fetchImpl,
    );
    return response.ok ? listOf(recordOf(await readJsonCapped(response)).models).map(recordOf) : undefined;
  } catch {
    return undefined;
  }
}

export async function ollamaTags(
  fetchImpl: typeof fetch = fetch,
  base?: Base,
): Promise<{ readonly ok: true; readonly models: string[] } | { readonly ok: false }> {
  const installed = await modelsAt(fetchImpl, base, PROVIDERS.ollama.tagsPath);
  // An empty list is truthy, so a running server without models gives ok with [], and only
  // undefined counts as a server that is down.
  return installed
    ? { ok: true, models: installed.map(({ name }) => textOf(name)).filter(Boolean) }
    : { ok: false };
}

/** The window that the server has given a loaded model; 0 when it doesn't say. */
export async function ollamaContextLength(
  fetchImpl: typeof fetch,
  base: Base,
  model: string,
): Promise<number> {
  const loaded = await modelsAt(fetchImpl, base, OLLAMA_LOADED_PATH);
  // The name must match to the letter, tag included: "llama3" doesn't find "llama3:latest".
  return countOf(loaded?.find(({ name }) => name === model)?.context_length);
}

/** The server's raw error in the person's words. */
function ollamaPullErrorRu(raw: string): string {
  // The first match decides: a text with both "not found" and "network" is told as a missing
  // model.
  const known = PULL_ERRORS.find(([pattern]) => pattern.test(raw));
  // Redacted before it is cut: a secret sliced in two at the limit might no longer be recognized.
  return known
    ? t(known[1])
    : t('main.prov.ollamaDownloadFail', { err: redactSecrets(raw).slice(0, RAW_ERROR_CHARS) });
}

const forEachJsonLine = (
  body: ByteStream,
  callback: (line: Record<string, unknown>) => void,
): Promise<void> =>
  forEachLine(
    body,
    () => undefined,
    (text) => {
      const line = parseRecord(text);
      if (line) attempt('[ollama] progress', () => callback(line));
    },
  );

/** Has no time limit: a large model takes tens of minutes, and the person cancels a stuck download. */
export async function ollamaPull(
  fetchImpl: typeof fetch,
  base: Base,
  model: string,
  onProgress?: (progress: PullProgress) => void,
  signal?: AbortSignal,
): Promise<PullResult> {
  if (!isValidOllamaModelName(model)) return { ok: false, error: t('main.prov.ollamaBadName') };
  // An empty text gets the generic wording first, as when the stream breaks off without naming an
  // error.
  const failed = (raw: string): PullResult => ({
    ok: false,
    error: ollamaPullErrorRu(raw || t('main.prov.ollamaDownloadGeneric')),
  });
  try {
    const response = await fetchImpl(ollamaAddress(base, PROVIDERS.ollama.pullPath), {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ model, stream: true }),
      signal: signal ?? null,
    });
    if (!response.ok) {
      const body = await readTextCapped(response).catch(() => '');
      return failed(body || t('main.prov.ollamaCodeShort', { status: response.status }));
    }
    let error = '';
    // A 200 only says that the download began. The stream may still break off, so success needs
    // the server's own "success" line and no error line.
    let isWhole = false;
    await forEachJsonLine(response.body, (line) => {
      const status = textOf(line.status);
      isWhole ||= status === 'success';
      if (textOf(line.error)) error = textOf(line.error);
      else onProgress?.({ status, total: countOf(line.total), completed: countOf(line.completed) });
    });
    return isWhole && !error ? { ok: true } : failed(error);
  } catch (error) {
    // Asked before the error is looked at, since an abort also arrives here as a rejected fetch or
    // read.
    if (signal?.aborted) return { ok: false, canceled: true, error: t('main.prov.ollamaCanceled') };
    // In a thrown error these words mean that the local server can't be reached. In an error line
    // of the stream they would go through PULL_ERRORS and be told as a network failure of the
    // download.
    return /fetch failed/i.test(messageOf(error))
      ? { ok: false, error: ollamaDownError() }
      : failed(messageOf(error));
  }
}
