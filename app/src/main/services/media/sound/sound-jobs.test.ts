/*
 * Follows a sound job from raw input to request body: normalizeSong cleans it, quoteSong prices
 * the clean job, and buildSound turns it into the body that is compared here. The last two tests
 * turn to the audio that comes back, its length and its unpacking from a zip. They work on real
 * bytes, made on the spot and then cut or spoiled.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { makeMedia } from '../../../../../test/clips.ts';
import { zipOf } from '../../../../../test/doubles/media-outputs.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { audioSeconds, unzipAudio } from './media-audio-file.ts';
import { normalizeSong, quoteSong } from './song-jobs.ts';
import { buildSound } from './song-requests.ts';

/**
 * The cast skips the error form of buildSound's answer. A refused job gives undefined here, which
 * fails the match.
 */
const bodyOf = (raw: object) => (buildSound(normalizeSong(raw), 'https://source') as { body: object }).body;

// Each row holds a raw job, the fields expected after cleaning, and the total. Names such as
// "constructor" exist on every plain object, so a bare table lookup would wrongly find them.
// Numbers go to the nearest bound: length 3 becomes 10, 9 variants become 4, duration 900 becomes
// 60.
test.each([
  [
    { model: 'constructor', variants: 'many', genre: 'toString', length: 3 },
    { model: 'minimax-2.6', variants: 1, genre: '', length: 10 },
    0.15,
  ],
  [{ model: 'eleven-music' }, { length: 0, weirdness: 50 }, 2.4],
  [{ model: 'eleven-music', length: 61, variants: 9 }, { variants: 4 }, 6.4],
  [{ kind: 'stems', song: '../x.mp3', variants: 3 }, { song: 'x.mp3' }, 0.15],
  [
    { kind: 'speech', model: 'speech-hd', text: 'a'.repeat(500), speed: 3, pitch: 2.6 },
    { speed: 2, pitch: 3 },
    0.05,
  ],
  [
    { kind: 'speech', model: 'eleven-v3', text: 'Hi', gender: 'female', emotion: 'fearful' },
    { voice: 'Sarah', emotion: 'neutral' },
    0.01,
  ],
  [{ kind: 'sfx', model: 'mirelo-sfx', duration: 900, loop: true }, { duration: 60, loop: false }, 1.2],
])('%j is made clean and priced', (raw, clean, total) => {
  expect(normalizeSong(raw)).toMatchObject(clean);
  expect(quoteSong(normalizeSong(raw)).total).toBe(total);
});

test('a duet is described sentence by sentence, and its marks are not sung', () => {
  // (хор) names neither the man, the woman nor both, so it leaves the lyrics without adding a
  // singer to the prompt. The language comes out as Armenian although the headings are Cyrillic.
  const lyrics = '[Куплет] (М)\nԲարև\n[Бридж] (хор)\n [ Припев ] (вместе)\nաշխարհ';
  const song = {
    voice: 'duet',
    genre: 'piano',
    tempo: 'slow',
    style: 'live.. ',
    exclude: 'drums.',
    length: 150,
    weirdness: 70,
    influence: 30,
  };
  expect(bodyOf({ ...song, lyrics })).toMatchObject({
    lyrics: '[Куплет]\nԲարև\n[Бридж]\n[Припев]\nաշխարհ',
    prompt: [
      'Solo grand piano, played with rubato, ~75 BPM. live. Duet of a warm male baritone and a rich female mezzo-soprano.',
      'Who sings: Куплет — the man; Припев — both together in harmony. Sung in Armenian with clear pronunciation.',
      'Avoid: drums. Length: about 3 min. Make the arrangement unusual and experimental. Treat the style above only as a loose hint.',
    ].join(' '),
  });
});

test.each([
  [
    { model: 'mureka-9.5', voice: 'none', lyrics: 'Слова' },
    { lyrics: '[Instrumental]', prompt: 'Instrumental, no vocals.' },
  ],
  [
    { model: 'eleven-music', voice: 'none', length: 75 },
    { prompt: 'Instrumental, no vocals.', music_length_ms: 75_000 },
  ],
  [
    { model: 'suno-5', voice: 'female', length: 400 },
    { version: 'v5', auto_lyrics: true, vocal_gender: 'Female', duration: 360 },
  ],
  [
    { kind: 'edit', mode: 'intro', at: 0.4 },
    { extend_at: 1000, extend_type: 'head' },
  ],
  [
    { kind: 'edit', lyrics: 'New words', at: 2.5 },
    { lyrics: '[Verse]\nNew words', extend_at: 2500, extend_type: 'tail' },
  ],
  [
    { kind: 'speech', text: 'Привет' },
    { voice_id: 'Russian_ReliableMan', language_boost: 'Russian' },
  ],
  [{ kind: 'speech', text: '| Rose | 3 |\n|---|---|\n| Lily | 4 |' }, { text: 'Rose, 3\nLily, 4' }],
  [{ kind: 'speech', text: 'Привет', gender: 'female' }, { voice_id: 'Russian_BrightHeroine' }],
  [
    { kind: 'speech', model: 'eleven-v3', text: 'Hi', emotion: 'whisper' },
    { text: '[whispers] Hi', stability: 0.5 },
  ],
  [
    { kind: 'speech', model: 'omnivoice', text: 'Hi', emotion: 'whisper' },
    { voice_description: 'male, young adult, moderate pitch, whisper' },
  ],
])('%j is sent as %j', (raw, body) => expect(bodyOf(raw)).toMatchObject(body));

test.each([
  ['wav', ''],
  ['flac', ''],
  ['mp3', '-q:a 4'],
  ['mp3', '-ar 22050 -ac 2'],
  ['mp3', '-write_xing 0'],
])('the length of a %s made with "%s" is read from its header', (ext, more) => {
  // Splitting an empty string gives one empty argument, which the filter removes before it reaches
  // the recipe.
  const recipe = { sound: 'sine=440', seconds: 7, more: more.split(' ').filter(Boolean) };
  const bytes = readFileSync(makeMedia(join(tempFolder(), `a.${ext}`), recipe));
  expect(Math.abs(audioSeconds(bytes, ext) - 7)).toBeLessThan(0.11);
  expect(audioSeconds(bytes.subarray(0, 20), ext)).toBe(0);
});

test('a zip gives its sounds, but none that is hidden, damaged or swells past the ceiling', () => {
  const names = ['damaged.mp3', 'a/vocals.WAV', '__MACOSX/._vocals.wav', 'notes.txt', 'bomb.mp3'];
  const zip = zipOf(
    names.map((name) => ({ name, bytes: Buffer.alloc(name === 'bomb.mp3' ? 9000 : 90, name) })),
  );
  // A local zip header has 30 bytes and "damaged.mp3" has 11, so the first entry's data starts at
  // 41. In the central directory the name stands at 46 and the unpacked size at 24, hence the 22
  // below.
  zip.fill(0xff, 41, 45);
  // The bomb claims to be small.
  zip.writeUInt32LE(90, zip.lastIndexOf('bomb.mp3') - 22);
  expect(unzipAudio(zip, 100)).toEqual([{ name: 'vocals.WAV', buf: Buffer.alloc(90, 'a/vocals.WAV') }]);
  // The cut takes off the directory at the zip's end, and the answer is an empty list, not an
  // exception.
  expect(unzipAudio(zip.subarray(0, 200), 100)).toEqual([]);
});
