/*
 * Compares what a montage shows and sounds like at single moments with numbers worked out by hand,
 * without a player. Small films come from `filmOf`, and their transitions, pictures, overlays and
 * sounds are read back by time. The scrub mix and the pruning of pieces without a file are checked
 * on the same kind of film. Some tests change `film.cut` between two readings, so the order of
 * lines counts there.
 */
import { expect, test } from 'vitest';
import { cutLayout } from './layout.ts';
import {
  overAt,
  pictureAt,
  progRate,
  progStillAt,
  shuttleNext,
  soundsAt,
  transAt,
  transCss,
} from './preview.ts';
import { scrubMix, scrubPlan } from './scrub-mix.ts';
import { clip, clipOf, DISSOLVE, filmOf, sound } from './testing/film.ts';
import { progAudioList } from './tracks.ts';
import { cutPrune, videoInCut } from './used-files.ts';

// Only the named fields are compared. At 0.25 `fadeblack` still hides the incoming clip under a
// veil of 1 - |1 - 0.5| = 0.5, and `pixelize` has no case of its own, so its opacity is simply
// `p`.
test.each([
  ['fadeblack', 0.25, { opacity: 0, veil: 0.5, white: false }],
  ['fadewhite', 0.5, { opacity: 1, veil: 1, white: true }],
  ['slideleft', 0, { transform: 'translateX(100%)', opacity: 1 }],
  ['wiperight', 0.3, { clipPath: 'inset(0 70% 0 0)' }],
  ['smoothleft', 1, { mask: 'linear-gradient(to left, black 100%, transparent 112%)' }],
  ['pixelize', 0.3, { opacity: 0.3, veil: 0 }],
])('%s at %d', (type, p, look) => {
  expect(transCss(type, p)).toMatchObject(look);
});

test('a transition lasts as long as the clips overlap, and is of the outgoing clip’s type', () => {
  const layout = cutLayout(filmOf({ clips: [clip('A', 5, DISSOLVE), clip('B', 5), clip('C', 5)] }));
  // B starts at 4, one second before A ends, so 4.5 is halfway. The end is exclusive, and at 9 C
  // follows B without an overlap.
  expect([3.99, 4, 4.5, 5, 9].map((time) => transAt(layout, time)?.p)).toEqual([
    undefined,
    0,
    0.5,
    undefined,
    undefined,
  ]);
  expect(transAt(layout, 4.5)).toMatchObject({
    type: 'dissolve',
    out: { c: { id: 'A' } },
    inc: { c: { id: 'B' } },
  });
});

test('fades, a freeze frame, reverse and a ramp follow the clip’s second', () => {
  const film = filmOf({
    clips: [
      clip('A', 2, { vol: 150, fx: { fadeIn: 2, hold: 2 } }),
      clip('B', 4, { fx: { rev: true } }),
      clip('C', 8, { speed: 1, ramp: 3 }),
    ],
  });
  const [A, B, C] = [clipOf(film, 'A'), clipOf(film, 'B'), clipOf(film, 'C')];
  // A fade takes at most half the clip.
  expect(pictureAt(A, 0.5, 2)).toMatchObject({ opacity: 0.5, volume: 0.75 });
  expect([progStillAt(film, A, 1.9), progStillAt(film, A, 2.1), progStillAt(film, B, 0)]).toEqual([
    false,
    true,
    true,
  ]);
  // C takes 8 seconds of its file at a speed that climbs from 1 to 3, on average 2, so it lasts 4
  // seconds and is at speed 2 halfway.
  expect([0, 2, 4].map((rel) => progRate(film, C, rel))).toEqual([1, 2, 3]);
});

test('an overlay lane shows its last clip that is on, unless it is hidden', () => {
  const film = filmOf({ over: [clip('A', 5), clip('B', 2, { at: 1 }), clip('C', 5, { off: true })] });
  expect([0, 1, 3, 5].map((time) => overAt(film, 0, time)?.id)).toEqual(['A', 'B', 'A', undefined]);
  film.cut.mute.v2 = true;
  expect(overAt(film, 0, 1)).toBeUndefined();
});

test.each([
  ['a voice sounds', {}, 3, 0.3],
  ['the voice is yet to start', {}, 1.5, 1],
  ['ducking is off', { duck: false }, 3, 1],
  ['the voice is switched off', { voice: [sound('V', 2, 3, { off: true })] }, 3, 1],
])('the music’s volume when %s', (_, more, time, volume) => {
  const tracks = [{ vol: 50, items: [sound('O', 0, 10)] }];
  const film = filmOf({
    clips: [clip('A', 10)],
    duck: true,
    voice: [sound('V', 2, 3)],
    music: [sound('M', 0, 10, { vol: 100 })],
    tracks,
    ...more,
  });
  // Looking 1 second ahead puts the voice, which starts at 2, into the list at 1.5 already. It
  // must not duck the music before it sounds.
  const due = soundsAt(film, progAudioList(film), time, 1);
  expect(['M', 'O'].map((id) => due.find(({ x }) => x.id === id)?.volume)).toEqual([volume, 0.5]);
});

test('a song that is longer than the film dies away at its end, unless it is listened to alone', () => {
  const film = filmOf({ clips: [clip('A', 10)], music: [sound('M', 0, 30, { vol: 100 })] });
  // The film is cut at 10, and a tail of 1.5 seconds leaves 0.75 / 1.5 = 0.5 at 9.25. The list is
  // built anew on each call, since `solo` changes in between.
  const volumes = () => [8, 9.25, 10].map((time) => soundsAt(film, progAudioList(film), time, 1)[0]?.volume);
  expect(volumes()).toEqual([1, 0.5, undefined]);
  film.cut.solo = 'a2';
  expect(volumes()).toEqual([1, 1, 1]);
});

test('a song that was only cut plays on over the cut, and dies away where something else follows', () => {
  const film = filmOf({
    clips: [clip('A', 20)],
    music: [
      sound('M', 0, 5, { vol: 100 }),
      sound('M', 5, 5, { name: 'song-clean.wav', from: 5, to: 10, vol: 20 }),
      sound('M', 10, 5, { vol: 100 }),
    ],
  });
  film.music = ['song.wav', 'song-clean.wav'].flatMap((name) =>
    film.music.map((song) => ({ ...song, name })),
  );
  const volumeAt = (time: number) => soundsAt(film, progAudioList(film), time, 0)[0]?.volume;
  // The second piece goes on at file second 5, where the first stopped, so 4.9 keeps full volume.
  // The third jumps back to second 0, so the second dies away: 0.2 * 0.5 = 0.1.
  expect([4.9, 5, 9.25].map(volumeAt)).toEqual([1, 0.2, 0.1]);
});

test('J, K and L', () => {
  let rate = 0;
  const after = (dir: -1 | 0 | 1) => {
    rate = shuttleNext(rate, dir);
    return rate;
  };
  expect(([1, 1, 1, 1, -1, -1, 0] as const).map(after)).toEqual([1, 2, 4, 4, -1, -2, 0]);
});

test('the scrub’s mix follows speed, is silent over a reversed clip, and adds music unducked', async () => {
  const film = filmOf({
    clips: [clip('A', 12, { from: 10, speed: 2 }), clip('B', 1, { fx: { rev: true } })],
    voice: [sound('V', 3, 1, { vol: 50 })],
    music: [sound('M', 3, 1, { from: 1, to: 2, vol: 100 })],
  });
  // Each file sounds its own second, in hundredths.
  const mix = await scrubMix(scrubPlan(film), 0, async () => (second) => second / 100);
  // The mix has 32,000 samples a second. At 3.5 the voice gives 0.5 * 0.5 = 0.25 and the music 1.5
  // in full; ducked, it would add only 0.45.
  const secondAt = (time: number) => Math.round((mix[time * 32_000] ?? 0) * 1e4) / 100;
  expect([0, 0.5, 1.5, 2.5, 3.5].map(secondAt)).toEqual([10, 11, 0, 0, 0.25 + 1.5]);
});

test('a file on any lane is in use, and an agent brings in no piece without a file', () => {
  const film = filmOf({
    clips: [
      clip('A', 5, { fx: { pip: { name: 'cat.png', image: true } } }),
      clip('B', 5, { name: 'gone.mp4' }),
    ],
    over: [clip('C', 2, { name: 'beach.mp4' }), clip('D', 2, { name: 'long.mp4', image: true })],
    tracks: [
      {
        items: [sound('E', 0, 2, { name: 'ten.mp4', src: 'video' }), sound('F', 3, 2, { name: 'gone.wav' })],
      },
    ],
  });
  expect(['cat.png', 'beach.mp4', 'ten.mp4', 'song.wav'].map((name) => videoInCut(film, name))).toEqual([
    true,
    true,
    true,
    false,
  ]);
  const held = filmOf({ clips: [clip('G', 5, { name: 'gone.mp4' })] }).cut;
  // D, which wants long.mp4 as an image, and F go. B stays as long as the cut given as `held` has
  // its file too, and goes in the next call, against an empty cut.
  expect([cutPrune(film, held), film.cut.clips.length]).toEqual([2, 2]);
  expect(cutPrune(film, filmOf().cut)).toBe(1);
  const { clips, over, tracks } = film.cut;
  expect([...clips, ...over, ...(tracks[0]?.items ?? [])].map(({ id }) => id)).toEqual(['A', 'C', 'E']);
});
