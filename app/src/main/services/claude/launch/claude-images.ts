import { REQ_MAX_BYTES } from '../../../core/safe/index.ts';
import { readPicture } from '../../engines/message-picture.ts';
import type { Frame } from '../claude-types.ts';

export const RELAY_IMG_MAX = 10;
const RELAY_IMG_MAX_SIDE = 1568;

const MEDIA_TYPES: Readonly<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
};

type ImageBlocks =
  | { readonly blocks: readonly Frame[]; readonly bytes: number }
  | { readonly error: 'tooBig' | 'unreadable'; readonly path: unknown };

/** Pictures as the model takes them. One that can't be read refuses all: nothing is dropped without a word. */
export function relayImageBlocks(
  paths: readonly unknown[],
  usedBytes: number,
  isOurs: (path: string) => boolean,
): ImageBlocks {
  const blocks: Frame[] = [];
  let bytes = 0;
  for (const path of paths) {
    // As text a picture grows by a third.
    const roomBytes = ((REQ_MAX_BYTES - usedBytes - bytes) * 3) / 4;
    const picture = readPicture(path, { types: MEDIA_TYPES, maxSide: RELAY_IMG_MAX_SIDE, roomBytes, isOurs });
    if ('error' in picture) return { ...picture, path };
    bytes += picture.base64.length;
    if (usedBytes + bytes > REQ_MAX_BYTES) return { error: 'tooBig', path };
    blocks.push({
      type: 'image',
      source: { type: 'base64', media_type: picture.type, data: picture.base64 },
    });
  }
  return { blocks, bytes };
}
