// New words come from the model as a raw piece, which is joined to its song. The piece is paid for: it is deleted only
// once that song is on disk, and whenever it can't be joined it comes into the list as a song of its own.

import { basename, join } from 'node:path';
import { AUDIO_RE } from '../../../../shared/media/names.ts';
import type { MediaAnswer } from '../../../../shared/media/runs.ts';
import type { SoundItemMeta } from '../../../../shared/media/sound.ts';
import { recordOf, textOf } from '../../../../shared/values.ts';
import { printed } from '../../../../shared/video/numbers.ts';
import { attempt } from '../../../core/attempt.ts';
import { t } from '../../../core/i18n.ts';
import { isExistingFile, namesIn } from '../../../core/look-up.ts';
import { renameSync, rmSync } from '../../../core/safe/patient-fs.ts';
import { writeDenyReason } from '../../files/index.ts';
import { info, input, sweepLeftovers, write } from '../media-ffmpeg.ts';
import { newPath, saveFile } from '../media-files.ts';
import { inDir } from '../media-home.ts';
import { changeIndex, setEntry } from '../media-index.ts';
import { failure } from '../media-net.ts';
import { num, stamp, str } from '../media-util.ts';
import { TITLE_MAX } from './job-fields.ts';
import { LYRICS_MAX, STYLE_MAX } from './song-jobs.ts';
import { SONG_MAX_BYTES, type SoundDirs } from './sound-folder.ts';

const PART_PREFIX = '.part-';
/** How long a piece stays hidden for a window that doesn't ask for its splice. */
const PART_WAIT_MS = 60_000;
const FADE_SEC = 0.2;
/** A longer song is saved as MP3: its WAV would take long to reach the editor, and above eleven minutes not open. */
const WAV_MAX_SEC = 300;
const MP3_KBITS = [320, 256, 192, 128, 96, 64];
/** A mono file feeds both sides at its full level. */
const STEREO =
  'aresample=44100,aformat=sample_fmts=fltp:channel_layouts=mono|stereo,pan=stereo|FL=FL+FC|FR=FR+FC,asetpts=N/SR/TB';

/** Until when each piece of this process stays hidden. */
const hiddenUntil = new Map<string, number>();

const listedName = (piece: string): string => basename(piece).slice(PART_PREFIX.length);

/** Null when it could not be written. The entry waits under the name that the piece would get in the list. */
export function savePiece(
  d: SoundDirs,
  { buf, ext }: { buf: Buffer; ext: string },
  meta: SoundItemMeta,
): string | null {
  const piece = newPath(d.sound, `.${ext}`, PART_PREFIX + stamp());
  if (!saveFile(piece, buf)) return null;
  hiddenUntil.set(piece, Date.now() + PART_WAIT_MS);
  setEntry(d.index, listedName(piece), { ...meta, title: `${meta.title} · ${t('main.msound.unjoined')}` });
  return piece;
}

/** Brings the pieces that nobody is joining into the list: after a failure, a crash, or a window that was reloaded. */
export function showLeftPieces(d: SoundDirs): void {
  for (const name of namesIn(d.sound)) {
    const piece = join(d.sound, name);
    const listed = join(d.sound, listedName(name));
    if (!name.startsWith(PART_PREFIX) || Date.now() < (hiddenUntil.get(piece) ?? 0)) continue;
    hiddenUntil.delete(piece);
    if (AUDIO_RE.test(name) && !writeDenyReason(listed) && !isExistingFile(listed))
      attempt('[sound] raw piece', () => renameSync(piece, listed));
  }
}

function formatOf(seconds: number): { ext: string; codec: string[] } {
  if (seconds <= WAV_MAX_SEC) return { ext: 'wav', codec: ['-c:a', 'pcm_s16le'] };
  const kbits = MP3_KBITS.find((rate) => rate * 125 * seconds < 0.98 * SONG_MAX_BYTES) ?? 32;
  return { ext: 'mp3', codec: ['-c:a', 'libmp3lame', '-b:a', `${kbits}k`] };
}

/** The piece up to the second `until`, then the song, with a crossfade around that place. As long as the song. */
async function splice(d: SoundDirs, song: string, piece: string, until: number) {
  const secondsOf = async (file: string) =>
    (AUDIO_RE.test(file) && isExistingFile(file) && !writeDenyReason(file) && (await info(file))?.duration) ||
    0;
  const [seconds, sung] = await Promise.all([secondsOf(song), secondsOf(piece)]);
  const { ext, codec } = formatOf(seconds);
  const file = newPath(d.sound, `.${ext}`);
  if (!seconds || !sung || writeDenyReason(file)) return undefined;
  const from = Math.max(0, Math.min(until, sung, seconds) - FADE_SEC / 2);
  const fade = `st=${printed(from, 6)}:d=${FADE_SEC}`;
  const graph = [
    `[0:a:0]${STEREO},afade=t=in:${fade}[old]`,
    `[1:a:0]${STEREO},afade=t=out:${fade},apad[new]`,
    '[old][new]amix=duration=first:normalize=0[song]',
  ].join(';');
  sweepLeftovers(d.sound);
  const output = ['-map', '[song]', '-map_metadata', '-1', ...codec];
  const made = await write([...input(song), ...input(piece), '-filter_complex', graph, ...output], file);
  return made.ok ? { file, duration: Math.round(seconds * 10) / 10 } : undefined;
}

/** Nothing for a path that is no piece of this library. Without an `until` the new words run to the song's end. */
export async function saveSplice(
  d: SoundDirs,
  partPath: unknown,
  until: unknown,
  given: unknown,
): Promise<MediaAnswer<{ file: string }> | undefined> {
  if (!inDir(partPath, d.sound) || !basename(partPath).startsWith(PART_PREFIX)) return undefined;
  const piece = join(d.sound, basename(partPath));
  const meta = recordOf(given);
  const song = join(d.sound, basename(textOf(meta.source)));
  hiddenUntil.set(piece, Infinity);
  const made = await splice(d, song, piece, num(until) > 0 ? num(until) : Infinity).finally(() =>
    hiddenUntil.delete(piece),
  );
  if (!made) {
    showLeftPieces(d);
    return failure('msound.spliceFail');
  }
  changeIndex<SoundItemMeta>(d.index, ({ items }) => {
    delete items[listedName(piece)];
    items[basename(made.file)] = {
      kind: 'edit',
      mode: 'words',
      title: str(meta.title, TITLE_MAX),
      model: 'Mureka',
      voice: str(meta.voice, 10),
      style: str(meta.style, STYLE_MAX),
      lyrics: str(meta.lyrics, LYRICS_MAX),
      price: num(meta.price),
      source: str(meta.source, 120),
      at: Date.now(),
      duration: made.duration,
    };
  });
  attempt('[sound] raw piece', () => rmSync(piece, { force: true }));
  return { ok: true, file: made.file };
}
