// The sound of a video for the timeline: its waveform, and raw chunks for scrubbing.
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { videoBridge } from '../../../shared/channels/video.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { has, info, input, inWorkFolder, run, write } from '../media/media-ffmpeg.ts';
import { saveFile } from '../media/media-files.ts';
import { num } from '../media/media-util.ts';
import type { VideoCache } from './video-cache.ts';
import { NO, okVideo } from './video-folders.ts';

/**
 * One peak stands for 8000 / 200 = 40 samples, and peaksOf relies on that being a whole number.
 * The full 3600 seconds then give 720,000 peaks of one byte each.
 */
const PEAKS_PER_SEC = 200;
const PEAKS_RATE = 8000;
const PEAKS_MAX_SEC = 3600;
const SCRUB_RATE = 32_000;
const SCRUB_SEC = 30;

/** Sound that starts after the picture gets its silence in front, as in the film. */
const monoPcm = (rate: number) => [
  '-vn',
  '-af',
  `aresample=${rate}:async=1:first_pts=0`,
  '-ac',
  '1',
  '-f',
  's16le',
];

/** One byte for each group of samples: its loudest, where 255 is the loudest of all. */
function peaksOf(pcm: Buffer): Uint8Array {
  const group = PEAKS_RATE / PEAKS_PER_SEC;
  // A Buffer may begin partway into its ArrayBuffer, so the view needs the offset and length of
  // this one or it would read other bytes.
  const samples = new DataView(pcm.buffer, pcm.byteOffset, pcm.length);
  const count = Math.floor(pcm.length / 2);
  const peaks = new Uint16Array(Math.ceil(count / group)).map((_, at) => {
    let peak = 0;
    // The last group may hold fewer than 40 samples, and count keeps the read inside the data.
    for (let i = at * group; i < Math.min(count, (at + 1) * group); i++)
      peak = Math.max(peak, Math.abs(samples.getInt16(2 * i, true)));
    return peak;
  });
  // Starting from 1 keeps the division below from being by zero when the sound is silent or empty.
  // With a top of 8000, a peak of 2000 becomes 64.
  const top = peaks.reduce((most, peak) => Math.max(most, peak), 1);
  return Uint8Array.from(peaks, (peak) => Math.round((peak / top) * 255));
}

async function makePeaks(video: string, path: string): Promise<{ ok: boolean }> {
  const facts = await info(video);
  if (!facts) return NO;
  // A video without sound still counts as done: an empty file is written for it, with no decoding.
  if (!facts.audio) return { ok: saveFile(path, '') };
  return inWorkFolder(async (folder) => {
    const raw = join(folder, 'sound.raw');
    const decoded = await write([...input(video), ...monoPcm(PEAKS_RATE), '-t', String(PEAKS_MAX_SEC)], raw);
    return { ok: decoded.ok && saveFile(path, peaksOf(await readFile(raw))) };
  });
}

export function registerSound<Event>(registry: Registry<Event>, cache: VideoCache): void {
  serve(registry, videoBridge, {
    async videoPeaks(_event, video) {
      const peaks = await cache.cached(video, '.peaks', (path) => makePeaks(video, path));
      return peaks && { ok: true, perSec: PEAKS_PER_SEC, data: peaks.toString('base64') };
    },
    async videoScrubPcm(_event, video, second) {
      if (!okVideo(video) || !has()) return null;
      // These options stand before the input, so ffmpeg seeks in the file first and doesn't decode
      // all that comes earlier. A second of 12.7 becomes 12, and a negative one 0.
      const stretch = ['-ss', String(Math.max(0, Math.floor(num(second)))), '-t', String(SCRUB_SEC)];
      const { bytes } = await run('ffmpeg', [
        '-v',
        'error',
        ...stretch,
        ...input(video),
        ...monoPcm(SCRUB_RATE),
        'pipe:1',
      ]);
      // The data is mono with two bytes a sample, so 30 seconds are at most 1,920,000 bytes. When
      // the run gives no bytes, the answer is still ok, with an empty array.
      return {
        ok: true,
        rate: SCRUB_RATE,
        data: bytes?.subarray(0, 2 * SCRUB_RATE * SCRUB_SEC) ?? new Uint8Array(),
      };
    },
  });
}
