/*
 * Checks when a change is told in words and when it yields no lines, which leaves the card to show
 * the plain difference. Each test writes real files into a temporary folder, because the telling
 * reads the current file, and for a film also the timeline and the library indexes around it. The
 * language is set first, as the expected sentences are English.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { archSerialize } from '../../../shared/house/file.ts';
import { starter } from '../../../shared/house/testing/houses.ts';
import { MEDIA_FOLDERS } from '../../../shared/media/names.ts';
import { setUiLang } from '../../core/i18n.ts';
import { changeInWords } from './change-in-words.ts';

test('an edit of a house is told by the whole file, and any other edit by its lines', () => {
  setUiLang('en');
  const path = join(tempFolder(), 'home.arch.json');
  const text = archSerialize(starter());
  writeFileSync(path, text);
  const raise = { oldText: '"height": 3000', newText: '"height": 3300' };
  expect(changeInWords(path, [raise]).lines).toEqual(['Floor 1: floor height 3.00 m → 3.30 m']);
  // The old text is not in the file, so the edit can't be applied and nothing is told.
  expect(changeInWords(path, [{ ...raise, oldText: '"height": 9000' }]).lines).toEqual([]);
  expect(changeInWords(join(path, '..', 'notes.txt'), [raise]).lines).toEqual([]);
});

test('a chart that is drawn anew is told by its words, and a touch on it by its lines', () => {
  setUiLang('en');
  const path = join(tempFolder(), 'rain.svg');
  const chart = (height: number) => `<svg viewBox="0 0 9 9"><text>Rain</text><path d="M0 ${height}"/></svg>`;
  writeFileSync(path, chart(1));
  const told = ['Picture 9 × 9', 'Written in it: Rain'];
  expect(changeInWords(path, [{ oldText: chart(1), newText: chart(2) }]).lines).toEqual(told);
  // No file exists here and the change has no old text: both sides are undefined, which counts as
  // a whole new drawing.
  expect(changeInWords(join(path, '..', 'new.svg'), [{ newText: chart(1) }]).lines).toEqual(told);
  // The old text is only a piece of the file and not all of it, so the words are left out.
  expect(changeInWords(path, [{ oldText: 'M0 1', newText: 'M0 2' }]).lines).toEqual([]);
});

test('an edit of a film names the files of the library as the person does', () => {
  setUiLang('en');
  const { studio, shared, media, video, sound, jobs, timeline } = MEDIA_FOLDERS;
  // The folders must nest as in a real studio: from the folder of film.json the library is found
  // four levels up, and the timeline beside the jobs folder.
  const home = join(tempFolder(), studio);
  const library = join(home, shared, media);
  for (const [folder, index, items] of [
    [video, '.video.json', { '1.mp4': { title: 'The cake' } }],
    [sound, '.sound.json', { '1.mp3': { title: 'Waltz' } }],
    [
      '.',
      '.media.json',
      { '1.jpg': { title: 'IMG_0473', prompt: '' }, '2.jpg': { prompt: 'A vase on a table' } },
    ],
  ] as const) {
    mkdirSync(join(library, folder), { recursive: true });
    writeFileSync(join(library, folder, index), JSON.stringify({ items }));
  }
  const film = join(home, 'Claude', media, video);
  mkdirSync(join(film, timeline), { recursive: true });
  const clips = [{ n: 1, id: 'lake', name: '1.jpg', image: true }];
  writeFileSync(join(film, timeline, 'timeline.json'), JSON.stringify({ clips }));
  const ops = [
    { op: 'add', name: '1.mp4' },
    { op: 'audio', track: 'music', name: '1.mp3' },
    { op: 'add', name: '2.jpg', image: true },
    { op: 'remove', clip: 'lake' },
  ];
  // Without an old text the file counts as new, the only case in which a JSON file is told as a
  // timeline.
  const newText = JSON.stringify({ kind: 'timeline', ops });
  // A photo goes by its title, or by its prompt when it has none. The removed clip is named only
  // by 'lake': the timeline leads from there to 1.jpg, and the index to IMG_0473.
  expect(changeInWords(join(film, jobs, 'film.json'), [{ newText }]).lines).toEqual([
    'New: The cake',
    'New: Waltz',
    'New: Photo · A vase on a table',
    'Removed: Scene 1 · Photo · IMG_0473',
  ]);
});
