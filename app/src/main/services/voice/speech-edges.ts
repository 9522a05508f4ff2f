// Where a recording holds speech. Both rules read one map of it, so they can't disagree.
import { rmsOf, SAMPLE_RATE } from '../../../shared/voice/samples.ts';

const TRIM_FRAME_MS = 20;
const TRIM_NOISE_FLOOR = 0.002;
/** Low: a word's quiet end must outlast a knock on the desk. */
const TRIM_SPEECH_RATIO = 0.04;
const TRIM_TAIL_MARGIN_MS = 600;
const EDGE_WINDOW_MS = 700;
/** More than the 200 ms of silence that the window puts around every chunk. */
const EDGE_SILENCE_MS = 500;

const FRAME = (SAMPLE_RATE * TRIM_FRAME_MS) / 1000;

export type Samples = Float32Array | Float64Array | readonly number[];

export interface SpeechEdges {
  readonly leadSilenceMs: number;
  readonly tailSilenceMs: number;
  readonly leadSilent: boolean;
  readonly tailSilent: boolean;
  readonly anySpeech: boolean;
}

export const asFloats = (samples: Samples | undefined): Float32Array =>
  samples instanceof Float32Array ? samples : Float32Array.from(samples ?? []);

/** For each frame, whether it is speech. */
function scanSpeechFrames(samples: Float32Array): boolean[] {
  const levels = Array.from({ length: Math.ceil(samples.length / FRAME) }, (_, at) =>
    rmsOf(samples.subarray(at * FRAME, (at + 1) * FRAME)),
  );
  const peak = levels.reduce((most, level) => Math.max(most, level), 0);
  const threshold = Math.max(TRIM_NOISE_FLOOR, peak * TRIM_SPEECH_RATIO);
  return levels.map((level) => level >= threshold);
}

/** On a silent tail the engine invents words. Pauses before and between words stay. */
export function trimTrailingSilence(input: Samples): Float32Array {
  const samples = asFloats(input);
  const last = scanSpeechFrames(samples).lastIndexOf(true);
  const cut = (last + 1) * FRAME + (SAMPLE_RATE * TRIM_TAIL_MARGIN_MS) / 1000;
  return last < 0 || cut >= samples.length ? samples : samples.slice(0, cut);
}

/** Every silent frame near an edge counts, so that one click doesn't hide the silence around it. */
export function measureSpeechEdges(input: Samples): SpeechEdges {
  const frames = scanSpeechFrames(asFloats(input));
  const width = EDGE_WINDOW_MS / TRIM_FRAME_MS;
  const silenceMs = (edge: boolean[]) => TRIM_FRAME_MS * edge.filter((isSpeech) => !isSpeech).length;
  const leadSilenceMs = silenceMs(frames.slice(0, width));
  const tailSilenceMs = silenceMs(frames.slice(-width));
  return {
    leadSilenceMs,
    tailSilenceMs,
    leadSilent: leadSilenceMs >= EDGE_SILENCE_MS,
    tailSilent: tailSilenceMs >= EDGE_SILENCE_MS,
    anySpeech: frames.includes(true),
  };
}
