import { orElse } from '../../../core/attempt.ts';
import { dropOldest } from '../../../core/drop-oldest.ts';
import { statSync } from '../../../core/safe/patient-fs.ts';
import { pictureAddress } from '../media-picture.ts';

type Thumbnail = Promise<{ readonly url: string } | null>;

/** Each version of a picture is decoded once, also when it is asked for again before that has ended. */
export function createThumbnails(
  width: number,
  quality: number,
  cacheMax: number,
): (file: string) => Thumbnail {
  const kept = new Map<string, Thumbnail>();
  return async (file) => {
    const version = orElse(() => `${file}|${statSync(file).mtimeMs}`, '');
    if (!version) return null;
    const thumbnail =
      kept.get(version) ??
      pictureAddress(file, width, quality).then((url) => {
        if (!url) kept.delete(version);
        return url ? { url } : null;
      });
    kept.set(version, thumbnail);
    dropOldest(kept, cacheMax);
    return thumbnail;
  };
}
