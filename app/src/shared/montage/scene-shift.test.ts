/*
 * Checks that titles, pictures, sounds and markers keep to their scenes when an edit moves, trims,
 * inserts or removes clips, and that music mostly plays on underneath. Tests build a small film,
 * run one or more edits, and compare whole lanes as text such as `b 5-7`, an id with its start and
 * end in film seconds. Some edits are run inside `cutStep`, which gives one undo step and carries
 * the rest along; others are called directly and must do the carrying themselves. Edits change the
 * film in place, so the order of edit, reading and undo matters.
 */
import { expect, test } from 'vitest';
import { cutTrimToHead, vtlPlace } from './drag.ts';
import { cutRemove } from './edits.ts';
import { cutCloseGap, cutExtract, cutInsertClip } from './extract.ts';
import { cutStep, cutText, cutUndo } from './history.ts';
import { cutPut } from './put.ts';
import type { CutState } from './record.ts';
import { caption, clip, clipOf, filmOf, lane, sound } from './testing/film.ts';

/**
 * The scenes start at 0, 5 and 10 and end at 15. `end` therefore lies after the last scene and
 * follows the film's total length as well as scene C. It is a function because edits change the
 * film they get.
 */
const film = () =>
  filmOf({
    clips: [clip('A', 5), clip('B', 5), clip('C', 5)],
    texts: [caption('a', 1, 2), caption('b', 5, 2), caption('c', 11, 2), caption('end', 16, 2)],
  });
const BEFORE = 'a 1-3, b 5-7, c 11-13, end 16-18';
/**
 * Put in the film, it takes three seconds: `a` goes from 1 to 4 when the photo comes in front.
 */
const PHOTO = { kind: 'image', name: 'cat.png' };

// A title moves only as far as both the start and the end of its scene do. With A at double speed,
// A still starts at 0 but ends at 2.5, so `a` stays at 1, while B moves as a whole and takes `b`
// from 5 to 2.5. A later beginning with an equal gap leaves B's end in place, so nothing moves.
test.each<[string, (film: CutState) => unknown, string]>([
  ['a photo in front', (film) => cutPut(film, PHOTO, 'v', 0), 'a 4-6, b 8-10, c 14-16, end 19-21'],
  ['a later beginning', (film) => Object.assign(clipOf(film, 'B'), { from: 1, gap: 1 }), BEFORE],
  ['a much later beginning', (film) => Object.assign(clipOf(film, 'B'), { from: 4, gap: 4 }), BEFORE],
  ['a photo at the end', (film) => cutPut(film, PHOTO, 'v-end'), BEFORE],
  [
    'a longer scene',
    (film) => Object.assign(clipOf(film, 'A'), { to: 7 }),
    'a 1-3, b 7-9, c 13-15, end 18-20',
  ],
  [
    'a faster scene',
    (film) => Object.assign(clipOf(film, 'A'), { speed: 2 }),
    'a 1-3, b 2.5-4.5, c 8.5-10.5, end 13.5-15.5',
  ],
  [
    'the last scene in front',
    (film) => vtlPlace(film, clipOf(film, 'C'), 0, 10),
    'a 6-8, b 10-12, c 1-3, end 16-18',
  ],
  ['a scene taken out', (film) => cutRemove(film, { track: 'v', id: 'A' }, true), 'b 0-2, c 6-8, end 11-13'],
])('titles stay with their scenes: %s', (_, edit, after) => {
  const cut = film();
  const before = cutText(cut);
  cutStep(cut, () => void edit(cut));
  // The history must hold just the record from before the edit. A second entry would mean that the
  // titles moved in an undo step of their own.
  expect([lane(cut, 't'), cut.hist]).toEqual([after, [before]]);
  cutUndo(cut);
  expect(lane(cut, 't')).toBe(BEFORE);
});

test.each<[string, (film: CutState) => unknown, string]>([
  [
    'gets longer at its start',
    (film) => Object.assign(clipOf(film, 'B'), { from: 4 }),
    'a 0-9, b 9-19, c 19-29',
  ],
  ['comes to the front', (film) => vtlPlace(film, clipOf(film, 'C'), 0, 18), 'a 9-18, b 18-27, c 0-9'],
])('the year of a scene that %s ends where the next one begins', (_, edit, after) => {
  // Each clip plays source seconds 5 to 15, and each fade overlaps the next clip by one second, so
  // the scenes start at 0, 9 and 18. The captions touch, which makes each one's end depend on the
  // next one's start. When C comes to the front, its caption shrinks from 10 to 9 seconds, as A's
  // now begins at 9.
  const clips = ['A', 'B', 'C'].map((id) => clip(id, 15, { from: 5, tr: { type: 'fade', dur: 1 } }));
  const film = filmOf({ clips, texts: [caption('a', 0, 9), caption('b', 9, 9), caption('c', 18, 10)] });
  cutStep(film, () => void edit(film));
  expect(lane(film, 't')).toBe(after);
});

test('captions that follow no clip stay at their second', () => {
  // Two separate reasons to stay: the first pass unlinks the film, the second leaves it linked and
  // locks the title lane instead.
  for (const change of [{ link: false }, {}]) {
    const cut = Object.assign(film(), change);
    if (cut.link) cut.cut.lock = { t: true };
    // A grows by two seconds, which would take `b` from 5 to 7 if the titles followed.
    cutStep(cut, () => Object.assign(clipOf(cut, 'A'), { to: 7 }));
    expect(lane(cut, 't')).toBe(BEFORE);
  }
});

const FILM = {
  clips: [clip('A', 5), clip('B', 5), clip('C', 5)],
  over: [{ id: 'pic', name: 'cat.png', image: true, at: 6, to: 2 }],
  // A sentence for each scene.
  voice: [sound('a', 1, 3), sound('b', 5, 4), sound('c', 11, 3)],
  music: [sound('s', 0, 12), sound('t', 12, 20)],
  tracks: [{ items: [sound('x', 12, 1), sound('own', 11, 4, { link: 'C' })] }],
  marks: [{ id: 'm', at: 10 }],
};
/**
 * Gives pictures, voice, music, the first own track and then the marker seconds, parted by
 * semicolons.
 */
const lanesOf = (film: CutState) =>
  [...['v2', 'a1', 'a2', 'a3'].map((key) => lane(film, key)), film.cut.marks.map(({ at }) => at).join()].join(
    '; ',
  );

// With B cut to two seconds, C moves from 10 to 7. Its sentence would go from 11 to 8, but B's
// sentence runs until 9, so it waits and lands on 9-12. The linked `own` isn't held up and goes to
// 8.
test.each<[string, (film: CutState) => unknown, string]>([
  [
    'a photo in front',
    (film) => cutPut(film, PHOTO, 'v', 0),
    'pic 9-11; a 4-7, b 8-12, c 14-17; s 0-12, t 12-32; x 15-16, own 14-18; 13',
  ],
  [
    'a shorter scene, whose sentence still ends',
    (film) => Object.assign(clipOf(film, 'B'), { to: 2 }),
    'pic 6-8; a 1-4, b 5-9, c 9-12; s 0-12, t 12-32; x 9-10, own 8-12; 7',
  ],
  [
    'the last scene in front',
    (film) => vtlPlace(film, clipOf(film, 'C'), 0, 10),
    'pic 11-13; a 6-9, b 10-14, c 1-4; s 0-12, t 12-32; x 2-3, own 1-5; 0',
  ],
])('so do sounds, pictures and markers, while music goes on from the beginning: %s', (_, edit, after) => {
  const film = filmOf(FILM);
  const before = lanesOf(film);
  cutStep(film, () => void edit(film));
  expect([lanesOf(film), film.hist.length]).toEqual([after, 1]);
  cutUndo(film);
  expect(lanesOf(film)).toBe(before);
});

test('what lay over a scene that was taken out makes room for what moves up, and stays where nothing does', () => {
  const film = filmOf({ ...FILM, texts: [caption('t', 1, 2), caption('u', 14, 1)] });
  // C moves up by five seconds. Sentence `a` disappears because `b` now lies at 0-4 over it, while
  // title `t` stays, since no title has moved to 1-3.
  cutRemove(film, { track: 'v', id: 'A' }, true);
  expect([lane(film, 't'), lanesOf(film)]).toEqual([
    't 1-3, u 9-10',
    'pic 1-3; b 0-4, c 6-9; s 0-12, t 12-32; x 7-8, own 6-10; 5',
  ]);
});

test('the title of a scene that was taken out gives way also when the one before it goes, and the gap with it', () => {
  const film = filmOf({
    clips: [clip('A', 5), clip('B', 5), clip('C', 5), clip('D', 5)],
    texts: [caption('b', 6, 2), caption('c', 11, 2), caption('d', 16, 2)],
  });
  // This leaves black where B was, with `b` still at 6-8. Removing A then closes both its own time
  // and that gap, so C goes from 10 to 0 and `d` from 16 to 6, where it takes the place of `b`.
  cutRemove(film, { track: 'v', id: 'B' });
  cutRemove(film, { track: 'v', id: 'A' }, true);
  expect(lane(film, 't')).toBe('c 1-3, d 6-8');
});

test('the film keeps its own title, one elsewhere in the picture, and its music that was split along a scene', () => {
  const film = filmOf({
    clips: FILM.clips,
    texts: [caption('t', 0, 3), { ...caption('top', 1, 2), y: 0.1 }, caption('b', 5, 3), caption('c', 10, 3)],
    music: [sound('m', 0, 5), sound('n', 5, 10, { from: 5, vol: 20 }), sound('o', 10, 30, { from: 10 })],
  });
  // `c` moves to 5-8 and replaces `b`. The quiet piece `n` goes with its scene, and the music
  // becomes one piece again.
  cutRemove(film, { track: 'v', id: 'B' }, true);
  expect([lane(film, 't'), lane(film, 'a2')]).toEqual(['t 0-3, top 1-3, c 5-8', 'm 0-30']);
  // C now begins the film, and `c` would land on 0-3, over the film's own title. It is put behind
  // that title instead, at 3-6. `top` has another height in the picture, so it gets in nobody's
  // way.
  cutRemove(film, { track: 'v', id: 'A' }, true);
  expect(lane(film, 't')).toBe('t 0-3, top 1-3, c 3-6');
});

test.each<[string, number, (film: CutState) => unknown, string]>([
  ['a photo in front', 9, (film) => cutPut(film, PHOTO, 'v', 0), '0-9 60, 9-12 20, 12-30 60'],
  [
    'a shorter scene ahead',
    9,
    (film) => Object.assign(clipOf(film, 'A'), { to: 3 }),
    '0-4 60, 4-7 20, 7-30 60',
  ],
  ['a shorter scene', 9, (film) => Object.assign(clipOf(film, 'B'), { to: 2 }), '0-6 60, 6-7 20, 7-30 60'],
  ['a longer scene', 10, (film) => Object.assign(clipOf(film, 'B'), { to: 8 }), '0-6 60, 6-13 20, 13-30 60'],
  ['the scene in front', 9, (film) => vtlPlace(film, clipOf(film, 'B'), 0, 5), '0-1 60, 1-4 20, 4-30 60'],
  ['the scene taken out', 9, (film) => cutRemove(film, { track: 'v', id: 'B' }, true), '0-30 60'],
  [
    'one of two in front',
    15,
    (film) => vtlPlace(film, clipOf(film, 'C'), 0, 10),
    '0-5 20, 5-11 60, 11-30 20',
  ],
  ['a photo in front of long talk', 28, (film) => cutPut(film, PHOTO, 'v', 0), '0-9 60, 9-30 20'],
])(
  'music that is quieter under a scene plays on, and is so where the scene goes: %s',
  (_, until, edit, after) => {
    // One song in three pieces, each starting at the film second that equals its source second.
    // The last has an open end.
    const music = [
      sound('m', 0, 6, { vol: 60 }),
      sound('n', 6, until, { from: 6, vol: 20 }),
      sound('o', until, 0, { from: until, vol: 60 }),
    ];
    const film = filmOf({ clips: FILM.clips, music });
    cutStep(film, () => void edit(film));
    const heard = film.cut.music.map((x) => [x.at - x.from, `${x.at}-${x.to || 30} ${x.vol}`] as const);
    // Start and source position must stay equal in every piece, or the song would jump or repeat
    // at a seam. This also lets the text above use `to` as a film second, with 30 for an open end.
    expect(heard.map(([late]) => late)).toEqual(heard.map(() => 0));
    expect(heard.map(([, words]) => words).join(', ')).toBe(after);
  },
);

// The new photo takes three seconds, and the cases fix which neighbouring loudness it gets. In
// front of talk at 20 it gets 60, so the talk's quiet part moves to 3-8 and isn't stretched to
// 0-8. Before a finale at 100 it keeps the 50.
test.each([
  ['in front, not as loud as its finale', 50, 10, 100, 0, '0-13 50, 13-30 100'],
  ['behind the finale as loud as that', 50, 10, 100, 15, '0-10 50, 10-30 100'],
  ['in front of talk, not as quiet', 20, 5, 60, 0, '0-3 60, 3-8 20, 8-30 60'],
  ['between talk and the rest, not as quiet', 20, 5, 60, 5, '0-5 20, 5-30 60'],
])('a song under a new photo is %s', (_, vol, from, then, at, after) => {
  const music = [sound('m', 0, from, { vol }), sound('n', from, 0, { from, vol: then })];
  const film = filmOf({ clips: FILM.clips, music });
  cutPut(film, PHOTO, 'v', at);
  expect(film.cut.music.map((x) => `${x.at}-${x.to || 30} ${x.vol}`).join(', ')).toBe(after);
});

test('no title jumps over the next one of its scene to make room for the title of the film', () => {
  const film = filmOf({
    clips: FILM.clips,
    texts: [caption('t', 0, 3), caption('one', 5, 2), caption('two', 7, 2)],
  });
  // `one` moves to 0 and `two` to 2. Reading `one` after the film's title would put it at 3-5,
  // behind the start of `two`, so it stays at 0 and the overlap is accepted.
  cutRemove(film, { track: 'v', id: 'A' }, true);
  expect(lane(film, 't')).toBe('t 0-3, one 0-2, two 2-4');
});

test('what lies over a scene stays with its picture when the beginning of the scene is cut off', () => {
  const film = filmOf({
    clips: [clip('A', 5), clip('B', 20)],
    over: [{ id: 'two', name: 'side.mp4', at: 12, to: 4 }],
    texts: [caption('t', 5, 3), caption('u', 14, 2)],
    marks: [{ id: 'm', at: 6 }],
  });
  film.prog.T = 8;
  // Cuts seconds 5 to 8 from B, whose start stays at 5. What lay after the cut goes three seconds
  // earlier, the marker at 6 only back to the scene's start, and `t`, wholly inside the cut part,
  // stays because no title moves onto it.
  cutTrimToHead(film, 'l');
  expect([lane(film, 'v2'), lane(film, 't'), film.cut.marks.map(({ at }) => at)]).toEqual([
    'two 9-13',
    't 5-8, u 11-13',
    [5],
  ]);
});

test.each([
  ['both of its titles make room for a third', 10, 'u 6-8'],
  ['the first one makes room for the second', 8, 'two 5-7, u 8-10'],
  ['they stay where nothing moves', 14, 'one 5-7, two 7-9, u 11-13'],
])('when the beginning of a scene is cut off, %s', (_, at, after) => {
  // In the last case the cut reaches 14, so `u` has to start later to lie outside the part that
  // goes. It then moves from 20 to 11, clear of both titles.
  const texts = [caption('one', 5, 2), caption('two', 7, 2), caption('u', at === 14 ? 20 : 11, 2)];
  const film = filmOf({ clips: [clip('A', 5), clip('B', 20)], texts });
  film.prog.T = at;
  cutTrimToHead(film, 'l');
  expect(lane(film, 't')).toBe(after);
});

test.each([
  ['end', 'r', 20, 'one 12-14, u 25-27', 'one 12-14, u 20-22'],
  ['beginning', 'l', 10, 'one 12-14, u 25-27', 'one 7-9, u 20-22'],
] as const)(
  'a title stays with its picture when the %s of a scene that plays backwards is cut off',
  (_, side, at, old, after) => {
    // Played backwards, B begins with the end of its source, so cutting off its beginning lowers
    // `to` instead of raising `from`. The titles must still follow what is seen.
    const clips = [clip('A', 5), clip('B', 20, { fx: { rev: true } }), clip('C', 5)];
    const film = filmOf({ clips, texts: [caption('one', 12, 2), caption('u', 25, 2)] });
    film.prog.T = at;
    expect(lane(film, 't')).toBe(old);
    cutTrimToHead(film, side);
    expect(lane(film, 't')).toBe(after);
  },
);

test('no sentence is lost when the beginning of its scene is cut off', () => {
  const items = [sound('x', 5, 2), sound('own', 25, 4, { link: 'C' })];
  const film = filmOf({ clips: [clip('A', 5), clip('B', 20), clip('C', 5)], tracks: [{ items }] });
  film.prog.T = 24;
  // B shrinks to one second and C moves from 25 to 6, so `own` overlaps `x`. In time cut from a
  // scene's beginning only titles and pictures give way, so both sounds remain.
  cutTrimToHead(film, 'l');
  expect(lane(film, 'a3')).toBe('x 5-7, own 6-10');
});

test.each<[string, (film: CutState) => unknown, string]>([
  [
    'the end of its first scene is cut off',
    (film) => cutTrimToHead(film, 'r'),
    'one 23-25, two 25-29, end 29-34',
  ],
  ['a photo comes in front', (film) => cutPut(film, PHOTO, 'v', 0), 'one 26-28, two 28-32, end 32-37'],
  ['the gap in it closes', (film) => cutCloseGap(film, clipOf(film, 'C')), 'one 23-25, two 25-29, end 29-34'],
])('captions stay with a remark that runs on over the next scene when %s', (_, edit, after) => {
  // The remark `n` runs from 23 to 34, over B, the gap and the start of C. Caption `end` begins
  // with C at 29, so going by scenes alone it would leave the remark whenever C moves.
  const film = filmOf({
    clips: [clip('A', 18), clip('B', 10), clip('C', 15, { gap: 1 }), clip('D', 10)],
    voice: [sound('n', 23, 11), sound('d', 45, 4)],
    texts: [caption('one', 23, 2), caption('two', 25, 4), caption('end', 29, 5), caption('d', 45, 4)],
  });
  film.prog.T = 25.5;
  edit(film);
  const [voice, captions] = [lane(film, 'a1').split(', '), lane(film, 't').split(', ')];
  expect(captions.slice(0, 3).join(', ')).toBe(after);
  // Those of the later remark go with it, too.
  expect(captions[3]).toBe(voice[1]);
  // Without this, the comparison with the voice lane would also pass if neither had moved.
  expect(captions[3]).not.toBe('d 45-49');
});

test('the titles of the scenes under a long narration stay with their pictures', () => {
  const texts = [caption('a', 1, 2), caption('b', 6, 2), caption('c', 11, 2)];
  const film = filmOf({ ...FILM, voice: [sound('n', 0, 15)], texts });
  // The narration covers all three scenes, yet these titles go by scene: C moves ten seconds
  // earlier, A and B five later.
  cutStep(film, () => vtlPlace(film, clipOf(film, 'C'), 0, 10));
  expect(lane(film, 't')).toBe('a 6-8, b 11-13, c 1-3');
});

test('a narration over several scenes stays where it is when one of them goes elsewhere', () => {
  const film = filmOf({ ...FILM, voice: [sound('n', 1, 14)] });
  // A goes ten seconds later, B and C five earlier. Shifts in opposite directions cancel out, so
  // the narration keeps its place.
  cutStep(film, () => vtlPlace(film, clipOf(film, 'A'), 15, 0));
  expect(lane(film, 'a1')).toBe('n 1-15');
});

// The marker at 14 sits inside a single clip that the edit opens up: five seconds less before it
// give 9, a three-second photo gives 17.
test.each<[string, (film: CutState) => unknown, number]>([
  ['taken out of', (film) => cutExtract(film, 5, 10), 9],
  ['put into', (film) => cutInsertClip(film, { name: 'cat.png', image: true }, 10), 17],
])('a marker stays with its picture when a stretch is %s the clip before it', (_, edit, at) => {
  const film = filmOf({ clips: [clip('A', 20)], marks: [{ id: 'm', at: 14 }] });
  edit(film);
  expect(film.cut.marks).toMatchObject([{ at }]);
});
