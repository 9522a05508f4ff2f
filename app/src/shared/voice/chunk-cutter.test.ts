/*
 * Feeds a cutter blocks of constant level and records each chunk as its length in blocks, with
 * "heard" when it held enough speech. At 48 kHz a block lasts about 85 ms, so the limits come to 9
 * blocks for a pause, 24 for the shortest chunk that a pause can cut, 293 for the longest and 3
 * for speech.
 */
import { expect, test } from 'vitest';
import { createChunkCutter, LIVE_BLOCK } from './chunk-cutter.ts';

/**
 * ROOM lies below LIVE_SILENCE_MIN, so it is quiet whatever the noise floor.
 */
const [ROOM, SPEECH] = [0.001, 0.1];
type Run = [blocks: number, level: number, engine?: 'busy'];

test.each<[string, Run[], string[]]>([
  [
    'a short dictation is one chunk',
    [
      [2, ROOM],
      [5, SPEECH],
      [12, ROOM],
    ],
    ['19 heard'],
  ],
  [
    'a pause cuts, and belongs to its chunk',
    [
      [2, ROOM],
      [20, SPEECH],
      [11, ROOM],
    ],
    ['31 heard', '2'],
  ],
  [
    'no pause cuts while the engine works',
    [
      [2, ROOM],
      [20, SPEECH],
      [30, ROOM, 'busy'],
      [2, ROOM],
    ],
    ['53 heard', '1'],
  ],
  [
    '25 seconds cut even then',
    [
      [1, ROOM],
      [292, SPEECH, 'busy'],
      [1, ROOM],
      [7, SPEECH],
    ],
    ['293 heard', '8 heard'],
  ],
  [
    'a click is no speech',
    [
      [5, ROOM],
      [2, SPEECH],
      [3, ROOM],
    ],
    ['10'],
  ],
  [
    'quiet speech counts in a quiet room',
    [
      [2, 0.0002],
      [5, 0.004],
    ],
    ['7 heard'],
  ],
  ['the noise of a loud room does not', [[30, 0.01]], ['24', '6']],
  [
    'broken samples spoil nothing after them',
    [
      [2, Number.NaN],
      [20, SPEECH],
      [9, ROOM],
    ],
    ['31 heard'],
  ],
])('%s', (_name, runs, chunks) => {
  const cuts: string[] = [];
  let isBusy = false;
  // Broken samples must arrive as zeros: left as NaN, they would be missing from this count.
  const cutter = createChunkCutter(
    48_000,
    (samples, _rate, heard) =>
      cuts.push(`${samples.filter(Number.isFinite).length / LIVE_BLOCK}${heard ? ' heard' : ''}`),
    () => isBusy,
  );
  for (const [blocks, level, engine] of runs) {
    isBusy = engine === 'busy';
    for (let block = 0; block < blocks; block += 1) cutter.add(new Float32Array(LIVE_BLOCK).fill(level));
  }
  // Hands over what is left; right after a cut nothing is, and no chunk is added.
  cutter.cut();
  expect(cuts).toEqual(chunks);
});
