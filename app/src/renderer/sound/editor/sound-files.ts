// The page opens no files: it gets a sound's bytes from the main process.
import { ask } from '../../base/ask.ts';
import { sundrel } from '../../base/sundrel.ts';
import { progBytes } from '../../media-kit/sound-wav.ts';

/** That of most songs, which then need no resampling. */
const RATE = 44_100;

interface LoadedSound {
  readonly blob: Blob;
  readonly channels: readonly Float32Array[];
  readonly duration: number;
}

/** Nothing for a file that can't be had or decoded. */
export async function soundLoad(path: string): Promise<LoadedSound | null> {
  const answer = await ask(() => sundrel().soundAudio(path));
  if (!answer.ok) return null;
  try {
    const bytes = progBytes(answer.dataBase64);
    const blob = new Blob([bytes], { type: answer.mime });
    const sound = await new OfflineAudioContext(1, 1, RATE).decodeAudioData(bytes.buffer);
    const channels = Array.from({ length: sound.numberOfChannels }, (_, n) => sound.getChannelData(n));
    return { blob, channels, duration: sound.duration };
  } catch {
    return null;
  }
}

export const playerOf = ({ blob }: LoadedSound): HTMLAudioElement => new Audio(URL.createObjectURL(blob));

export function releasePlayer(audio: HTMLAudioElement | null | undefined): void {
  if (!audio) return;
  audio.pause();
  URL.revokeObjectURL(audio.src);
}
