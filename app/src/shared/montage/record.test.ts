/*
 * Follows the record of a montage from raw input to the job that is made of it: normalizing,
 * layout in time, history, limits, keys, markers, red lines and timecodes. Most tests build a
 * film, act on it and read it back as numbers or as the short text of `lane`, such as `A 0-3, B
 * 2-5`. Many expected lists hold calls that change the film, so their order is part of the test.
 */
import { expect, test } from 'vitest';
import { cutAddClip, cutAddText, cutMarkToggle, cutSplit, cutStopNext } from './edits.ts';
import { cutRedo, cutRefusal, cutStep, cutText, cutUndo } from './history.ts';
import { cutJob } from './job.ts';
import { cutFadeAt, kfSet, kfToggle } from './keyframes.ts';
import { cutHears } from './lanes.ts';
import { cutAt, cutFrame, cutLayout, cutSpan, cutSrcAt } from './layout.ts';
import { cutNormalize } from './normalize.ts';
import { vtlMarkSet } from './range.ts';
import { caption, clip, clipOf, filmOf, lane, sound } from './testing/film.ts';
import { progCode, rulerLabel, rulerScale, vtlCodeParse, vtlTime } from './timecode.ts';

test('anything becomes a valid record, and a valid record stays as it is', () => {
  const empty = {
    clips: [],
    duck: true,
    loud: false,
    ratio: '9:16',
    ratioSet: false,
    res: '1080p',
    fps: 30,
    vn: 1,
  };
  for (const raw of [undefined, 5, 'x', [], { ratio: '7:3', fps: '60', clips: 'x' }])
    expect(cutNormalize(raw)).toMatchObject(empty);
  // Parsing from text gives `__proto__` as a real key, as a stored file could. If it were merged
  // carelessly, `loud` would come out true.
  const cut = cutNormalize(
    JSON.parse(`{"__proto__": {"loud": true}, "ratio": "16:9", "fade": true, "music": "old.mp3", "solo": "a1",
      "clips": [{"name": "a", "speed": 99, "vol": {"valueOf": 1, "toString": 1}, "fx": {"zoom": 1, "evil": 1}}, {"name": 4}, null],
      "over": [{"name": "p", "image": true, "ln": 2}], "texts": [{"text": "t", "size": "constructor", "pos": "top"}],
      "lh": {"v": 500, "t": 40.4, "x": 50}, "lock": {"v": 1, "t": true, "zz": true}, "marks": [{"at": 5}, {"at": "x"}, {"at": 2}]}`),
  );
  // Lists must match in length, so the clip with a number for a name and the `null` are gone.
  // Values out of range go to the nearest limit, speed 99 to 10 and zoom 1 to 10, while a volume
  // that is no number becomes 100.
  expect(cut).toMatchObject({
    loud: false,
    ratioSet: true,
    solo: '',
    vn: 3,
    clips: [{ speed: 10, vol: 100, tr: { type: 'fade', dur: 0.5 }, fx: { zoom: 10 } }],
    over: [{ to: 3 }],
    texts: [{ size: 5, y: 0.15 }],
    music: [{ name: 'old.mp3', vol: 60 }],
    marks: [{ at: 2 }, { at: 5 }],
  });
  // A height of 500 is dropped, not limited, while 40.4 is rounded. Only a real `true` locks a
  // lane, and unknown keys vanish.
  expect([cut.lh, cut.lock, 'evil' in (cut.clips[0]?.fx ?? {})]).toEqual([{ t: 40 }, { t: true }, false]);
  // Comparing the texts also pins the order of the keys, so normalizing twice must change nothing
  // at all.
  expect(JSON.stringify(cutNormalize(cut))).toBe(JSON.stringify(cut));
});

test('a transition eats time only between butted clips', () => {
  const first = clip('A', 3, { tr: { type: 'dissolve', dur: 2 } });
  const film = filmOf({ clips: [first, clip('B', 3), clip('C', 3)], music: [sound('m', 7, 5)] });
  expect(lane(film)).toBe('A 0-3, B 2-5, C 5-8');
  // In the overlap from 2 to 3 the outgoing clip still counts as the one at that time. The end of
  // the last clip is outside, hence -1.
  expect([2.5, 5, 8].map((time) => cutAt(cutLayout(film), time))).toEqual([0, 2, -1]);
  expect(cutSpan(film).end).toBe(12);
  expect(lane(filmOf({ clips: [first, clip('B', 3, { gap: 0.5 })] }))).toBe('A 0-3, B 3.5-6.5');
  expect([cutFrame(film.cut), cutFrame({ ratio: '4:5', res: '1080p' })].join(' ')).toBe(
    '1080,1920 1080,1350',
  );
});

test.each([
  [false, [2, 4, 8]],
  [true, [8, 6, 2]],
])('speed, freeze frame and reverse (%s) choose the source second', (rev, seconds) => {
  // The file's seconds 2 to 8 at speed 2 take 3 seconds, and the freeze frame adds 3. At 4.5 the
  // picture has stopped on the last one shown, second 8 forwards or 2 in reverse.
  const film = filmOf({ clips: [clip('A', 8, { from: 2, speed: 2, fx: { hold: 3, rev } })] });
  expect(lane(film)).toBe('A 0-6');
  expect([0, 1, 4.5].map((rel) => cutSrcAt(film, clipOf(film, 'A'), rel))).toEqual(seconds);
});

test('undo and redo leave the heights and the lane being listened to as they are', () => {
  const film = filmOf({ clips: [clip('A', 10)] });
  film.cut.solo = 'a1';
  cutSplit(film, 5);
  // Set without a step, after the split saved a text in which `solo` was still `a1`. Undo must not
  // bring that back, or A2 would be silent.
  Object.assign(film.cut, { solo: '', lh: { v: 90 } });
  expect([cutUndo(film), cutUndo(film), lane(film), film.cut.lh, cutHears(film.cut, 'a2')]).toEqual([
    true,
    false,
    'A 0-10',
    { v: 90 },
    true,
  ]);
  expect([cutRedo(film), lane(film)]).toEqual([true, 'A 0-5, + 5-10']);
});

test('what passes a limit or touches a locked lane is refused whole, and redo survives', () => {
  const clips = Array.from({ length: 300 }, (_, i) => clip(`c${i}`, 12));
  const film = filmOf({ clips, lock: { t: true } });
  film.redo.push('kept');
  const before = cutText(film);
  // The film lies at 300 clips and 300 * 12 = 3600 seconds. The split would add a clip without
  // adding time, and the gap adds time without a clip; both are refused as full.
  const tries = [
    () => cutSplit(film, 5),
    () => cutAddClip(film, { name: 'ten.mp4' }, 'video'),
    () => cutStep(film, () => Object.assign(clipOf(film, 'c3'), { gap: 1 })),
    () => cutAddText(film, 'x'),
  ];
  // The reason is read right after each refusal, before the next try can replace it.
  expect(tries.map((run) => run() || cutRefusal(film))).toEqual([
    ...Array(3).fill('mvideo.tl.full'),
    'mvideo.tk.locked',
  ]);
  expect([cutText(film) === before, film.hist, film.redo]).toEqual([true, [], ['kept']]);
});

test('words and a voice that are added after watching the film to its end are still in it', () => {
  const film = filmOf({ clips: [clip('A', 10)] });
  film.prog.T = 10;
  expect(cutAddClip(film, { name: 'ten.mp3' }, 'voice')).toMatchObject({ at: 0 });
  // The playhead is at the end, 10, so 4 seconds of words move back to 6 and take the playhead
  // along. The next text then starts there too.
  expect(cutAddText(film, 'The end', { dur: 4 })).toMatchObject({ at: 6, dur: 4 });
  expect(film.prog.T).toBe(6);
  expect(cutAddText(film, 'Not the end')).toMatchObject({ at: 6 });
});

test.each([
  [4, 4],
  [9, 22],
])('a voice that is added with the playhead at %d, between others, speaks at %d', (T, at) => {
  const film = filmOf({ clips: [clip('A', 60)], voice: [sound('a', 11, 4), sound('b', 18, 4)] });
  Object.assign(film, { prog: { T }, music: [{ name: 'words.mp3', duration: 4 }] });
  // From 9 the 4 seconds would run into the voice at 11, and the space from 15 to 18 is only 3
  // long, so the first free place is behind the last voice, at 22.
  expect(cutAddClip(film, { name: 'words.mp3' }, 'voice')).toMatchObject({ at });
});

test('the job holds what is seen and heard, with every end closed', () => {
  const film = filmOf({
    clips: [{ name: 'ten.mp4', off: true, fx: { kf: { vol: [[0, 50]], zoom: [[0, 120]] } } }],
    over: [clip('hi', 2, { ln: 1 }), clip('no', 2, { ln: 2 }), clip('lo', 1)],
    texts: [caption('t', 1, 2)],
    voice: [sound('a', 0, 0, { from: 5 }), sound('b', 0, 1, { off: true })],
    tracks: [
      { vol: 50, items: [sound('c', 0, 2, { vol: 80 })] },
      { mute: true, items: [sound('d', 0, 2)] },
    ],
    mute: { v: true, v4: true },
  });
  const paint = (_: unknown, w: number, h: number) => ({
    png: `${w}x${h}`,
    box: { left: 0.2, top: 0.5, width: 0.4, height: 0.5 },
  });
  const job = cutJob(film, null, paint);
  // A clip that is off stays in the job with its mark, while a sound that is off and pieces on
  // muted lanes are left out. Overlays run from the lowest lane up, and a painted box is given by
  // its centre: 0.2 + 0.4 / 2 = 0.4.
  expect(job).toMatchObject({
    clips: [{ to: 10, vol: 0, off: true, tr: null }],
    over: [{ to: 1 }, { to: 2 }],
    overlays: [{ png: '1080x1920', at: 1, cx: 0.4, cy: 0.75 }],
    voice: [{ from: 5, to: 30 }],
    extra: [{ vol: 40 }],
  });
  // The muted clip loses its volume keys in the job only; the film keeps them.
  expect([Object.keys(job.clips[0]?.fx.kf ?? {}), film.cut.clips[0]?.fx.kf.vol]).toEqual([
    ['zoom'],
    [[0, 50]],
  ]);
  film.cut.hide.t = true;
  expect(cutJob(film, null, paint).overlays).toEqual([]);
});

test('keys are set under the playhead, and the last one leaves its value behind', () => {
  const film = filmOf({ clips: [clip('A', 5, { gap: 1 })] });
  const c = clipOf(film, 'A');
  const at = (time: number, act: () => unknown) => {
    film.prog.T = time;
    act();
    return JSON.stringify(c.fx.kf.zoom ?? c.fx.zoom);
  };
  // A starts at 1, so the playhead at 4 is its second 3. At 0 it is before the clip, where no key
  // can be set and only the plain value changes. At 4.01 the key at 3 is close enough to be
  // rewritten instead of joined by a second one.
  expect([
    at(0, () => kfSet(film, c, 'zoom', 110)),
    at(0, () => kfToggle(film, c, 'zoom')),
    at(4, () => kfToggle(film, c, 'zoom')),
    at(2, () => kfSet(film, c, 'zoom', 180)),
    at(4.01, () => kfSet(film, c, 'zoom', 200)),
    at(2, () => kfToggle(film, c, 'zoom')),
    at(4, () => kfToggle(film, c, 'zoom')),
  ]).toEqual(['110', '110', '[[3,110]]', '[[1,180],[3,110]]', '[[1,180],[3,200]]', '[[3,200]]', '200']);
  expect(cutFadeAt({ fi: 3, fo: 0 }, 1, 4)).toBe(0.5);
});

test('markers toggle, and are stops like the starts of clips', () => {
  const film = filmOf({ clips: [clip('A', 3), clip('B', 6)], music: [sound('m', 0, 12)] });
  for (const time of [5, 2, 4.8, 4.9]) cutMarkToggle(film, time);
  expect(film.cut.marks.map(({ at }) => at)).toEqual([2, 5]);
  // From 2 the start of B at 3 comes before the marker at 5. At 9 the clips end, and the longer
  // music offers no further stop.
  expect([cutStopNext(film, 2, 1), cutStopNext(film, 2, -1), cutStopNext(film, 9, 1)]).toEqual([3, 0, 9]);
});

test.each([
  [null, 5, 'in', [5, 5]],
  [[5, 5], 9, 'out', [5, 9]],
  [[5, 9], 4, 'out', [4, 5]],
  [[5, 9], 10, 'in', [10, 10]],
  [[5, 5], 3, undefined, [3, 5]],
  [[5, 8], 12, undefined, [12, 12]],
  [[12, 12], 12.1, undefined, null],
] as const)('red lines %j, marked at %d as %s', (pair, T, end, lines) => {
  // An out line at 4 before the in line at 5 swaps the two, an in line behind the range starts
  // afresh, and a click within 0.2 of a single line removes it.
  const marked = vtlMarkSet(pair && { a: pair[0], b: pair[1] }, T, end);
  expect(marked && [marked.a, marked.b]).toEqual(lines);
});

test('times are written and read as timecodes', () => {
  expect([progCode(3661.5, 30), progCode(0.1 * 3, 30), vtlTime(59.6), vtlTime(7.2)]).toEqual([
    '01:01:01:15',
    '00:00:00:09',
    '1:00',
    '00:07',
  ]);
  const typed = ['4615', ' 1:20 ', '+30', '−900', '1.2;15', '0:0:0:99', '+0:05', '', 'x', '1e3'];
  // Plain digits are read in pairs from the right, so 4615 is 46 seconds and 15 frames. With a
  // sign they count frames from the current 10: +30 gives 11, and −900 would fall below 0 and
  // stops there. A frame number of 99 is held to 29.
  expect(typed.map((raw) => vtlCodeParse(raw, 10, 30))).toEqual([
    46.5,
    80,
    11,
    0,
    62.5,
    29 / 30,
    15,
    null,
    null,
    null,
  ]);
  expect(
    [rulerScale(60, 30), rulerScale(240, 30), rulerScale(8, 30), rulerScale(60, 24)].map(Object.values),
  ).toEqual([
    [2, 5 / 30, 1],
    [10 / 30, 1 / 30, 5 / 30],
    [10, 1, 5],
    [2, 0.5, 1],
  ]);
  expect([rulerLabel(1.5, 1 / 3, 30), rulerLabel(3600, 2, 30)]).toEqual(['00:01.15', '1:00:00']);
});
