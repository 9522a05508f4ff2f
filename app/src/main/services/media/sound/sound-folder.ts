// The library's folder of songs and sounds, with its index.
import { basename, dirname, extname, join, parse } from 'node:path';
import { AUDIO_RE, MEDIA_FOLDERS } from '../../../../shared/media/names.ts';
import type { SoundItem, SoundItemMeta } from '../../../../shared/media/sound.ts';
import { textOf } from '../../../../shared/values.ts';
import { mp4Seconds } from '../media-ffmpeg.ts';
import { listFiles, newPath, readInput, saveFile } from '../media-files.ts';
import { libraryFolder } from '../media-home.ts';
import { changeIndex, entryOf, readIndex, setEntry } from '../media-index.ts';
import { MIB } from '../media-net.ts';
import type { PaidFile } from '../paid-files.ts';
import { audioSeconds } from './media-audio-file.ts';

/** Ten minutes as a WAV of 44.1 kHz. */
export const SONG_MAX_BYTES = 110 * MIB;

export interface SoundDirs {
  readonly sound: string;
  readonly index: string;
  /** The chat's own; the others are the library's. */
  readonly jobs: string;
}

export const indexIn = (sound: string) => join(sound, '.sound.json');

export function dirsOf(dir: string): SoundDirs {
  const sound = libraryFolder(dir, MEDIA_FOLDERS.sound);
  const jobs = join(dir, MEDIA_FOLDERS.media, MEDIA_FOLDERS.sound, MEDIA_FOLDERS.jobs);
  return { sound, index: indexIn(sound), jobs };
}

export const ownVoicePath = (dir: string): string =>
  libraryFolder(dir, MEDIA_FOLDERS.sound, MEDIA_FOLDERS.ownVoice, 'voice.wav');

/** With a name it can be saved again until the disk has taken all of it, its title and lyrics, too. */
type SoundBytes = { readonly buf: Buffer; readonly ext: string; readonly name?: string };

const named = <Sound extends SoundBytes>(d: Pick<SoundDirs, 'sound'>, sound: Sound, variant = 0) => ({
  ...sound,
  name: basename(newPath(d.sound, `${variant ? `-${variant}` : ''}.${sound.ext}`)),
});

/** Names the sounds of an order. One that an earlier try has saved keeps its file: each is in the library once. */
export function namesIn(d: Pick<SoundDirs, 'sound'>, isAgain: boolean) {
  const files = isAgain ? listFiles(d.sound, AUDIO_RE) : [];
  return <Sound extends SoundBytes>(sound: Sound, variant?: number) => {
    const at = files.findIndex(({ path, size }) => {
      const bytes = size === sound.buf.length && readInput(path, SONG_MAX_BYTES);
      return Buffer.isBuffer(bytes) && bytes.equals(sound.buf);
    });
    const [saved] = at < 0 ? [] : files.splice(at, 1);
    return saved ? { ...sound, name: saved.name } : named(d, sound, variant);
  };
}

const pathOf = (d: Pick<SoundDirs, 'sound'>, sound: SoundBytes): string =>
  join(d.sound, sound.name ?? named(d, sound).name);

/** For a sound that can't be saved yet. */
export const paidSound = (
  d: Pick<SoundDirs, 'sound' | 'index'>,
  sound: SoundBytes,
  entry: SoundItemMeta,
): PaidFile => ({ file: pathOf(d, sound), bytes: sound.buf, index: d.index, entry });

/** The new file's path, or null when it could not be written. */
export function save(
  d: Pick<SoundDirs, 'sound' | 'index'>,
  sound: SoundBytes,
  meta: SoundItemMeta,
  onFailure?: (error: unknown) => void,
): string | null {
  const { buf, ext, name } = sound;
  const file = pathOf(d, sound);
  if (!saveFile(file, buf, onFailure)) return null;
  const isWhole = setEntry(d.index, basename(file), { ...meta, duration: audioSeconds(buf, ext) });
  return isWhole || !name ? file : null;
}

export const titleOf = (file: string): string =>
  textOf(entryOf(readIndex<SoundItemMeta>(indexIn(dirname(file))), basename(file))?.title) ||
  parse(file).name;

function measure(file: string): number {
  // An M4A tells its length without being read whole.
  if (/\.m4a$/i.test(file)) return Math.round(mp4Seconds(file) * 10) / 10;
  const bytes = readInput(file, SONG_MAX_BYTES);
  return typeof bytes === 'string' ? 0 : audioSeconds(bytes, extname(file).slice(1).toLowerCase());
}

/** Oldest first. The length of a file that was copied in by hand is measured and stored. */
export function listSongs(d: SoundDirs): SoundItem[] {
  const index = readIndex<SoundItemMeta>(d.index);
  const measured: Record<string, SoundItemMeta> = {};
  const items = listFiles(d.sound, AUDIO_RE).map((file) => {
    const known = entryOf(index, file.name);
    const meta = { ...known, duration: known?.duration || measure(file.path) };
    // Only news is written: the window lists again whenever the folder changes.
    if (meta.duration !== known?.duration) measured[file.name] = meta;
    return { ...file, meta };
  });
  if (Object.keys(measured).length > 0)
    changeIndex(d.index, ({ items }) => void Object.assign(items, measured));
  return items;
}
