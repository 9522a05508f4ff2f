// One film in two windows, while its files come, go and change, as beside a program that syncs the folder.
import { readdirSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { framesOf, makeMedia } from './clips.ts';
import { libraryOf, monitorFrame, openFilmStudio } from './film-studio.ts';
import { tempFolder } from './temp-folder.ts';
import { timelineHands } from './timeline-hands.ts';

/**
 * The letters become file names, and their order is the order in the film.
 */
const COLOURS = { a: 'red', b: 'lime', c: 'blue', d: 'white' };

test('edits in either window stay, and a file that is away or saved anew moves nothing', async () => {
  const folder = tempFolder();
  const { videos, sounds, photos } = libraryOf(folder);
  const make = (name: keyof typeof COLOURS, seconds: number) =>
    makeMedia(join(videos, `${name}.mp4`), { picture: `color=${COLOURS[name]}:s=64x36:r=30`, seconds });
  for (const name of ['a', 'b', 'c', 'd'] as const) make(name, 3);
  makeMedia(join(sounds, 'song.wav'), { sound: 'sine=440', seconds: 3 });
  makeMedia(join(photos, 'map.png'), { picture: 'color=gray:s=64x36:r=1' });
  const clips = Object.keys(COLOURS).map((name) => ({ name: `${name}.mp4` }));
  const music = [{ name: 'song.wav', at: 0, from: 0, to: 3 }];
  // The picture lies over the last second only, after the latest frame whose colour is checked
  // below.
  const over = [{ name: 'map.png', image: true, at: 11, from: 0, to: 1 }];
  const film = { ratio: '16:9', ratioSet: true, res: '720p', clips, music, over };
  const { workspace, page, errors, saved } = await openFilmStudio(folder, film);
  onTestFinished(() => workspace.stop());

  // The same chat on another screen, and its studio there. The new window lies over the first.
  await page.locator('.agent-toggle[data-agent="codex"]').click();
  await page.locator('.vt[data-screens="2"]').click();
  // Both events need the same object: the drop reads what the start of the drag has put into it.
  const dataTransfer = await page.evaluateHandle(() => new DataTransfer());
  await page.locator('.chat-row').first().dispatchEvent('dragstart', { dataTransfer });
  await page.locator('.group').first().dispatchEvent('drop', { dataTransfer });
  await page.locator('[data-instance-id="claude-2"] .media-head-btn').dispatchEvent('click');
  const studios = page.locator('.plan-stage.is-studio');
  await studios.nth(1).locator('[data-section="video"]').click();
  const [first, second] = [0, 1].map((n) => timelineHands(page, studios.nth(n).locator('.media-tl')));
  // For the types only: two are always made.
  if (!first || !second) return;
  // Spans are the seconds at which each clip begins and ends, and both windows must come to show
  // the same.
  const both = (spans: string) =>
    expect.poll(async () => [await first.lane('v'), await second.lane('v')]).toEqual([spans, spans]);
  await both('0-3 3-6 6-9 9-12');

  // Whoever opens the chat writes at once, and no letter cuts the film.
  await studios.nth(1).locator('.vid-sides').getByText('AI').click();
  // Nothing is clicked first, so the keys must already go to the chat's field.
  await page.keyboard.type('Sort them by day');
  const field = page.locator('[data-instance-id="claude-2"] .input').first();
  await expect.poll(() => field.inputValue()).toBe('Sort them by day');
  await both('0-3 3-6 6-9 9-12');

  // Second 4 lies in the clip from 3 to 6. Deleting it leaves a gap, and the later clips stay
  // where they are.
  await second.click('v', 4);
  await page.keyboard.press('Delete');
  await both('0-3 6-9 9-12');
  // The second window becomes a plate, which draws no lanes.
  await studios.nth(1).locator('.win-dot-min').first().click();
  const shows = (spans: string) => expect.poll(() => first.lane('v')).toBe(spans);
  await first.click('v', 7);
  await page.keyboard.press('Delete');
  await shows('0-3 9-12');
  // The first undo brings back the clip deleted here, the second the one deleted in the other
  // window.
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+z');
  await shows('0-3 3-6 6-9 9-12');

  // A file is away and comes back, another one is saved anew, shorter: every clip keeps its place.
  const missing = first.root.locator('.is-missing');
  const away = join(folder, 'away');
  // Sound, picture and clip go away one at a time, so exactly one mark is expected at each turn.
  for (const file of [join(sounds, 'song.wav'), join(photos, 'map.png'), join(videos, 'b.mp4')]) {
    renameSync(file, away);
    await expect.poll(() => missing.count()).toBe(1);
    expect(await missing.innerText()).toContain('file is missing');
    await shows('0-3 3-6 6-9 9-12');
    renameSync(away, file);
    await expect.poll(() => missing.count()).toBe(0);
  }
  renameSync(join(videos, 'b.mp4'), away);
  make('c', 1);
  await expect.poll(() => missing.count()).toBe(1);
  // Waits until the new length is known. Otherwise the spans could be checked before the change
  // was noticed.
  await expect.poll(() => page.locator('[data-name="c.mp4"]').first().textContent()).toContain('0:01');
  await shows('0-3 3-6 6-9 9-12');
  await first.root.getByText('Build').first().click();
  await page.locator('.toast', { hasText: 'b.mp4' }).waitFor();
  // The sources begin with a to d and hidden files with a dot, so what remains is the built film.
  const built = readdirSync(videos).find((name) => !/^([a-d]|\.)/.test(name)) ?? '';
  const frames = framesOf(join(videos, built));
  // Twelve seconds at 30 frames make 360, so neither the missing file nor the shorter one shortens
  // the film. The montage still holds all four clips.
  expect([frames.length, saved().clips.length, errors]).toEqual([360, 4, []]);
  // Frame 45 is red from a. Frame 135 falls in the place of the missing b and is black. Frame 190
  // is within the one second that c now has, and frame 250 is past it, where blue still stands.
  // Frame 315 is white from d.
  const colours = [45, 135, 190, 250, 315].map((n) =>
    frames[n]?.at(0.5, 0.5).map((c) => Math.round(c / 255)),
  );
  expect(colours).toEqual([
    [1, 0, 0],
    [0, 0, 0],
    [0, 0, 1],
    [0, 0, 1],
    [1, 1, 1],
  ]);
  // The minimised window comes back by its button.
  await page.locator('[data-instance-id="claude-2"] .media-head-btn').dispatchEvent('click');
  await expect.poll(() => studios.count()).toBe(2);
});

test('the film looks the same after its studio was in a window of its own and showed something else there', async () => {
  const folder = tempFolder();
  makeMedia(join(libraryOf(folder).videos, 'a.mp4'), { picture: 'color=gray:s=64x36:r=30', seconds: 3 });
  // The tint gives the grey clip a colour, so a picture drawn without it would differ.
  const clips = [{ name: 'a.mp4', fx: { tint: 80 } }];
  const texts = [{ text: 'Harbour', at: 0, dur: 3, size: 20, plate: true }];
  const film = { ratio: '16:9', ratioSet: true, res: '720p', clips, texts };
  const { workspace, page, errors } = await openFilmStudio(folder, film);
  onTestFinished(() => workspace.stop());
  const colours = async (shown = page) => {
    await shown.locator('.vid-caption').waitFor();
    const frame = await monitorFrame(shown, join(folder, 'frame.png'));
    // Four heights down the middle, in steps of 16, so that slight differences in drawing do not
    // count.
    return [0.1, 0.3, 0.7, 0.9].flatMap((y) => frame.at(0.5, y).map((c) => Math.round(c / 16)));
  };
  await page.locator('.vid-prog-gl:not([hidden])').waitFor();
  const before = await colours();

  const clip = '.vid-pane .thumb[data-name="a.mp4"]';
  // Each pair is something else to show in the studio and the button that leads back to the film.
  for (const [away, back] of [
    [clip, 'button:text("Back to the film")'],
    ['[data-section="photo"]', '[data-section="video"]'],
  ] as const) {
    // The wait begins before the click, or the new window could open unheard.
    const [separate] = await Promise.all([
      page.context().waitForEvent('page'),
      page.locator('.plan-detach').click(),
    ]);
    await separate.locator(away).click();
    await separate.locator(back).click();
    await expect.poll(() => colours(separate), { message: `${away}, there` }).toEqual(before);
    // The window is closed while it shows something else, so the film has to be built up anew in
    // the first window.
    await separate.locator(away).click();
    await separate.locator('.vid-frame').waitFor({ state: 'detached' });
    // The button closes the very page that runs the call, so the press is put off until the call
    // has returned.
    await Promise.all([
      separate.waitForEvent('close'),
      separate
        .locator('.plan-detach')
        .evaluate((button: HTMLElement) => void setTimeout(() => button.click())),
    ]);
    await page.locator(back).click();
    await expect.poll(colours, { message: away }).toEqual(before);
  }
  expect(errors).toEqual([]);
});
