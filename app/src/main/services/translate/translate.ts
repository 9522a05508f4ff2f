/*
 * Answers a request for translation with either the text and its languages or a message that says
 * why there is none. `translate` shortens the input and asks `gtrans` for Russian first; the
 * source language in that reply decides whether a second request, for English, follows. `gtrans`
 * reports its failures by throwing, and `translate` turns them into an answer.
 */
import { type Translation, translateBridge } from '../../../shared/channels/translate.ts';
import { messageOf } from '../../../shared/errors.ts';
import { listOf, textOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { fetchWithTimeout, isTimeoutError } from '../../core/net.ts';
import { outsideAddress } from '../../core/outside-services.ts';
import { type Registry, serve } from '../../core/serve.ts';

/**
 * Counts for one request; a Russian text makes two, one after the other.
 */
const TRANSLATE_TIMEOUT_MS = 18_000;
const TEXT_MAX = 4000;

/** Translates a selected text: into Russian, or into English when it is Russian already. */
export function register<Event>(registry: Registry<Event>): void {
  serve(registry, translateBridge, { translate: (_event, text) => translate(text) });
}

async function translate(given: unknown): Promise<Translation> {
  // Half a sign, such as a cut can leave, has no encoding.
  const text = String(given ?? '')
    .slice(0, TEXT_MAX)
    .replace(/\p{Surrogate}/gu, '');
  // Checked after the cut, so a text that begins with 4000 spaces counts as empty too.
  if (!text.trim()) return { ok: false, error: t('main.tr.empty') };
  try {
    const russian = await gtrans(text, 'ru');
    if (russian.src !== 'ru') return { ok: true, text: russian.translated, src: russian.src, tl: 'ru' };
    const { translated } = await gtrans(text, 'en');
    return { ok: true, text: translated, src: 'ru', tl: 'en' };
  } catch (error) {
    return { ok: false, error: isTimeoutError(error) ? t('main.tr.timeout') : messageOf(error) };
  }
}

async function gtrans(
  text: string,
  tl: string,
): Promise<{ readonly translated: string; readonly src: string }> {
  const address = outsideAddress('translateHost', `/translate_a/single?client=gtx&sl=auto&tl=${tl}&dt=t`);
  if (!address) throw new Error(t('main.tr.notSet'));
  // The text travels in the body: addresses end up in logs.
  const request = {
    method: 'POST',
    headers: { 'Content-Type': 'application/x-www-form-urlencoded;charset=UTF-8' },
    body: `q=${encodeURIComponent(text)}`,
  };
  const response = await fetchWithTimeout(address, request, TRANSLATE_TIMEOUT_MS);
  if (!response.ok) throw new Error(`TRANSLATE_HTTP_${response.status}`);
  const reply: unknown = await response.json();
  // The reply is an array with the segments first and the source language third. `[[['Добрый, '],
  // ['день']], null, 'en']` gives `Добрый, день` from `en`.
  const [segments, , src] = listOf(reply);
  if (!Array.isArray(segments)) throw new Error('TRANSLATE_BAD_REPLY');
  const translated = segments.map((segment) => (Array.isArray(segment) ? (segment[0] ?? '') : '')).join('');
  return { translated, src: textOf(src) };
}
