// New words come from the model as a raw piece, which is joined to its song. The piece is paid for: it is deleted only
// once that song is on disk, which a full disk may put off. Whenever it can't be joined it comes into the list as a song
// of its own.

import { basename, join } from 'node:path';
import { AUDIO_RE } from '../../../../shared/media/names.ts';
import type { SoundItemMeta } from '../../../../shared/media/sound.ts';
import { printed } from '../../../../shared/video/numbers.ts';
import { attempt } from '../../../core/attempt.ts';
import { t } from '../../../core/i18n.ts';
import { isExistingFile, namesIn } from '../../../core/look-up.ts';
import { renameSync, rmSync } from '../../../core/safe/patient-fs.ts';
import { writeDenyReason } from '../../files/index.ts';
import { FULL_STEREO, info, input, sweepLeftovers, write } from '../media-ffmpeg.ts';
import { newPath, saveFile } from '../media-files.ts';
import { changeIndex, setEntry } from '../media-index.ts';
import type { ReadyPlan } from '../media-job-files.ts';
import { stamp } from '../media-util.ts';
import type { Run } from '../paid-runs.ts';
import { SONG_MAX_BYTES, type SoundDirs } from './sound-folder.ts';

const PART_PREFIX = '.part-';
const FADE_SEC = 0.2;
/** A longer song is saved as MP3: its WAV would take long to reach the editor, and above eleven minutes not open. */
const WAV_MAX_SEC = 300;
const MP3_KBITS = [320, 256, 192, 128, 96, 64];
const STEREO = `aresample=44100,${FULL_STEREO},asetpts=N/SR/TB`;

/** The names of the pieces that this process is joining. */
const joining = new Set<string>();

type WordsRun = Pick<Run<ReadyPlan & { readonly d: SoundDirs; readonly src: string }>, 'plan' | 'keep'>;

const listedName = (piece: string): string => basename(piece).slice(PART_PREFIX.length);

/** Null when it could not be written. The entry waits under the name that the piece would get in the list. */
export function savePiece(
  d: SoundDirs,
  { buf, ext }: { buf: Buffer; ext: string },
  meta: SoundItemMeta,
): string | null {
  const piece = newPath(d.sound, `.${ext}`, PART_PREFIX + stamp());
  if (!saveFile(piece, buf)) return null;
  joining.add(basename(piece));
  setEntry(d.index, listedName(piece), { ...meta, title: `${meta.title} · ${t('main.msound.unjoined')}` });
  return piece;
}

/** Brings the pieces that nobody is joining into the list: after a failure, or a crash. */
export function showLeftPieces(d: SoundDirs): void {
  for (const name of namesIn(d.sound)) {
    const piece = join(d.sound, name);
    const listed = join(d.sound, listedName(name));
    if (!name.startsWith(PART_PREFIX) || joining.has(name)) continue;
    if (AUDIO_RE.test(name) && !writeDenyReason(listed) && !isExistingFile(listed))
      attempt('[sound] raw piece', () => renameSync(piece, listed));
  }
}

function formatOf(seconds: number): { ext: string; codec: string[] } {
  if (seconds <= WAV_MAX_SEC) return { ext: 'wav', codec: ['-c:a', 'pcm_s16le'] };
  const kbits = MP3_KBITS.find((rate) => rate * 125 * seconds < 0.98 * SONG_MAX_BYTES) ?? 32;
  return { ext: 'mp3', codec: ['-c:a', 'libmp3lame', '-b:a', `${kbits}k`] };
}

const NOT_JOINED = { file: '', duration: 0 };

/**
 * The piece up to the second `until`, then the song, with a crossfade around that place. As long as the song. Nothing
 * while the disk doesn't take it.
 */
async function splice(d: SoundDirs, song: string, piece: string, until: number) {
  const secondsOf = async (file: string) =>
    (AUDIO_RE.test(file) && isExistingFile(file) && !writeDenyReason(file) && (await info(file))?.duration) ||
    0;
  const [seconds, sung] = await Promise.all([secondsOf(song), secondsOf(piece)]);
  const { ext, codec } = formatOf(seconds);
  const file = newPath(d.sound, `.${ext}`);
  if (!seconds || !sung || writeDenyReason(file)) return NOT_JOINED;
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
  if (made.ok) return { file, duration: Math.round(seconds * 10) / 10 };
  return made.unwritten ? undefined : NOT_JOINED;
}

/**
 * Gives the song with its new words once the disk has taken it; or the piece, which then stands in the list, when they
 * can't be joined or the person no longer waits.
 */
export async function joinPiece(
  { plan, keep }: WordsRun,
  piece: string,
  until: number,
  meta: SoundItemMeta | undefined,
): Promise<{ file: string; error?: string }> {
  const name = basename(piece);
  // Its paths follow a project that is moved meanwhile.
  const { d } = plan;
  const made = await keep(() => splice(d, plan.src, join(d.sound, name), until));
  joining.delete(name);
  if (!made?.file) {
    showLeftPieces(d);
    return { file: join(d.sound, listedName(name)), error: t('msound.spliceFail') };
  }
  const { file, duration } = made;
  changeIndex<SoundItemMeta>(d.index, ({ items }) => {
    delete items[listedName(name)];
    items[basename(file)] = { ...meta, at: Date.now(), duration };
  });
  attempt('[sound] raw piece', () => rmSync(join(d.sound, name), { force: true }));
  return { file };
}
