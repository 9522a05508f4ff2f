// Where an export goes. An existing file is never replaced.

import { join } from 'node:path';
import { MEDIA_FOLDERS } from '../../../../shared/media/names.ts';
import { textOf } from '../../../../shared/values.ts';
import type { Exported } from '../../../../shared/video/video-library.ts';
import { orElse } from '../../../core/attempt.ts';
import { statSync } from '../../../core/safe/patient-fs.ts';
import { hasSkippedSegment, makeFolders, writeDenyReason } from '../../files/index.ts';
import { copyInto } from '../../media/copies-under-way.ts';
import { type FfResult, freePath, sweepLeftovers, whenComplete } from '../../media/media-ffmpeg.ts';
import { stamp } from '../../media/media-util.ts';
import type { ExportOptions } from './export-options.ts';

/** Has `make` write the file, and names it when it is complete: two exports at once take two names. */
export type ExportTarget = (make: (partial: string) => Promise<FfResult>) => Promise<Exported | FfResult>;

export const isExported = (result: Exported | FfResult): result is Exported => 'path' in result;

export const exportFolder = (dir: string): string => join(dir, MEDIA_FOLDERS.export);

/** Null when nothing can be written. `picked` are the folders that the person chose in the export's dialog. */
export function targetOf(
  dir: string,
  options: ExportOptions,
  picked: ReadonlySet<string>,
): ExportTarget | null {
  const dest = textOf(options.dest);
  const folder = picked.has(dest) ? dest : exportFolder(dir);
  const name =
    textOf(options.name)
      .replace(/[\\/:*?"<>|\p{Cc}\s]+/gu, ' ')
      .trim()
      .slice(0, 80) || stamp();
  const stem = options.tab === 'audio' ? name : `${name} ${options.w}x${options.h}`;
  let path = '';
  const choose = () => {
    path = freePath(join(folder, `${stem}.${options.format}`));
    return path;
  };
  const isWritable = orElse(() => {
    if (picked.has(dest) ? hasSkippedSegment(choose()) : writeDenyReason(choose())) return false;
    makeFolders(folder);
    return true;
  }, false);
  if (!isWritable) return null;
  sweepLeftovers(folder);
  return async (make) => {
    const result = await copyInto(folder, () => whenComplete(path, make, choose));
    return result.ok ? { ok: true, path, size: orElse(() => statSync(path).size, 0) } : result;
  };
}
