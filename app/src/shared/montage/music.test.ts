/*
 * Builds small films, edits them in place and compares what their music lane then plays. `song`
 * makes the starting pieces from seconds and loudness, and `heard` writes the lane back as one
 * line of text, so an expectation reads like its input. The tables and single tests pin exact
 * results for edits by hand and by an agent, up to a full lane. The last test drives seeded random
 * edits and checks after each one that the songs run on and that the scenes keep their loudness.
 */
import { expect, test } from 'vitest';
import { cutAiApply } from './agent-ops.ts';
import { cutTrimToHead, vtlPlace } from './drag.ts';
import { cutRemove } from './edits.ts';
import { cutCloseGap, cutExtract, cutInsertClip, cutPauses, cutReplaceRange } from './extract.ts';
import { cutRedo, cutStep, cutUndo } from './history.ts';
import { cutLayout } from './layout.ts';
import { cutPut } from './put.ts';
import type { CutState } from './record.ts';
import { clip, clipOf, filmOf } from './testing/film.ts';

/**
 * Tenths are enough for the expected texts and hide the float error of summed seconds.
 */
const r1 = (value: number) => Math.round(value * 10) / 10;

/** What is heard, by its beginnings: "song 0-6 60, 6-9 25; two 9-20 60". A song that jumps begins anew. */
function heard({ cut }: CutState, by: 'vol' | 'song' = 'vol'): string {
  let text = '';
  // `late` is the timeline second at which second 0 of the file would lie. It is the same for all
  // pieces of a song that plays on, and differs as soon as seconds of the file are skipped. The
  // empty name matches no piece, so the first one begins a song.
  let last = { name: '', end: 0, late: 0 };
  for (const { name, at, from, to, vol } of [...cut.music].sort((one, other) => one.at - other.at)) {
    const end = at + to - from;
    const goesOn =
      last.name === name && Math.abs(at - from - last.late) < 0.01 && Math.abs(at - last.end) < 0.01;
    // Closes the song before with its end, then names the new one without its four-character
    // ending. " from" appears only where the file doesn't begin at 0. Pieces 0-6 at 60 and 6-9 at
    // 25, then another song 9-20 at 60, give "song 0 at 60-6 at 25 to 9; two 9 at 60 to 20".
    if (!goesOn)
      text += `${text && ` to ${r1(last.end)}; `}${name.slice(0, -4)}${r1(from) ? ` from ${r1(from)}` : ''} ${r1(at)}`;
    else if (by === 'vol') text += `-${r1(at)}`;
    // A cut between two equally loud pieces still shows, as "0 at 60-20 at 60". With 'song' the
    // cuts and the loudness are both left out, so only where songs begin, jump and end is
    // compared.
    if (by === 'vol') text += ` at ${vol}`;
    last = { name, end, late: at - from };
  }
  return `${text} to ${r1(last.end)}`;
}

/** A song in pieces, each until a second of the film. */
const song = (name: string, start: number, ...parts: [until: number, vol: number][]) =>
  parts.map(([until, vol], n) => {
    // A piece begins where the one before ended, and `from` is counted from the song's start, so
    // `at - from` equals `start` in all of them and they are one song. `song('two', 15, [21, 60],
    // [24, 25], [40, 60])` gives the file seconds 0-6, 6-9 and 9-25, with the ids two0, two1 and
    // two2.
    const at = parts[n - 1]?.[0] ?? start;
    return { id: `${name}${n}`, name: `${name}.wav`, at, from: at - start, to: until - start, vol };
  });

const SCENES = [clip('A', 10), clip('B', 10), clip('C', 10), clip('D', 10)];

// In the first row the quiet part 21-24 lies in 'two', at seconds 1-4 of scene C, which begins at
// 20. Without A that scene begins at 10, so the music has to be quiet at 11-14. Those seconds now
// belong to 'song', which takes the 25 over, while 'two' loses its quiet part.
test.each<[string, object[], object[], (film: CutState) => unknown, string]>([
  [
    'a scene goes and the rest closes up',
    SCENES,
    [...song('song', 0, [15, 60]), ...song('two', 15, [21, 60], [24, 25], [40, 60])],
    (film) => cutRemove(film, { track: 'v', id: 'A' }, true),
    'song 0 at 60-11 at 25-14 at 60 to 15; two 15 at 60 to 40',
  ],
  [
    'a gap closes',
    [clip('A', 10), clip('B', 10, { gap: 10 }), clip('C', 10), clip('D', 10)],
    [
      ...song('song', 0, [4, 60], [6, 25], [12, 60], [15, 25], [25, 60]),
      ...song('two', 25, [31, 60], [34, 25], [42, 60], [44, 25], [54, 60]),
    ],
    (film) => cutCloseGap(film, clipOf(film, 'B')),
    'song 0 at 60-4 at 25-6 at 60-21 at 25-24 at 60 to 25; two 25 at 60-32 at 25-34 at 60 to 54',
  ],
  [
    'a whole song that is louder than the other gets quieter only for speech',
    SCENES,
    [...song('song', 0, [10, 60], [20, 25]), ...song('two', 20, [40, 100])],
    (film) => cutPut(film, { kind: 'image', name: 'cat.png' }, 'v', 0),
    'song 0 at 60-13 at 25 to 20; two 20 at 25-23 at 100 to 40',
  ],
  [
    'a stretch is cut out',
    SCENES,
    [...song('song', 0, [15, 60], [18, 25], [30, 60]), ...song('two', 30, [60, 60])],
    (film) => cutExtract(film, 4, 9),
    'song 0 at 60-10 at 25-13 at 60 to 25; two 25 at 60 to 55',
  ],
  [
    'a stretch is cut out of a film whose scenes have each their own music',
    SCENES,
    [
      ...song('song', 0, [8, 60], [10, 60]),
      ...song('two', 10, [15, 25], [20, 60]),
      ...song('three', 20, [40, 60]),
    ],
    (film) => cutExtract(film, 7, 12),
    'song 0 at 60 to 7; two 7 at 25-10 at 60 to 15; three 15 at 60 to 35',
  ],
  [
    'pauses are cut out of a scene',
    SCENES,
    song('song', 0, [15, 60], [18, 25], [60, 60]),
    (film) =>
      cutPauses(film, { track: 'v', id: 'A' }, [
        [1, 3.3],
        [5, 8.3],
      ]),
    'song 0 at 60-10 at 25-13 at 60 to 60',
  ],
  [
    'a photo is put in, and another one in place of a stretch',
    SCENES,
    song('song', 0, [15, 60], [18, 25], [60, 60]),
    (film) => {
      // The photo pushes the scenes behind it on by 3 seconds, so the quiet part moves from 15-18
      // to 18-21. The song itself isn't interrupted and still ends at 60.
      cutInsertClip(film, { name: 'cat.png', image: true }, 4);
      // This stretch lies wholly behind the quiet part at 18-21, so it must not change the music
      // again.
      cutReplaceRange(film, { name: 'cat.png', image: true }, { a: 25, b: 30 });
    },
    'song 0 at 60-18 at 25-21 at 60 to 60',
  ],
])(
  'music that is quieter under a scene is so in whichever song plays there then: %s',
  (_, clips, music, edit, after) => {
    const film = filmOf({ clips, music });
    edit(film);
    expect(heard(film)).toBe(after);
  },
);

// No scene can close up over these seconds, so here the song doesn't run on: it jumps. Cutting
// 12-15 leaves file second 15 at timeline second 12, and the end comes 3 seconds earlier, at 57.
// The second row cuts at 42, behind the scenes' end at 40.
test.each<[string, object, number, string]>([
  [
    'under scenes that are locked',
    { lock: { v: true } },
    12,
    'song 0 at 60 to 12; song from 15 12 at 60 to 57',
  ],
  ['behind the last scene', {}, 42, 'song 0 at 60 to 42; song from 45 42 at 60 to 57'],
])('what is cut out %s is cut out of the music', (_, more, from, after) => {
  const film = filmOf({ clips: SCENES, music: song('song', 0, [60, 60]), ...more });
  cutExtract(film, from, from + 3);
  expect(heard(film)).toBe(after);
});

/**
 * B's quiet part is at its seconds 2-4. With B at 40 that would be 42-44, but the song ends at 41,
 * so no piece on the lane can hold it meanwhile.
 */
const toTheEnd = (film: CutState) => cutStep(film, () => vtlPlace(film, clipOf(film, 'B'), 40, 10));
/**
 * C, D and B then move up by 10 seconds. B begins at 30, where the song plays again, and its quiet
 * part has to come back at 32-34.
 */
const closeGap = (film: CutState) => cutCloseGap(film, clipOf(film, 'C'));
/**
 * Sets all pieces alike while B lies at the end. What was as loud as the music gets must come back
 * at the new 40, but the quiet part at its old 20.
 */
const setMusic = (film: CutState, vol: number) =>
  cutStep(film, () => {
    for (const x of film.cut.music) x.vol = vol;
  });

// The row that cuts off B's beginning shows that loudness is remembered by the seconds of the
// scene's file: from second 1 on, the quiet seconds 2-4 come one second earlier, at 31-33.
test.each<[string, ((film: CutState) => unknown)[], string]>([
  ['by hand', [toTheEnd, closeGap], 'song 0 at 60-32 at 20-34 at 60 to 41'],
  [
    'with its last step undone and done again',
    [toTheEnd, cutUndo, cutRedo, closeGap, cutUndo, closeGap],
    'song 0 at 60-32 at 20-34 at 60 to 41',
  ],
  [
    'in music that was made quieter meanwhile',
    [toTheEnd, (film) => setMusic(film, 40), closeGap],
    'song 0 at 40-32 at 20-34 at 40 to 41',
  ],
  [
    'with its beginning cut off meanwhile',
    [toTheEnd, (film) => cutStep(film, () => Object.assign(clipOf(film, 'B'), { from: 1 })), closeGap],
    'song 0 at 60-31 at 20-33 at 60 to 41',
  ],
  [
    'by an agent',
    [
      (film) =>
        cutAiApply(film, [
          { op: 'move', clip: 'B', at: 40 },
          { op: 'set', clip: 'C', gap: 0 },
        ]),
    ],
    'song 0 at 60-32 at 20-34 at 60 to 41',
  ],
])('a scene that lay behind the music for a while has it as quiet as before: %s', (_, edits, after) => {
  // The song is a little longer than the film.
  const film = filmOf({ clips: SCENES, music: song('song', 0, [12, 60], [14, 20], [41, 60]) });
  for (const edit of edits) edit(film);
  expect(heard(film)).toBe(after);
});

test('an agent that orders all scenes anew leaves the music in no more pieces than it needs', () => {
  const clips = Array.from({ length: 20 }, (_, n) => clip(`c${n}`, 10));
  const parts = clips.flatMap((_, n): [number, number][] => [
    [n * 10 + 2, 60],
    [n * 10 + 4, 20],
  ]);
  // The person has cut it once.
  const film = filmOf({ clips, music: song('song', 0, ...parts, [198, 60], [200, 60]) });
  const before = heard(film);
  // Sorting by the last character puts c10 right behind c0 and c11 behind c1, so scenes from both
  // halves of the film mix.
  const order = clips
    .map(({ id }) => id)
    .sort((one, other) => (one.at(-1) ?? '').localeCompare(other.at(-1) ?? ''));
  cutAiApply(film, [
    ...order.map((id) => ({ op: 'move', clip: id, at: 0 })),
    ...order.map((id) => ({ op: 'set', clip: id, gap: 0 })),
  ]);
  // All scenes are quiet at their seconds 2-4, so the order makes no difference to what is heard.
  // The text also holds the cut at 198 between two pieces at 60, which must survive although
  // pieces split by the moves are joined.
  expect(heard(film)).toBe(before);
});

// The second piece goes on exactly where the first ends and is as loud, just like a leftover of a
// split. It must stay apart because the job itself began it.
test('a song that an agent cuts in two, as loud as it was, is in two pieces', () => {
  const film = filmOf({ clips: SCENES, music: song('song', 0, [30, 60]) });
  const ops = [
    { op: 'audio', id: 'song0', to: 20 },
    { op: 'audio', track: 'music', name: 'song.wav', at: 20, from: 20, vol: 60 },
  ];
  expect(cutAiApply(film, ops)).toMatchObject({ changed: true, failures: 0 });
  expect(heard(film)).toBe('song 0 at 60-20 at 60 to 30');
});

test('a film whose music is in as many pieces as it can hold may still be cut', () => {
  const clips = Array.from({ length: 40 }, (_, n) => clip(`c${n}`, 10));
  // Loud pieces of 5 seconds alternate with quiet ones of 1 second: 0-5, 5-6, 6-11, 11-12 and so
  // on up to 299. With the long quiet piece 299-400 that makes 100, the limit in `CUT_MAX.music`.
  const parts = Array.from({ length: 99 }, (_, n): [number, number] =>
    n % 2 ? [n * 3 + 3, 25] : [n * 3 + 5, 60],
  );
  const film = filmOf({ clips, music: song('song', 0, ...parts, [400, 25]) });
  // A photo in the middle of a quiet part would split it.
  cutPut(film, { kind: 'image', name: 'cat.png' }, 'v', 350);
  // Second 350 lies between two scenes, so one clip is added and none is split. The photo would be
  // heard at 60, as most of the film is, which needs two more pieces. As the lane is full, it
  // stays quiet instead and the edit still succeeds.
  expect([film.cut.clips.length, film.cut.music.length]).toEqual([41, 100]);
});

test('an agent finds every piece of a song by its id, whatever its job did to the scenes before', () => {
  const film = filmOf({ clips: SCENES, music: song('song', 0, [10, 60], [20, 25], [30, 60], [40, 25]) });
  const set = (id: string, more: object) => ({ op: 'audio', id, ...more });
  const job = [
    { op: 'transition', clip: 'A', type: 'fade', dur: 0.5 },
    { op: 'delete', from: 4, to: 5 },
    { op: 'remove', clip: 'B', ripple: true },
    // It went with its scene.
    set('song1', { remove: true }),
    set('song2', { vol: 50 }),
    set('song3', { vol: 20 }),
  ];
  // C begins at 10 - 1 - 0.5 = 8.5 by then: one second was deleted and the fade overlaps by half a
  // second. The operation on song1, whose piece is gone, must not be reported as undone either.
  expect(cutAiApply(film, job).undone).toEqual([]);
  expect(heard(film)).toBe('song 0 at 60-8.5 at 50-18.5 at 20 to 40');
});

test.each<[string, object[], string]>([
  ['a clip beside a song in pieces', [{ op: 'add', name: 'long.mp4', to: 4, at: 10 }], 'two 0 at 50 to 20'],
  [
    'a clip in the middle of a quiet piece',
    [{ op: 'add', name: 'long.mp4', to: 4, at: 20 }],
    'two 0 at 50 to 20',
  ],
  [
    'all scenes in another order',
    ['D', 'B', 'C', 'A', 'D'].map((id) => ({ op: 'move', clip: id, at: 0 })),
    'two 0 at 50 to 20',
  ],
])('an agent replaces the music that it read also after %s', (_, ops, after) => {
  const film = filmOf({
    clips: SCENES,
    music: [
      ...song('song', 0, [8, 60], [25, 25], [30, 60]),
      { id: 'rest', name: 'song.wav', at: 30, from: 40, to: 52, vol: 25 },
      ...song('two', 42, [62, 60]),
    ],
  });
  // The ids are taken before the job runs, as an agent would have read them. Pieces that the scene
  // operations split off get new ids, and any that the removals missed would show up in the text
  // as 'song'.
  const old = film.cut.music.filter(({ name }) => name === 'song.wav');
  const job = [
    ...ops,
    ...old.map(({ id }) => ({ op: 'audio', track: 'music', id, remove: true })),
    { op: 'audio', track: 'music', id: 'two0', at: 0, vol: 50 },
  ];
  expect(cutAiApply(film, job).undone).toEqual([]);
  expect(heard(film)).toBe(after);
});

test.each(Array.from({ length: 40 }, (_, seed) => seed + 1))(
  'songs play on through any edits, and stay as loud under each scene (%d)',
  (seed) => {
    // The seed fixes the whole run, so a failure can be repeated by its number. The state must not
    // be 0, which would stay 0; the products stay below 2^53 and are therefore exact. One more or
    // one fewer draw anywhere changes what all seeds do after it.
    let state = seed * 7919;
    const random = () => {
      state = (state * 48271) % 2147483647;
      return state / 2147483647;
    };
    const int = (from: number, to: number) => from + Math.floor(random() * (to - from + 1));
    const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)] as T;
    const clips = Array.from({ length: 8 }, (_, n) => clip(`c${n}`, int(5, 12), { gap: pick([0, 0, 0, 3]) }));
    const film = filmOf({ clips });
    const { clips: laid } = cutLayout(film);
    // The first two scenes are fixed at 60 and 25, so both loudnesses occur in any run; the others
    // are drawn.
    const loud = new Map(laid.map(({ c }, n) => [c.id, [60, 25][n] ?? pick([25, 60])]));
    let end = 0;
    const music = ['song', 'two', 'three'].flatMap((name) => {
      const start = end;
      // None begins with a scene, or it would stay with that.
      end += int(15, 40) + 0.3;
      // A scene's loudness holds until the next scene begins, so the black behind it sounds the
      // same. The last one holds until the song's end.
      const parts = laid.map(
        ({ c }, n) => [laid[n + 1]?.start ?? end, loud.get(c.id) ?? 0] as [number, number],
      );
      // Keeps the stretches that overlap this song. The one that runs past its end is shortened to
      // it below.
      const within = parts.filter(([until], n) => until > start && (parts[n - 1]?.[0] ?? 0) < end);
      return song(
        name,
        start,
        ...within.map(([until, vol]) => [Math.min(until, end), vol] as [number, number]),
      );
    });
    film.cut.music = filmOf({ music }).cut.music;
    const songs = heard(film, 'song');
    // Scenes that begin where the music is over have no loudness to keep, so nothing is expected
    // of them later.
    for (const { c, start } of laid) if (start > end - 0.3) loud.delete(c.id);

    // `scene` and `time` are functions because each edit changes the clips and the total from
    // which they draw.
    const scene = () => pick(film.cut.clips);
    const time = () => random() * cutLayout(film).total;
    const change = (values: object) => cutStep(film, () => Object.assign(scene(), values));
    const edits = {
      remove: () => cutRemove(film, { track: 'v', id: scene().id }, pick([true, false])),
      photo: () => cutPut(film, { kind: 'image', name: 'cat.png' }, 'v', time()),
      move: () => cutStep(film, () => vtlPlace(film, scene(), time(), 0)),
      longer: () => change({ to: 14 }),
      shorter: () => change({ from: 0, to: 3 }),
      faster: () => change({ speed: 2 }),
      trim: () => {
        Object.assign(film, { sel: null, prog: { T: time() } });
        cutTrimToHead(film, pick(['l', 'r'] as const));
      },
      cutOut: () => {
        const from = time();
        cutExtract(film, from, from + 3);
      },
      insert: () => cutInsertClip(film, { name: 'cat.png', image: true }, time()),
      closeGap: () => cutCloseGap(film, film.cut.clips.find(({ gap }) => gap > 0) ?? scene()),
      agent: () => {
        const from = time();
        const ops = [
          { op: 'transition', clip: scene().id, type: 'fade', dur: 0.5 },
          { op: 'delete', from, to: from + 3 },
          { op: 'remove', clip: scene().id, ripple: true },
          { op: 'add', name: 'long.mp4', to: 4, at: time() },
          { op: 'trim', clip: scene().id, from: 1 },
        ];
        cutAiApply(film, [pick(ops)]);
      },
    };
    const did: string[] = [];
    while (did.length < 6 && film.cut.clips.length > 2) {
      const before = heard(film);
      const [name, edit] = pick(Object.entries(edits));
      edit();
      did.push(name);
      const what = `${did.join(', ')}: ${before}\n${heard(film)}`;
      // Edits may split or join pieces, but no song may begin, jump or end elsewhere than at the
      // start.
      expect(heard(film, 'song'), what).toBe(songs);
      for (const { c, start, len } of cutLayout(film).clips) {
        const middle = start + len / 2;
        const piece = film.cut.music.find((x) => x.at <= middle && x.at + x.to - x.from > middle);
        // Scenes of half a second or less aren't checked. One without an entry in `loud` is
        // compared with its own piece and so passes.
        if (piece && len > 0.5) expect([c.id, piece.vol], what).toEqual([c.id, loud.get(c.id) ?? piece.vol]);
      }
    }
  },
);
