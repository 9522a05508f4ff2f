// The sound of the studio's files for the scrub: a sound file is decoded whole, a video's read in pieces.
import type { PcmReader, Sampler } from '../../../shared/montage/scrub-mix.ts';
import { SCRUB_DSP } from '../../../shared/video/scrub-core.ts';
import { sundrel } from '../../base/sundrel.ts';
import { progBytes } from '../../media-kit/sound-wav.ts';

/**
 * Turns a media file into a sampler, a function that gives the sound's value at a second.
 * `scrubPcm` chooses the way: for a video, `videoSampler` loads the pieces of 30 seconds that
 * cover the asked span; any other sound goes through `decode` in one go. Both ways lead through
 * `kept`, which stores the promise and not the result, so that two requests at the same time share
 * one read.
 */
const { rate } = SCRUB_DSP;
const SCRUB_SRC_SEC = 30;
const PIECES_AT_ONCE = 9;
const KEEP = { pcm: 48, dec: 6 };

type Cache<Samples> = Map<string, Promise<Samples | undefined>>;
const pieces: Cache<Int16Array> = new Map();
const decoded: Cache<Float32Array> = new Map();

/** Reads once, and forgets the earliest beyond `max`. What can't be read is silence. */
function kept<Samples>(
  cache: Cache<Samples>,
  max: number,
  key: string,
  read: () => Promise<Samples | undefined>,
) {
  const samples = cache.get(key) ?? read().catch(() => undefined);
  cache.set(key, samples);
  // A Map runs in the order of insertion, and setting a known key again leaves its place. So the
  // entry that was read first goes first, however lately it was used.
  for (const old of cache.keys()) if (cache.size > max) cache.delete(old);
  return samples;
}

/** A video was saved anew. */
export function scrubForget(path: string): void {
  // The bar closes the path, so that forgetting `/v/a` leaves the pieces of `/v/ab` alone.
  for (const key of pieces.keys()) if (key.startsWith(`${path}|`)) pieces.delete(key);
}

async function decode(path: string): Promise<Float32Array | undefined> {
  const answer = await sundrel().soundAudio(path);
  if (!answer.ok) return undefined;
  // `decodeAudioData` resamples to the rate of its context. This one is there for its rate and
  // renders nothing.
  const sound = await new OfflineAudioContext(1, 1, rate).decodeAudioData(
    progBytes(answer.dataBase64).buffer,
  );
  const left = sound.getChannelData(0);
  const right = sound.numberOfChannels > 1 && sound.getChannelData(1);
  return right ? left.map((value, i) => (value + (right[i] ?? 0)) / 2) : left;
}

async function readPiece(path: string, k: number): Promise<Int16Array | undefined> {
  const bytes = (await sundrel().videoScrubPcm(path, k * SCRUB_SRC_SEC))?.data;
  // The copy has a buffer of its own that starts at 0, as 16-bit samples need an even offset. An
  // odd last byte is dropped: 7 bytes give 3 samples.
  return bytes && new Int16Array(bytes.slice().buffer, 0, Math.floor(bytes.length / 2));
}

/**
 * Draws a straight line between neighbouring samples. At a rate of 100, second 0.125 is position
 * 12.5, so values of 0.2 and 0.4 at 12 and 13 give 0.3. Outside the samples it gives 0, and the
 * last sample is held.
 */
function between(samples: ArrayLike<number> | undefined, second: number): number {
  const i = Math.floor(second * rate);
  const value = samples?.[i] ?? 0;
  return value + ((samples?.[i + 1] ?? value) - value) * (second * rate - i);
}

async function videoSampler(path: string, lo: number, hi: number): Promise<Sampler> {
  const pieceOf = (second: number) => Math.floor(second / SCRUB_SRC_SEC);
  const first = pieceOf(lo);
  const read = await Promise.all(
    Array.from({ length: Math.min(PIECES_AT_ONCE, pieceOf(hi) - first + 1) }, (_, i) =>
      kept(pieces, KEEP.pcm, `${path}|${first + i}`, () => readPiece(path, first + i)),
    ),
  );
  // For `lo` = 40 the first piece is 1. Second 65 then lies in piece 2, which is `read[1]`, 5
  // seconds in. The division brings 16-bit values into -1 to 1.
  return (second) => between(read[pieceOf(second) - first], second % SCRUB_SRC_SEC) / 32_768;
}

export const scrubPcm: PcmReader = async ({ path, kind }, lo, hi) => {
  if (kind === 'video') return videoSampler(path, lo, hi);
  const samples = await kept(decoded, KEEP.dec, path, () => decode(path));
  return samples && ((second) => between(samples, second));
};
