// Cuts speech into chunks while it is spoken: at pauses, since a cut inside a word loses that word.
import { joinSamples, rmsOf } from './samples.ts';

export const LIVE_BLOCK = 4096;
const LIVE_MIN_SEG_MS = 2000;
/** The engine's window is 30 seconds. */
const LIVE_MAX_SEG_MS = 25_000;
const LIVE_PAUSE_MS = 700;
const LIVE_FLOOR_RISE = 0.002;
const LIVE_SILENCE_X = 2.5;
const LIVE_SILENCE_MIN = 0.0015;
const LIVE_SILENCE_MAX = 0.02;
const LIVE_SPEECH_X = 4;
const LIVE_SPEECH_MIN = 0.003;
const LIVE_MIN_SPEECH_MS = 200;

/** `heard`: it holds more speech than a rustle or a click. */
export type OnSegment = (samples: Float32Array<ArrayBuffer>, rate: number, heard: boolean) => void;

const emptyChunk = () => ({ blocks: [] as Float32Array[], lengthMs: 0, quietMs: 0, speechMs: 0 });

/** A chunk costs the engine about the same whatever its length: while it is busy, speech gathers in one. */
export function createChunkCutter(rate: number, onSegment: OnSegment, engineBusy: () => boolean) {
  // This recording's own noise. It falls at once and rises slowly, so that long speech doesn't become it.
  let floor = Number.POSITIVE_INFINITY;
  let chunk = emptyChunk();

  function cut(): void {
    const { blocks, speechMs } = chunk;
    chunk = emptyChunk();
    if (blocks.length > 0) onSegment(joinSamples(blocks), rate, speechMs >= LIVE_MIN_SPEECH_MS);
  }

  function add(block: Float32Array): void {
    const level = rmsOf(block);
    const ms = (block.length / rate) * 1000;
    floor = level < floor ? level : floor + (level - floor) * LIVE_FLOOR_RISE;
    const isQuiet = level <= Math.min(LIVE_SILENCE_MAX, Math.max(floor * LIVE_SILENCE_X, LIVE_SILENCE_MIN));
    // A copy; the resampler would smear one broken sample over its neighbours.
    chunk.blocks.push(block.map((sample) => (Number.isFinite(sample) ? sample : 0)));
    chunk.lengthMs += ms;
    chunk.quietMs = isQuiet ? chunk.quietMs + ms : 0;
    if (level >= Math.max(floor * LIVE_SPEECH_X, LIVE_SPEECH_MIN)) chunk.speechMs += ms;
    const isPause = chunk.quietMs >= LIVE_PAUSE_MS && chunk.lengthMs >= LIVE_MIN_SEG_MS;
    if ((isPause && !engineBusy()) || chunk.lengthMs >= LIVE_MAX_SEG_MS) cut();
  }

  return { add, cut };
}
