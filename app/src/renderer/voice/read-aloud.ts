// Answers read aloud, and the samples of the settings. Stopping one of the two never cuts the other.
import { cleanForSpeech } from '../../shared/voice/speakable.ts';
import { t } from '../base/i18n.ts';
import { flashStatus } from '../base/toast.ts';
import { getElevenVoice } from '../state/media-modes.ts';
import { cutForEleven, speakWithEleven } from './eleven-speech.ts';
import { getReadEngine } from './read-settings.ts';
import { createSoundChannel, type Sound, type SoundHooks } from './sound-channel.ts';
import { LANG_TAGS, safeGetVoices, speakPhrases, speakWithSystem } from './system-speech.ts';

const reading = createSoundChannel();
const samples = createSoundChannel();

export const stopReading = reading.stop;
export const followReading = reading.follow;
export const stopPreview = samples.stop;

/** Both share one speech engine, and one request to the outside service. */
export function stopAllSpeech(): void {
  stopReading();
  stopPreview();
}

/** The window whose answer was last read. */
let readIn: HTMLElement | null = null;

export function endReading(col: HTMLElement): void {
  if (col === readIn) stopReading();
}

export async function speakAnswer(
  markdown: string,
  hooks: SoundHooks,
  col: HTMLElement | null = null,
): Promise<void> {
  stopAllSpeech();
  readIn = col;
  const text = cleanForSpeech(markdown);
  if (!text) return;
  const sound = reading.begin(hooks, markdown);
  if (getReadEngine() === 'eleven') {
    const [first, rest] = cutForEleven(text);
    const goOn = () => (rest ? void speakWithSystem(rest, sound) : sound.end());
    const failure = await speakWithEleven(first, getElevenVoice()?.id ?? '', sound, goOn);
    if (!failure) return;
    flashStatus(failure.error || t('voiceread.elevenFallback'));
  }
  await speakWithSystem(text, sound);
}

/** A press on the sample that sounds only stops it. */
function beginSample(key: string, hooks: SoundHooks): Sound | undefined {
  const wasSounding = samples.soundingKey() === key;
  stopAllSpeech();
  const sound = wasSounding ? undefined : samples.begin(hooks, key);
  sound?.started();
  return sound;
}

export async function previewReadVoice(name: string, group: 'ru' | 'en', hooks: SoundHooks): Promise<void> {
  const sound = beginSample(`system:${name}`, hooks);
  if (!sound) return;
  const voice = safeGetVoices().find((listed) => listed.name === name);
  const text = t(group === 'ru' ? 'voice.read.sampleRu' : 'voice.read.sampleEn');
  // The voice's own tag keeps its accent.
  await speakPhrases([{ text, voice, lang: voice?.lang || LANG_TAGS[group] }], sound);
}

/** A sample is never played with another voice. */
export async function previewElevenVoice(voiceId: string, hooks: SoundHooks): Promise<void> {
  const sound = beginSample(`eleven:${voiceId}`, hooks);
  const failure = sound && (await speakWithEleven(t('voice.read.sampleRu'), voiceId, sound));
  if (!failure) return;
  flashStatus(failure.error || t('voice.read.elevenPreviewFail'));
  sound.end();
}
