import { readPicture } from '../../engines/message-picture.ts';
import { isChatAttachment, isInUploads } from '../../files/index.ts';

const MEDIA_TYPES: Readonly<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
};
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
  const isOurs = (file: string) => isInUploads(file) || isChatAttachment(file);
  const picture = readPicture(path, { types: MEDIA_TYPES, maxSide: MAX_SIDE, isOurs });
  return 'error' in picture
    ? undefined
    : { type: 'image', url: `data:${picture.type};base64,${picture.base64}` };
}
