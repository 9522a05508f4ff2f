/*
 * Checks that the unlinked sound of a scene stays with its picture through edits, and that
 * relinking gives it back without doubling it. The first table starts from a scene in three parts,
 * makes one edit, compares the sound pieces, relinks every part that has a link and then undoes
 * everything. The second starts from a whole scene, lets the row do the splitting and relinks only
 * the right part. Both read the sound as a short text, which makes the expected values easy to
 * compare.
 */
import { expect, test } from 'vitest';
import { cutSwapFile } from './ai-results.ts';
import { cutTrimToHead, vtlApply, vtlPlace, vtlPressed } from './drag.ts';
import { cutItemSplit, cutRemove, cutSplit } from './edits.ts';
import { cutCloseGap, cutExtract, cutInsertClip } from './extract.ts';
import { cutStep, cutText, cutUndo } from './history.ts';
import { cutLayout } from './layout.ts';
import type { CutState } from './record.ts';
import { clip, clipOf, filmOf } from './testing/film.ts';
import { cutRelink, cutUnlink } from './tracks.ts';

/** Of B, which lies at 5 to 15, the sound is on a track of its own, and the picture in three parts. */
function film(): CutState {
  // The sound stays one piece, 0-10 at 5. The cuts at 8 and 10 make `clips[1]` to `clips[3]` show
  // seconds 0-3, 3-5 and 5-10 of the file; A is `clips[0]` and C is `clips[4]`.
  const made = filmOf({ clips: [clip('A', 5), clip('B', 10), clip('C', 5)] });
  cutStep(made, () => cutUnlink(made, clipOf(made, 'B')));
  for (const time of [8, 10]) cutSplit(made, time);
  return made;
}
/**
 * `n` is the position at the moment of the call, so it shifts once an earlier clip is gone.
 */
const partOf = ({ cut }: CutState, n: number) => ({ track: 'v', id: cut.clips[n]?.id ?? '' });
/**
 * The range is in seconds of the file, `at` in seconds of the film. Pieces come in the order of
 * the track, not of time, which is why "5-10 at 0" can stand last.
 */
const soundsOf = ({ cut }: CutState) =>
  cut.tracks[0]?.items.map(({ at, from, to }) => `${from}-${to} at ${at}`).join(', ');

test.each<[string, (film: CutState) => unknown, string]>([
  ['its beginning goes', (film) => cutRemove(film, partOf(film, 1), true), '3-10 at 5'],
  ['its middle goes', (film) => cutRemove(film, partOf(film, 2), true), '0-3 at 5, 5-10 at 8'],
  ['its middle stays black', (film) => cutRemove(film, partOf(film, 2)), '0-10 at 5'],
  [
    'its middle stays black, and the gap is closed',
    (film) => {
      // Once the middle is gone, `clips[2]` is the last part, with a gap of 2 seconds before it.
      cutRemove(film, partOf(film, 2));
      cutCloseGap(film, film.cut.clips[2] as never);
    },
    '0-3 at 5, 5-10 at 8',
  ],
  [
    'its end goes to the front',
    (film) => cutStep(film, () => vtlPlace(film, film.cut.clips[3] as never, 0, 10)),
    '0-5 at 10, 5-10 at 0',
  ],
  [
    'its middle goes, and the sound was split before that',
    (film) => {
      // This cuts the sound at second 2 of the file, away from any cut in the picture, so removing
      // 3-5 has to shorten one piece and leave the other whole.
      cutItemSplit(film, { track: 'a3', id: film.cut.tracks[0]?.items[0]?.id ?? '' }, 7);
      cutRemove(film, partOf(film, 2), true);
    },
    '0-2 at 5, 2-3 at 7, 5-10 at 8',
  ],
  [
    'its middle goes, and its beginning has a repaired copy of the file',
    (film) => {
      cutStep(film, () => cutSwapFile(film.cut, film.cut.clips[1] as never, 'ten.mp4'));
      cutRemove(film, partOf(film, 2), true);
    },
    '0-3 at 5, 5-10 at 8',
  ],
  [
    'a stretch goes in which only its sound was left',
    (film) => {
      // With 2 seconds trimmed off its left edge the picture begins at 7, so from 5 to 7 there is
      // only sound.
      const c = film.cut.clips[1] as never;
      cutStep(film, () => vtlApply(film, 'v', c, vtlPressed(film, c), 'left', 2));
      cutExtract(film, 5, 7);
    },
    '2-10 at 5',
  ],
  [
    'a photo is put in between its sound, which begins earlier, and its picture',
    (film) => {
      // The photo pushes the picture from 7 to 10, and the sound before it moves by the same 3
      // seconds, from 5 to 8.
      const c = film.cut.clips[1] as never;
      cutStep(film, () => vtlApply(film, 'v', c, vtlPressed(film, c), 'left', 2));
      cutInsertClip(film, { name: 'cat.png', image: true }, 7);
    },
    '0-2 at 8, 2-10 at 10',
  ],
  [
    'its end begins earlier than its middle',
    (film) => {
      // The last part now begins at second 2 of the file, so 2-5 is heard under both the middle
      // and the end.
      const c = film.cut.clips[3] as never;
      cutStep(film, () => vtlApply(film, 'v', c, vtlPressed(film, c), 'left', -3));
    },
    '0-5 at 5, 2-10 at 10',
  ],
  ['the scene before it goes', (film) => cutRemove(film, partOf(film, 0), true), '0-10 at 0'],
  [
    'it is trimmed to the playhead',
    (film) => {
      film.prog.T = 6;
      cutTrimToHead(film, 'l');
    },
    '1-10 at 5',
  ],
])('the unlinked sound of a split scene stays under its picture when %s', (_, edit, after) => {
  const made = film();
  const before = cutText(made);
  // Counted after the setup, so that the undo loop takes back the edit and the relinks but not the
  // unlinking and splits of `film`.
  const steps = made.hist.length;
  edit(made);
  expect(soundsOf(made)).toBe(after);
  // Each part has its sound, and gets it back.
  for (const { c } of cutLayout(made).clips.filter(({ c }) => c.alink)) if (c.alink) cutRelink(made, c);
  expect(soundsOf(made)).toBe('');
  while (made.hist.length > steps) cutUndo(made);
  expect(cutText(made)).toBe(before);
});

test.each<[string, (film: CutState) => unknown, string]>([
  ['a stretch was cut out of it', (film) => cutExtract(film, 8, 10), '0-3 at 5'],
  [
    'picture and sound were split',
    (film) => {
      const id = film.cut.tracks[0]?.items[0]?.id ?? '';
      cutSplit(film, 8);
      cutItemSplit(film, { track: 'a3', id }, 8);
    },
    '0-3 at 5',
  ],
  [
    'its sound was split elsewhere',
    (film) => {
      // The sound is cut into 0-2, 2-4 and 4-10, the picture at 3. The piece 2-4 lies under both
      // parts, and here the whole track ends up empty.
      cutSplit(film, 8);
      for (const [piece, time] of [7, 9].entries())
        cutItemSplit(film, { track: 'a3', id: film.cut.tracks[0]?.items[piece]?.id ?? '' }, time);
    },
    '',
  ],
])('the right part of a scene gets its unlinked sound back once when %s', (_, edit, after) => {
  const made = filmOf({ clips: [clip('A', 5), clip('B', 10), clip('C', 5)] });
  cutStep(made, () => cutUnlink(made, clipOf(made, 'B')));
  edit(made);
  cutStep(made, () => cutRelink(made, made.cut.clips[2] as never));
  // While the left part's sound is still on the track, its clip stays at volume 0. With the track
  // empty, it is back at 100.
  expect([soundsOf(made), made.cut.clips.map(({ vol }) => vol)]).toEqual([
    after,
    [100, after ? 0 : 100, 100, 100],
  ]);
});
