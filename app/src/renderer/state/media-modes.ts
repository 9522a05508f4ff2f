// What the media agents answer with: one choice for all windows of an agent, read at each send.
import { textOf } from '../../shared/values.ts';
import { readStored, readStoredRecord, writeStored } from '../base/stored.ts';

/**
 * Anything stored but 'music', also nothing at all, reads as 'tts', so callers get one of two
 * values whatever the setter was handed.
 */
export const getElevenMode = (): string => (readStored('elevenlabs:mode') === 'music' ? 'music' : 'tts');
export const setElevenMode = (id: string): void => writeStored('elevenlabs:mode', id);

export const getFalMode = (): string => (readStored('fal:mode') === 'video' ? 'video' : 'image');
export const setFalMode = (id: string): void => writeStored('fal:mode', id);

export const MUSIC_LENGTHS_MS = [30_000, 60_000, 120_000, 300_000] as const;

/**
 * The stored text is compared as a number and must equal a listed length: '60000' gives 60000,
 * while '45000' or a missing value falls back to 30000.
 */
export const getElevenMusicLen = (): number =>
  MUSIC_LENGTHS_MS.find((ms) => ms === Number(readStored('elevenlabs:musicLen'))) ?? MUSIC_LENGTHS_MS[0];

export const setElevenMusicLen = (ms: number): void => writeStored('elevenlabs:musicLen', String(ms));

/** None means the service's own voice. */
export function getElevenVoice(): { readonly id: string; readonly name: string } | undefined {
  const { id, name } = readStoredRecord('elevenlabs:voice');
  // The id decides: a record that has only a name counts as no voice chosen.
  return textOf(id) ? { id: textOf(id), name: textOf(name) } : undefined;
}

export const setElevenVoice = (voice?: { readonly id: string; readonly name: string }): void =>
  writeStored('elevenlabs:voice', voice && JSON.stringify({ id: voice.id, name: voice.name }));
