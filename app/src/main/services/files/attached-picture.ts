import { dirname, extname } from 'node:path';
import { PROVIDER_IMG_MAX_BYTES } from '../../../shared/channels/providers.ts';
import { diskReader, told } from '../../core/disk-reader.ts';
import { imageExt, shrinkImage } from '../../core/img.ts';
import { disk } from '../../core/safe/index.ts';
import { statSync } from '../../core/safe/patient-fs.ts';
import { isOldVersion } from './places.ts';
import { imageMime } from './text-file.ts';

/** Makes a picture small enough for chat models: nothing when it needs no change, null when it can't be decoded. */
export type FitPicture = (path: string) => Promise<Buffer | null | undefined>;

type AttachedPicture =
  | { readonly refusal: 'main.doc.notPicture' | 'main.doc.pictureTooBig' }
  /** The ending that the file deserves, and what goes along in place of it. */
  | { readonly ext: string; readonly bytes?: Buffer };

/** These may move, which ffmpeg would end or can't decode. */
const MOVING = ['.gif', '.webp'];
const MAX_SIDE = 2048;

/**
 * A picture on its way into a message. Its bytes tell what it is, since a name may say anything. Nothing for a file
 * that is no picture and doesn't claim to be one. With `opensFiles` the agent opens what isn't shown to it.
 */
export async function attachedPicture(
  path: string,
  fit: FitPicture,
  opensFiles: boolean,
): Promise<AttachedPicture | undefined> {
  // An old version is to be put back, and must not come smaller.
  if (isOldVersion(path)) return undefined;
  const claimed = extname(path).toLowerCase();
  const ext = imageExt(disk().head(path, 16));
  if (!ext) {
    if (['.png', '.jpg', '.jpeg', ...MOVING].includes(claimed)) return { refusal: 'main.doc.notPicture' };
    return imageMime(path) ? { ext: claimed } : undefined;
  }
  const fitted = ext === '.gif' ? undefined : await fit(path);
  if (fitted) return { ext: imageExt(fitted) ?? ext, bytes: fitted };
  const mayMove = MOVING.includes(ext);
  if (fitted === null && !mayMove) return { refusal: 'main.doc.notPicture' };
  if (statSync(path).size <= PROVIDER_IMG_MAX_BYTES || (mayMove && opensFiles)) return { ext };
  // Without ffmpeg the desktop shell may be able to.
  const whole = (await told(diskReader(dirname(path)).bytes(path)))();
  const bytes = shrinkImage(Buffer.from(whole), ext, MAX_SIDE);
  return bytes.length <= PROVIDER_IMG_MAX_BYTES ? { ext, bytes } : { refusal: 'main.doc.pictureTooBig' };
}
