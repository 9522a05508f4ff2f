// The project's LUT files: listed and read for the monitor, imported by the person, found for the render.

import { basename, join } from 'node:path';
import { videoBridge } from '../../../shared/channels/video.ts';
import { isCubeName } from '../../../shared/video/video-grade.ts';
import { orElse } from '../../core/attempt.ts';
import { namesIn } from '../../core/look-up.ts';
import { statSync } from '../../core/safe/patient-fs.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { CANCELED, type Desk } from '../media/media-desk.ts';
import { readChosen, saveFile } from '../media/media-files.ts';
import { fileIn, NO, type Studios, type VideoDirs } from './video-folders.ts';

const LUT_DIR = 'LUT';
/**
 * 12 MiB, the limit both for importing a LUT and for reading one.
 */
const LUT_MAX_BYTES = 12 * 2 ** 20;
const LUT_MAX = 60;
const IMPORT_MAX = 20;

/** The path of the LUT with this name; the empty text when it is missing or too large. */
export function lutFile(d: VideoDirs, name: string): string {
  const file = fileIn(join(d.video, LUT_DIR), name, /\.cube$/i);
  // A file whose size can't be read counts as too large.
  return file && orElse(() => statSync(file).size <= LUT_MAX_BYTES, false) ? file : '';
}

/**
 * Answers a list of one name or none, so that the caller's `flatMap` drops the files that failed.
 */
function importLut(d: VideoDirs, source: string): string[] {
  const bytes = isCubeName(source) && readChosen(source, LUT_MAX_BYTES);
  // `my:look.cube` becomes `my_look.cube`. Leading dots go because the listing hides names that
  // begin with one.
  const safe = basename(source)
    .normalize()
    .replace(/[^\p{L}\p{N} ._-]+/gu, '_')
    .replace(/^\.+/, '')
    .slice(0, 120);
  // Cutting to 120 characters can take the ending off a long name. Without it the LUT would be
  // saved but neither listed nor found, so it is put back.
  const name = isCubeName(safe) ? safe : `${safe}.cube`;
  return Buffer.isBuffer(bytes) && saveFile(join(d.video, LUT_DIR, name), bytes) ? [name] : [];
}

export function registerLuts<Event>(registry: Registry<Event>, studios: Studios, desk: Desk): void {
  serve(registry, videoBridge, {
    videoLuts(_event, dir) {
      const d = studios.check(dir);
      if (!d) return NO;
      const names = namesIn(join(d.video, LUT_DIR)).filter(
        (name) => isCubeName(name) && !name.startsWith('.'),
      );
      return { ok: true, items: names.slice(0, LUT_MAX).sort((a, b) => a.localeCompare(b)) };
    },
    videoLutText(_event, dir, name) {
      const d = studios.check(dir);
      const bytes = d && readChosen(lutFile(d, name), LUT_MAX_BYTES);
      return Buffer.isBuffer(bytes) ? { ok: true, text: bytes.toString() } : NO;
    },
    // A closed dialog answers `CANCELED`, which the window can tell from a failed import.
    async videoLutImport(_event, dir) {
      const d = studios.ensure(dir);
      if (!d) return NO;
      const chosen = await desk.chooseFiles({ name: 'LUT', extensions: ['cube'] });
      if (!chosen) return CANCELED;
      // Files past the twentieth are ignored. One good file is enough for an ok, and `items` names
      // just those that were saved.
      const items = chosen.slice(0, IMPORT_MAX).flatMap((source) => importLut(d, source));
      return items.length ? { ok: true, items } : NO;
    },
  });
}
