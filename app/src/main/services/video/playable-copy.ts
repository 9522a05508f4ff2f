// Most phones record HEVC, which the window's player shows as black on Linux. It plays a small H.264 copy instead,
// with the same times and the same sound; films, exports and paid edits take the video itself.

import { basename, dirname, join } from 'node:path';
import { type VideoCopy, videoBridge } from '../../../shared/channels/video.ts';
import { orElse } from '../../core/attempt.ts';
import type { MediaAddresses } from '../../core/device-types.ts';
import { fewAtOnce } from '../../core/few-at-once.ts';
import { isExistingFile } from '../../core/look-up.ts';
import { statfsSync, statSync } from '../../core/safe/patient-fs.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { type FfResult, input, PLAIN_FRAMES, probe, write } from '../media/media-ffmpeg.ts';
import { MIB } from '../media/media-net.ts';
import { BT709_TAGS, FAST_START, libraryEncoding } from './encoding.ts';
import { POSTER_DIR, sweepCache, type VideoCache } from './video-cache.ts';
import { NO, okVideo } from './video-folders.ts';

const ENDING = '.play.mp4';
const HEIGHT = 720;
/** The most that a second takes, in bytes. */
const RATE = { video: '4M', sound: '160k', bytes: 530_000 };
const COPY_MS = 6 * 3_600_000;

/** The copy of a video that the window may still read. */
export const isPlayableCopy = (file: string): boolean =>
  file.endsWith(ENDING) &&
  basename(dirname(file)) === POSTER_DIR &&
  okVideo(join(dirname(dirname(file)), basename(file).slice(0, -ENDING.length))) &&
  isExistingFile(file);

/** The copy that was made of the video as it is now. */
export function copyOf(video: string): string | undefined {
  const copy = join(dirname(video), POSTER_DIR, basename(video) + ENDING);
  const isFresh = () => statSync(copy).mtimeMs >= statSync(video).mtimeMs;
  return isPlayableCopy(copy) && orElse(isFresh, false) ? copy : undefined;
}

/** How many bytes the copies that are still to be made may take, by video. */
const sizes = new Map<string, number>();

/**
 * A copy leaves as much free as it takes, for the other one that may be under way, and some for the person's work. Those
 * that nobody has asked to see yet leave the room that the film itself will need.
 */
function lackingFor(video: string, isAhead: boolean): number {
  const bytes = sizes.get(video);
  if (!bytes) return 0;
  const { bavail, bsize } = statfsSync(dirname(video));
  const left = Math.max(Math.min(bytes + 128 * MIB, 2048 * MIB), isAhead ? 1024 * MIB : 0);
  return Math.max(0, Math.ceil((bytes + left - bavail * bsize) / MIB) * MIB);
}

async function makeCopy(video: string, out: string, isAhead: boolean): Promise<FfResult> {
  const facts = await probe(video);
  if (!facts) return NO;
  sizes.set(video, facts.duration * RATE.bytes);
  if (lackingFor(video, isAhead)) return NO;
  const size = `scale=-2:'min(${HEIGHT},2*round(ih/2))':in_color_matrix=${facts.matrix}:out_color_matrix=bt709`;
  const args = [
    ...input(video),
    ...['-map', '0:v:0', '-map', '0:a:0?', '-vf', `${PLAIN_FRAMES},${size}:out_range=tv`],
    // The frames keep their own times. Many key frames make a quick seek.
    ...['-vsync', 'passthrough', ...(await libraryEncoding('viewing')).video, '-g', '30'],
    ...['-maxrate', RATE.video, '-bufsize', RATE.video],
    ...BT709_TAGS,
    ...['-c:a', 'aac', '-b:a', RATE.sound, ...FAST_START],
  ];
  const made = await write(args, out, { ms: COPY_MS });
  if (made.ok) sizes.delete(video);
  return made;
}

export function registerCopies<Event>(
  registry: Registry<Event>,
  cache: VideoCache,
  addressOf: (file: string) => ReturnType<MediaAddresses['address']>,
): void {
  // One that is made ahead, and the one that the person is waiting for.
  const inTurn = fewAtOnce(2);
  serve(registry, videoBridge, {
    async videoCopy(_event, file, isAhead = false): Promise<VideoCopy> {
      if (lackingFor(file, isAhead)) sweepCache(dirname(file), true);
      const make = (out: string) => inTurn(() => makeCopy(file, out, isAhead));
      const copy = lackingFor(file, isAhead) ? '' : await cache.made(file, ENDING, make);
      return copy ? { ok: true, url: addressOf(copy) } : { ok: false, lacking: lackingFor(file, isAhead) };
    },
  });
}
