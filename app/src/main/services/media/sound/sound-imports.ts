// Sounds that come from the person or the window, not from a provider: own files, a recording, a spliced song.
import { rmSync } from 'node:fs';
import { basename, join, parse } from 'node:path';
import type { MediaAnswer } from '../../../../shared/media/runs.ts';
import { recordOf, textOf } from '../../../../shared/values.ts';
import { attempt } from '../../../core/attempt.ts';
import { t } from '../../../core/i18n.ts';
import { sniffAudio } from '../file-types.ts';
import { CANCELED, type Desk } from '../media-desk.ts';
import { readChosen } from '../media-files.ts';
import { inDir } from '../media-home.ts';
import { failure, MIB } from '../media-net.ts';
import { num, str } from '../media-util.ts';
import { TITLE_MAX } from './job-fields.ts';
import { LYRICS_MAX, STYLE_MAX } from './song-jobs.ts';
import { PART_PREFIX, SONG_MAX_BYTES, type SoundDirs, save } from './sound-folder.ts';

const IMPORT_MAX = 20;
const SPLICE_MAX_BYTES = 200 * MIB;

type Saved = MediaAnswer<{ file: string }>;

const saved = (file: string | null): Saved => (file ? { ok: true, file } : failure('main.mstudio.saveFail'));

function asSound(bytes: Uint8Array | string, maxBytes: number) {
  if (typeof bytes === 'string' || bytes.length > maxBytes) return null;
  const type = sniffAudio(bytes);
  return type && { ...type, buf: Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length) };
}

const ownEntry = (kind: 'import' | 'record', title: unknown) =>
  ({ kind, title: str(title, TITLE_MAX), model: '', voice: '', at: Date.now() }) as const;

export async function importSounds(
  desk: Desk,
  d: SoundDirs,
  dropped: unknown,
  name: unknown,
): Promise<MediaAnswer<{ files: string[] }>> {
  const filter = { name: t('main.msound.audioFiles'), extensions: ['mp3', 'wav', 'flac'] };
  const chosen = await desk.droppedOrChosen(dropped, filter);
  if (!chosen) return CANCELED;
  const files = chosen.slice(0, IMPORT_MAX).flatMap((path) => {
    const sound = asSound(readChosen(path, SONG_MAX_BYTES), SONG_MAX_BYTES);
    const title = parse((chosen.length === 1 && textOf(name)) || path).name;
    return (sound && save(d, sound, ownEntry('import', title))) ?? [];
  });
  return files.length > 0 ? { ok: true, files } : failure('main.ws.notAudio');
}

export function saveRecord(d: SoundDirs, bytes: Uint8Array, title: unknown): Saved {
  const sound = asSound(bytes, SONG_MAX_BYTES);
  return sound ? saved(save(d, sound, ownEntry('record', title))) : failure('main.ws.notAudio');
}

/** Nothing for arguments that are refused. The raw piece was paid for: it goes only once the song is on disk. */
export function saveSplice(
  d: SoundDirs,
  partPath: unknown,
  bytes: Uint8Array,
  given: unknown,
): Saved | undefined {
  const sound = asSound(bytes, SPLICE_MAX_BYTES);
  if (!sound || !inDir(partPath, d.sound) || !basename(partPath).startsWith(PART_PREFIX)) return undefined;
  const meta = recordOf(given);
  const file = save(d, sound, {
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
  });
  if (file) attempt('[sound] raw piece', () => rmSync(join(d.sound, basename(partPath)), { force: true }));
  return saved(file);
}
