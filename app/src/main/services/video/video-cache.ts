// Posters, frame strips and waveforms are made once for each version of a video, and kept beside it.
import { mkdirSync, statSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { VideoStrip } from '../../../shared/channels/video.ts';
import { readPlainFile } from '../../core/safe/index.ts';
import { writeDenyReason } from '../files/index.ts';
import { fewAtOnce } from '../media/few-at-once.ts';
import { has, poster, probe, strip, sweepLeftovers } from '../media/media-ffmpeg.ts';
import { NO, okVideo } from './video-folders.ts';

const POSTER_DIR = '.posters';
const STRIP_N = 24;

const jpegAddress = (jpeg: Buffer) => `data:image/jpeg;base64,${jpeg.toString('base64')}`;

export type VideoCache = ReturnType<typeof createVideoCache>;

export function createVideoCache() {
  // A timeline asks for all its videos at once, and for one video from each of its clips.
  const inTurn = fewAtOnce(4);
  const making = new Map<string, Promise<boolean>>();

  function madeOnce(path: string, make: (path: string) => Promise<{ ok: boolean }>): Promise<boolean> {
    mkdirSync(dirname(path), { recursive: true });
    sweepLeftovers(dirname(path));
    const work =
      making.get(path) ??
      inTurn(() => make(path))
        .then(({ ok }) => ok)
        .finally(() => making.delete(path));
    making.set(path, work);
    return work;
  }

  /** The bytes of the video's cache file with this ending; null for every failure. */
  async function cached(
    video: string,
    ending: string,
    make: Parameters<typeof madeOnce>[1],
  ): Promise<Buffer | null> {
    if (!okVideo(video) || !has()) return null;
    const path = join(dirname(video), POSTER_DIR, basename(video) + ending);
    try {
      if (writeDenyReason(path)) return null;
      const madeAt = statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;
      const isThere = madeAt >= statSync(video).mtimeMs || (await madeOnce(path, make));
      return isThere ? readPlainFile(path) : null;
    } catch {
      return null;
    }
  }

  return {
    cached,
    async poster(video: string): Promise<string | null> {
      const jpeg = await cached(video, '.cover2.jpg', async (path) => {
        const facts = await probe(video);
        return facts ? poster(video, path, facts) : NO;
      });
      return jpeg && jpegAddress(jpeg);
    },
    async strip(video: string): Promise<VideoStrip | null> {
      const facts = okVideo(video) ? await inTurn(() => probe(video)) : null;
      if (!facts?.width || !facts.height) return null;
      const jpeg = await cached(video, '.strip.jpg', (path) => strip(video, path, facts, STRIP_N));
      return jpeg && { url: jpegAddress(jpeg), n: STRIP_N, w: facts.width, h: facts.height };
    },
  };
}
