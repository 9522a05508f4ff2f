// Videos reach the window's players in byte ranges from disk. An address holds a random key, never the path.

import { randomBytes } from 'node:crypto';
import { dirname } from 'node:path';
import { videoBridge } from '../../../shared/channels/video.ts';
import { orElse } from '../../core/attempt.ts';
import type { MediaAddresses } from '../../core/device-types.ts';
import { diskReader } from '../../core/disk-reader.ts';
import { statSync } from '../../core/safe/patient-fs.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { isPlayedBadly } from '../media/media-ffmpeg.ts';
import { copyOf, isPlayableCopy } from './playable-copy.ts';
import { NO, okVideo } from './video-folders.ts';

/** The colour view reads the players' frames. */
const OPEN = { 'Access-Control-Allow-Origin': '*' };

/** Nothing for a header that asks for no single range: the whole file is sent then. */
function rangeOf(header: string | undefined, size: number): { start: number; end: number } | undefined {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (first) return { start: Number(first), end: last ? Math.min(Number(last), size - 1) : size - 1 };
  return last ? { start: Math.max(0, size - Number(last)), end: size - 1 } : undefined;
}

/** Read only as far as the player takes it; a player that leaves closes the file. */
function bytesOf(file: string, start: number, end: number): ReadableStream<Uint8Array> {
  const stream = diskReader(dirname(file)).stream(file, start, end);
  const chunks = stream[Symbol.asyncIterator]();
  return new ReadableStream({
    async pull(controller) {
      const { done, value } = await chunks.next();
      if (done) controller.close();
      else controller.enqueue(value);
    },
    cancel: () => void stream.destroy(),
  });
}

function answer(file: string | undefined, header: string | undefined): Response {
  // Judged anew for every range: the project may have been switched off, or the file replaced by a link.
  const size = file && (okVideo(file) || isPlayableCopy(file)) ? orElse(() => statSync(file).size, 0) : 0;
  if (!file || !size) return new Response(null, { status: 404, headers: OPEN });
  const range = rangeOf(header, size);
  const { start, end } = range ?? { start: 0, end: size - 1 };
  if (start > end)
    return new Response(null, { status: 416, headers: { ...OPEN, 'Content-Range': `bytes */${size}` } });
  const headers = {
    ...OPEN,
    ...(range && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
    'Content-Type': 'video/mp4',
    'Content-Length': String(end - start + 1),
    'Accept-Ranges': 'bytes',
    'Cache-Control': 'no-store',
  };
  return new Response(bytesOf(file, start, end), { status: range ? 206 : 200, headers });
}

/** Answers how to give another file an address. */
export function registerStream<Event>(
  registry: Registry<Event>,
  media: MediaAddresses,
): (file: string) => string {
  const files = new Map<string, string>();
  const keys = new Map<string, string>();
  media.handle((key, range) => answer(files.get(key), range));
  const addressOf = (file: string) => {
    // A file that was saved anew gets a new address: the browser would mix it with what it has read of the old one.
    const version = `${orElse(() => statSync(file).mtimeMs, 0)} ${file}`;
    const key = keys.get(version) ?? randomBytes(16).toString('hex');
    keys.set(version, key);
    files.set(key, file);
    return media.address(key);
  };
  serve(registry, videoBridge, {
    videoUrl(_event, file) {
      if (!okVideo(file)) return NO;
      const copy = copyOf(file);
      if (copy) return { ok: true, url: addressOf(copy) };
      return { ok: true, url: addressOf(file), ...(isPlayedBadly(file) && { badly: true }) };
    },
  });
  return addressOf;
}
