// Posters, frame strips and waveforms are made once for each version of a video, and kept beside it.
import { basename, dirname, join } from 'node:path';
import type { VideoStrip } from '../../../shared/channels/video.ts';
import { orElse } from '../../core/attempt.ts';
import { fewAtOnce } from '../../core/few-at-once.ts';
import { readPlainFile } from '../../core/safe/index.ts';
import { readdirSync, statSync, unlinkSync, utimesSync } from '../../core/safe/patient-fs.ts';
import { writeDenyReason } from '../files/index.ts';
import { contentMark, has, poster, probe, strip, sweepLeftovers } from '../media/media-ffmpeg.ts';
import { leaveOutOfGit } from '../media/media-files.ts';
import { NO, okVideo } from './video-folders.ts';

export const POSTER_DIR = '.posters';
const STRIP_N = 24;
/** A video's own name, and behind it what the file is. */
const CACHE_NAME = /^(.+\.(?:mp4|mov|m4v|webm))\.[^/]+$/i;

const jpegAddress = (jpeg: Buffer) => `data:image/jpeg;base64,${jpeg.toString('base64')}`;

const WEEK_MS = 7 * 86_400_000;
const swept = new Set<string>();

/**
 * Once for each folder, removes what a crash cut short, and what was made of videos that have been gone for long. Where
 * the disk has no room left, all that was made of missing videos goes, each time.
 */
export function sweepCache(folder: string, isFull = false): void {
  const cache = join(folder, POSTER_DIR);
  if ((swept.has(folder) && !isFull) || writeDenyReason(join(cache, 'any'))) return;
  swept.add(folder);
  sweepLeftovers(cache);
  const videos = new Set(orElse(() => readdirSync(folder), []));
  for (const name of orElse(() => readdirSync(cache), [])) {
    const [, video = ''] = CACHE_NAME.exec(name) ?? [];
    const path = join(cache, name);
    const isOld = () => isFull || Date.now() - statSync(path).mtimeMs > WEEK_MS;
    if (video && !videos.has(video)) orElse(() => isOld() && unlinkSync(path), false);
  }
}

export type VideoCache = ReturnType<typeof createVideoCache>;

export function createVideoCache() {
  // A timeline asks for all its videos at once, and for one video from each of its clips.
  const inTurn = fewAtOnce(4);
  const making = new Map<string, Promise<boolean>>();
  /** What the video of each cache file held. By its time alone every switch of the branch would have all made anew. */
  const marks = new Map<string, string>();
  type Make = (path: string) => Promise<{ ok: boolean }>;

  function madeOnce(path: string, make: Make): Promise<boolean> {
    leaveOutOfGit(dirname(path), '*');
    const work =
      making.get(path) ??
      make(path)
        .then(({ ok }) => ok)
        .finally(() => making.delete(path));
    making.set(path, work);
    return work;
  }

  /** The path of the video's cache file with this ending; empty for every failure. */
  async function made(video: string, ending: string, make: Make): Promise<string> {
    if (!okVideo(video) || !has()) return '';
    const path = join(dirname(video), POSTER_DIR, basename(video) + ending);
    try {
      if (writeDenyReason(path)) return '';
      const madeAt = statSync(path, { throwIfNoEntry: false })?.mtimeMs;
      const mark = contentMark(video);
      if (!madeAt || madeAt < statSync(video).mtimeMs) {
        const isSame = madeAt && marks.get(path) === mark;
        if (isSame) utimesSync(path, new Date(), new Date());
        else if (!(await madeOnce(path, make))) return '';
      }
      marks.set(path, mark);
      return path;
    } catch {
      return '';
    }
  }

  /** The bytes of what is made for a video, or null. */
  async function cached(video: string, ending: string, make: Make): Promise<Buffer | null> {
    const path = await made(video, ending, (out) => inTurn(() => make(out)));
    return path ? orElse(() => readPlainFile(path), null) : null;
  }

  return {
    made,
    cached,
    /** With a `second` the picture of a piece that begins there. */
    async poster(video: string, second?: number): Promise<string | null> {
      const at = Number.isInteger(second) ? second : undefined;
      const jpeg = await cached(video, at === undefined ? '.cover2.jpg' : `.at${at}.jpg`, async (path) => {
        const facts = await probe(video);
        return facts ? poster(video, path, facts, at) : NO;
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
