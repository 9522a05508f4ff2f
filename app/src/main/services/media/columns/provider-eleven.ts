// The client of ElevenLabs: the account's voices, speech from a text, music from a description.
import { ELEVEN_READ_MAX_CHARS, type ElevenVoice } from '../../../../shared/channels/read-aloud.ts';
import { withPlainTables } from '../../../../shared/md-plain.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { fetchWithTimeout, isTimeoutError, readJsonCapped } from '../../../core/net.ts';
import { PROVIDERS } from '../../providers/contract.ts';
import { failure, MIB, type Result, reconnecting, type Transport, tailOf } from '../media-net.ts';
import { callOnce, fileOf, refusalText } from './direct-call.ts';

/**
 * Bounds what is downloaded for speech and for music alike, and the save of either in the IPC
 * module.
 */
export const ELEVEN_TTS_MAX_BYTES = 25 * MIB;
const VOICES_TIMEOUT_MS = 15_000;
const MUSIC_MS = { min: 3000, max: 600_000, usual: 30_000 };
const SPEECH = { ms: 60_000, timeout: 'main.prov.elevenTtsTimeoutLong', generic: 'main.prov.elevenGeneric' };
/**
 * Takes its `generic` key from SPEECH and replaces the other two: a piece of music may take five
 * minutes where speech gets one.
 */
const MUSIC = { ...SPEECH, ms: 300_000, timeout: 'main.prov.elevenMusicTimeout' };

const eleven = PROVIDERS.elevenlabs;

type Audio = Promise<Result<{ mime: string; dataBase64: string }>>;

/**
 * Null and undefined become '', which the caller reports as no text. The cut counts UTF-16 units,
 * so an emoji may use up two of them.
 */
export const capReadText = (text: unknown): string => String(text ?? '').slice(0, ELEVEN_READ_MAX_CHARS);

/** Told from the text's length, so that nothing too big is ever decoded. */
export const b64TooBig = (base64: string, maxBytes: number): boolean =>
  Math.floor((base64.length * 3) / 4) > maxBytes;

/**
 * A length out of range isn't moved to the nearest bound: 2999, 600001, 4500.5 and the string
 * '5000' all give 30000, while 3000 and 600000 themselves are kept.
 */
export const resolveMusicLength = (ms: unknown): number =>
  typeof ms === 'number' && Number.isInteger(ms) && ms >= MUSIC_MS.min && ms <= MUSIC_MS.max
    ? ms
    : MUSIC_MS.usual;

/**
 * Nothing about the listed entry is taken for granted: each level goes through recordOf, listOf or
 * textOf. A voice without a name shows its id, a language that reads as empty is dropped by
 * flatMap, and a gender other than the two known words becomes ''.
 */
function voiceOf(listed: unknown): ElevenVoice {
  const { voice_id, name, verified_languages, labels } = recordOf(listed);
  const { gender } = recordOf(labels);
  return {
    id: textOf(voice_id),
    name: textOf(name) || textOf(voice_id),
    langs: listOf(verified_languages).flatMap((entry) => textOf(recordOf(entry).language) || []),
    gender: gender === 'male' || gender === 'female' ? gender : '',
  };
}

/** The first hundred. */
export async function elevenVoices(
  key: string,
  transport?: Transport,
): Promise<Result<{ voices: ElevenVoice[] }>> {
  try {
    // A redirect isn't followed, so the key in the header goes to no other address. The 3xx answer
    // then counts as not ok and ends as an error line.
    const request = { headers: { 'xi-api-key': key }, redirect: 'manual' } as const;
    const response = await fetchWithTimeout(
      `${eleven.voicesUrl}?page_size=100`,
      request,
      VOICES_TIMEOUT_MS,
      transport,
    );
    if (!response.ok) {
      const line = t('main.prov.codeLine', { name: eleven.name, status: response.status });
      // A 401 alone adds the hint about the key and the `connect` flag; a 403 or a 500 gives just
      // the line with its code.
      if (response.status !== 401) return { ok: false, error: line };
      return { ok: false, error: `${line} ${t('main.prov.badKeyParen')}`, connect: true };
    }
    const voices = listOf(recordOf(await readJsonCapped(response)).voices).map(voiceOf);
    // A voice without an id can't be asked for, so it must not reach the list or become the
    // default.
    return { ok: true, voices: voices.filter(({ id }) => id) };
  } catch (error) {
    // Whatever is thrown above, also while the body is read, turns into a failed Result here.
    return failure(isTimeoutError(error) ? 'main.prov.elevenTimeout' : 'main.prov.elevenNoConn');
  }
}

/**
 * Looks for the exact code: langs ['en', 'ru'] match, ['ru-RU'] doesn't. With no match the
 * account's first voice serves, and an empty list gives null.
 */
const pickDefaultVoice = (voices: readonly ElevenVoice[]): ElevenVoice | null =>
  voices.find(({ langs }) => langs.includes('ru')) ?? voices[0] ?? null;

/** The chosen voice, or else the account's default one. */
export async function voiceFor(
  key: string,
  id: unknown,
  name?: unknown,
): Promise<Result<{ id: string; name: string }>> {
  // A given id costs no request and isn't compared with the account's list, so a wrong one shows
  // only when the speech is asked for.
  if (textOf(id)) return { ok: true, id: textOf(id), name: textOf(name) };
  const listed = await elevenVoices(key);
  // Passed on whole, so that the caller still sees the `connect` flag of a refused key.
  if (!listed.ok) return listed;
  const voice = pickDefaultVoice(listed.voices);
  return voice ? { ok: true, ...voice } : failure('main.prov.noVoices');
}

/** The body decides first: a 401 stands for a wrong key, for spent credits and for a key without the right. */
function elevenErrorRu(status: number, body: string, music: boolean): string {
  if (/quota_exceeded/i.test(body)) return t('main.prov.elevenQuota', { status });
  if (/missing_permissions/i.test(body))
    return t(music ? 'main.prov.elevenNoPermMusic' : 'main.prov.elevenNoPermTts');
  // Stands after the test for missing permissions, so a 403 that names them gets the more exact
  // text.
  if (status === 403 || /detected_unusual_activity/i.test(body)) return t('main.prov.elevenBlocked');
  if (status === 401) return t('main.prov.elevenBadKey401');
  // Before the 422 below, because a refused prompt may come with that status. A 422 for speech
  // skips both and ends in the last line, with the tail of the body.
  if (music && /bad_prompt/i.test(body)) return t('main.prov.elevenBadPrompt');
  if (music && status === 422) return t('main.prov.elevenReject422');
  if (status === 429) return t('main.prov.eleven429');
  return t('main.prov.elevenCodeTail', { status }) + tailOf(body);
}

interface Generation {
  readonly url: string;
  readonly body: object;
  readonly music: boolean;
}

/**
 * The one way to the service for both kinds; `music` picks the time limit and the wording of a
 * refusal. The request listens to the signal that callOnce hands in, not to the controller itself.
 */
const generate = (
  key: string,
  { url, body, music }: Generation,
  controller: AbortController,
  transport = fetch,
): Audio =>
  callOnce(controller, music ? MUSIC : SPEECH, key, async (signal) => {
    const response = await reconnecting(transport)(`${url}?output_format=${eleven.outputFormat}`, {
      signal,
      redirect: 'manual',
      method: 'POST',
      headers: { 'Content-Type': 'application/json', 'xi-api-key': key },
      body: JSON.stringify(body),
    });
    if (!response.ok)
      return { ok: false, error: elevenErrorRu(response.status, await refusalText(response, key), music) };
    // `||` and not `??`: an empty header falls back to MP3 as well.
    const mime = response.headers.get('content-type') || 'audio/mpeg';
    return fileOf(response, mime, ELEVEN_TTS_MAX_BYTES, 'main.prov.elevenEmptyAudio');
  });

export function elevenTtsOnce(
  key: string,
  voiceId: string,
  text: unknown,
  controller: AbortController,
  transport?: Transport,
): Audio {
  // The id becomes a single path segment: 'a/b' turns into 'a%2Fb' and can't lead to another
  // address of the service.
  const url = `${eleven.apiUrl}/${encodeURIComponent(voiceId)}`;
  return generate(
    key,
    { url, body: { text: withPlainTables(textOf(text), ', '), model_id: eleven.model }, music: false },
    controller,
    transport,
  );
}

export function elevenMusicOnce(
  key: string,
  prompt: unknown,
  lengthMs: unknown,
  controller: AbortController,
  transport?: Transport,
): Audio {
  const body = {
    prompt: textOf(prompt),
    music_length_ms: resolveMusicLength(lengthMs),
    model_id: eleven.musicModel,
  };
  return generate(key, { url: eleven.musicUrl, body, music: true }, controller, transport);
}
