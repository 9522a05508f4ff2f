// The page opens no files: it gets a sound's bytes from the main process, and hands a spliced song back.
import type { SongJob, SoundOutcome } from '../../../shared/media/sound.ts';
import { ask } from '../../base/ask.ts';
import { sundrel } from '../../base/sundrel.ts';
import { progBytes, soundWav } from '../../media-kit/sound-wav.ts';
import { spliced } from './song-math.ts';

/** Every sound is decoded at this rate, so that any two can be joined. */
const RATE = 44_100;

export interface LoadedSound {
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

/** Puts the raw piece of new words into its song, and saves that as a new one. Gives its path; empty on failure. */
export async function soundSplice(
  studio: string,
  { file, source = '', meta = {} }: SoundOutcome,
  { title, at = 0, until = 0 }: Partial<SongJob>,
  jobPath: string,
): Promise<string> {
  const [song, piece] = await Promise.all([soundLoad(source), soundLoad(file)]);
  if (!song || !piece) return '';
  // An agent may have named no end: the new words then run to the end of the song.
  const end = until > at ? until : song.duration;
  const saved = await ask(() => {
    const wav = soundWav(spliced(song.channels, piece.channels, end, RATE), RATE);
    return sundrel().soundSaveSplice(
      studio,
      file,
      wav,
      { ...meta, title: title || meta.title || '' },
      jobPath,
    );
  });
  return saved.ok ? saved.file : '';
}
