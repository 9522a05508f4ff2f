// Turns a window's recording into text: by the speech server, or by the fallback engine when that fails.
import { type TranscribeResult, voiceBridge } from '../../../shared/channels/voice.ts';
import { codeOf, messageOf } from '../../../shared/errors.ts';
import { listOf } from '../../../shared/values.ts';
import { normVoiceLang, voiceDefaultLang } from '../../../shared/voice/languages.ts';
import type { Devices } from '../../core/device-types.ts';
import { t, uiLang } from '../../core/i18n.ts';
import { log, warn } from '../../core/log.ts';
import { type Registry, serve, withArguments } from '../../core/serve.ts';
import type { AsrClient, AsrResult } from './asr-client.ts';
import { measureSpeechEdges, type Samples, trimTrailingSilence } from './speech-edges.ts';
import { makeVoiceStageTimer } from './stage-timer.ts';
import { cleanTranscript } from './voice-cleanup.ts';
import { SERVER_DOWN, type WhisperServer } from './whisper-server.ts';

/** A retry may hold all twenty minutes of a dictation. */
export const TRANSCRIBE_MAX_BYTES = 96 * 2 ** 20;
const TERMS_MAX = 40;

interface VoiceDeps extends Pick<Devices, 'mediaAccess'> {
  readonly server: Pick<WhisperServer, 'available' | 'transcribe' | 'reset'>;
  readonly fallback: Pick<AsrClient, 'recognize'>;
}

export function register<Event>(registry: Registry<Event>, deps: VoiceDeps): void {
  serve(registry, voiceBridge, {
    micAccess: () => deps.mediaAccess('microphone'),
    transcribe: withArguments((samples, lang, terms) => transcribe(deps, samples, lang, terms)),
  });
}

/**
 * Plain arrays are checked sample by sample, so [0.1, '2'] is refused. An empty one passes here
 * and ends as emptyRec later.
 */
const isSamples = (value: unknown): value is Samples =>
  value instanceof Float32Array ||
  value instanceof Float64Array ||
  (Array.isArray(value) && value.every((sample) => typeof sample === 'number'));

/**
 * A plain array is counted at 4 bytes a sample, as if it were a Float32Array. A Float64Array
 * counts 8, so it meets the limit at half the samples.
 */
const bytesOf = (samples: Samples): number =>
  'byteLength' in samples ? samples.byteLength : samples.length * Float32Array.BYTES_PER_ELEMENT;

/**
 * The fallback gets the same trimmed samples, language and terms as the server that failed before
 * it. The arguments are unknown because a window sends them: wrong samples end the call, while an
 * unknown language gives way to the default and terms that are no strings are dropped.
 */
async function transcribe(
  { server, fallback }: VoiceDeps,
  recording: unknown,
  askedLang: unknown,
  askedTerms: unknown,
): Promise<TranscribeResult> {
  if (!isSamples(recording)) return { ok: false, error: t('main.voice.audioBadFormat') };
  if (bytesOf(recording) > TRANSCRIBE_MAX_BYTES) return { ok: false, error: t('main.voice.audioTooBig') };
  const timer = makeVoiceStageTimer(recording.length);
  const lang = normVoiceLang(askedLang, voiceDefaultLang(uiLang()));
  const terms = listOf(askedTerms)
    .filter((term) => typeof term === 'string')
    .slice(0, TERMS_MAX);
  const samples = trimTrailingSilence(recording);
  const edges = measureSpeechEdges(samples);
  timer.mark('prepared');

  // Every outcome after the preparation leaves through here, so it is timed and logged once. Only
  // a success has text to clean. The log line gets the engine, the success and the times, not the
  // text or the error.
  function answer(engine: Parameters<typeof timer.report>[0], heard: TranscribeResult): TranscribeResult {
    timer.mark('recognized');
    const result = heard.ok ? { ...heard, text: cleanTranscript(heard.text, edges) } : heard;
    timer.mark('cleaned');
    log(`[voice-timing] ${JSON.stringify(timer.report(engine, result.ok))}`);
    return result;
  }

  // Before the server is asked: a healthy one would be thrown away for it.
  if (samples.length === 0) return answer('asr-engine', { ok: false, error: t('main.voice.emptyRec') });
  let hasServer = server.available();
  if (hasServer) {
    try {
      return answer('whisper-server', { ok: true, text: await server.transcribe(samples, lang, terms) });
    } catch (error) {
      // A hung server must not catch the next dictations too.
      server.reset();
      warn('[voice] the speech server failed, the fallback engine takes over:', messageOf(error));
      // From here on this tells whether a later try may find a server: after SERVER_DOWN no, after
      // a crash or a timeout yes.
      hasServer = codeOf(error) !== SERVER_DOWN;
      timer.mark('fallback');
    }
  }
  // A rejection becomes a failed result, so that it too is timed and logged.
  const heard = await fallback
    .recognize(samples, lang, terms)
    .catch((error): AsrResult => ({ ok: false, error: messageOf(error) }));
  if (heard.ok) return answer('asr-engine', heard);
  // True only when the engine can't serve this request and no server is to be hoped for. Otherwise
  // the spread below adds nothing, and the field is absent.
  const noEngine = heard.unserved && !hasServer;
  return answer('asr-engine', { ok: false, error: heard.error, ...(noEngine && { noEngine }) });
}
