// The person's own videos come into the library. They are copied by the file system: several gigabytes are usual.
import { constants } from 'node:fs';
import { copyFile, stat } from 'node:fs/promises';
import type { VideoImported } from '../../../shared/channels/video.ts';
import { textOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { CANCELED, type Desk } from '../media/media-desk.ts';
import { firstBytes, whenComplete } from '../media/media-ffmpeg.ts';
import { str } from '../media/media-util.ts';
import { newName, sniffVideo, stemOf, type VideoDirs } from './video-folders.ts';
import { enter } from './video-index.ts';

const IMPORT_MAX = 20;
const IMPORT_MAX_BYTES = 40 * 2 ** 30;

async function isVideo(source: string): Promise<boolean> {
  const facts = await stat(source).catch(() => undefined);
  return !!facts?.isFile() && facts.size <= IMPORT_MAX_BYTES && !!sniffVideo(firstBytes(source));
}

export async function importVideos(
  desk: Desk,
  d: VideoDirs,
  dropped: unknown,
  shownName: unknown,
): Promise<VideoImported> {
  const filter = { name: t('main.mvideo.videoFiles'), extensions: ['mp4', 'mov', 'm4v'] };
  const sources = await desk.droppedOrChosen(dropped, filter);
  if (!sources) return CANCELED;
  const files: string[] = [];
  let error = t('main.mvideo.badFile');
  for (const source of sources.slice(0, IMPORT_MAX)) {
    const file = (await isVideo(source)) && newName(d);
    if (!file) continue;
    const copied = await whenComplete(file, (partial) =>
      copyFile(source, partial, constants.COPYFILE_FICLONE).then(() => ({ ok: true })),
    );
    if (!copied.ok) {
      // A full disk is no fault of the file.
      error = t('main.mvideo.ffFail', { error: copied.error });
      continue;
    }
    const name = (sources.length === 1 && textOf(shownName).trim()) || source;
    enter(d, file, { kind: 'import', title: str(stemOf(name), 80) });
    files.push(file);
  }
  return files.length ? { ok: true, files } : { ok: false, error };
}
