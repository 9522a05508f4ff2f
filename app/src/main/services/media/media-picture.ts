// A picture's size, and a smaller JPEG of it. These services have no page to draw in, so ffmpeg does it.

import { fewAtOnce } from '../../core/few-at-once.ts';
import { isImageBytes } from '../../core/img.ts';
import { statSync } from '../../core/safe/patient-fs.ts';
import { firstBytes, has, input, PROBE_MS, run } from './media-ffmpeg.ts';

interface PictureSize {
  readonly width: number;
  readonly height: number;
}

/** A gallery asks for hundreds of thumbnails at once. */
const inTurn = fewAtOnce(4);

/** The picture's one frame through ffmpeg, turned upright as its camera noted. */
async function decode(file: string, output: readonly string[]): Promise<Buffer | null> {
  const args = ['-v', 'error', '-threads', '1', ...input(file), '-frames:v', '1', ...output, 'pipe:1'];
  const { bytes } = await inTurn(() => run('ffmpeg', args, undefined, PROBE_MS));
  return bytes?.length ? bytes : null;
}

/** Null for what is no picture, and without ffmpeg. */
export async function pictureSize(file: string): Promise<PictureSize | null> {
  const size = /^#dimensions 0: (\d+)x(\d+)/m.exec(String(await decode(file, ['-f', 'framecrc'])));
  return size && { width: Number(size[1]), height: Number(size[2]) };
}

const atMost = (width: number): string => `scale='min(iw,${Math.round(width)})':'max(1,round(ow/a))'`;

/** Whether something shows through the picture. */
export async function isTransparent(file: string): Promise<boolean> {
  if (isImageBytes(firstBytes(file), '.jpg')) return false;
  const alpha = await decode(file, ['-vf', `${atMost(360)},format=rgba,alphaextract`, '-f', 'rawvideo']);
  return !!alpha?.some((opacity) => opacity < 250);
}

const PNG = ['-c:v', 'png', '-f', 'image2pipe'];

function decodeJpeg(file: string, scale: string, quality: number): Promise<Buffer | null> {
  // ffmpeg's own scale runs from 2, the best, to 31.
  const step = Math.min(31, Math.max(2, Math.round((100 - quality) / 4)));
  return decode(file, ['-vf', `${scale},format=yuvj420p`, '-q:v', String(step), '-f', 'mjpeg']);
}

/** The picture at most `width` pixels wide, at a quality from 0 to 100. */
export const pictureJpeg = (file: string, width: number, quality: number): Promise<Buffer | null> =>
  decodeJpeg(file, atMost(width), quality);

/**
 * `pictureJpeg` as an address for a page. What shows something through it comes as a PNG: a JPEG would bring back
 * the background that was cut away, whose colours are still in the file.
 */
export async function pictureAddress(file: string, width: number, quality: number): Promise<string | null> {
  const png = ['-vf', atMost(width), ...PNG];
  const isClear = await isTransparent(file);
  const bytes = await (isClear ? decode(file, png) : pictureJpeg(file, width, quality));
  return bytes && `data:image/${isClear ? 'png' : 'jpeg'};base64,${bytes.toString('base64')}`;
}

/** The picture as a PNG of exactly this width. */
export const picturePng = (file: string, width: number): Promise<Buffer | null> =>
  decode(file, ['-vf', `scale=${Math.round(width)}:'max(1,round(ow/a))'`, ...PNG]);

/** Chat models look at no more of a picture. */
const MODEL_SIDE = 2048;
/** Their services take 5 MB, as text, which is a third longer than the bytes. */
const MODEL_BYTES = 3_500_000;

/**
 * The picture as every chat model takes it: a JPEG or a PNG that is small enough. Nothing when the file is that
 * already, or when there is no ffmpeg; null when it can't be decoded.
 */
export async function pictureForModel(file: string): Promise<Buffer | null | undefined> {
  if (!has()) return undefined;
  const size = await pictureSize(file);
  if (!size) return null;
  const head = firstBytes(file);
  const isSmall = Math.max(size.width, size.height) <= MODEL_SIDE && statSync(file).size <= MODEL_BYTES;
  if (isSmall && !isImageBytes(head, '.webp')) return undefined;
  const scale = `scale='min(iw,${MODEL_SIDE})':'min(ih,${MODEL_SIDE})':force_original_aspect_ratio=decrease`;
  // Small letters, as on a picture of a screen, stay sharp in a PNG alone.
  const png = isImageBytes(head, '.jpg') ? null : await decode(file, ['-vf', scale, ...PNG]);
  const keepsPng = png && (png.length <= MODEL_BYTES || (await isTransparent(file)));
  return keepsPng ? png : decodeJpeg(file, scale, 90);
}
