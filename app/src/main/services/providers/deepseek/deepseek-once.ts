// One question and its whole answer, for the buttons that improve a text.
import { messageOf } from '../../../../shared/errors.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { fetchWithTimeout, isTimeoutError } from '../../../core/net.ts';
import { postJson } from '../chat-messages.ts';
import { PROVIDERS } from '../contract.ts';
import { providerHttpError, readJsonCapped } from '../provider-net.ts';
import { requireKey } from '../turn/prepare-turn.ts';
import { masked } from '../turn/provider-turn.ts';

const DEEPSEEK_ONCE_TIMEOUT_MS = 90_000;

type OnceAnswer =
  { readonly ok: true; readonly text: string } | { readonly ok: false; readonly error: string };

export async function deepseekOnce(
  key: string,
  prompt: string,
  fetchImpl: typeof fetch = fetch,
): Promise<OnceAnswer> {
  const { name, apiUrl, model } = PROVIDERS.deepseek;
  try {
    const request = postJson(key, { model, messages: [{ role: 'user', content: prompt }], stream: false });
    const response = await fetchWithTimeout(apiUrl, request, DEEPSEEK_ONCE_TIMEOUT_MS, fetchImpl);
    if (!response.ok) return { ok: false, error: providerHttpError(name, response.status) };
    const [choice] = listOf(recordOf(await readJsonCapped(response)).choices).map(recordOf);
    // Half a text would take the place of the whole one. It is cut at a limit, by the filter or on a busy server.
    if ((choice?.finish_reason ?? 'stop') !== 'stop') return { ok: false, error: t('main.prov.deepseekCut') };
    return { ok: true, text: masked(textOf(recordOf(choice?.message).content), key).trim() };
  } catch (error) {
    if (isTimeoutError(error)) return { ok: false, error: t('main.prov.deepseekTimeout') };
    const said = masked(messageOf(error), key);
    // No service has answered, but perhaps the page of a network that wants a login first.
    const isUnreached = !said || said === 'fetch failed' || error instanceof SyntaxError;
    return { ok: false, error: isUnreached ? t('main.prov.deepseekGeneric') : said };
  }
}

export async function runDeepseekOnce(prompt: string): Promise<OnceAnswer> {
  try {
    return await deepseekOnce(requireKey('deepseek', PROVIDERS.deepseek), prompt);
  } catch (error) {
    return { ok: false, error: messageOf(error) };
  }
}
