// From sound to the person's text: the engine, then their own rules.
import { cleanRepeats, dropIfSilent } from '../../shared/dictation-text.ts';
import type { OnSegment } from '../../shared/voice/chunk-cutter.ts';
import { SAMPLE_RATE } from '../../shared/voice/samples.ts';
import {
  applySelfCorrections,
  collapseRepeatedWords,
  isCorrectionAlone,
} from '../../shared/voice/self-corrections.ts';
import { applyVoiceCommands } from '../../shared/voice/spoken-commands.ts';
import { t, uiLang } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { liveTo16k } from './live-capture.ts';
import { fixTerms, voiceTerms } from './term-dictionary.ts';
import { logFailure, logVoiceRendererTiming, makeVoiceRendererTimer } from './voice-log.ts';
import { getRemoveRepeats } from './voice-settings.ts';

/** Of sound in which nothing was heard, one minute is kept for a second try. */
const VOICE_UNHEARD_MAX = SAMPLE_RATE * 60;

export function postprocessVoiceText(raw: string | undefined, lang: string): string {
  const said = (raw ?? '').trim();
  const signed = applyVoiceCommands(getRemoveRepeats() ? cleanRepeats(said) : said, lang, uiLang());
  // It means what was said before the pause, which is not here.
  if (isCorrectionAlone(signed)) return signed;
  // What takes itself back whole may be for the agent: "Хорошо. Удали последнее предложение."
  const left = applySelfCorrections(signed, lang, uiLang()) || signed;
  return collapseRepeatedWords(fixTerms(left));
}

/** Sounds worse, but loses no word. */
const roughly16k = (samples: Float32Array, rate: number): Float32Array =>
  Float32Array.from(
    { length: (samples.length * SAMPLE_RATE) / rate },
    (_, at) => samples[Math.floor((at * rate) / SAMPLE_RATE)] ?? 0,
  );

/** An empty text: nothing was heard. `failure` is the note for the person; with `noEngine` the next try fails, too. */
type Recognized =
  | { readonly text: string; readonly failure?: undefined }
  | { readonly failure: string; readonly noEngine: boolean };

export async function recognize(
  samples: Float32Array,
  lang: string,
  timer = makeVoiceRendererTimer(),
): Promise<Recognized> {
  timer.mark('ipcStarted');
  const reply = await sundrel()
    .transcribe(samples, lang, voiceTerms())
    .catch((error) => logFailure('recognition error', error));
  timer.mark('ipcFinished');
  logVoiceRendererTiming(timer, samples.length, reply?.ok === true);
  if (reply?.ok) return { text: postprocessVoiceText(reply.text, lang) };
  logFailure('recognition failed', reply?.error ?? 'no response');
  return reply?.noEngine
    ? { failure: t('voice.noEngine'), noEngine: true }
    : { failure: t('voice.recognizeFail'), noEngine: false };
}

export interface Heard {
  /** In the order of speech. */
  readonly texts: string[];
  /** What the engine failed on, or never got since the dictation was cancelled. */
  readonly failed: Float32Array[];
  readonly unheard: Float32Array[];
  /** The note about the latest failed chunk. */
  failure: string;
  reachedEngine: boolean;
}

/** Recognises one dictation's chunks while it goes on, strictly one after another. */
export function createChunkChain(
  lang: string,
  cancelled: AbortSignal,
  onText?: (texts: readonly string[]) => void,
  onNoEngine?: () => void,
) {
  const heard: Heard = { texts: [], failed: [], unheard: [], failure: '', reachedEngine: false };
  let chain = Promise.resolve();
  let waiting = 0;
  let unheardLength = 0;

  function keepUnheard(samples: Float32Array): void {
    if (unheardLength + samples.length > VOICE_UNHEARD_MAX) return;
    unheardLength += samples.length;
    heard.unheard.push(samples);
  }

  async function take(...[raw, rate, hasSpeech]: Parameters<OnSegment>): Promise<void> {
    const timer = makeVoiceRendererTimer();
    const samples = await liveTo16k(raw, rate).catch((error) => {
      logFailure('chunk resample failed', error);
      return roughly16k(raw, rate);
    });
    timer.mark('resampled');
    // On silence the engine would invent a text.
    if (!hasSpeech || dropIfSilent(samples).length === 0) return keepUnheard(samples);
    if (cancelled.aborted) {
      heard.failed.push(samples);
      return;
    }
    heard.reachedEngine = true;
    const result = await recognize(samples, lang, timer);
    if (result.failure !== undefined) {
      heard.failed.push(samples);
      heard.failure = result.failure;
      if (result.noEngine && !cancelled.aborted) onNoEngine?.();
    } else if (result.text) {
      heard.texts.push(result.text);
      if (!cancelled.aborted) onText?.(heard.texts);
    } else keepUnheard(samples);
  }

  const add: OnSegment = (...segment) => {
    waiting += 1;
    chain = chain
      .then(() => take(...segment))
      .catch((error) => logFailure('chunk failed', error))
      .finally(() => {
        waiting -= 1;
      });
  };

  return { add, isBusy: () => waiting > 0, done: (): Promise<Heard> => chain.then(() => heard) };
}
