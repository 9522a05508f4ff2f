import { messageOf } from '../../shared/errors.ts';
import { warn } from './log.ts';

const SIGNATURES: Readonly<Record<string, (bytes: Buffer) => boolean>> = {
  '.png': (bytes) => bytes.readUInt32BE(0) === 0x89504e47,
  '.jpg': (bytes) => bytes.readUIntBE(0, 3) === 0xffd8ff,
  '.jpeg': (bytes) => bytes.readUIntBE(0, 3) === 0xffd8ff,
  '.webp': (bytes) => bytes.toString('latin1', 0, 4) === 'RIFF' && bytes.toString('latin1', 8, 12) === 'WEBP',
  '.gif': (bytes) => bytes.toString('latin1', 0, 4) === 'GIF8',
};

/** True when the bytes begin as their extension (lower case, with its dot) claims. */
export function isImageBytes(bytes: unknown, ext: string): boolean {
  if (!Buffer.isBuffer(bytes) || bytes.length < 12) return false;
  return Object.hasOwn(SIGNATURES, ext) && SIGNATURES[ext]?.(bytes) === true;
}

/** The ending that the bytes deserve, whatever the file is called; none for what is no picture. */
export const imageExt = (bytes: Buffer): string | undefined =>
  Object.keys(SIGNATURES).find((ext) => isImageBytes(bytes, ext));

interface Image {
  isEmpty(): boolean;
  getSize(): { width: number; height: number };
  resize(options: { width?: number; height?: number; quality: 'good' }): Image;
  toPNG(): Buffer;
  toJPEG(quality: number): Buffer;
}

/** What the desktop shell offers for images, where it offers anything. */
export interface ImageFacility {
  createFromBuffer(bytes: Buffer): Image;
}

let facility: ImageFacility | undefined;

export function configureImages(images: ImageFacility | undefined): void {
  facility = images;
}

/** The image with its longer side cut down to `maxSide`; the very same bytes when it is small enough or can't be shrunk. */
export function shrinkImage(bytes: Buffer, ext: string, maxSide: number): Buffer {
  if (!facility || !['.png', '.jpg', '.jpeg'].includes(ext)) return bytes;
  try {
    const image = facility.createFromBuffer(bytes);
    if (image.isEmpty()) return bytes;
    const { width, height } = image.getSize();
    if (Math.max(width, height) <= maxSide) return bytes;
    const side = width >= height ? { width: maxSide } : { height: maxSide };
    const small = image.resize({ ...side, quality: 'good' });
    const encoded = ext === '.png' ? small.toPNG() : small.toJPEG(90);
    return encoded.length > 0 ? encoded : bytes;
  } catch (error) {
    warn(`[img] не удалось ужать картинку: ${messageOf(error)}`);
    return bytes;
  }
}
