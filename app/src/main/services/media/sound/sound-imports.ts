// Sounds that come from the person or the window, not from a provider: own files and recordings.
import { parse } from 'node:path';
import type { MediaAnswer } from '../../../../shared/media/runs.ts';
import { textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { sniffAudio } from '../file-types.ts';
import { CANCELED, type Desk } from '../media-desk.ts';
import { readChosen } from '../media-files.ts';
import { failure } from '../media-net.ts';
import { str } from '../media-util.ts';
import { TITLE_MAX } from './job-fields.ts';
import { SONG_MAX_BYTES, type SoundDirs, save } from './sound-folder.ts';

const IMPORT_MAX = 20;

type Saved = MediaAnswer<{ file: string }>;

const saved = (file: string | null): Saved => (file ? { ok: true, file } : failure('main.mstudio.saveFail'));

function asSound(bytes: Uint8Array | string) {
  if (typeof bytes === 'string' || bytes.length > SONG_MAX_BYTES) return null;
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
    const sound = asSound(readChosen(path, SONG_MAX_BYTES));
    const title = parse((chosen.length === 1 && textOf(name)) || path).name;
    return (sound && save(d, sound, ownEntry('import', title))) ?? [];
  });
  return files.length > 0 ? { ok: true, files } : failure('main.ws.notAudio');
}

export function saveRecord(d: SoundDirs, bytes: Uint8Array, title: unknown): Saved {
  const sound = asSound(bytes);
  return sound ? saved(save(d, sound, ownEntry('record', title))) : failure('main.ws.notAudio');
}
