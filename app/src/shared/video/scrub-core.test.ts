import { expect, test } from 'vitest';
import { SCRUB_CHUNK, SCRUB_DSP, scrubCore } from './scrub-core.ts';

const R = 48_000;

/** A film whose every sample is its own second. */
function player() {
  const core = scrubCore(R);
  core.msg({ chunk: 0, data: Float32Array.from({ length: SCRUB_CHUNK }, (_, i) => i / SCRUB_DSP.rate) });
  /** Moves the line, and listens for a while. */
  return (target: number | null, seconds = 0.5): number[] => {
    const out = new Float32Array(seconds * R);
    core.msg({ target });
    core.fill(out);
    return [...out];
  };
}

const lengthOf = (sound: number[]) => sound.filter((value) => value > 0).length / R;

test('a hand at playing speed gives the film’s sound unchanged, and its stop gives silence', () => {
  const move = player();
  const sound = Array.from({ length: 50 }, (_, n) => move(1 + n / 50, 0.02)).flat();
  // It trails the hand by one hop.
  for (let i = 0.2 * R; i < sound.length; i += 97) expect(sound[i]).toBeCloseTo(0.975 + i / R, 3);
  const rest = move(1.98);
  expect(lengthOf(rest)).toBeLessThan(0.08);
  expect(Math.max(...rest)).toBeLessThan(2.04);
});

test.each([
  ['less than a frame forward', 1.04, 0, 0],
  ['a stretch forward', 1.25, 1.28, 0.25],
  ['a jump forward', 1.6, 1.65, 0.07],
  ['a step back', 0.9, 0.95, 0.07],
])('from rest, %s', (_, target, reaches, lasts) => {
  const move = player();
  expect(lengthOf(move(1))).toBeCloseTo(0.07, 2);
  const sound = move(target);
  expect(Math.max(...sound)).toBeCloseTo(reaches, 1);
  expect(lengthOf(sound)).toBeCloseTo(lasts, 2);
});

test('without a line it is silent, and the next line sounds at once, also at the same place', () => {
  const move = player();
  move(1);
  expect(lengthOf(move(null))).toBe(0);
  expect(lengthOf(move(1))).toBeGreaterThan(0.05);
});
