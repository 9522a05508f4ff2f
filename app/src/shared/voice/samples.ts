/** Both engines hear mono at this rate. */
export const SAMPLE_RATE = 16_000;

/** The root mean square. A broken sample counts as silence. */
export function rmsOf(samples: Float32Array): number {
  let sum = 0;
  for (let at = 0; at < samples.length; at += 1) {
    const sample = samples[at] as number;
    if (Number.isFinite(sample)) sum += sample * sample;
  }
  return Math.sqrt(sum / (samples.length || 1));
}

export function joinSamples(list: readonly Float32Array[]): Float32Array<ArrayBuffer> {
  const joined = new Float32Array(list.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const samples of list) {
    joined.set(samples, at);
    at += samples.length;
  }
  return joined;
}

const LOUD_PEAK = 0.9;
const GAIN_MAX = 8;

/** For a second try at what was too quiet to be heard. */
export function louder(samples: Float32Array): Float32Array {
  const peak = samples.reduce((most, sample) => Math.max(most, Math.abs(sample) || 0), 0);
  const factor = peak > 0 ? Math.min(GAIN_MAX, LOUD_PEAK / peak) : 1;
  return factor > 1 ? samples.map((sample) => sample * factor) : samples;
}

/** Signed 16-bit samples, as both engines read them. What is no number becomes 0. */
export function toPcm16(samples: Float32Array): Int16Array {
  const pcm = new Int16Array(samples.length);
  for (let at = 0; at < pcm.length; at += 1)
    pcm[at] = Math.max(-1, Math.min(1, samples[at] as number)) * 32_767;
  return pcm;
}
