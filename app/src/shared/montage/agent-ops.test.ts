/*
 * Runs agents' montage jobs on small films and looks at three things: what `cutAiApply` does to
 * the film, what `timelineJobProblem` tells the agent beforehand, and what `cutAiSnapshot` shows.
 * They hang together: an agent takes ids and rounded times from a snapshot, its job is checked
 * against the text of that snapshot, and the film with its exact times must then take the same
 * operations. The examples in the agents' rules run through the film as well, so the rules can't
 * promise what it refuses. Applying a job changes the film in place, so tests build a fresh one.
 */
import { expect, test } from 'vitest';
import { videoBinStrings } from '../strings/video-bin.ts';
import { cutAiApply } from './agent-ops.ts';
import { TIMELINE_JOB_EXAMPLE, TIMELINE_OPS, timelineRules } from './agent-rules.ts';
import { cutText, cutUndo } from './history.ts';
import { timelineJobProblem } from './job-problem.ts';
import { cutLayout } from './layout.ts';
import { cutAiSnapshot } from './snapshot.ts';
import { caption, clip, DISSOLVE, filmOf, lane, sound, sources } from './testing/film.ts';

/**
 * A lane given in `more` replaces the whole default lane. With only other `clips`, the captions
 * and the sound keep these times.
 */
const start = (more = {}) =>
  filmOf({
    clips: [clip('A', 30)],
    texts: [caption('in', 13, 2), caption('on', 25, 2)],
    voice: [sound('s', 22, 3)],
    ...more,
  });

// Without 12 to 20, `in` (13-15) is gone and the rest comes 8 s earlier: `on` from 25 to 17, `s`
// from 22 to 14. With `ripple: false` the gap stays and nothing moves, but `in` still goes. Before
// a cut at 0.1 only a sliver would be left, so it goes too, and all moves by the full 5 s, not by
// 4.9.
test.each([
  [{ from: 12, to: 20 }, 'A 0-12, + 12-22', 'on 17-19', 's 14-17'],
  [{ from: '12', to: 20, ripple: false }, 'A 0-12, + 20-30', 'on 25-27', 's 22-25'],
  [{ from: 0.1, to: 5 }, 'A 0-25', 'in 8-10, on 20-22', 's 17-20'],
])('delete %j', (fields, ...lanes) => {
  const film = start();
  expect(cutAiApply(film, [{ op: 'delete', ...fields }])).toMatchObject({ changed: true, failures: 0 });
  expect([lane(film), lane(film, 't'), lane(film, 'a1')]).toEqual(lanes);
});

test('delete counts the time that a transition eats', () => {
  // The dissolve lasts 1 s, so B plays from 9 to 22, not from 10 to 23. Of it, 9-12 and 20-22 must
  // remain, and C stays at 22.
  const film = start({ clips: [clip('A', 10, DISSOLVE), clip('B', 13), clip('C', 3)] });
  cutAiApply(film, [{ op: 'delete', from: 12, to: 20, ripple: false }]);
  expect(lane(film)).toBe('A 0-10, B 9-12, + 20-22, C 22-25');
});

test.each([
  ['the scene before, which blends into theirs', 9.5, 19.5],
  ['a part of their scene', 22, 24],
  ['their whole scene', 19, 27],
])(
  'who speaks on another lane stays in step with their picture when an agent deletes %s',
  (_what, from, to) => {
    const blend = { tr: { type: 'fade', dur: 0.5 } };
    const coach = { name: 'ten.mp4', from: 1, to: 9 };
    // Two blends of 0.5 s put C at 10 + 10 - 1 = 19, so the sound starts there too and plays the
    // same source seconds, 1 to 9.
    const film = filmOf({
      clips: [clip('A', 10, blend), clip('B', 10, blend), clip('C', 9, coach)],
      voice: [sound('s', 19, 9, { ...coach, src: 'video' })],
    });
    expect(cutAiApply(film, [{ op: 'delete', from, to }])).toMatchObject({ changed: true, failures: 0 });
    // The expected times come from the layout after the cut, not from fixed numbers: each
    // remaining piece of the scene needs a sound with the same start and source seconds, and a
    // scene that is gone may leave no sound behind.
    const spans = cutLayout(film).clips.filter(({ c }) => c.name === coach.name);
    const shown = spans.map(({ c, start }) => [start, c.from, c.to]);
    expect(film.cut.voice.map((x) => [x.at, x.from, x.to])).toEqual(shown);
  },
);

// The agent is told so, and moves them itself: twice would be too far.
test.each([
  { op: 'add', name: 'long.mp4', to: 5, at: 0 },
  { op: 'trim', clip: 1, from: 5 },
  { op: 'remove', clip: 1, ripple: true },
])('%j leaves captions and sounds where they are', (operation) => {
  const film = start({ clips: [clip('A', 10), clip('C', 30)] });
  const before = lane(film);
  cutAiApply(film, [operation]);
  // Without a change in the picture, the next check would prove nothing.
  expect(lane(film)).not.toBe(before);
  expect([lane(film, 't'), lane(film, 'a1')]).toEqual(['in 13-15, on 25-27', 's 22-25']);
});

test.each([
  [{ from: 25, to: 30 }, [[1, 2]]],
  [{ from: 0, to: 5 }, [[1, 2]]],
  [
    { from: 5, to: 10 },
    [
      [1, 0],
      [0, 2],
    ],
  ],
])('a clip fades in and out as before when %j is deleted from it', (range, fades) => {
  // The fades belong to the outer ends of the clip. Cut off at either side, it keeps 1 and 2; cut
  // in the middle, the first piece keeps the fade-in, the second the fade-out, and the new edges
  // get 0.
  const film = start({ clips: [clip('A', 30, { fx: { fadeIn: 1, fadeOut: 2 } })] });
  cutAiApply(film, [{ op: 'delete', ...range }]);
  expect(film.cut.clips.map(({ fx }) => [fx.fadeIn, fx.fadeOut])).toEqual(fades);
});

// Agents have no other way to make a song quieter in its middle.
test.each<[string, object[]]>([
  [
    'the old piece is the first',
    [
      { id: 'm', to: 10 },
      { name: 'song.wav', at: 12, from: 10, to: 18, vol: 20 },
      { name: 'song.wav', at: 20, from: 18 },
    ],
  ],
  [
    'the old piece is in the middle and comes last',
    [
      { name: 'song.wav', at: 20, from: 18 },
      { name: 'song.wav', at: 2, to: 10 },
      { id: 'm', at: 12, from: 10, to: 18, vol: 20 },
    ],
  ],
  [
    'all are new',
    [
      { id: 'm', remove: true },
      { name: 'song.wav', at: 2, to: 10 },
      { name: 'song.wav', at: 12, from: 10, to: 18, vol: 20 },
      { name: 'song.wav', at: 20, from: 18 },
    ],
  ],
])('a song that an agent cuts in pieces fades in and out where it did before: %s', (_, pieces) => {
  // `m` plays from 2 to 32. The last piece starts at 20 with second 18 and so ends at 20 + 12 =
  // 32, where the fade-out of 3 belongs. `n` must keep its own.
  const film = start({ music: [sound('m', 2, 30, { fi: 1, fo: 3 }), sound('n', 40, 10, { fo: 2 })] });
  const ops = pieces.map((piece) => ({ op: 'audio', track: 'music', ...piece }));
  expect(cutAiApply(film, ops)).toMatchObject({ changed: true, failures: 0 });
  // The order in the lane depends on which piece the agent wrote first, so the pieces are compared
  // by time.
  const fades = film.cut.music.sort((one, other) => one.at - other.at).map(({ at, fi, fo }) => [at, fi, fo]);
  expect(fades).toEqual([
    [2, 1, 0],
    [12, 0, 0],
    [20, 0, 3],
    [40, 0, 2],
  ]);
});

test('a song that is played twice keeps its fades in both places when an agent cuts it in both', () => {
  // Both play the same seconds, so only their places tell the pieces apart: second 10 at 10 s
  // continues `m`, which began at 0, and second 10 at 40 s continues `n`, which began at 30.
  const film = start({ music: [sound('m', 0, 30, { fi: 1, fo: 3 }), sound('n', 30, 30, { fi: 1, fo: 3 })] });
  const quieter = (id: string, at: number) => [
    { id, to: 10 },
    { name: 'song.wav', at: at + 10, from: 10, vol: 20 },
  ];
  const ops = [...quieter('m', 0), ...quieter('n', 30)].map((piece) => ({
    op: 'audio',
    track: 'music',
    ...piece,
  }));
  cutAiApply(film, ops);
  const fades = film.cut.music.sort((one, other) => one.at - other.at).map(({ at, fi, fo }) => [at, fi, fo]);
  expect(fades).toEqual([
    [0, 1, 0],
    [10, 0, 3],
    [30, 1, 0],
    [40, 0, 3],
  ]);
});

test.each([
  ['its rest', 21],
  ['its end once more', 10],
])('a fade-out moves to the new end when an agent lets a song go on with %s', (_, from) => {
  const film = start({ music: [sound('m', 0, 20, { fo: 5 })] });
  // The first operation itself moves the end from 20 to 21, and the new piece follows on there.
  // That piece lasts only 2 s, yet the fade-out keeps its length of 5.
  const ops = [
    { op: 'audio', id: 'm', to: 21 },
    { op: 'audio', track: 'music', name: 'song.wav', at: 21, from, to: from + 2, vol: 30 },
  ];
  cutAiApply(film, ops);
  expect(film.cut.music.map(({ at, fo }) => [at, fo])).toEqual([
    [0, 0],
    [21, 5],
  ]);
});

test("the agent hears which operation can't be done after the ones before it, and nothing is written", () => {
  const film = cutAiSnapshot(start({ clips: [clip('A', 10), clip('B', 10)] }));
  // Only two texts go in, the job and the snapshot, so a job is judged without touching a film.
  const write = (...ops: object[]) =>
    timelineJobProblem(
      JSON.stringify({ kind: 'timeline', version: film.version, ops }),
      JSON.stringify(film),
    );
  const late = { op: 'transition', clip: 'A', type: 'fade' };
  // The message quotes the operation that fails, not the earlier one that took its clip away. In
  // the other order the same two are fine.
  expect(write({ op: 'remove', clip: 'A' }, { op: 'mark', at: 1 }, late)).toContain(JSON.stringify(late));
  expect(write(late, { op: 'remove', clip: 'A' })).toBe('');
  // This cuts A in the middle, after which its id no longer names a single piece.
  const half = { op: 'delete', from: 4, to: 6 };
  const blend = { op: 'transition', clip: 'A', type: 'fade', dur: 1 };
  expect(write(half, blend)).toContain('in several pieces by then');
  // From 4 to 14 the cut takes the end of A and the beginning of B. Each stays in one piece, so B
  // can still be named.
  expect([write(blend, half), write({ ...half, to: 14 }, { op: 'set', clip: 'B', vol: 50 })]).toEqual([
    '',
    '',
  ]);
  // The file is longer than 30 seconds, which the snapshot doesn't tell.
  expect(write({ op: 'add', name: 'long.mp4' }, { op: 'trim', clip: 3, from: 30 })).toBe('');
});

test('delete takes the times that the snapshot rounded', () => {
  // The snapshot says 12.334, which is 0.0003 s after the caption's real start. Taken literally,
  // the cut would leave a sliver of the caption. The mark lies just as little before the end of
  // the range, and must survive at the place of the cut.
  const film = start({ texts: [caption('in', 12.3337, 2)], marks: [{ at: 20.3337 }] });
  const [seen] = cutAiSnapshot(film).texts;
  cutAiApply(film, [{ op: 'delete', from: seen?.at, to: 20.334 }]);
  expect([lane(film, 't'), film.cut.marks[0]?.at]).toEqual(['', 12.334]);
});

test('the agent reads that a new film takes the shape of its first clip, unless a format is set', () => {
  const film = start({ clips: [] });
  expect(cutAiSnapshot(film).ratio).toMatch(/^9:16 until the first clip/);
  // Choosing the shape that is already there still counts as a choice, so the note about the first
  // clip disappears.
  cutAiApply(film, [{ op: 'format', ratio: '9:16' }]);
  expect(cutAiSnapshot(film).ratio).toBe('9:16');
});

test('a clip moved to where another begins stands before it, though the snapshot rounded that time', () => {
  // C begins at 55 + 35.01 = 90.01, a sum that can differ from the rounded time by a hair.
  // Compared exactly, D could land behind C.
  const film = start({ clips: [clip('A', 55), clip('B', 35.01), clip('C', 12), clip('D', 30)], texts: [] });
  const [, , third, last] = cutAiSnapshot(film).clips;
  cutAiApply(film, [{ op: 'move', clip: last?.id, at: third?.start }]);
  expect(film.cut.clips.map(({ id }) => id).join('')).toBe('ABDC');
});

test('a job is one step, and counts what fails', () => {
  const film = start();
  const before = cutText(film);
  // The two failures are the last two operations, which meet a locked track. The speed "fast" is
  // passed over without counting, and the zoom beside it is held at 400. An end at 60.05 is still
  // taken, while 60.1 fails in the next test.
  const ops = [
    { op: 'split', at: 10 },
    { op: 'trim', clip: 2, to: 60.05 },
    { op: 'set', clip: 2, speed: 'fast', fx: { zoom: 9999 } },
    { op: 'track', track: 'v', lock: true },
    { op: 'split', at: 5 },
    { op: 'delete', from: 1, to: 3 },
  ];
  expect(cutAiApply(film, ops)).toMatchObject({ changed: true, failures: 2 });
  expect([sources(film), film.cut.clips[1]?.fx.zoom]).toEqual(['0-10, 10-60.05', 400]);
  // A single undo brings back everything, the lock included, and leaves no further step.
  expect([cutUndo(film), cutText(film), film.hist]).toEqual([true, before, []]);
});

test('a job that fails throughout changes nothing', () => {
  const film = start();
  // An undone step must still be there to redo after a job without effect.
  film.redo.push('kept');
  // The first two names exist on every plain object, so a bare lookup would find them. `null` must
  // not pass for second 0, and clips are counted from 1, so 0 names none.
  const ops = [
    ...['__proto__', 'constructor', 'nope'].map((op) => ({ op })),
    null,
    { op: 'split', at: null },
    { op: 'trim', clip: 1, to: 60.1 },
    { op: 'move', clip: 1, at: 3599 },
    { op: 'remove', clip: 0 },
    { op: 'text', id: 'none' },
    { op: 'text', id: 'in', text: 5 },
    { op: 'audio', track: 'a3', name: 'song.wav' },
    { op: 'replace', clip: 'A', name: 'unknown.mp4' },
    { op: 'relink', clip: 1 },
  ];
  // Moving the playhead works, but is neither a failure nor a change: it adds no undo step.
  expect(cutAiApply(film, [...ops, { op: 'playhead', at: 4 }])).toMatchObject({
    changed: false,
    failures: ops.length,
  });
  expect([film.hist, film.redo, film.prog.T]).toEqual([[], ['kept'], 4]);
});

test('an operation with a field that it lacks fails, and the agent that writes the job hears what there is', () => {
  const film = start({ music: [{ id: 'song', name: 'song.wav' }] });
  const ops = [
    { op: 'audio', track: 'music', id: 'song', fadeOut: 4 },
    { op: 'set', clip: 1, fx: { blur: 5 } },
    { op: 'fade', clip: 1 },
  ];
  // One unknown field fails the whole operation, even where the others are right.
  expect(cutAiApply(film, ops)).toMatchObject({ changed: false, failures: 3 });
  const problem = timelineJobProblem(JSON.stringify({ kind: 'timeline', ops }), '');
  // One answer names all three problems, so the agent can mend them in one go.
  for (const words of ['"audio" has no "fadeOut", only track', '"fx" has no "blur"', 'no operation "fade"'])
    expect(problem).toContain(words);
  expect(timelineJobProblem(JSON.stringify(TIMELINE_JOB_EXAMPLE), '')).toBe('');
});

test.each([
  [{ op: 'transition', clip: 'A', dur: 1, type: 'crossfade' }, /"type" can't be "crossfade".*dissolve/],
  [{ op: 'transition', clip: 'A', type: 'fade', dur: 5 }, /"dur" can't be 5.*0\.2 to 2 s/],
  [{ op: 'set', clip: 'A', speed: 20 }, /"speed" can't be 20.*0\.1 to 10/],
  [{ op: 'set', clip: 'A', fx: { rot: 270 } }, /"rot" can't be 270.*rot -180 to 180/],
  [{ op: 'audio', name: 'song.wav', vol: 300 }, /"vol" can't be 300.*vol 0 to 200/],
  [{ op: 'text', text: 'Sea', size: 30 }, /"size" can't be 30.*2 to 20 percent/],
  [{ op: 'set', clip: 'A', fx: { look: 'sepia' } }, /"look" can't be "sepia".*vintage/],
  [{ op: 'over', name: 'a.mp4', fx: { fadeIn: 0.5 } }, /"fadeIn" can't be 0\.5.*opacity/],
  [{ op: 'text', text: 'Sea', color: 'red' }, /"color" can't be "red".*#rrggbb/],
  [{ op: 'text', text: 'Sea '.repeat(80) }, /300 characters/],
  [{ op: 'format', fps: 25 }, /"fps" can't be 25.*24, 30, 60/],
  [{ op: 'delete', from: '0:12', to: 20 }, /"from" can't be "0:12"/],
  [{ op: 'track', track: 'music', lock: true }, /"track" can't be "music".*a2 for music/],
  [{ op: 'track', track: 'v', mute: true }, /"track" can't be "v"/],
  [{ op: 'track', track: 'a3', mute: true }, /no track "a3"/],
  [{ op: 'audio', track: 'a3', name: 'song.wav' }, /no track "a3"/],
  [{ op: 'enable', clip: 'A', on: 'false' }, /"on" can't be "false"/],
  [{ op: 'remove', clip: 'long.mp4' }, /has the "id" "long\.mp4"/],
  [{ op: 'text', id: 'gone', at: 3 }, /has the "id" "gone"/],
])(
  'the agent hears what is wrong with %j, which the film would take as something else',
  (operation, word) => {
    // Ids and tracks can only be checked against a film, so the snapshot goes along.
    const film = cutAiSnapshot(start());
    const write = (...ops: object[]) =>
      timelineJobProblem(
        JSON.stringify({ kind: 'timeline', version: film.version, ops }),
        JSON.stringify(film),
      );
    expect(write(operation)).toMatch(word);
    // The counterpart: close to the refused values, but right. A length of 0 passes with "none",
    // numbers may be written as text, and a caption with a new id passes because it brings words,
    // unlike "gone" above. The order counts: track a3 exists only once `add` has made it.
    const fine = [
      { op: 'transition', clip: 'A', type: 'none', dur: 0 },
      { op: 'set', clip: 'A', speed: '1.333', ramp: 1, gap: 0, fx: { look: '', hold: 2, rev: false } },
      { op: 'text', id: 'in', size: 'l', bold: false, out: 'fade' },
      { op: 'text', id: 'new', text: 'Sea', size: 6.5 },
      { op: 'delete', from: '12', to: 12.3337, ripple: false },
      { op: 'track', track: 'a2', lock: true },
      { op: 'track', add: true },
      { op: 'audio', track: 'a3', name: 'song.wav' },
    ];
    expect(write(...fine)).toBe('');
  },
);

test('the agent hears of a job that would never be read, or only in part', () => {
  const op = { op: 'mark', at: 1 };
  const write = (job: object) => timelineJobProblem(JSON.stringify({ kind: 'timeline', ...job }), '');
  expect(write({ ops: Array(101).fill(op) })).toContain('at most 100 operations');
  expect(write({ operations: [op] })).toContain('no operations in "ops"');
  // The same job passes without `render`, so the complaint can only come from that field.
  const look = { ops: [{ op: 'playhead', at: 1 }] };
  expect([write(look), write({ ...look, render: true })]).toEqual([
    '',
    expect.stringContaining('press "Build"'),
  ]);
  expect(write({ ops: [op], status: 'applied' })).toContain('Write a new job');
  expect(timelineJobProblem('{"kind": "timeline", "ops": [', '')).toContain('no valid JSON');
});

// Vitest spreads each row into arguments, so the inner array arrives as the list of operations of
// one job.
test.each([...TIMELINE_OPS.map(([example]) => [[example]]), [TIMELINE_JOB_EXAMPLE.ops]])(
  'the example in the rules works: %j',
  (ops) => {
    // Relinking fails on a clip without `alink`, as an earlier test shows, so only examples that
    // relink get one.
    const alink = JSON.stringify(ops).includes('relink') ? 'x' : '';
    const clips = [clip('clip-id', 10, { alink }), clip('B', 10), clip('C', 10)];
    const film = filmOf({ clips, texts: [caption('caption-id', 0, 1)] });
    const { changed, failures } = cutAiApply(film, ops);
    // An example that only moves the playhead reports no change; there the new time shows that it
    // worked.
    expect([changed || film.prog.T > 0, failures]).toEqual([true, 0]);
    expect(timelineRules('/s').join('\n')).toContain(JSON.stringify(ops[0]));
  },
);

test('agents know the button with which the person brings their clips in', () => {
  // The label is read from the interface's own strings, so renaming the button without the rules
  // fails here.
  expect(timelineRules('/s').join()).toContain(`the button "${videoBinStrings['mvideo.ownVideo']?.en}"`);
});

test('the film has another version once its seconds or words change, and not for a look or a click', () => {
  const { version } = cutAiSnapshot(start());
  // Each change starts from a new film, so the edits don't add up. Equal films must get equal
  // versions, or the comparison would mean nothing.
  const after = (change: (film: ReturnType<typeof start>) => unknown) => {
    const film = start();
    change(film);
    return cutAiSnapshot(film).version;
  };
  const harmless = after((film) => {
    Object.assign(film.cut.texts[0] ?? {}, { color: '#ff0000' });
    Object.assign(film.cut.clips[0]?.fx ?? {}, { warm: 20 });
    Object.assign(film, { sel: { track: 'v', id: 'A' }, range: { a: 1, b: 2 } });
    film.prog.T = 4;
  });
  expect(harmless).toBe(version);
  const edits = [
    { op: 'add', name: 'ten.mp4', at: 0 },
    { op: 'trim', clip: 1, from: 1 },
    { op: 'text', id: 'in', text: 'Cake' },
    { op: 'audio', id: 's', at: 23 },
  ];
  for (const edit of edits) expect(after((film) => cutAiApply(film, [edit]))).not.toBe(version);
});

test('the snapshot calls clips as the person does, and names only what differs from the plain case', () => {
  // The total is 10 + 10 - 1 = 19, as the dissolve overlaps both clips. Muting v mutes it, while
  // for v3 the same switch shows up as hidden.
  const film = start({
    clips: [clip('A', 10, { ...DISSOLVE, fx: { zoom: 120 } }), { id: 'B', name: 'ten.mp4' }],
    over: [{ name: '1798-1.jpg', image: true }],
    texts: [{ text: 'Day one', plate: true }],
    lock: { t: true },
    hide: { t: true },
    mute: { v: true, v3: true },
  });
  film.photos = [{ name: '1798-1.jpg', path: '', meta: { title: 'Our harbour' } }];
  // The ends are the wrong way round on purpose: the snapshot puts them in order and rounds 1/3 to
  // 0.333.
  film.range = { a: 5, b: 1 / 3 };
  film.items = [{ name: 'ten.mp4', path: '', meta: { title: 'Our boat', duration: 10 } }];
  const seen = JSON.parse(JSON.stringify(cutAiSnapshot(film)));
  expect(seen).toMatchObject({
    total: 19,
    range: { from: 0.333, to: 5 },
    locked: ['t'],
    hidden: ['t', 'v3'],
    muted: ['v'],
    texts: [{ plate: true }],
    selected: null,
    over: [{ title: 'Our harbour' }],
  });
  // Unlike the looser match above, `toEqual` also refuses extra fields: A may have no title or
  // overlap, and the plain `fx` of B must be empty.
  const common = { from: 0, to: 10, speed: 1, vol: 100, gap: 0 };
  expect(seen.clips).toEqual([
    {
      n: 1,
      id: 'A',
      name: 'long.mp4',
      start: 0,
      end: 10,
      ...common,
      transitionToNext: DISSOLVE.tr,
      fx: { zoom: 120 },
    },
    {
      n: 2,
      id: 'B',
      name: 'ten.mp4',
      title: 'Our boat',
      start: 9,
      end: 19,
      ...common,
      overlapWithPrev: 1,
      fx: {},
    },
  ]);
});
