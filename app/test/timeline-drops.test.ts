// Files of the computer land on the lanes of a real window, and a lane keeps its height.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { makeMedia } from './clips.ts';
import { dropFiles } from './dropped-files.ts';
import { libraryOf, openFilmStudio } from './film-studio.ts';
import { tempFolder } from './temp-folder.ts';
import { timelineHands } from './timeline-hands.ts';
import { hearToast } from './toasts.ts';

test('dropped and picked files land on their lanes, Alt replaces a clip, and a height is no undo step', async () => {
  const folder = tempFolder();
  const { videos } = libraryOf(folder);
  const picture = 'color=red:s=64x36:r=30';
  makeMedia(join(videos, 'long.mp4'), { picture, seconds: 4 });
  makeMedia(join(folder, 'own.mp4'), { picture, seconds: 1 });
  makeMedia(join(videos, 'short.mp4'), { picture, seconds: 3 });
  for (const name of ['one', 'two'])
    makeMedia(join(folder, `${name}.wav`), { sound: 'sine=300', seconds: 2 });
  writeFileSync(join(folder, 'notes.txt'), 'no sound');
  // The same four-second file twice, hence the spans 0-4 and 4-8 below.
  const clips = [{ name: 'long.mp4' }, { name: 'long.mp4' }];
  const { workspace, page, saved } = await openFilmStudio(folder, { ratioSet: true, clips });
  onTestFinished(() => workspace.stop());
  const hands = timelineHands(page);
  // Spans are start and end in seconds, in one string for the whole lane; an empty lane gives an
  // empty string.
  const shows = (key: string, spans: string) => expect.poll(() => hands.lane(key)).toBe(spans);
  const dropAt = (point: { x: number; y: number }, ...names: string[]) =>
    dropFiles(page, point, ...names.map((name) => join(folder, name)));
  const dropOnLane = async (key: string, second: number, ...names: string[]) =>
    dropAt(await hands.point(key, second, 0.5), ...names);
  await shows('v', '0-4 4-8');
  // An upright film leaves its timeline little room, and a wide one shows the captions again.
  const scrolled = () => hands.root.locator('.tl').evaluate(({ scrollTop }) => scrollTop);
  await expect.poll(scrolled).toBeGreaterThan(0);
  await page.locator('.vid-format').click();
  await hands.choose('16:9 · 1080p · 30');
  await expect.poll(scrolled).toBe(0);
  // Takes the change of format back, which leaves nothing to undo. The check after the drag relies
  // on that.
  await hands.button('undo').click();
  await hands.root.locator('.slider').fill('60');

  const grip = hands.root.locator('.tl-head[data-lane="a1"] .tl-grip');
  const height = () => hands.laneOf('a1').evaluate((lane: HTMLElement) => lane.offsetHeight);
  const from = await hands.middleOf(grip);
  // The lane is 44 high, so 100 pixels upward is more than it has; it stops at 28, the least
  // height.
  await hands.dragPoints(from, { ...from, y: from.y - 100 });
  await expect.poll(async () => [await height(), saved().lh]).toEqual([28, { a1: 28 }]);
  expect(await hands.button('undo').isDisabled()).toBe(true);
  // A double click brings back the usual height, and the saved heights then lose the entry instead
  // of holding 44.
  await grip.dblclick();
  await expect.poll(async () => [await height(), saved().lh]).toEqual([44, {}]);

  // Files dropped together all start at the second they were dropped on, and a single undo removes
  // them both.
  await dropOnLane('a2', 5, 'one.wav', 'two.wav');
  await shows('a2', '5-7 5-7');
  await hands.button('undo').click();
  await shows('a2', '');
  await dropOnLane('a2', 5, 'notes.txt');
  await hearToast(page, 'save a sound of another kind as MP3');

  const picked = ['one', 'two'].map((name) => join(folder, `${name}.wav`)).join('\n');
  // The file dialog is played by a script that prints the chosen paths, one on each line.
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho '${picked}'\n`);
  await hands.headButton('a1', 'add').click();
  await page.locator('.media-menu .menu-row').last().click();
  // Picked files follow one another, unlike the dropped ones above, which lie at the same time.
  await shows('a1', '0-2 2-4');
  // Of an own sound only its lane tells what it is.
  await expect
    .poll(() => page.locator('.media-lib .media-row > span:first-child').allTextContents())
    .toEqual(['Voice', 'Voice', 'Music', 'Music']);

  makeMedia(join(folder, 'poster.jpg'), { picture });
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho '${join(folder, 'poster.jpg')}'\n`);
  await hands.headButton('v2', 'add').click();
  await page.locator('.media-menu .menu-row').last().click();
  // A still picture has no length of its own and gets 3 seconds.
  await shows('v2', '0-3');
  await hands.button('undo').click();
  await shows('v2', '');

  // The shorter video takes the first clip's place, and the second clip stays where it is.
  await hands.drop(page.locator('.media-lib [draggable="true"][data-name="short.mp4"]'), 'v', 2, 'Alt');
  await shows('v', '0-3 4-8');
  await expect.poll(() => saved().clips.map(({ name }) => name)).toEqual(['short.mp4', 'long.mp4']);
  await hands.button('undo').click();
  await shows('v', '0-4 4-8');

  // A video dropped on the lane t still goes to the video lane, at its end: one second, from 8 to
  // 9.
  await dropOnLane('t', 1, 'own.mp4');
  await shows('v', '0-4 4-8 8-9');

  // Wherever in the section they are dropped, files of each kind come in.
  makeMedia(join(folder, 'photo.png'), { picture });
  // The poster is still in the library although its clip was undone, so this is photo 2. The
  // sounds were four, because a file brought in twice is listed twice; each drop from here on adds
  // one more.
  await dropAt(await hands.middleOf(page.locator('.media-lib')), 'photo.png', 'two.wav');
  await page.getByText('Photos · 2').waitFor();
  await page.getByText('Sound · 5').waitFor();
  await dropAt(await hands.middleOf(page.locator('.tl-head[data-lane="a1"] .cut')), 'one.wav');
  await page.getByText('Sound · 6').waitFor();
  await dropAt(await hands.middleOf(page.locator('.media-head')), 'two.wav');
  await page.getByText('Sound · 7').waitFor();
  // Dropped at second 1, yet the photo comes last, after the three videos: without Alt a drop here
  // does not push in between clips.
  await dropOnLane('v', 1, 'photo.png');
  await expect.poll(() => saved().clips.map(({ image }) => image)).toEqual([false, false, false, true]);
});
