/*
 * Runs the montage edits on small films built in memory and compares the outcome with short
 * strings. An edit changes the film it is handed, so a test builds its own film and reads it again
 * afterwards. `lane` gives the pieces of one lane as id and time span, with `+` for a piece the
 * edit made, while `sources` gives the stretches of source the V1 clips play. The length of
 * `film.hist` shows whether an edit became one undo step or, when refused, none. Times are
 * seconds, and many expected values follow from BEACH lasting 4 s and DISSOLVE overlapping two
 * clips by 1 s.
 */
import { describe, expect, test } from 'vitest';
import { kfValue } from '../video/video-kf.ts';
import { cutAiApply } from './agent-ops.ts';
import { cutSubtitles } from './ai-results.ts';
import { cutTrimToHead, vtlApply, vtlPlace, vtlPressed } from './drag.ts';
import { cutAddText, cutItemSplit, cutRemove, cutSplit } from './edits.ts';
import { cutCloseGap, cutExtract, cutInsertClip, cutPauses, cutReplaceRange } from './extract.ts';
import { cutRefusal, cutStep, cutText, cutUndo } from './history.ts';
import { cutFind } from './lanes.ts';
import { cutNormalize } from './normalize.ts';
import { cutPlaceClip, cutSnap } from './place.ts';
import { cutPut } from './put.ts';
import type { Clip, CutItem, OverClip, OwnTrack } from './record.ts';
import { cutSelect, cutSelForward, cutSelPress, cutSelToggle, vtlEverySel, vtlSelAll } from './selection.ts';
import {
  cutCopySel,
  cutDuplicate,
  cutGroupSel,
  cutLinkSel,
  cutPaste,
  cutRemoveSel,
} from './selection-edits.ts';
import { caption, clip, clipOf, DISSOLVE, filmOf, lane, sound, sources } from './testing/film.ts';
import { cutReplace, cutTrackRemove, progAudioList } from './tracks.ts';

/**
 * A selection on V1, in the form `cutRemove`, `cutSelect` and `cutPauses` take.
 */
const v = (id: string) => ({ track: 'v', id });
const BEACH = { kind: 'video', name: 'beach.mp4' };

describe('splitting and removing', () => {
  // The last column lists source stretches in playing order. A reversed clip cut at 3 has by then
  // played its last 3 s, so the left part is 7-10 and the right one 0-7. With a hold of 2 the clip
  // lasts 12 s, and 11 falls in the held frame, where no source is left to divide. At 0.1 and 9.9
  // one part would be shorter than CUT_MIN_SEC.
  test.each([
    [{}, 5, '0-5, 5-10'],
    [{}, 0.1, '0-10'],
    [{}, 9.9, '0-10'],
    [{ fx: { rev: true } }, 3, '7-10, 0-7'],
    [{ fx: { hold: 2 } }, 11, '0-10'],
  ])('%j at %d', (more, time, parts) => {
    const film = filmOf({ clips: [clip('A', 10, more)] });
    // `cutSplit` must return true exactly when a step was recorded, so a refused split may leave
    // nothing behind in the history.
    expect([cutSplit(film, time), sources(film)]).toEqual([film.hist.length === 1, parts]);
  });

  // A new caption lasts 3 s. At 10, or a thirtieth of a second before it, `isAtFilmEnd` holds and
  // the caption goes back to 10 - 3 = 7. At 9 enough film is left to see it begin, so it stays
  // there although it runs on past the end.
  test.each([
    [10, 7],
    [10 - 1 / 30, 7],
    [9, 9],
  ])('a caption added at %d of a film of 10 s is seen in it', (time, at) => {
    const film = filmOf({ clips: [clip('A', 10)] });
    film.prog.T = time;
    expect(cutAddText(film, 'The end')?.at).toBe(at);
  });

  test('whoever adds a caption or a picture to a hidden lane sees it, and an Undo hides the lane again', () => {
    const film = filmOf({ clips: [clip('A', 10)], hide: { t: true, v: true }, mute: { v2: true, v3: true } });
    // Reads `film.cut` anew at each call, so the answer reflects the latest edit or Undo. The
    // order is captions, V1, v2, v3.
    const hidden = () => {
      const { hide, mute } = film.cut;
      return [hide.t, hide.v, mute.v2, mute.v3];
    };
    cutAddText(film, 'Harbour');
    cutPut(film, { kind: 'image', name: 'cat.png' }, 'v2');
    cutPut(film, { kind: 'image', name: 'cat.png' }, 'v');
    expect(hidden()).toEqual([false, true, false, true]);
    // Undoes step by step until `cutUndo` reports that none is left. The flags must come back too,
    // which works only if a lane is shown inside the same step that adds the item.
    while (cutUndo(film));
    expect(hidden()).toEqual([true, true, true, true]);
    // The overlay with `ln: 1` lands on v3, so only that lane is shown and v2 stays muted.
    cutAiApply(film, [
      { op: 'text', text: 'Harbour' },
      { op: 'over', name: 'cat.png', image: true, ln: 1 },
    ]);
    expect(hidden()).toEqual([false, true, true, false]);
    // A duplicate is a new item as well, so it has to bring a hidden lane back just as a freshly
    // written caption does.
    film.cut.hide.t = true;
    cutSelect(film, { track: 't', id: film.cut.texts[0]?.id ?? '' });
    cutDuplicate(film);
    expect([film.cut.texts.length, hidden()[0]]).toEqual([2, false]);
  });

  test('who records themselves is heard in a film whose clips are muted, and all of it is one step', () => {
    const film = filmOf({ clips: [clip('A', 10)], mute: { v: true } });
    // With V1 muted the recording could not be heard there, so its sound gets a piece of its own
    // on a3, which is `tracks[0]`, at full volume and over the same 10-14 as the picture.
    cutPut(film, { kind: 'video', name: 'beach.mp4', voice: true }, 'v', 10);
    expect([lane(film, 'a3'), film.cut.tracks[0]?.items[0]?.vol, film.hist.length]).toEqual([
      '+ 10-14',
      100,
      1,
    ]);
    // Without `voice` the same file brings no sound piece along, so the count on a3 stays at one.
    cutPut(film, { kind: 'video', name: 'beach.mp4' }, 'v', 14);
    expect(film.cut.tracks[0]?.items.length).toBe(1);
  });

  test('a caption is written behind the one before it, and never moves away from others', () => {
    const film = filmOf({ clips: [clip('A', 10)] });
    const write = (fields = {}) => cutAddText(film, 'words', fields)?.at;
    // The array is filled from left to right, so `film.prog.T` is read after all four writes. The
    // first caption takes 0-3 and the second goes behind it to 3, taking the playhead along. The
    // third also starts at 3, because at `y: 0.1` it does not meet the second. The fourth names
    // its own time, which skips the search and leaves the playhead alone.
    expect([write(), write(), write({ y: 0.1 }), write({ at: 3 }), film.prog.T]).toEqual([0, 3, 3, 3, 3]);
    // Only captions that begin at the playhead count as just written. The one at 0-3 is still
    // showing at 1, yet the new caption stays at 1.
    film.prog.T = 1;
    expect(write()).toBe(1);
  });

  test('neither subtitles nor a new caption lie on a name that stands there', () => {
    const film = filmOf({ clips: [clip('A', 10)], texts: [{ ...caption('Anna', 0, 4), y: 0.85 }] });
    // Anna stands from 0 to 4 and close enough in height for `cutTextsMeet`, so the new caption
    // waits until 4 and ends at 7.
    expect(cutAddText(film, 'Harbour')?.at).toBe(4);
    const lines = [1, 7].map((start) => ({ start, end: start + 1, text: `at ${start}` }));
    expect(cutSubtitles(film, 'long.mp4', lines).added).toBe(2);
    // The subtitle at 1 falls into Anna's time and moves up by `cutTextGap`, which for two single
    // lines of size 5 is (1.25 + 0.7) * 5 / 100 = 0.0975, hence 0.85 - 0.0975 = 0.7525. The one at
    // 7 starts just as the caption at 4-7 ends and keeps the usual 0.82.
    expect(film.cut.texts.map(({ y }) => y)).toEqual([0.85, 0.82, expect.closeTo(0.7525), 0.82]);
  });

  test('a ramp goes on across the cut; the hold, the transition and an open end go to the right part', () => {
    const film = filmOf({ clips: [{ name: 'ten.mp4', ramp: 3, fx: { hold: 2, fadeOut: 1 }, ...DISSOLVE }] });
    // Speed climbs evenly from 1 to 3, 2 on average, so 10 s of source play in 5 s. Halfway, at
    // 2.5 s, the speed is 2 and 2.5 * 1.5 = 3.75 s of source have gone by. The left part must end
    // with these values and the right one begin with them, or the picture would jump at the cut.
    cutSplit(film, 2.5);
    expect(film.cut.clips).toMatchObject([
      { speed: 1, ramp: 2, to: 3.75, fx: { hold: 0, fadeOut: 0 }, tr: { type: '' } },
      { speed: 2, ramp: 3, to: 10, fx: { hold: 2, fadeOut: 1 }, tr: { type: 'dissolve' } },
    ]);
    film.cut = filmOf({ voice: [sound('s', 2, 0, { fi: 1, fo: 1, link: 'A' })] }).cut;
    // The piece starts at 2, so a cut at 5 lies 3 s into its source. The link stays with the left
    // part alone, so that two pieces never claim the same clip.
    cutItemSplit(film, { track: 'a1', id: 's' }, 5);
    expect(film.cut.voice).toMatchObject([
      { to: 3, fi: 1, fo: 0, link: 'A' },
      { at: 5, from: 3, to: 30, fi: 0, fo: 1, link: '' },
    ]);
  });

  test('a picture that moves by keys goes on across a cut', () => {
    const kf = {
      zoom: [
        [1, 100],
        [5, 200],
      ],
      vol: [[2, 50]],
    };
    const film = filmOf({ clips: [clip('A', 8, { fx: { kf } })], over: [{ name: 'ten.mp4', fx: { kf } }] });
    cutSplit(film, 3);
    cutSplit(film, 5);
    // Taking out 0-2 shortens the first clip to what was 2-3, so its keys have to shift by 2 s.
    // Zoom runs from 100 at 1 to 200 at 5, which makes 150 at 3, the old cut, now reached at 1.
    cutExtract(film, 0, 2);
    const zoomAt = (item: Clip | OverClip | undefined, time: number) => item && kfValue(item, 'zoom', time);
    const [one, two, three] = film.cut.clips;
    expect([zoomAt(one, 1), zoomAt(two, 0), zoomAt(two, 2), zoomAt(three, 0)]).toEqual([150, 150, 200, 200]);
    // `cutSplit` works on V1 only, so the overlay is still one piece. It now starts at the old
    // second 2, where zoom was 125; a key with that value takes the place of the one cut off, and
    // the rest move 2 s earlier.
    expect(film.cut.over.map(({ fx }) => fx.kf)).toEqual([
      {
        zoom: [
          [0, 125],
          [3, 200],
        ],
        vol: [[0, 50]],
      },
    ]);
    // An edit has to leave the film in the form `cutNormalize` would give it, or normalizing it
    // later would change the result.
    expect(cutNormalize(film.cut)).toEqual(film.cut);
  });

  // Without ripple `cutRemove` adds the length of B to the gap of C: 0 + 0 + 3, so C begins at 3 +
  // 3 = 6. With ripple C takes over B's own gap of 0 and begins at 3. On track `tr` only the
  // transition of B is cleared and the clip remains.
  test.each([
    [v('B'), false, 'A 0-3, C 6-9'],
    [v('B'), true, 'A 0-3, C 3-6'],
    [{ track: 'tr', id: 'B' }, false, 'A 0-3, B 3-6, C 6-9'],
  ])('removing %j, ripple %s', (sel, ripple, after) => {
    const film = filmOf({ clips: [clip('A', 3), clip('B', 3, DISSOLVE), clip('C', 3)] });
    cutRemove(film, sel, ripple);
    expect(lane(film)).toBe(after);
  });
});

describe('placing', () => {
  const ABC = [clip('A', 5), clip('B', 5), clip('C', 5, { gap: 10 })];
  const joined = [clip('A', 5, DISSOLVE), clip('B', 5), clip('C', 5)];
  // A is asked to start at 6 in the first two cases, which puts its middle at 8.5. Where B spans
  // 5-10, with its middle at 7.5, A lands behind it; where B spans 5-15, with its middle at 10, A
  // lands before it and pushes it on. In the first case the gap before C takes up the change, so C
  // stays at 20.
  test.each([
    [ABC, 'A', 6, 'B 5-10, A 10-15, C 20-25'],
    [[clip('A', 5), clip('B', 10)], 'A', 6, 'A 5-10, B 10-20'],
    [ABC, 'A', 4, 'A 4-9, B 9-14, C 24-29'],
    [ABC, 'A', 12, 'B 5-10, A 12-17, C 20-25'],
    [joined, 'C', 20, 'A 0-5, B 4-9, C 20-25'],
    [joined, 'B', 4.5, 'A 0-5, B 4.5-9.5, C 9.5-14.5'],
    // Where one clip ends, the next has already begun.
    [joined, 'C', 5, 'A 0-5, C 5-10, B 10-15'],
    [[clip('A', 5, DISSOLVE), clip('B', 5, { gap: 9 })], 'B', 5, 'A 0-5, B 5-10'],
  ])('case %#', (clips, id, start, after) => {
    const film = filmOf({ clips });
    cutPlaceClip(film, clipOf(film, id), start);
    expect(lane(film)).toBe(after);
  });

  test('a gap closes with all that follows, over what a scene had left there, but for locked lanes', () => {
    const film = filmOf({
      clips: [clip('A', 5), clip('B', 5, { gap: 4 }), clip('C', 5, { gap: 1 })],
      texts: [caption('old', 6, 1), caption('in', 7.5, 1), caption('on', 9, 2)],
      voice: [sound('s', 16, 3)],
      lock: { a1: true },
    });
    film.prog.T = 7;
    // The gap is 5-9, so what follows moves 4 s earlier. `on` lands on 5-7 and replaces `old`,
    // while `in` at 7.5 is not touched by it and stays. The sound is on a locked lane and stays at
    // 16, and the playhead, which stood in the gap, goes to its start.
    expect(cutCloseGap(film, clipOf(film, 'B'))).toBe(true);
    expect(film.prog.T).toBe(5);
    expect([lane(film), lane(film, 't'), lane(film, 'a1')]).toEqual([
      'A 0-5, B 5-10, C 11-16',
      'in 7.5-8.5, on 5-7',
      's 16-19',
    ]);
    // A locked V1 refuses the edit, and the history still holds only the step from the first call.
    film.cut.lock.v = true;
    expect([cutCloseGap(film, clipOf(film, 'C')), film.hist.length]).toEqual([false, 1]);
  });

  test('a gap closes under a song that plays on, and the next song waits for its end', () => {
    const film = filmOf({
      clips: [clip('A', 5), clip('B', 20, { gap: 6 }), clip('C', 20)],
      music: [sound('one', 0, 20), sound('two', 20, 9), sound('end', 40, 5)],
      voice: [sound('s', 12, 3)],
    });
    // The gap is 5-11. Song `one` plays right across it and cannot move, and `two` would run into
    // it if it moved, so both stay. `end` has room and moves 6 s, from 40 to 34, as does the
    // voice.
    cutCloseGap(film, clipOf(film, 'B'));
    expect([lane(film, 'a2'), lane(film, 'a1')]).toEqual(['one 0-20, two 20-29, end 34-39', 's 6-9']);
  });

  test('the magnet takes either end of a clip', () => {
    const film = { ...filmOf({ clips: ABC }), magnet: true, prog: { T: 13 } };
    // 13.1 is near enough to the playhead at 13, but 13.2 is not. For 16.95 it is the far end that
    // catches: 16.95 + 3 = 19.95 is close to the start of C at 20, so the clip begins at 17.
    expect([13.1, 13.2, 16.95].map((time) => cutSnap(film, time, 3))).toEqual([13, 13.2, 17]);
  });

  test('two butted clips are dragged left by the second, and their captions move once', () => {
    const texts = [caption('in', 16, 1), caption('sel', 17, 1), caption('out', 2, 1)];
    const film = filmOf({ clips: [clip('A', 5, { gap: 10 }), clip('B', 5)], texts });
    // B goes from 15 to 12, which moves the whole selection by -3. Caption `sel` is carried both
    // by being selected and by lying over B, and must still move by 3 and not by 6.
    cutStep(film, () => vtlPlace(film, clipOf(film, 'B'), 12, 15, [v('A'), { track: 't', id: 'sel' }]));
    expect([lane(film), lane(film, 't')]).toEqual(['A 7-12, B 12-17', 'in 13-14, sel 14-15, out 2-3']);
  });

  test("the next scene's title stays with it when the one that dissolves into it is dragged away", () => {
    const texts = [caption('own', 1, 1), caption('to', 4.2, 1)];
    const film = filmOf({ clips: [clip('A', 5, DISSOLVE), clip('B', 5)], texts });
    // Caption `to` starts at 4.2, inside the overlap 4-5 where both clips are on screen. It counts
    // as B's and stays, while `own` travels the 9 s with A.
    cutStep(film, () => vtlPlace(film, clipOf(film, 'A'), 9, 0));
    expect([lane(film), lane(film, 't')]).toEqual(['B 4-9, A 9-14', 'own 10-11, to 4.2-5.2']);
  });

  test.each([
    ['B', 0, 'C'],
    ['C', 1, 'B'],
  ])('two butted clips dragged to the beginning by %s stay together', (id, target, mate) => {
    const film = filmOf({ clips: [clip('A', 4), clip('B', 3), clip('C', 3)] });
    // The fourth argument is where the dragged clip started. With C taken to 1, its mate B would
    // begin at 1 - 3 = -2, so the pair stops at 0 and both rows give the same film.
    vtlPlace(film, clipOf(film, id), target, id === 'B' ? 4 : 7, [v(mate)]);
    expect(lane(film)).toBe('B 0-3, C 3-6, A 6-10');
  });

  // The fifth argument of `cutPut` asks for an overwrite. Scraps too short to keep are absorbed:
  // at 0.1 the sliver of A before the new clip goes and the clip starts at 0, and at 6.1 the clip
  // would reach 10.1, so it ends at 10 and leaves B whole.
  test.each([
    [3, 'A 0-3, + 3-7, + 7-10, B 10-20'],
    [0.1, '+ 0-4, A 4-10, B 10-20'],
    [6.1, 'A 0-6.1, + 6.1-10, B 10-20'],
  ])('an overwrite at %d moves nothing', (time, after) => {
    const film = filmOf({ clips: [clip('A', 10), clip('B', 10)] });
    cutPut(film, BEACH, 'v', time, true);
    expect([lane(film), film.hist.length]).toEqual([after, 1]);
  });

  test.each([
    [{ kind: 'audio', name: 'song.wav', voice: true }, 'auto', 'a1'],
    [{ kind: 'audio', name: 'song.wav', voice: true }, 'v', 'a2'],
    [BEACH, 'a1', 'v'],
    [BEACH, 'a3', 'a3'],
    [BEACH, 'v2', 'v2'],
    [{ kind: 'image', name: 'cat.png' }, 'a3', undefined],
    [{ kind: 'audio', name: 'song.wav' }, 'v2', undefined],
  ])('%j dropped on %s lands on %s', (src, target, track) => {
    const film = filmOf({ tracks: [{}] });
    const item = cutPut(film, src, target, 2);
    // The new item must also be the selected one. After a refusal `cutPut` returns undefined,
    // nothing is selected and no step is recorded, so the three values agree in that case too.
    expect([film.sel?.track, cutFind(film, film.sel), film.hist.length]).toEqual([
      track,
      item,
      track ? 1 : 0,
    ]);
  });

  test.each([
    ['v2', 'x 0-1, + 2-6, + 6-10, + 2-6'],
    ['a3', 'x 0-1, + 2-6, + 6-10, + 2-6'],
  ])(
    'what is put at the playhead of %s lies behind the one before, as long as the film lasts',
    (key, after) => {
      const x = { id: 'x', name: 'beach.mp4', src: 'video', to: 1 };
      const film = filmOf({ clips: [clip('A', 10)], over: [x], tracks: [{ items: [x] }] });
      film.prog.T = 2;
      // The playhead stays at 2. The first clip takes 2-6 and the second 6-10; the third would
      // start at 10, where the film is over, so it goes back to the playhead, the same rule as in
      // `cutFreeAt`.
      for (let times = 0; times < 3; times += 1) cutPut(film, BEACH, key);
      expect(lane(film, key)).toBe(after);
    },
  );
});

describe('extract and insert', () => {
  // A function and not a shared film, because the edits change what they get. Lane a3 is locked,
  // so its piece at 15-16 has to come through unmoved.
  const whole = () =>
    filmOf({
      clips: [clip('A', 20), clip('B', 10)],
      voice: [sound('s', 8, 6, { fi: 1, fo: 1 })],
      texts: [caption('t', 11, 2), caption('u', 9, 2)],
      tracks: [{ items: [sound('k', 15, 1)] }],
      lock: { a3: true },
    });
  const lanes = (film: ReturnType<typeof filmOf>) => ['v', 'a1', 't', 'a3'].map((key) => lane(film, key));

  test('an extract closes up every lane that is not locked', () => {
    const film = whole();
    cutExtract(film, 10, 12);
    expect(lanes(film)).toEqual([
      'A 0-10, + 10-18, B 18-28',
      's 8-10, + 10-12',
      't 10-11, u 9-10',
      'k 15-16',
    ]);
    // The right part of the sound starts 4 s into its source, since the piece began at 8 and
    // resumes at 12.
    expect([sources(film), film.cut.voice[1]?.from, film.hist.length]).toEqual(['0-10, 12-20, 0-10', 4, 1]);
  });

  test('an insert opens them, and a replace does both in one step', () => {
    const film = whole();
    // Sound is cut at 10 and its rest moves behind the new clip. A caption is not divided: `u`
    // began before 10 and stays at 9-11, while `t` moves by 4 s.
    cutInsertClip(film, BEACH, 10);
    expect(lanes(film)).toEqual([
      'A 0-10, + 10-14, + 14-24, B 24-34',
      's 8-10, + 14-18',
      't 15-17, u 9-11',
      'k 15-16',
    ]);
    cutUndo(film);
    // The last 0.1 s of A before 20 is too little to cut off, so the new clip starts at 20. It
    // plays 1-4 of its source, thus 3 s, and B goes on at 23 with the 6 s it had left after 24.
    cutReplaceRange(film, BEACH, { a: 19.9, b: 24 }, { a: 1, b: 4 });
    expect([lane(film), film.hist.length]).toEqual(['A 0-20, + 20-23, B 23-29', 1]);
  });

  test('an insert right at the end of one sentence and the start of the next leaves both whole', () => {
    const voice = [sound('m', 0, 10.1, { fo: 3 }), sound('n', 9.9, 5, { fi: 2 })];
    const film = filmOf({ clips: [clip('A', 20)], voice });
    // A cut at 10 would take 0.1 s off either sentence. Instead `m` stays, `n` moves 4 s to 13.9,
    // and the fades 3 and 2 show that neither was divided.
    cutInsertClip(film, BEACH, 10);
    expect([lane(film, 'a1'), film.cut.voice.map(({ fi, fo }) => fi + fo)]).toEqual([
      'm 0-10.1, n 13.9-18.9',
      [3, 2],
    ]);
  });

  // A sound piece marks the start of the last clip: whatever is cut, the two must stay together.
  test.each([
    [1, 2],
    [0.1, 3],
    [2, 8.5],
    [8.5, 9.5],
    [9, 10],
    [9.5, 12],
    [10, 12],
    [10.5, 15],
    [5, 9],
    [12, 12.1],
  ])('picture and sound stay together around a dissolve: %d to %d', (a, b) => {
    const start = {
      clips: [clip('A', 10, DISSOLVE), clip('B', 10), clip('C', 5)],
      voice: [sound('C', 19, 5)],
    };
    for (const edit of [
      (film: ReturnType<typeof filmOf>) => cutExtract(film, a, b),
      (film: ReturnType<typeof filmOf>) => cutInsertClip(film, BEACH, a),
    ]) {
      // Both edits start from a fresh film, so the insert does not see what the extract did.
      const film = filmOf(start);
      expect(edit(film)).toBeTruthy();
      // Clip and sound share the id `C`, so equal strings mean equal times. A leftover gap would
      // show a dissolve's overlap accounted for wrongly, hence the check below that there is none.
      expect(lane(film).split(', ').at(-1)).toBe(lane(film, 'a1'));
      expect(film.cut.clips.map(({ gap }) => gap).filter(Boolean)).toEqual([]);
    }
  });

  test('pauses go in one step, with a little of each kept', () => {
    const film = filmOf({ clips: [clip('A', 20, { speed: 2, gap: 1 })] });
    const before = cutText(film);
    const pauses = [
      [4, 6],
      [8, 8.5],
      [12, 16],
    ];
    // Pauses are given in source time, with 0.3 s kept at either end: 4.3-5.7 and 12.3-15.7 go,
    // 1.4 + 3.4 = 4.8 s, which at speed 2 is 2.4 s of film. The pause 8-8.5 is shorter than the
    // two margins together and does not count.
    expect(cutPauses(film, v('A'), pauses)).toEqual({ count: 2, seconds: expect.closeTo(2.4) });
    expect(sources(film)).toBe('0-4.3, 5.7-12.3, 15.7-20');
    expect([cutUndo(film), cutText(film), film.hist]).toEqual([true, before, []]);
  });

  // Of the 11 s of `s`, 8.7 go and 2.3 stay, hence 18-20.3. A plain sound closes up by itself and
  // nothing else moves. With sound from a video the film is cut along with it: A loses what lay
  // behind 18 and `n` moves from 40 to 31.3.
  test.each([
    ['sound', 'A 0-21', 's 18-20.3, n 40-44', 't 17-20'],
    ['video', 'A 0-18', 's 18-20.3, n 31.3-35.3', 't 17-18'],
  ])('the pauses of a %s that is heard on a lane of its own', (src, pictures, voice, titles) => {
    const film = filmOf({
      clips: [clip('A', 21)],
      texts: [caption('t', 17, 3)],
      voice: [
        sound('s', 18, 11, { src, name: src === 'video' ? 'long.mp4' : 'song.wav' }),
        sound('n', 40, 4),
      ],
    });
    const pauses = [
      [0, 5],
      [7, 11],
    ];
    expect(cutPauses(film, { track: 'a1', id: 's' }, pauses).seconds).toBeCloseTo(8.7);
    expect([lane(film), lane(film, 'a1'), lane(film, 't')]).toEqual([pictures, voice, titles]);
    expect(film.hist.length).toBe(1);
  });

  test('a scene in which nobody makes a sound stays', () => {
    const film = filmOf({ clips: [clip('A', 5), clip('B', 5)] });
    expect([cutPauses(film, v('A'), [[0, 5]]).seconds, lane(film)]).toEqual([0, 'A 0-5, B 5-10']);
  });

  test('a silence cut that would pass 300 clips cuts nothing', () => {
    const film = filmOf({ clips: [clip('A', 1000)] });
    // 320 pauses of a second would leave 321 pieces, past the limit of 300. The edit must be
    // refused as a whole and not stop halfway.
    const pauses = Array.from({ length: 320 }, (_, i) => [3 * i + 1, 3 * i + 2]);
    expect([cutPauses(film, v('A'), pauses).seconds, cutRefusal(film), lane(film)]).toEqual([
      0,
      'mvideo.tl.full',
      'A 0-1000',
    ]);
  });
});

describe('dragging', () => {
  // Shows 2-5 of a 10 s source, which leaves 2 s in front and 5 s behind for the trims to draw on.
  const ten = (id: string, more = {}) => ({ id, name: 'ten.mp4', from: 2, to: 5, ...more });
  // A `dt` of 9 or -9 asks for more than the source holds and stops at its end. In the roll to the
  // limit B can go back only 2 s, to source 0, so A ends at 1. A gap before B gives way first: the
  // roll at a gap leaves A alone, and the slide by -3 stops after the 1 s of gap.
  test.each([
    ['ripple', {}, 'right', false, 2, '2-5, 2-7, 2-5', 'A 0-3, B 3-8, C 8-11'],
    ['ripple to the end', { speed: 2 }, 'right', false, 9, '2-5, 2-10, 2-5', 'A 0-3, B 3-7, C 7-10'],
    ['roll', {}, 'right', true, 1, '2-5, 2-6, 3-5', 'A 0-3, B 3-7, C 7-9'],
    ['roll to the limit', {}, 'left', true, -9, '2-3, 0-5, 2-5', 'A 0-1, B 1-6, C 6-9'],
    ['roll at a gap', { gap: 2 }, 'left', true, -1, '2-5, 1-5, 2-5', 'A 0-3, B 4-8, C 8-11'],
    ['slip', {}, 'move', false, 1, '2-5, 1-4, 2-5', 'A 0-3, B 3-6, C 6-9'],
    ['slip to the end', {}, 'move', false, -9, '2-5, 7-10, 2-5', 'A 0-3, B 3-6, C 6-9'],
    ['slide', {}, 'move', true, 1, '2-6, 2-5, 3-5', 'A 0-4, B 4-7, C 7-9'],
    ['slide into a gap', { gap: 1 }, 'move', true, -3, '2-5, 2-5, 1-5', 'A 0-3, B 3-6, C 6-10'],
  ] as const)('trim tool: %s', (_, more, mode, alt, dt, shown, places) => {
    const film = filmOf({ clips: [ten('A'), ten('B', more), ten('C')] });
    const c = clipOf(film, 'B');
    const before = cutText(film);
    const o = vtlPressed(film, c, true, alt);
    vtlApply(film, 'v', c, o, mode, dt);
    expect([sources(film), lane(film)]).toEqual([shown, places]);
    // `vtlApply` measures `dt` from the state that `vtlPressed` recorded, not from the last move.
    // Going back to 0 must therefore restore the film exactly, even after a move that hit a limit.
    vtlApply(film, 'v', c, o, mode, 0);
    expect(cutText(film)).toBe(before);
  });

  // The neighbour keeps its place here, unlike with the trim tool: C stays at 3-6. The left edge
  // of a reversed clip trims `to`, because it plays its source from the end. The sound that starts
  // at 1 can grow only 1 s to the left before it meets the start of the film, so `from` goes from
  // 4 to 3.
  test.each([
    ['v', { clips: [ten('x'), ten('C')] }, 'right', -1, { to: 4 }, 'x 0-2, C 3-6'],
    ['v', { clips: [ten('x', { fx: { rev: true } })] }, 'left', 1, { from: 2, to: 4 }, 'x 1-3'],
    ['v', { clips: [{ id: 'x', name: 'cat.png', image: true }] }, 'left', 9, { to: 0.5 }, 'x 2.5-3'],
    ['t', { texts: [caption('x', 2, 3)] }, 'left', 9, {}, 'x 4.7-5'],
    ['a1', { voice: [sound('x', 1, 0, { from: 4 })] }, 'left', -9, { from: 3 }, 'x 0-27'],
    ['a1', { voice: [sound('x', 1, 5)] }, 'right', 99, { to: 30 }, 'x 1-31'],
  ] as const)('an edge on %s, case %#', (track, raw, mode, dt, fields, places) => {
    const film = filmOf(raw);
    const item = cutFind(film, { track, id: 'x' }) as CutItem;
    vtlApply(film, track, item, vtlPressed(film, item), mode, dt);
    expect(item).toMatchObject(fields);
    expect(lane(film, track)).toBe(places);
  });

  // A ends at 10 and B begins at 9. Drawing one edge in by 0.4 leaves an overlap of 0.6, and the
  // dissolve shortens to that. Past the overlap the clips no longer touch, and the transition
  // keeps its full 1 s.
  test.each([
    ['A', 'right', -0.4, 'A 0-9.6, B 9-19, C 19-24', 0.6],
    ['A', 'right', -3, 'A 0-7, B 9-19, C 19-24', 1],
    ['B', 'left', 0.4, 'A 0-10, B 9.4-19, C 19-24', 0.6],
    ['B', 'left', 3, 'A 0-10, B 12-19, C 19-24', 1],
  ] as const)('an edge in a dissolve moves no neighbour: %s %s %d', (id, mode, dt, places, dur) => {
    const film = filmOf({ clips: [clip('A', 10, DISSOLVE), clip('B', 10), clip('C', 5)] });
    const c = clipOf(film, id);
    const before = cutText(film);
    const o = vtlPressed(film, c);
    vtlApply(film, 'v', c, o, mode, dt);
    expect([lane(film), clipOf(film, 'A').tr]).toEqual([
      places,
      { type: 'dissolve', dur: expect.closeTo(dur) },
    ]);
    vtlApply(film, 'v', c, o, mode, 0);
    expect(cutText(film)).toBe(before);
  });

  test('trimming to the playhead', () => {
    const film = filmOf({
      clips: [clip('A', 20, { fx: { rev: true } }), clip('B', 2)],
      voice: [sound('s', 10, 10, { from: 2 })],
    });
    expect([cutTrimToHead(film, 'l'), cutRefusal(film)]).toEqual([false, 'mvideo.tl.trimOut']);
    film.prog.T = 13;
    // The sound stays where it is.
    film.link = false;
    // The 13 s before the playhead go. A is reversed, so they come off the end of its source and
    // 0-7 remains, with B closing up to 7.
    cutTrimToHead(film, 'l');
    expect([sources(film), lane(film), film.sel]).toEqual(['0-7, 0-2', 'A 0-7, B 7-9', v('A')]);
    film.sel = { track: 'a1', id: 's' };
    // The piece plays 2-10 of its source at 10-18. Trimming it to 13 takes 3 s off the front, so
    // `from` becomes 5 and the end stays at 18.
    cutTrimToHead(film, 'l');
    expect([lane(film, 'a1'), film.cut.voice[0]?.from]).toEqual(['s 13-18', 5]);
  });
});

describe('the selection', () => {
  const ids = (film: ReturnType<typeof filmOf>) =>
    vtlSelAll(film)
      .map(({ id }) => id)
      .join('');

  test('presses, groups and select-forward', () => {
    const film = filmOf({ clips: [clip('A', 2), clip('B', 2), clip('C', 2)], voice: [sound('s', 0, 5)] });
    for (const id of 'ABC') cutSelToggle(film, v(id));
    cutSelToggle(film, v('C'));
    expect([ids(film), cutGroupSel(film, true)]).toEqual(['AB', 2]);
    cutSelPress(film, v('C'));
    expect([ids(film), cutGroupSel(film, true)]).toEqual(['C', 0]);
    cutSelPress(film, v('A'));
    // Pressing one member of a group selects the whole group. Select-forward from 4 then also
    // takes the sound at 0-5, because it is still playing there.
    expect(ids(film)).toBe('AB');
    cutSelForward(film, 4);
    expect(ids(film)).toBe('Cs');
  });

  test('copies keep their distances; locked lanes are passed by or refuse', () => {
    const film = filmOf({
      clips: [clip('A', 3, { gap: 2, grp: 'g', alink: 'x', vol: 0 })],
      voice: [sound('s', 3, 4)],
    });
    cutSelect(film, ...vtlEverySel(film));
    const clipboard = cutCopySel(film);
    // The selection spans 2-7, so the copies start 5 s later and keep their offset of 1 s. The
    // copied clip drops its link, and its volume goes from 0 to 100, or it would be silent with no
    // sound piece to speak for it.
    cutDuplicate(film);
    expect([lane(film), lane(film, 'a1'), film.sel?.track]).toEqual(['A 2-5, + 7-10', 's 3-7, + 8-12', 'a1']);
    expect(film.cut.clips[1]).toMatchObject({ grp: '', alink: '', vol: 100 });
    film.cut.lock.a1 = true;
    // A paste that includes a locked lane is refused as a whole, whereas removing skips that lane
    // and takes the rest. The history ends at 2, for the duplicate and the removal.
    expect([cutPaste(film, clipboard, 20), cutRefusal(film)]).toEqual([false, 'mvideo.tk.locked']);
    cutRemoveSel(film);
    expect([lane(film), lane(film, 'a1'), film.hist.length]).toEqual(['A 2-5', 's 3-7, + 8-12', 2]);
  });

  test('sound is unlinked onto a free track and comes back with it; a lock follows its track', () => {
    const busy = { items: [sound('k', 12, 8)] };
    const film = filmOf({
      clips: [clip('A', 4, { gap: 10, vol: 70 }), clip('B', 3, { speed: 1.5 })],
      tracks: [busy, {}],
      lock: { a4: true },
    });
    cutSelect(film, v('A'), v('B'));
    // Lane a3 is occupied at 12-20 and a4 is locked, so the sound of A goes to a new a5. B is
    // refused for its speed, yet the call returns true because A went through.
    expect([cutLinkSel(film), cutRefusal(film), lane(film, 'a5')]).toEqual([
      true,
      'mvideo.tk.noSpeed',
      '+ 10-14',
    ]);
    expect(progAudioList(film).map(({ track, kind }) => track + kind)).toEqual(['a3audio', 'a5video']);
    const remove = (index: number) =>
      cutStep(film, () => cutTrackRemove(film, film.cut.tracks[index] as OwnTrack));
    // Lanes are numbered by position, so removing a3 turns a4 into a3 and a5 into a4, and the lock
    // has to be renamed with its track. Index 1 is then the sound of A, and removing it gives the
    // clip its volume of 70 back.
    remove(0);
    remove(1);
    expect([film.cut.lock, clipOf(film, 'A')]).toEqual([
      { a3: true },
      expect.objectContaining({ vol: 70, alink: '' }),
    ]);
  });

  // A split divides only the picture, so the one sound piece serves both halves and linking
  // restores 70 to both. An extract cuts the sound too, so the right clip keeps its own piece and
  // stays at 0.
  test.each([
    ['split', (film: ReturnType<typeof filmOf>) => cutSplit(film, 5), [70, 70], ''],
    ['extract', (film: ReturnType<typeof filmOf>) => cutExtract(film, 4, 6), [70, 0], '+ 4-8'],
  ])('after a %s, linking the left part leaves the right one its sound', (_, edit, volumes, rest) => {
    const film = filmOf({ clips: [clip('A', 10, { vol: 70 })] });
    cutSelect(film, v('A'));
    cutLinkSel(film);
    edit(film);
    cutLinkSel(film);
    expect([film.cut.clips.map(({ vol }) => vol), lane(film, 'a3')]).toEqual([volumes, rest]);
  });

  // The first clip lasts 12 / 2 = 6 s and its replacement 4 / 2 = 2 s, so a gap of 4 s holds B at
  // 6. The picture is limited to 60 s, and B still stays at 90.
  test.each([
    [{ to: 12, speed: 2 }, { name: 'beach.mp4' }, 'A 0-2, B 6-7'],
    [{ to: 90 }, { name: 'cat.png', image: true }, 'A 0-60, B 90-91'],
  ])('a replaced clip keeps its neighbour in place', (more, src, after) => {
    const film = filmOf({ clips: [clip('A', 0, more), clip('B', 1)] });
    cutReplace(film, clipOf(film, 'A'), src);
    expect(lane(film)).toBe(after);
  });
});
