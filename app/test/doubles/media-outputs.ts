// What the media double's models make: small, real files from ffmpeg, in the shape and length that was asked for.
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { crc32, deflateRawSync } from 'node:zlib';
import { makeMedia } from '../clips.ts';
import type { Body } from './media-rules.ts';

export interface OutputFile {
  readonly name: string;
  readonly bytes: Buffer;
}

export const SONG_SECONDS = 20;
const PICTURE_SIDE = 768;
const CLIP_SIDE = 320;
const HUES = [0, 70, 150, 240];

export function zipOf(files: readonly OutputFile[]): Buffer {
  const number = (size: 2 | 4, value: number) => Buffer.from(Uint32Array.of(value).buffer).subarray(0, size);
  const locals: Buffer[] = [];
  const central: Buffer[] = [];
  for (const file of files) {
    const name = Buffer.from(file.name);
    const packed = deflateRawSync(file.bytes);
    const sizes = [crc32(file.bytes), packed.length, file.bytes.length].map((value) => number(4, value));
    const facts = Buffer.concat([
      number(4, 20),
      number(2, 8),
      number(4, 0),
      ...sizes,
      number(4, name.length),
    ]);
    const offset = Buffer.concat(locals).length;
    central.push(number(4, 0x02014b50), number(2, 20), facts, Buffer.alloc(10), number(4, offset), name);
    locals.push(number(4, 0x04034b50), facts, name, packed);
  }
  const [body, directory] = [Buffer.concat(locals), Buffer.concat(central)];
  const counts = [
    number(2, files.length),
    number(2, files.length),
    number(4, directory.length),
    number(4, body.length),
  ];
  return Buffer.concat([body, directory, number(4, 0x06054b50), number(4, 0), ...counts, number(2, 0)]);
}

function sizeOf({ aspect_ratio, size }: Body, side: number, usual: string): string {
  const [width = 1, height = 1] = String(aspect_ratio ?? size ?? usual)
    .split(/[:*]/)
    .map(Number);
  return [width, height].map((part) => 2 * Math.round((side * part) / Math.max(width, height) / 2)).join('x');
}

/** Each file is made once, in `folder`. */
export function createOutputs(folder: string) {
  function file(name: string, recipe: Parameters<typeof makeMedia>[1]): OutputFile {
    const path = join(folder, name);
    return { name, bytes: readFileSync(existsSync(path) ? path : makeMedia(path, recipe)) };
  }

  /** Variants differ in their colours. */
  function picture(body: Body, variant: number, ext = 'jpg'): OutputFile {
    const size = sizeOf(body, PICTURE_SIDE, '1:1');
    const hue = HUES[variant % HUES.length];
    return file(`${size}-${hue}.${ext}`, { picture: `mandelbrot=s=${size}:maxiter=60,hue=h=${hue}` });
  }

  /** A tone that swells, so that a waveform shows something. */
  const sound = (seconds: number, hertz = 330): OutputFile =>
    file(`${hertz}-${seconds}.mp3`, {
      sound: `sine=${hertz},volume=5,tremolo=f=0.4:d=0.8`,
      seconds,
      more: ['-b:a', '48k'],
    });

  /** An extension is the new part alone; by "@@whole" it comes behind its source, which is one second long. */
  function clip(body: Body): OutputFile {
    const size = sizeOf(body, CLIP_SIDE, '16:9');
    const isWhole = String(body.prompt).includes('@@whole');
    const seconds = (Number(body.duration) || 2) + (isWhole ? 1 : 0);
    return file(`${size}-${seconds}.mp4`, { picture: `testsrc2=s=${size}:r=10`, sound: 'sine=440', seconds });
  }

  /** The model is told by its path or name; a record is an output that is no file. */
  function madeBy(model: string, body: Body, variant: number): (OutputFile | Body)[] {
    const song = sound(Number(body.music_length_ms) / 1000 || Number(body.duration) || SONG_SECONDS);
    if (/whisper/.test(model))
      return [{ text: 'Hello there', text_details: [{ start: 0, end: 0.8, text: 'Hello there' }] }];
    if (/stem-song/.test(model)) {
      const tracks = [
        { ...song, name: 'out/vocals.mp3' },
        { ...sound(SONG_SECONDS, 110), name: 'out/instrumental.mp3' },
      ];
      return [{ name: 'stems.zip', bytes: zipOf(tracks) }];
    }
    // The song up to the place of the edit, and on from there in another voice.
    if (/extend-song/.test(model))
      return [sound(SONG_SECONDS + Math.round(Number(body.extend_at) / 1000), 660)];
    if (model === 'suno') return [song, sound(SONG_SECONDS, 392)];
    if (/music|song|sound-effects|to-audio/.test(model)) return [song];
    if (/speech|eleven-v3|voice-clone|vocal/.test(model)) return [sound(4, 220)];
    if (body.duration || body.video || /infinitetalk/.test(model)) return [clip(body)];
    return [picture(body, variant, /remove-background/.test(model) ? 'png' : 'jpg')];
  }

  return { madeBy, picture, sound };
}
