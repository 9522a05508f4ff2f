import type { Refusal } from '../../shared/channels/files.ts';
import { messageOf } from '../../shared/errors.ts';
import { t } from './i18n.ts';

/** Asks the main process. A call that fails is a refusal like any other, and every refusal has words. */
export async function ask<Answer extends { readonly ok: boolean; readonly error?: string }>(
  call: () => Promise<Answer>,
  fallbackKey = 'common.error',
): Promise<Extract<Answer, { ok: true }> | Refusal> {
  try {
    const answer = await call();
    return answer.ok
      ? (answer as Extract<Answer, { ok: true }>)
      : { ok: false, error: answer.error || t(fallbackKey) };
  } catch (error) {
    return { ok: false, error: messageOf(error) || t(fallbackKey) };
  }
}
