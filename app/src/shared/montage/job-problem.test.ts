/*
 * Checks whether a waiting job still means the same after the film was edited, and which captions
 * a job would newly lay over others. Both tables build a small film and read its snapshot as plain
 * JSON. The first applies an edit between two snapshots and compares them for the job. The second
 * edits nothing itself, as captionsLaidOver tries the operations on a film of its own.
 */
import { expect, test } from 'vitest';
import { cutAiApply } from './agent-ops.ts';
import { captionsLaidOver, isMeantAlike } from './job-problem.ts';
import { cutAiSnapshot } from './snapshot.ts';
import { caption, clip, filmOf, sound } from './testing/film.ts';

const newCaption = { op: 'text', text: 'New' };
/**
 * Names a track by its number, so the job holds only while the list of own tracks is unchanged.
 */
const onTrack = { op: 'audio', track: 'a3', name: 'song.wav', at: 1 };
const quieter = { op: 'set', clip: 'A', vol: 50 };
/**
 * Found by the id "m1" in a lane without a number, so a removed own track doesn't touch it.
 */
const song = { op: 'audio', track: 'music', id: 'm1', vol: 50 };

// A lasts from 0 to 6 and B from 6 to 11. A split at 8 changes B itself, yet both halves still
// count as one picture, so a job that only shifts B stays valid. With A removed, second 5 shows B
// instead.
test.each([
  ['a new caption', newCaption, quieter, true],
  ['a new caption, which a shift would leave behind', newCaption, { op: 'trim', clip: 'A', to: 3 }, false],
  ['a new caption, and a longer clip', newCaption, { op: 'set', clip: 'A', fx: { hold: 2 } }, false],
  [
    'a new caption, and a clip comes behind the last',
    newCaption,
    { op: 'add', name: 'long.mp4', to: 3 },
    true,
  ],
  [
    'a new caption, and a clip comes before others',
    newCaption,
    { op: 'add', name: 'long.mp4', at: 0 },
    false,
  ],
  ['a new caption, and a clip is split', newCaption, { op: 'split', at: 2 }, true],
  ['a new caption, which moves along', newCaption, { op: 'transition', clip: 'A', type: 'fade' }, true],
  [
    'a track less, so that another has its number',
    { op: 'track', track: 'a3', remove: true },
    onTrack,
    false,
  ],
  ['a track less, and another lane is meant', { op: 'track', track: 'a3', remove: true }, song, true],
  ['a locked lane', { op: 'track', track: 't', lock: true }, { op: 'text', id: 't1', text: 'Other' }, false],
  [
    'a cut elsewhere',
    { op: 'split', at: 8 },
    [quieter, song, { op: 'text', id: 't1', at: 5 }, { op: 'text', text: 'New', at: 7 }],
    true,
  ],
  ['a cut in the clip that is meant', { op: 'split', at: 8 }, { op: 'set', clip: 'B', vol: 50 }, false],
  ['a cut, and what comes later moves', { op: 'split', at: 8 }, { op: 'trim', clip: 'A', to: 3 }, true],
  ['a scene less, and another piece is meant', { op: 'remove', clip: 'A', ripple: true }, song, true],
  [
    'a scene less, so that the seconds show others',
    { op: 'remove', clip: 'A', ripple: true },
    { op: 'text', text: 'New', at: 5 },
    false,
  ],
  ['the scene after it longer', { op: 'trim', clip: 'B', to: 9 }, { op: 'text', text: 'New', at: 2 }, true],
  ['another place for a caption', { op: 'text', id: 't1', at: 8 }, { op: 'text', id: 't1', at: 5 }, false],
  ["a clip's sound on its own track", { op: 'unlink', clip: 'A' }, quieter, false],
])(
  'after the person made %s, a waiting job is done only where it means the same',
  (_name, edit, job, isAlike) => {
    // The empty second track matters: it becomes "a3" once the first is removed.
    const film = filmOf({
      clips: [clip('A', 6), clip('B', 5)],
      texts: [caption('t1', 7, 2)],
      music: [sound('m1', 0, 9)],
      tracks: [{ items: [sound('x1', 3, 2)] }, { items: [] }],
    });
    // The round trip through JSON detaches the snapshot, so the edit below can't reach into
    // `read`.
    const snapshot = () => JSON.parse(JSON.stringify(cutAiSnapshot(film)));
    const read = snapshot();
    expect(cutAiApply(film, [edit]).failures).toBe(0);
    // Without a new version the case would prove nothing, as the edit would have left the film as
    // it was.
    expect(snapshot().version).not.toBe(read.version);
    expect(isMeantAlike({ ops: [job].flat() }, read, snapshot())).toBe(isAlike);
  },
);

test.each([
  ['longer', { op: 'text', id: 't1', dur: 4 }, ['"Caf\u00e9\\nfive years" and "Helen"']],
  [
    'longer, and higher by a line',
    { op: 'text', id: 't1', dur: 4, y: 0.74 },
    ['"Caf\u00e9\\nfive years" and "Helen"'],
  ],
  ['longer, and at the top', { op: 'text', id: 't1', dur: 4, y: 0.1 }, []],
  ['yellow', { op: 'text', id: 't1', color: '#ffff00' }, []],
])('an agent hears which captions it lays one on the other: a title made %s', (_name, op, pairs) => {
  // The first caption ends at 3.2, just before the second begins at 3.25. With a "dur" of 4 it
  // ends at 4.2, and they share 0.95 seconds.
  const texts = [
    { ...caption('t1', 0.2, 3), text: 'Caf\u00e9\nfive years' },
    { ...caption('t2', 3.25, 3), text: 'Helen' },
  ];
  const film = filmOf({ clips: [clip('A', 9)], texts });
  expect(captionsLaidOver([op], JSON.parse(JSON.stringify(cutAiSnapshot(film))))).toEqual(pairs);
});
