// Sounds that come from the person or the window, not from a provider: own files and recordings.
import { join, parse } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { AUDIO_RE } from '../../../../shared/media/names.ts';
import type { Imported, MediaAnswer } from '../../../../shared/media/runs.ts';
import { titleOfAttached } from '../../../../shared/telling-name.ts';
import { textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { isExistingFile } from '../../../core/look-up.ts';
import { whyNotSaved } from '../../../core/not-saved.ts';
import { sniffAudio } from '../file-types.ts';
import { CANCELED, type Desk } from '../media-desk.ts';
import { cutAudio, inWorkFolder } from '../media-ffmpeg.ts';
import { readChosen } from '../media-files.ts';
import { failure } from '../media-net.ts';
import { str } from '../media-util.ts';
import { IMPORT_MAX, noneTaken, notTaken, ofOtherKind } from '../not-taken.ts';
import { TITLE_MAX } from './job-fields.ts';
import { indexIn, SONG_MAX_BYTES, type SoundDirs, save } from './sound-folder.ts';

/** An hour of MP3 has room in a song. */
const MEMO_MAX_SEC = 3600;
/**
 * Shown to the person in messages only; the file dialog has its own list of endings in
 * importSounds.
 */
const KINDS = 'MP3, WAV, FLAC, M4A';

type Saved = MediaAnswer<{ file: string }>;

const saved = (file: string | null): Saved => (file ? { ok: true, file } : failure('main.mstudio.saveFail'));

/**
 * Null means not a sound for this folder. A string in place of bytes is a failed read. The type
 * comes from the bytes, so a wrong file ending doesn't matter.
 */
function asSound(bytes: Uint8Array | string) {
  if (typeof bytes === 'string' || bytes.length > SONG_MAX_BYTES) return null;
  const type = sniffAudio(bytes);
  // This Buffer shares the memory of the bytes. Offset and length are needed because the array may
  // be a view into a larger buffer.
  return type && { ...type, buf: Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length) };
}

/**
 * The MP3 is read back while the work folder is in use, so only its bytes leave this function, not
 * its path.
 */
const asMp3 = (path: string, onFull?: (why: string) => void) =>
  inWorkFolder(async (folder) => {
    const song = join(folder, 'memo.mp3');
    // Only the first hour is kept; what comes after it is cut off.
    const { ok, unwritten, error = '' } = await cutAudio(path, 0, MEMO_MAX_SEC, song);
    if (unwritten) onFull?.(error);
    return ok ? asSound(readChosen(song, SONG_MAX_BYTES)) : null;
  });

/** A phone's voice memo as MP3, which the song editor and the paid services take too. */
async function memoOf(path: string, onFull: (why: string) => void) {
  // Other endings and vanished files are turned down before any conversion starts.
  if (!/\.m4a$/i.test(path) || !isExistingFile(path)) return null;
  // A conversion that throws only reports its reason and yields undefined, so one bad memo doesn't
  // stop the rest of the import.
  return asMp3(path, onFull).catch((error) => void onFull(whyNotSaved(error)));
}

/**
 * No model made these sounds, so `model` and `voice` are empty. `as const` keeps the kind a
 * literal for the type of the index entry.
 */
const ownEntry = (kind: 'import' | 'record', title: unknown) =>
  ({ kind, title: str(title, TITLE_MAX), model: '', voice: '', at: Date.now() }) as const;

export async function importSounds(
  desk: Desk,
  d: SoundDirs,
  dropped: unknown,
  name: unknown,
): Promise<Imported> {
  const filter = { name: t('main.msound.audioFiles'), extensions: ['mp3', 'wav', 'flac', 'm4a'] };
  const chosen = await desk.droppedOrChosen(dropped, filter);
  if (!chosen) return CANCELED;
  // Maps each chosen path to its copy, so that afterwards the taken files can be told from those
  // left over.
  const copies = new Map<string, string>();
  let why = '';
  // A later reason replaces an earlier one: a single reason is told for the whole import.
  const onFull = (reason: string) => {
    why = reason;
  };
  for (const path of chosen.slice(0, IMPORT_MAX)) {
    // The window answers also while hundreds come.
    await nextTurn();
    // Conversion is tried only when the bytes can't be taken as they are, so an MP3 or WAV keeps
    // its own data.
    const sound = asSound(readChosen(path, SONG_MAX_BYTES)) ?? (await memoOf(path, onFull));
    // A name that came along counts only for a single file. With several, each is titled after its
    // own file.
    const title = titleOfAttached(parse((chosen.length === 1 && textOf(name)) || path).name);
    const copy = sound && save(d, sound, ownEntry('import', title), (error) => onFull(whyNotSaved(error)));
    if (copy) copies.set(path, copy);
  }
  const away = chosen.slice(0, IMPORT_MAX).filter((path) => !copies.has(path));
  // Only when nothing failed on the way is the reason sought in the kind of the files.
  why ||= ofOtherKind(away, (path) => AUDIO_RE.test(path), t('main.msound.otherKind', { kinds: KINDS }));
  // Nothing saved is a failure. If at least one file was saved the answer is ok, and it also tells
  // what was left out.
  if (copies.size === 0) return noneTaken(chosen, KINDS, why, 'main.msound.badFile');
  return {
    ok: true,
    files: [...copies.values()],
    ...notTaken(chosen, [...copies.keys()], KINDS, why),
  };
}

/** Whether a recording of the voice that a crash cut off is among the sounds of this folder now. */
export async function saveCutOffVoice(folder: string, raw: string): Promise<boolean> {
  // Nothing is caught here, unlike in memoOf: a conversion that throws reaches the caller, while
  // one that merely fails gives false.
  const sound = await asMp3(raw);
  const entry = ownEntry('record', t('main.mvideo.recFound'));
  // The sound has no name yet, so save picks a new one and returns its path as soon as the file is
  // written, even if the index entry was not.
  return !!sound && save({ sound: folder, index: indexIn(folder) }, sound, entry) !== null;
}

/**
 * A recording is taken as it comes, without a try at conversion. A sound that can't be written
 * gets a different message from bytes that are no audio.
 */
export function saveRecord(d: SoundDirs, bytes: Uint8Array, title: unknown): Saved {
  const sound = asSound(bytes);
  return sound ? saved(save(d, sound, ownEntry('record', title))) : failure('main.ws.notAudio');
}
