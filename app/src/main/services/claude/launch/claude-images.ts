import { readFileSync, statSync } from 'node:fs';
import { extname } from 'node:path';
import { messageOf } from '../../../../shared/errors.ts';
import { isImageBytes, shrinkImage } from '../../../core/img.ts';
import { warn } from '../../../core/log.ts';
import { opensSecretFile, PATH_MAX_LEN, REQ_MAX_BYTES } from '../../../core/safe/index.ts';
import type { Frame } from '../claude-types.ts';

export const RELAY_IMG_MAX = 10;
const RELAY_IMG_MAX_BYTES = 10 * 1024 * 1024;
const RELAY_IMG_MAX_SIDE = 1568;

const MEDIA_TYPES: Readonly<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
};

type ImageBlocks =
  { readonly blocks: readonly Frame[]; readonly bytes: number } | { readonly error: 'tooBig' | 'unreadable' };

const base64Length = (size: number) => Math.ceil((size * 4) / 3);

/** Pictures as the model takes them. One that can't be read refuses all: nothing is dropped without a word. */
export function relayImageBlocks(
  paths: readonly unknown[],
  usedBytes: number,
  isOurs: (path: string) => boolean,
): ImageBlocks {
  const blocks: Frame[] = [];
  let bytes = 0;
  for (const path of paths) {
    const mediaType = typeof path === 'string' ? MEDIA_TYPES[extname(path).toLowerCase()] : undefined;
    if (typeof path !== 'string' || path.length > PATH_MAX_LEN || !mediaType) return { error: 'unreadable' };
    if (!isOurs(path) || opensSecretFile(path)) return { error: 'unreadable' };
    try {
      const { size } = statSync(path);
      const fits = size <= RELAY_IMG_MAX_BYTES && usedBytes + bytes + base64Length(size) <= REQ_MAX_BYTES;
      if (!fits) return { error: 'tooBig' };
      const data = readFileSync(path);
      if (!isImageBytes(data, extname(path))) return { error: 'unreadable' };
      const encoded = shrinkImage(data, extname(path), RELAY_IMG_MAX_SIDE).toString('base64');
      bytes += encoded.length;
      if (usedBytes + bytes > REQ_MAX_BYTES) return { error: 'tooBig' };
      blocks.push({ type: 'image', source: { type: 'base64', media_type: mediaType, data: encoded } });
    } catch (error) {
      warn('[claude] картинка не прочитана:', messageOf(error));
      return { error: 'unreadable' };
    }
  }
  return { blocks, bytes };
}
