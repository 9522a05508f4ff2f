// fal and ElevenLabs take no tasks: one request gives one file, and is never repeated.
import { messageOf } from '../../../../shared/errors.ts';
import type { RunFailure } from '../../../../shared/media/runs.ts';
import { t } from '../../../core/i18n.ts';
import { isTimeoutError, readTextCapped } from '../../../core/net.ts';
import { redactKnownSecret, redactSecrets } from '../../../core/safe/index.ts';
import { failure, MIB, type Result, readBodyCapped, STOPPED, within } from '../media-net.ts';

interface CallLimits {
  readonly ms: number;
  /** Keys of the texts for a passed deadline, and for a fault without words of its own. */
  readonly timeout: string;
  readonly generic: string;
}

export const tooBig = (maxBytes: number): RunFailure =>
  failure('main.media.fileTooBig', { mb: Math.round(maxBytes / MIB) });

export async function callOnce<Payload>(
  controller: AbortController,
  limits: CallLimits,
  key: string,
  work: (signal: AbortSignal) => Promise<Result<Payload>>,
): Promise<Result<Payload>> {
  try {
    return await within(controller, limits.ms, work);
  } catch (error) {
    // The stop first: the test for a timeout counts an abort too.
    if (controller.signal.aborted) return STOPPED;
    if (isTimeoutError(error)) return failure(limits.timeout);
    return { ok: false, error: redactSecrets(redactKnownSecret(messageOf(error), key)) || t(limits.generic) };
  }
}

/** The body of a refusal. The key is masked by its value: no pattern knows these providers' keys. */
export const refusalText = async (response: Response, key: string, mask?: string): Promise<string> =>
  redactKnownSecret(await readTextCapped(response, MIB).catch(() => ''), key, mask);

/** `empty` is the key of the text for a body without a byte. */
export async function fileOf(
  response: Response,
  mime: string,
  maxBytes: number,
  empty: string,
): Promise<Result<{ mime: string; dataBase64: string }>> {
  const bytes = await readBodyCapped(response, maxBytes);
  if (!bytes) return tooBig(maxBytes);
  return bytes.length > 0 ? { ok: true, mime, dataBase64: bytes.toString('base64') } : failure(empty);
}
