// The settings of dictation, and the way in which every room opens the microphone.
import { normVoiceLang, voiceDefaultLang } from '../../shared/voice/languages.ts';
import { uiLang } from '../base/i18n.ts';
import { readStored, writeStored } from '../base/stored.ts';
import { sundrel } from '../base/sundrel.ts';
import { stopAllSpeech } from './read-aloud.ts';

type VoiceFlag = 'voice:aiEditor' | 'voice:noise' | 'voice:repeats' | 'voice:fixwords';

const isOn = (key: VoiceFlag): boolean => readStored(key) !== '0';
export const setVoiceFlag = (key: VoiceFlag, on: boolean): void => writeStored(key, on ? '1' : '0');

export const getAiEditorAllowed = (): boolean => isOn('voice:aiEditor');
export const getNoiseSuppress = (): boolean => isOn('voice:noise');
export const getRemoveRepeats = (): boolean => isOn('voice:repeats');
export const getFixWords = (): boolean => isOn('voice:fixwords');

export function getVoiceSensitivity(): number {
  const stored = Number.parseFloat(readStored('voice:sensitivity') ?? '');
  return Number.isFinite(stored) ? stored : 0.01;
}

export const setVoiceSensitivity = (value: string): void => writeStored('voice:sensitivity', value);

export const getVoiceLang = (): string => normVoiceLang(readStored('voice:lang'), voiceDefaultLang(uiLang()));
export const setVoiceLang = (code: string): void => writeStored('voice:lang', code);

/** Empty for the system's own choice. */
export const getMicId = (): string => readStored('voice:micId') ?? '';
export const setMicId = (id?: string | null): void => writeStored('voice:micId', id ?? '');

const micOpening = new EventTarget();

/** For whatever plays sound: `hush` is called before the microphone opens, which would hear it. */
export function onMicOpening(hush: () => void, signal: AbortSignal): void {
  micOpening.addEventListener('open', hush, { signal });
}

/**
 * Ask before opening the microphone. Whatever isn't a clear no is left to the capture, which fails by itself.
 * What is being read aloud ends, and what plays pauses.
 */
export async function ensureMicAccess(): Promise<'granted' | 'denied'> {
  stopAllSpeech();
  micOpening.dispatchEvent(new Event('open'));
  try {
    return (await sundrel().micAccess()) === 'denied' ? 'denied' : 'granted';
  } catch {
    return 'granted';
  }
}

/** The `audio` of `getUserMedia`. Any processing of the sound swallows or glues words. */
export function micAudioConstraints(): MediaTrackConstraints {
  const id = getMicId();
  return {
    noiseSuppression: false,
    echoCancellation: false,
    autoGainControl: false,
    ...(id ? { deviceId: { exact: id } } : {}),
  };
}

const FIRST_SOUND_MS = 5000;

declare const MediaStreamTrackProcessor: new (of: {
  track: MediaStreamTrack | undefined;
}) => {
  readonly readable: ReadableStream<AudioData>;
};

/** A headset that sleeps opens, and then gives not even silence. */
async function isAwake(microphone: MediaStream): Promise<boolean> {
  const [track] = microphone.getAudioTracks();
  const reader = new MediaStreamTrackProcessor({ track }).readable.getReader();
  const limit = setTimeout(() => void reader.cancel(), FIRST_SOUND_MS);
  const { value } = await reader.read();
  clearTimeout(limit);
  value?.close();
  void reader.cancel();
  return value !== undefined;
}

/**
 * Nothing when it is refused, can't be opened or gives no sound: a recorder waits for the first sound of its microphone,
 * and until then writes nothing down, not even the picture.
 */
export async function openMicrophone(): Promise<MediaStream | null> {
  if ((await ensureMicAccess()) === 'denied') return null;
  const audio = micAudioConstraints();
  const microphone = await navigator.mediaDevices.getUserMedia({ audio }).catch(() => null);
  if (!microphone || (await isAwake(microphone).catch(() => true))) return microphone;
  closeStream(microphone);
  return null;
}

export function closeStream(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
