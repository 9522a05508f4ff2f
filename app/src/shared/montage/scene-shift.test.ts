import { expect, test } from 'vitest';
import { vtlPlace } from './drag.ts';
import { cutRemove } from './edits.ts';
import { cutStep, cutText, cutUndo } from './history.ts';
import { cutPut } from './put.ts';
import type { CutState } from './record.ts';
import { caption, clip, clipOf, filmOf, lane } from './testing/film.ts';

const film = () =>
  filmOf({
    clips: [clip('A', 5), clip('B', 5), clip('C', 5)],
    texts: [caption('a', 1, 2), caption('b', 5, 2), caption('c', 11, 2), caption('end', 16, 2)],
  });
const BEFORE = 'a 1-3, b 5-7, c 11-13, end 16-18';
const PHOTO = { kind: 'image', name: 'cat.png' };

test.each<[string, (film: CutState) => unknown, string]>([
  ['a photo in front', (film) => cutPut(film, PHOTO, 'v', 0), 'a 4-6, b 8-10, c 14-16, end 19-21'],
  ['a later beginning', (film) => Object.assign(clipOf(film, 'B'), { from: 1, gap: 1 }), BEFORE],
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
    (film) => vtlPlace(film, clipOf(film, 'C'), 0, 10, 5),
    'a 6-8, b 10-12, c 1-3, end 16-18',
  ],
  [
    'a scene taken out',
    (film) => cutRemove(film, { track: 'v', id: 'A' }, true),
    'a 1-3, b 0-2, c 6-8, end 11-13',
  ],
])('titles stay with their scenes: %s', (_, edit, after) => {
  const cut = film();
  const before = cutText(cut);
  cutStep(cut, () => void edit(cut));
  expect([lane(cut, 't'), cut.hist]).toEqual([after, [before]]);
  cutUndo(cut);
  expect(lane(cut, 't')).toBe(BEFORE);
});

test('captions that follow no clip stay at their second', () => {
  for (const change of [{ link: false }, {}]) {
    const cut = Object.assign(film(), change);
    if (cut.link) cut.cut.lock = { t: true };
    cutStep(cut, () => Object.assign(clipOf(cut, 'A'), { to: 7 }));
    expect(lane(cut, 't')).toBe(BEFORE);
  }
});
