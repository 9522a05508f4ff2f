// Speech from ElevenLabs outside a turn: the account's voices, and one text read aloud.
import { BARE_NO, invoke, send } from './contract.ts';

export interface ElevenVoice {
  readonly id: string;
  readonly name: string;
  /** Language codes, such as "ru". */
  readonly langs: readonly string[];
  readonly gender: 'male' | 'female' | '';
}

type ElevenVoices =
  | { readonly ok: true; readonly voices: readonly ElevenVoice[] }
  | { readonly ok: false; readonly error?: string };

type ElevenAudio =
  | { readonly ok: true; readonly mime: string; readonly dataBase64: string }
  | { readonly ok: false; readonly stopped?: boolean; readonly error?: string };

/** A longer text is cut before it is paid for. */
export const ELEVEN_READ_MAX_CHARS = 4000;

export const readAloudBridge = {
  elevenVoices: invoke<[], ElevenVoices>('elevenlabs:voices', BARE_NO),
  /** Stops what this window asked for before. */
  elevenSpeak: invoke<[speech: { text: string; voiceId?: string | undefined }], ElevenAudio>(
    'elevenlabs:speak',
    BARE_NO,
  ),
  elevenSpeakStop: send<[]>('elevenlabs:speakStop'),
};
