// The voices of the operating system.
import { hasCyrillic } from '../../shared/voice/languages.ts';
import { splitIntoSpeechChunks } from '../../shared/voice/speakable.ts';
import { bestVoice } from '../../shared/voice/system-voices.ts';
import { t, uiLang } from '../base/i18n.ts';
import { flashDismiss } from '../base/toast.ts';
import { getReadRate, getReadVoiceName } from './read-settings.ts';
import type { Sound } from './sound-channel.ts';

const VOICES_WAIT_MS = 300;
/** Without a sound server an utterance neither starts nor fails. */
const START_WAIT_MS = 15_000;

export const LANG_TAGS = { ru: 'ru-RU', en: 'en-US' } as const;

interface Phrase {
  readonly text: string;
  readonly lang: string;
  readonly voice: SpeechSynthesisVoice | undefined;
}

/** espeak-ng lists each voice in a hundred disguises, named after a plus: 13,000 in all. */
export function safeGetVoices(): SpeechSynthesisVoice[] {
  try {
    return speechSynthesis.getVoices().filter(({ name }) => !name.includes('+'));
  } catch {
    return [];
  }
}

function langOf(text: string): 'ru' | 'en' {
  if (hasCyrillic(text)) return 'ru';
  return /[a-z]/i.test(text) || uiLang() === 'en' ? 'en' : 'ru';
}

function pickReadVoice(voices: readonly SpeechSynthesisVoice[], text: string) {
  const chosen = getReadVoiceName();
  return voices.find(({ name }) => name === chosen) ?? bestVoice(voices, langOf(text));
}

/** Answers whether the phrase was said to its end. */
function say({ text, lang, voice }: Phrase, sound: Sound, giveUp: (note: string) => void): Promise<boolean> {
  const listening = new AbortController();
  const { signal } = listening;
  const mute = window.setTimeout(() => giveUp(t('voiceread.noSound')), START_WAIT_MS);
  return new Promise<boolean>((resolve) => {
    const utterance = Object.assign(new SpeechSynthesisUtterance(text), { lang, rate: getReadRate() });
    if (voice) utterance.voice = voice;
    utterance.onstart = () => {
      window.clearTimeout(mute);
      sound.started();
    };
    utterance.onend = () => resolve(true);
    utterance.onerror = () => resolve(false);
    const silence = () => {
      speechSynthesis.cancel();
      resolve(false);
    };
    sound.over.addEventListener('abort', silence, { signal });
    speechSynthesis.speak(utterance);
  })
    .catch(() => false)
    .finally(() => {
      window.clearTimeout(mute);
      listening.abort();
    });
}

/** Says the phrases one after another. One that fails doesn't end the rest, unless there is no voice at all. */
export async function speakPhrases(phrases: Iterable<Phrase>, sound: Sound): Promise<void> {
  const giveUp = (note: string) => {
    if (!sound.over.aborted) flashDismiss(note, undefined, t('common.close'));
    sound.end();
  };
  for (const phrase of phrases) {
    if (sound.over.aborted) return;
    const isSaid = await say(phrase, sound, giveUp);
    if (!isSaid && !phrase.voice && safeGetVoices().length === 0) giveUp(t('voiceread.noVoices'));
  }
  sound.end();
}

/** The system may list its voices only some time after the start. */
function voicesLoaded(): Promise<void> {
  return new Promise((resolve) => {
    const goOn = () => {
      window.clearTimeout(timer);
      window.speechSynthesis?.removeEventListener('voiceschanged', goOn);
      resolve();
    };
    const timer = window.setTimeout(goOn, VOICES_WAIT_MS);
    window.speechSynthesis?.addEventListener('voiceschanged', goOn);
  });
}

/** Each sentence gets the voice of its own language. */
export async function speakWithSystem(text: string, sound: Sound): Promise<void> {
  let voices = safeGetVoices();
  if (voices.length === 0) await voicesLoaded();
  function* phrases(): Iterable<Phrase> {
    for (const chunk of splitIntoSpeechChunks(text)) {
      if (voices.length === 0) voices = safeGetVoices();
      yield { text: chunk, lang: LANG_TAGS[langOf(chunk)], voice: pickReadVoice(voices, chunk) };
    }
  }
  await speakPhrases(phrases(), sound);
}
