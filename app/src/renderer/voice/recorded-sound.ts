import { dropIfSilent } from '../../shared/dictation-text.ts';

const RATE = 48_000;

export const decodeRecorded = async (recorded: Blob): Promise<AudioBuffer> =>
  new OfflineAudioContext(1, 1, RATE).decodeAudioData(await recorded.arrayBuffer());

/** The microphone was muted, or far from whoever spoke. */
export const isUnheard = (sound: AudioBuffer): boolean => dropIfSilent(sound.getChannelData(0)).length === 0;
