// Plays what the playhead has passed since the sound last stopped: at normal speed, in order, without repeats.
// A jump sounds a short piece from the new place. It runs on the sound's own thread and allocates nothing there.

export const SCRUB_DSP = {
  /** Samples a second of the film's mixed sound. All others are seconds. */
  rate: 32_000,
  chunk: 4,
  /** A grain: two hops. */
  win: 0.05,
  /** What a jump sounds. */
  piece: 0.05,
  /** The smallest move that starts the sound. */
  step: 1 / 30,
  /** How far the sound may run past the line. */
  lead: 0.03,
  /** A larger gap is a jump. */
  far: 0.3,
  rampIn: 0.006,
  rampOut: 0.02,
} as const;
export const SCRUB_CHUNK = SCRUB_DSP.rate * SCRUB_DSP.chunk;
export const SCRUB_PROCESSOR = 'vnt-scrub';

export interface ScrubMessage {
  readonly clear?: true;
  readonly drop?: readonly number[];
  readonly chunk?: number;
  readonly data?: Float32Array;
  /** The playhead in seconds; null lets the sound die. */
  readonly target?: number | null;
}

interface ScrubCore {
  msg(message: ScrubMessage): void;
  fill(out: Float32Array): void;
}

/** `R` is the sample rate of the output. */
export function scrubCore(R: number): ScrubCore {
  const { rate, win, piece, step, lead, far, rampIn, rampOut } = SCRUB_DSP;
  const H = Math.round((win * R) / 2);
  const ratio = rate / R;
  // Two such windows that overlap by half add up to 1.
  const hann = Float32Array.from({ length: 2 * H }, (_, i) => 0.5 - 0.5 * Math.cos((Math.PI * i) / H));
  const chunks = new Map<number, Float32Array>();
  let target: number | null = null;
  let gain = 0;
  /** Output samples still to sound, and since the current grain began. */
  let left = 0;
  let age = H;
  /** Film samples, -1 for none: where the sound is, and where the two grains began. */
  let [pos, current, old] = [-1, -1, -1];

  const sample = (i: number) => chunks.get(Math.floor(i / SCRUB_CHUNK))?.[i % SCRUB_CHUNK] ?? 0;

  function grain(start: number, at: number): number {
    if (start < 0) return 0;
    const place = start + at * ratio;
    const i = Math.floor(place);
    return (hann[at] ?? 0) * (sample(i) + (sample(i + 1) - sample(i)) * (place - i));
  }

  function plan(): void {
    if (target === null) {
      left = 0;
      return;
    }
    const gap = pos < 0 ? Infinity : (target + lead) * rate - pos;
    if (gap > far * rate || gap < -step * rate) {
      pos = target * rate;
      left = Math.round(piece * R);
    } else if (left > 0 ? gap > 0 : gap >= step * rate) left = Math.max(left, Math.round(gap / ratio));
  }

  function next(): number {
    if (age >= H) {
      plan();
      old = current;
      current = left > 0 ? pos : -1;
      age = 0;
    }
    gain = left > 0 ? Math.min(1, gain + 1 / (rampIn * R)) : Math.max(0, gain - 1 / (rampOut * R));
    const sum = gain > 0 ? grain(current, age) + grain(old, age + H) : 0;
    age++;
    if (left > 0) {
      left--;
      pos += ratio;
    }
    return sum * gain;
  }

  return {
    msg(message) {
      if (message.clear) chunks.clear();
      for (const index of message.drop ?? []) chunks.delete(index);
      if (message.chunk !== undefined && message.data) chunks.set(message.chunk, message.data);
      if (message.target === undefined) return;
      // The first sound comes from right under the line.
      if (target === null) [pos, left] = [-1, 0];
      target = message.target;
    },
    fill(out) {
      if (target === null && gain === 0) out.fill(0);
      else for (let i = 0; i < out.length; i++) out[i] = next();
    },
  };
}
