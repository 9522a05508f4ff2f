import { expect, test } from 'vitest';
import { cutAiApply } from './agent-ops.ts';
import { cutUndo } from './history.ts';
import { caption, clip, filmOf, lane, sound } from './testing/film.ts';
import { cutJoin } from './transitions.ts';

const lanes = (film: ReturnType<typeof filmOf>) =>
  ['v', 't', 'v2', 'a1', 'a2', 'a3'].map((key) => lane(film, key));

const film = () =>
  filmOf({
    clips: ['A', 'B', 'C', 'D'].map((id) => clip(id, 10)),
    // B's title ends where C's begins.
    texts: [caption('a', 1, 3), caption('b', 10, 10), caption('c', 20, 3), caption('end', 40, 3)],
    over: [{ id: 'pic', name: 'cat.png', image: true, at: 22, to: 3 }],
    // One narration in two pieces, and a word for the last scene.
    voice: [sound('n', 2, 20), sound('m', 22, 7), sound('w', 36, 2)],
    music: [sound('s', 0, 30)],
    tracks: [{ items: [sound('l', 20, 10, { link: 'C' }), sound('r', 30, 10, { link: 'D' })] }],
  });
const BEFORE = [
  'A 0-10, B 10-20, C 20-30, D 30-40',
  'a 1-4, b 10-20, c 20-23, end 40-43',
  'pic 22-25',
  'n 2-22, m 22-29, w 36-38',
  's 0-30',
  'l 20-30, r 30-40',
];
const AFTER = [
  'A 0-10, B 9-19, C 18-28, D 27-37',
  'a 1-4, b 9-18, c 18-21, end 37-40',
  'pic 20-23',
  'n 2-22, m 22-29, w 33-35',
  's 0-30',
  'l 18-28, r 27-37',
];

test('titles, pictures and sounds stay with their scenes when transitions come and go', () => {
  const cut = film();
  cutJoin(cut, cut.cut.clips, { type: 'fade', dur: 1 });
  expect([lanes(cut), cut.hist.length]).toEqual([AFTER, 1]);
  cutJoin(cut, cut.cut.clips, { dur: 2 });
  cutJoin(cut, cut.cut.clips, { dur: 1 });
  cutJoin(cut, cut.cut.clips, { type: '' });
  expect(lanes(cut)).toEqual(BEFORE);
  for (let steps = 0; steps < 4; steps++) cutUndo(cut);
  expect(lanes(cut)).toEqual(BEFORE);
});

test('no sentence begins before the one ahead of it has ended', () => {
  const cut = film();
  cut.cut.voice = filmOf({ voice: [sound('n', 0, 29), sound('w', 32, 2)] }).cut.voice;
  cutJoin(cut, cut.cut.clips, { type: 'fade', dur: 2 });
  expect(lane(cut, 'a1')).toBe('n 0-29, w 29-31');
});

test('the sound that an agent laid on the voice lane stays in step with its scene, and a narration waits for its end', () => {
  const ownSound = { name: 'long.mp4', src: 'video' };
  const cut = filmOf({
    clips: ['A', 'B', 'C'].map((id, n) => clip(id, 10, { from: 10 * n, to: 10 * n + 10, vol: 0 })),
    voice: [
      sound('a', 0, 10, ownSound),
      sound('b', 10, 10, { ...ownSound, from: 10, to: 20 }),
      sound('n', 20, 5),
    ],
  });
  cutJoin(cut, cut.cut.clips, { type: 'fade', dur: 1 });
  expect([lane(cut), lane(cut, 'a1')]).toEqual(['A 0-10, B 9-19, C 18-28', 'a 0-10, b 9-19, n 19-24']);
  cutJoin(cut, cut.cut.clips, { type: '' });
  expect(lane(cut, 'a1')).toMatch(/^a 0-10, b 10-20, /);
});

test('an agent’s transitions take them along, too, but for locked captions and a film whose lanes are loose', () => {
  const ops = [1, 2, 3].map((clip) => ({ op: 'transition', clip, type: 'fade', dur: 1 }));
  const [free, loose, locked] = [film(), film(), film()];
  loose.link = false;
  locked.cut.lock = { t: true };
  for (const cut of [free, loose, locked]) cutAiApply(cut, ops);
  expect(lanes(free)).toEqual(AFTER);
  // Only the scenes themselves move in a film whose switch for that is off.
  expect([lanes(loose), lanes(locked)]).toEqual([
    BEFORE.with(0, AFTER[0] ?? ''),
    AFTER.with(1, BEFORE[1] ?? ''),
  ]);
});
