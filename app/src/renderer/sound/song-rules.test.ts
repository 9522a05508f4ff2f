/*
 * Checks the rules of the sound board by calling them with plain values: stored input becomes
 * forms, lyrics become parts, and prices, selections and peaks are worked out. One test instead
 * compares the renderer's lists with the JSON data and the dictionary, so an entry added in one
 * place fails until the others have it. The tests share no state, and many expected numbers can be
 * worked out by hand from the input.
 */
import { expect, test } from 'vitest';
import songs from '../../../data/media/songs.json' with { type: 'json' };
import voices from '../../../data/media/voices.json' with { type: 'json' };
import { STRINGS } from '../../shared/strings-dict.ts';
import * as lists from './catalogues.ts';
import { barsOf, editOrder, soundPeaks, soundSelLines, soundSongParts } from './editor/song-math.ts';
import { soundPrice, speechPrice } from './estimates.ts';
import { sfxForm, songForm, speechForm } from './forms.ts';
import {
  type LyricPart,
  soundLyricParts,
  styleToggled,
  suggestedStyles,
  withIdea,
  withNextSinger,
  withoutHeadings,
} from './lyrics.ts';

test('a stored value that fails its check takes the default', () => {
  // Comparing with `songForm(null)` spares a second copy of the defaults here, and also shows that
  // no field is added or lost.
  expect(
    songForm({ variants: 5, weirdness: 101, influence: 50.5, length: 200, voice: 'choir', style: 7 }),
  ).toEqual(songForm(null));
  // -1 is an allowed length although 200 is not, and a title that is too long is cut instead of
  // dropped.
  expect(songForm({ length: -1, title: 'x'.repeat(99) })).toMatchObject({
    length: -1,
    title: 'x'.repeat(80),
  });
  // 0 is a finite number, but `|| 1` still replaces it as a speed.
  expect(speechForm({ speed: 0, pitch: 'high', gender: 'other', own: 1, voice: '' })).toEqual(speechForm([]));
  expect(sfxForm({ duration: '9', loop: 'yes' })).toMatchObject({ duration: 5, loop: false });
});

test('every entry of every list has its words in three languages, and the service knows every choice', () => {
  const { keys } = Object;
  // Each name here is the middle of a dictionary key. Genres are looked up among the styles, and
  // an edit needs three keys: its name, its hint and its note.
  const families = {
    m: keys({ ...songs.models, ...voices.speech, ...voices.sfx }),
    vs: lists.SOUND_VOICES,
    voice: lists.SOUND_VOICES,
    male: lists.SOUND_MALE,
    female: lists.SOUND_FEMALE,
    mood: lists.SOUND_MOODS,
    tempo: lists.SOUND_TEMPOS,
    lang: [...lists.SOUND_LANGS, ...voices.langs],
    style: [...lists.SOUND_STYLES, ...lists.SOUND_GENRES],
    idea: lists.SOUND_SFX_IDEAS,
    vn: keys(voices.voices),
    emo: [...voices.emotions, ...voices.omni.delivery],
    tag: keys(voices.tags),
    stab: keys(voices.stability),
    age: keys(voices.omni.ages),
    tone: keys(voices.omni.tones),
    accent: keys(voices.omni.accents),
    edit: lists.SOUND_EDITS.flatMap((edit) => [edit, `${edit}Hint`, `${edit}Note`]),
  };
  const wanted = Object.entries(families).flatMap(([family, all]) =>
    all.map((key) => `msound.${family}.${key}`),
  );
  // Comparing with an empty list makes a failure print the very keys that lack a language. A key
  // that is missing altogether counts as having none.
  expect(wanted.filter((key) => keys(STRINGS[key] ?? {}).length !== 3)).toEqual([]);
  // `toEqual` heeds order, so these lists must also follow the order of the JSON data.
  expect([lists.SOUND_GENRES, lists.SOUND_MOODS, lists.SOUND_LANGS, lists.SOUND_TEMPO_BPM]).toEqual([
    keys(songs.genres),
    keys(songs.moods),
    songs.langs,
    songs.tempos,
  ]);
});

test('lyrics fall into parts, and a mark goes round the singers without touching another line', () => {
  // With 41 characters between its brackets this is no heading, and so it is expected among the
  // lines of the part above it.
  const long = `[${'x'.repeat(41)}]`;
  // The last mark is a property name that plain objects inherit. Singers are looked up in a `Map`,
  // so it finds nothing and `who` stays empty.
  let text = `before\n  [Куплет 1]\n one \n\n${long}\n[Chorus] ( F )\n[End] (constructor)`;
  expect(soundLyricParts(text)).toEqual([
    { line: 1, tag: 'Куплет 1', who: '', lines: ['one', long] },
    { line: 5, tag: 'Chorus', who: 'female', lines: [] },
    { line: 6, tag: 'End', who: '', lines: [] },
  ]);
  const first = text;
  // The parts are read anew in each round, since `who` comes from the heading just changed. Four
  // steps go from no singer through male, female and both back to none.
  const headings = [1, 2, 3, 4].map(() => {
    text = withNextSinger(text, soundLyricParts(text)[0] as LyricPart);
    return text.split('\n')[1];
  });
  expect(headings).toEqual(['  [Куплет 1] (м)', '  [Куплет 1] (ж)', '  [Куплет 1] (вместе)', '  [Куплет 1]']);
  expect(text).toBe(first);
  expect(withoutHeadings('[Verse]\n[Chorus] (m)\n')).toBe('');
});

// The calls run while the table is built. 61 seconds count as 2 minutes, so 2 × 0.5 × 2 variants
// is 2; length 0 counts as 180 seconds, 3 × 0.5 = 1.5. With a `ref` the price of 9 is ignored:
// 0.15 × 2 = 0.3. Ten characters would cost 0.0006 and are raised to the minimum of 0.01.
test.each([
  [styleToggled(' rock ,, Pop,slow ', 'pop'), 'rock, slow'],
  [styleToggled('synth pop', 'Pop'), 'synth pop, Pop'],
  [suggestedStyles(`1. warm folk\n2) «duduk».,${'x'.repeat(31)}`), ['warm folk', 'duduk']],
  [suggestedStyles('1. 80s disco, 2 - 120 BPM, "70-е"'), ['80s disco', '120 BPM', '70-е']],
  [withIdea('a roof, ', 'rain'), 'a roof, rain'],
  [withIdea(' ', 'rain'), 'rain'],
  [soundPrice({ perMinute: 0.5 }, 61, { ref: '', variants: 2 }), 2],
  [soundPrice({ perMinute: 0.5 }, 0, { ref: '', variants: 1 }), 1.5],
  [soundPrice({ price: 9 }, 0, { ref: 'a.mp3', variants: 2 }), 0.3],
  [[10, 2000].map((length) => speechPrice({ perK: 0.06, min: 0.01 }, 'x'.repeat(length))), [0.01, 0.12]],
])('%j', (found, expected) => expect(found).toEqual(expected));

test('the parts share the song by their lines, between a lead and a tail', () => {
  const names = { intro: 'intro', outro: 'outro' };
  const lyrics = '[A] (m)\n1\n2\n3\n4\n[B]\n5\n6\n7\n8\n[C]\n9\n10\n[D]\n11\n12';
  const parts = soundSongParts({ kind: 'song', lyrics, voice: 'male' }, 300, names);
  // The lead ends at 12 and the tail starts at 285, which leaves 273 seconds for 12 lines, 22.75
  // each. A has four lines: 12 + 91 = 103. C has two: 194 + 45.5 = 239.5. A's mark names the
  // song's own voice, so its `who` is empty.
  expect(parts.map(({ tag, who, b }) => [tag + who, b])).toEqual(
    Object.entries({ intro: 12, A: 103, B: 194, C: 239.5, D: 285, outro: 300 }),
  );
  // B ends exactly where the selection starts and gives no lines.
  expect(soundSelLines(parts, { a: 194, b: 300 })).toBe('9\n10\n11\n12');
  // A song that opens with its own intro gets no added lead; that part starts at 0.
  expect(soundSongParts({ kind: 'song', lyrics: '[Intro] (f)', voice: 'duet' }, 100, names)[0]).toMatchObject(
    { tag: 'Intro', who: 'female', a: 0 },
  );
  expect(soundSongParts({ kind: 'edit', lyrics }, 300, names)).toEqual([]);
});

test.each([
  ['music', ' x', { a: 1.4, b: 9 }, { mode: 'intro', lyrics: ' x', at: 9, until: 0 }],
  ['music', ' ', { a: 1.5, b: 9 }, { mode: 'words', lyrics: '[Instrumental]', at: 1.5, until: 9 }],
  ['words', ' x ', { a: 0, b: 9 }, { mode: 'words', lyrics: 'x', at: 0, until: 9 }],
  ['extend', 'x', null, { mode: 'extend', lyrics: 'x', at: 60, until: 0 }],
  ['words', 'x', null, null],
] as const)('the button %s with %j over %j', (button, text, sel, job) => {
  // The first two rows hold the border: from 1.4 the music becomes an intro, from 1.5 it replaces
  // the span. Without a selection only `extend` gives an order, at the song's end of 60.
  expect(editOrder(button, text, sel, 60)).toEqual(job && { kind: 'edit', ...job });
});

test('the loudest peak is 1, and no bar is left without a peak', () => {
  const samples = new Float32Array(6400).fill(0.1).fill(-0.4, 3200, 3210);
  // The burst is negative, so peaks go by size without sign: 0.1 / 0.4 = 0.25. Sample 3200 opens
  // the third of four bars.
  expect(barsOf(soundPeaks(samples), 4)).toEqual([0.25, 0.25, 1, 0.25]);
  // Silence with fewer samples than bars: a division by the loudest peak, 0, would show up here as
  // NaN.
  expect(new Set(barsOf(soundPeaks(new Float32Array(3)), 900))).toEqual(new Set([0]));
});
