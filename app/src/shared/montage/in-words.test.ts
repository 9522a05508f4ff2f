/*
 * Checks how a timeline job is put into words: each test gives operations and a film snapshot to
 * `timelineInWords` and compares the lines that come back. Most go through `told`, which uses one
 * small shared film; the tests of lengths and of clip numbers bring films of their own, because
 * they need clips with real in and out points. The language is shared module state, so it is set
 * anew before each test.
 */
import { beforeEach, expect, test } from 'vitest';
import { setCurrentLang } from '../ui-lang.ts';
import { TIMELINE_OPS } from './agent-rules.ts';
import { timelineInWords } from './in-words.ts';

/**
 * Every id here ends in "-id", which the pattern in the test of all operations looks for. Keep
 * that ending when adding an item, or a leaked id goes unnoticed.
 */
const FILM = JSON.stringify({
  clips: [{ n: 1, id: 'clip-id', name: '2026-07-01.mp4', title: 'Beach' }],
  texts: [{ id: 'caption-id', text: 'Day two' }],
  music: [{ id: 'sound-id', name: 'song.wav', title: 'Sea song' }],
  over: [{ id: 'over-id', name: 'photo.png', title: 'Map' }],
});
/**
 * Only this file has a library title. Others, such as new.png, are told by their file name.
 */
const titles = () => new Map([['20261205-1.mp4', 'The cake']]);
const told = (...ops: object[]) =>
  timelineInWords(JSON.stringify({ kind: 'timeline', ops }), () => FILM, titles);

beforeEach(() => void setCurrentLang('en'));

test('clips and captions have their names, and times are minutes and seconds', () => {
  const lines = told(
    { op: 'delete', from: 72, to: 80.5 },
    { op: 'move', clip: 'clip-id', at: 30 },
    { op: 'set', clip: 1, speed: 1.5, fx: { look: 'warm' } },
    { op: 'removeText', id: 'caption-id' },
    { op: 'text', text: 'Later', at: 12, dur: 2 },
    { op: 'add', name: '20261205-1.mp4', from: 0, to: 4 },
  );
  // 80.5 s is 805 tenths: one whole 600 and 205 left, hence 1:20.5. The added piece begins at 0 of
  // its file, so only its length is told.
  expect(lines).toEqual([
    'Cuts out 1:12 to 1:20.5, and what follows moves up',
    'Scene 1 · Beach: starts at 0:30',
    'Scene 1 · Beach: speed 1.5, look Warm',
    'Removed: Day two',
    'New: Later, starts at 0:12, lasts 2 s',
    'New: The cake, lasts 4 s',
  ]);
});

// Null counts as not given, so a null id makes a new caption. An id that the film doesn't hold
// does too. An empty text is still a change and shows as a dash, and a text that equals a file
// name is not swapped for that file's title.
test.each([
  [{ op: 'text', id: 'caption-id', text: 'Day three' }, 'Day two: → Day three'],
  [{ op: 'text', id: 'caption-id', text: 'Day three', dur: 2 }, 'Day two: → Day three, lasts 2 s'],
  [{ op: 'text', id: 'caption-id', text: '' }, 'Day two: → —'],
  [{ op: 'text', id: 'caption-id', dur: 2 }, 'Day two: lasts 2 s'],
  [{ op: 'text', id: 'caption-id', size: 'l' }, 'Day two: size 7.5%'],
  [{ op: 'text', id: 'caption-id', text: 'song.wav' }, 'Day two: → song.wav'],
  [{ op: 'text', id: null, text: 'Day three', dur: null }, 'New: Day three'],
  [{ op: 'text', id: 'own-id', text: 'Day three' }, 'New: Day three'],
  [{ op: 'audio', track: 'music', id: 'sound-id', name: '20261205-1.mp4' }, 'Sea song: → The cake'],
  [{ op: 'audio', track: 'music', id: 'sound-id', off: true }, 'Sea song: disable'],
  [{ op: 'over', id: 'over-id', name: 'new.png', off: false }, 'Map: → new.png, enable'],
  [{ op: 'over', id: 'over-id', ln: 2 }, 'Map: lane V4'],
  [
    {
      op: 'set',
      clip: 1,
      fx: {
        kf: {
          px: [
            [0, -100],
            [8.2, 0],
          ],
        },
      },
    },
    'Scene 1 · Beach: shift X -100 → 0',
  ],
  [{ op: 'replace', clip: 'clip-id', name: '20261205-1.mp4' }, 'Scene 1 · Beach: → The cake'],
  [{ op: 'transition', clip: 'clip-id' }, 'Scene 1 · Beach: No transition'],
  [{ op: 'transition', clip: 'clip-id', type: 'none', dur: 0.5 }, 'Scene 1 · Beach: No transition'],
])('a change is told with what the thing becomes: %j', (op, line) => {
  expect(told(op)).toEqual([line]);
});

test('of a piece the person hears how long it plays in the film, not the seconds of its file', () => {
  const film = JSON.stringify({
    clips: [{ n: 1, id: 'town', name: 'town.mp4', title: 'Town', from: 0, to: 20, speed: 1 }],
    music: [{ id: 'song', name: 'song.wav', title: 'Evening', at: 100, from: 10, to: 90 }],
  });
  const ops = [
    { op: 'audio', track: 'music', id: 'song', at: 80, to: 97.3 },
    { op: 'audio', track: 'music', id: 'song', from: 0, to: 30 },
    { op: 'audio', track: 'music', name: 'new.wav', at: 30, from: 5, to: 13 },
    { op: 'set', clip: 'town', speed: 2, fx: { fadeIn: 0.5 } },
    { op: 'trim', clip: 'town', from: 4 },
    { op: 'add', name: 'map.png', image: true, to: 3 },
  ];
  // The first line takes the missing `from` out of the snapshot: 97.3 - 10 = 87.3 s, or 1:27.3.
  // The trim counts on the speed set just before it: (20 - 4) / 2 = 8 s.
  expect(timelineInWords(JSON.stringify({ kind: 'timeline', ops }), () => film, titles)).toEqual([
    'Evening: starts at 1:20, lasts 1:27.3',
    'Evening: from 0:00 of the file, lasts 30 s',
    'New: new.wav, starts at 0:30, from 0:05 of the file, lasts 8 s',
    'Scene 1 · Town: speed 2, fade in 0.5 s',
    'Scene 1 · Town: from 0:04 of the file, lasts 8 s',
    'New: map.png, lasts 3 s',
  ]);
});

test('a number names the clip that has it by then, such as the half that the same job cut off', () => {
  const clip = (n: number, title: string) => ({ n, id: title, name: `${title}.mp4`, title, from: 0, to: 10 });
  const film = JSON.stringify({ clips: [clip(1, 'Beach'), clip(2, 'Sunset'), clip(3, 'Town')] });
  // After the split the order is Beach, its second half, Sunset, Town, so 3 means Sunset, though
  // its line keeps the snapshot's number 2. Removing 2 takes the new half, and the added clip then
  // becomes the fourth.
  const ops = [
    { op: 'split', at: 4 },
    { op: 'set', clip: 3, vol: 0 },
    { op: 'remove', clip: 2, ripple: true },
    { op: 'add', name: '20261205-1.mp4', from: 0, to: 4 },
    { op: 'transition', clip: 4 },
    { op: 'enable', clip: 'Town', on: false },
  ];
  expect(timelineInWords(JSON.stringify({ kind: 'timeline', ops }), () => film, titles)).toEqual([
    'Splits the clip at 0:04',
    'Scene 2 · Sunset: volume 0',
    'Removed: Scene 2 · Beach',
    'New: The cake, lasts 4 s',
    'Scene 4 · The cake: No transition',
    'Scene 3 · Town: Disable',
  ]);
});

test('every operation has words, and none shows an id', () => {
  const examples = TIMELINE_OPS.map(([example]) => example);
  const lines = told(...examples);
  // Only the playhead's is no edit.
  expect(lines).toHaveLength(examples.length - 1);
  // Braces and quotes would come from an operation that fell through to raw JSON, and NaN from a
  // time that was never given.
  expect(lines.join('\n')).not.toMatch(/-id|[{}"]|undefined|NaN/);
  expect(timelineInWords('{"kind":"create","prompt":"A vase"}', () => FILM, titles)).toEqual([]);
});

test('the switches of a track and the motions of pictures and captions are told in the language of the person', () => {
  setCurrentLang('ru');
  const lines = told(
    { op: 'track', track: 'a3', mute: true, vol: 5 },
    { op: 'track', track: 't', lock: true, hide: false },
    { op: 'set', clip: 'clip-id', fx: { move: 'zoomin' } },
    { op: 'text', id: 'caption-id', anim: 'fade', out: 'pop' },
  );
  // A switch that is turned off has its own word, so `hide: false` reads as showing again rather
  // than as a value.
  expect(lines).toEqual([
    'Звук 1: заглушить дорожку, громкость 5',
    'T1 Титры: запереть дорожку от изменений, снова показывать',
    'Сцена 1 · Beach: движение камеры Наезд',
    'Day two: появление Плавно, уход Скачком',
  ]);
});
