import { readFileSync, statSync } from 'node:fs';
import { extname } from 'node:path';
import { isImageBytes, shrinkImage } from '../../../core/img.ts';
import { opensSecretFile, PATH_MAX_LEN } from '../../../core/safe/index.ts';
import { isChatAttachment, isInUploads } from '../../files/index.ts';

const MEDIA_TYPES: Readonly<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
};
const MAX_BYTES = 10 * 1024 * 1024;
const MAX_SIDE = 2_048;

export interface ImageInput {
  readonly type: 'image';
  readonly url: string;
}

/**
 * The pictures of a message; nothing when one of them can't go along: a message never goes without a part of it.
 * They travel as data, because the server's cage is closed to the folder in which the chats lie.
 */
export function imageInputs(paths: readonly unknown[]): ImageInput[] | undefined {
  const images = paths.map(imageInput);
  return images.every((image) => image !== undefined) ? images : undefined;
}

function imageInput(path: unknown): ImageInput | undefined {
  if (typeof path !== 'string' || !path || path.length > PATH_MAX_LEN) return undefined;
  const ext = extname(path).toLowerCase();
  const type = Object.hasOwn(MEDIA_TYPES, ext) && MEDIA_TYPES[ext];
  if (!type || !(isInUploads(path) || isChatAttachment(path))) return undefined;
  try {
    const stat = statSync(path);
    if (opensSecretFile(path) || !stat.isFile() || stat.size > MAX_BYTES) return undefined;
    const bytes = readFileSync(path);
    if (!isImageBytes(bytes, ext)) return undefined;
    return {
      type: 'image',
      url: `data:${type};base64,${shrinkImage(bytes, ext, MAX_SIDE).toString('base64')}`,
    };
  } catch {
    return undefined;
  }
}
