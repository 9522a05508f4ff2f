// What a file's first bytes and box headers tell, without starting a process.
import { createHash } from 'node:crypto';
import { resolve } from 'node:path';
import { orElse } from '../../../core/attempt.ts';
import { isImageBytes } from '../../../core/img.ts';
import { disk } from '../../../core/safe/index.ts';
import { hasHalfPictures } from './half-pictures.ts';

type Read = (position: number, length: number) => Buffer;

/** No playlist is among them: one named .mp4 would make ffmpeg open every file that it lists. */
const CONTAINERS = 'mov,mpegts,matroska,mp3,wav,flac,ogg,aac,aiff,gif';
/** Unlike the reader that ffmpeg picks by a picture's extension, these never take "%d" in a name for a pattern. */
const PICTURE_READERS = { '.png': 'png_pipe', '.jpg': 'jpeg_pipe', '.webp': 'webp_pipe' };
const MOOV_MAX = 4 * 2 ** 20;
const EDGE_BYTES = 65_536;

function reading<T>(file: string, fallback: T, use: (read: Read, size: number) => T): T {
  return orElse(() => {
    const stats = disk().stat(file);
    // Opening a named pipe would wait for its writer.
    if (!stats?.isFile()) return fallback;
    return use((position, length) => disk().head(file, length, position), stats.size);
  }, fallback);
}

/** The first 16 bytes; none of a file that can't be read. */
export const firstBytes = (file: string): Buffer =>
  reading<Buffer>(file, Buffer.alloc(0), (read) => read(0, 16));

/** Tells whether a file still holds the same, whatever its time says: git writes it anew with each switch of the branch. */
export const contentMark = (file: string): string =>
  reading(file, '', (read, size) => {
    const ends = [read(0, EDGE_BYTES), read(Math.max(0, size - EDGE_BYTES), EDGE_BYTES)];
    return `${size} ${createHash('sha256').update(Buffer.concat(ends)).digest('hex')}`;
  });

/** The arguments that open a person's file, in place of a bare `-i`. Options such as `-ss` go before them. */
export function input(file: string): string[] {
  const head = firstBytes(file);
  const reader = Object.entries(PICTURE_READERS).find(([ext]) => isImageBytes(head, ext))?.[1];
  return [...(reader ? ['-f', reader] : ['-format_whitelist', CONTAINERS]), '-i', resolve(file)];
}

/** How much longer than its picture a recording's sound may be because its last packet is filled up with silence. */
const PADDING_SEC = 0.1;

/** Where the header of the track with the picture begins; -1 without one. */
function pictureHeader(moov: Buffer): number {
  for (let at = moov.indexOf('tkhd', 0, 'latin1'); at > 0; at = moov.indexOf('tkhd', at + 4, 'latin1')) {
    const size = at + (moov[at + 4] === 1 ? 92 : 80);
    // A sound has no size.
    if (size + 8 <= moov.length && moov.readUInt32BE(size) && moov.readUInt32BE(size + 4)) return at;
  }
  return -1;
}

/** In the film the padding would be a hole in a song that goes on in the next recording. */
function withoutPadding(moov: Buffer, length: number, scale: number): number {
  const at = pictureHeader(moov);
  if (at < 0) return length;
  const picture = moov[at + 4] === 1 ? Number(moov.readBigUInt64BE(at + 32)) : moov.readUInt32BE(at + 24);
  return length - picture < PADDING_SEC * scale ? Math.min(length, picture) : length;
}

function movieSeconds(moov: Buffer): number {
  const at = moov.indexOf('mvhd', 0, 'latin1');
  // The header of a fragmented file counts its first fragment at most.
  if (at < 4 || moov.includes('mvex', 0, 'latin1')) return 0;
  const wide = moov[at + 4] === 1;
  const scale = moov.readUInt32BE(at + (wide ? 24 : 16));
  const length = wide ? Number(moov.readBigUInt64BE(at + 28)) : moov.readUInt32BE(at + 20);
  return scale ? Math.round((withoutPadding(moov, length, scale) / scale) * 100) / 100 : 0;
}

interface Box {
  readonly kind: string;
  readonly start: number;
  readonly end: number;
}

/** The outermost boxes of an mp4 or mov file. The last one's `end` may lie behind the file's. */
function* boxesOf(read: Read, fileSize: number): Generator<Box> {
  for (let at = 0; at + 8 <= fileSize; ) {
    const head = read(at, 16);
    const stated = head.readUInt32BE(0);
    const header = stated === 1 ? 16 : 8;
    const size = stated === 1 ? Number(head.readBigUInt64BE(8)) : stated || fileSize - at;
    if (size < header) return;
    yield { kind: head.toString('latin1', 4, 8), start: at + header, end: at + size };
    at += size;
  }
}

/** The box that describes an mp4 or mov file, or its first 4 MiB. */
function moovOf(read: Read, fileSize: number): Buffer | undefined {
  for (const { kind, start, end } of boxesOf(read, fileSize))
    if (kind === 'moov') return read(start, Math.min(end - start, MOOV_MAX));
  return undefined;
}

/** Whether an mp4 or mov file ends before its pictures do: a download or a copy that broke off. */
export const isCutOff = (file: string): boolean =>
  reading(file, false, (read, fileSize) => {
    // Some devices write notes of their own behind the last box, which look like one of any size.
    for (const { kind, end } of boxesOf(read, fileSize))
      if (end > fileSize) return kind === 'mdat' || kind === 'moov';
    return false;
  });

/** The length of an mp4 or mov file by its header; 0 when it gives none. */
export const mp4Seconds = (file: string): number =>
  reading(file, 0, (read, size) => {
    const moov = moovOf(read, size);
    return moov ? movieSeconds(moov) : 0;
  });

/** The picture's width for each unit of its height, as a player shows it. A phone held upright says so in the turn it asks for. */
function movieShape(moov: Buffer): number {
  const at = pictureHeader(moov);
  if (at < 0) return 0;
  const turn = at + (moov[at + 4] === 1 ? 56 : 44);
  const [width, height] = [moov.readUInt32BE(turn + 36), moov.readUInt32BE(turn + 40)];
  return moov.readInt32BE(turn) ? width / height : height / width;
}

/** The shape of an mp4 or mov file's picture by its header; 0 when it gives none. */
export const mp4Shape = (file: string): number =>
  reading(file, 0, (read, size) => {
    const moov = moovOf(read, size);
    return moov ? Math.round(movieShape(moov) * 1000) / 1000 : 0;
  });

/** Whether an mp4 or mov file has a picture and no sound, by its header. False where that can't be told. */
export const isSilent = (file: string): boolean =>
  reading(file, false, (read, size) => {
    const moov = moovOf(read, size);
    if (!moov || moov.length === MOOV_MAX) return false;
    const kinds = Array.from(moov.toString('latin1').matchAll(/hdlr.{8}(vide|soun)/gs), ([, kind]) => kind);
    return kinds.includes('vide') && !kinds.includes('soun');
  });

/** Whether a browser plays it without its sound, such as a camcorder's AC-3, or with combs wherever something moves. */
export const isPlayedBadly = (file: string): boolean =>
  reading(file, false, (read, size) => {
    const moov = moovOf(read, size);
    return !!moov && (/stsd.{12}(ac-3|ec-3|samr)/s.test(moov.toString('latin1')) || hasHalfPictures(moov));
  });
