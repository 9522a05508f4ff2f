// Tiny videos, pictures and sounds made by the real ffmpeg, and what a finished file shows and plays.
import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

export type Rgb = [r: number, g: number, b: number];

export const ffmpeg = (...args: string[]): Buffer =>
  execFileSync('ffmpeg', ['-y', '-v', 'error', '-filter_threads', '1', ...args], { maxBuffer: 2 ** 30 });

interface Recipe {
  /** A `lavfi` picture source, such as "color=red:s=160x90". */
  readonly picture?: string;
  /** A `lavfi` sound source, such as "sine=440". */
  readonly sound?: string;
  readonly seconds?: number;
  readonly more?: readonly string[];
}

/** Writes the kind of file that the path's extension names. */
export function makeMedia(path: string, { picture, sound, seconds = 1, more = [] }: Recipe): string {
  mkdirSync(dirname(path), { recursive: true });
  const sources = [picture, sound].flatMap((source) => (source ? ['-f', 'lavfi', '-i', source] : []));
  const video = [
    ...['-vf', 'scale=out_color_matrix=bt709,format=yuv420p', '-colorspace', 'bt709'],
    // A browser heeds the colours' coding only when all of it is stated.
    ...['-color_primaries', 'bt709', '-color_trc', 'bt709', '-color_range', 'tv'],
    ...['-preset', 'ultrafast', '-crf', '8'],
  ];
  const still = /\.(png|jpe?g|webp)$/i.test(path);
  const output = still
    ? ['-frames:v', '1', '-update', '1']
    : ['-t', String(seconds), ...(picture ? video : [])];
  ffmpeg(...sources, ...output, ...more, '-threads', '1', path);
  return path;
}

/** Overwrites a packet of the sound at 0.85 s. It then claims 35 channels for itself and what follows. */
export function damageSound(path: string): string {
  const probed = ['-v', 'error', '-select_streams', 'a', '-show_entries', 'packet=pos', '-of', 'csv=p=0'];
  const packets = execFileSync('ffprobe', [...probed, path], { encoding: 'utf8' }).split('\n');
  const bytes = readFileSync(path);
  const claim = `ba32ade2d25e0000bbdd${'00'.repeat(17)}37${'00'.repeat(56)}98e40505bb8400cb00e88ffc6a73`;
  bytes.write(claim, Number.parseInt(packets[40] ?? '', 10), 'hex');
  writeFileSync(path, bytes);
  return path;
}

/** A second of test pattern with a tone. */
export const makeClip = (path: string, seconds = 1): string =>
  makeMedia(path, { picture: 'testsrc2=s=160x90:r=30', sound: 'sine=440:r=48000', seconds });

export interface Frame {
  readonly width: number;
  readonly height: number;
  /** The colour at a place given in shares of the frame. */
  at(x: number, y: number): Rgb;
  /** The box around the pixels that pass, in shares of the frame. */
  boxOf(passes: (colour: Rgb) => boolean): { left: number; top: number; right: number; bottom: number };
}

/** Every frame of a video, or the one of a picture. `filters` may pick or shrink them first. */
export function framesOf(path: string, filters = 'null'): Frame[] {
  const output = ['-vf', filters, '-vsync', 'passthrough', '-sws_flags', '+accurate_rnd+full_chroma_int'];
  const bytes = ffmpeg('-threads', '1', '-i', path, ...output, '-f', 'image2pipe', '-c:v', 'ppm', '-');
  const [header = '', w, h] = /^P6\n(\d+) (\d+)\n255\n/.exec(bytes.toString('latin1', 0, 32)) ?? [];
  const [width, height] = [Number(w), Number(h)];
  const size = header.length + 3 * width * height;
  return Array.from({ length: bytes.length / size }, (_, n) => {
    const pixel = (x: number, y: number): Rgb => {
      const at = n * size + header.length + 3 * (y * width + x);
      return [bytes.readUInt8(at), bytes.readUInt8(at + 1), bytes.readUInt8(at + 2)];
    };
    const boxOf: Frame['boxOf'] = (passes) => {
      const box = { left: 1, top: 1, right: 0, bottom: 0 };
      for (let y = 0; y < height; y++)
        for (let x = 0; x < width; x++) {
          if (!passes(pixel(x, y))) continue;
          box.left = Math.min(box.left, x / width);
          box.top = Math.min(box.top, y / height);
          box.right = Math.max(box.right, (x + 1) / width);
          box.bottom = Math.max(box.bottom, (y + 1) / height);
        }
      return box;
    };
    return { width, height, boxOf, at: (x, y) => pixel(Math.floor(x * width), Math.floor(y * height)) };
  });
}

/** The left channel of a file's sound. */
export function soundOf(path: string) {
  const rate = 48_000;
  const bytes = ffmpeg('-i', path, '-vn', '-af', 'pan=mono|c0=c0', '-ar', String(rate), '-f', 'f32le', '-');
  const samples = new Float32Array(new Uint8Array(bytes).buffer);
  return {
    seconds: samples.length / rate,
    /** The amplitude of the tone of `hertz` between two seconds. */
    level(hertz: number, from: number, to: number): number {
      const part = samples.subarray(Math.round(from * rate), Math.round(to * rate));
      const along = (wave: (angle: number) => number) =>
        part.reduce((sum, sample, i) => sum + sample * wave((2 * Math.PI * hertz * i) / rate), 0);
      return (2 * Math.hypot(along(Math.sin), along(Math.cos))) / part.length;
    },
    /** The first second from `from` on at which the sound is louder than `level`. */
    firstAbove: (level: number, from = 0): number =>
      samples.findIndex((sample, i) => i >= from * rate && Math.abs(sample) > level) / rate,
  };
}
