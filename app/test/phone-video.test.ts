// What most phones record, HEVC, can be watched while it is cut, and the film is made of the recording itself.
import { copyFileSync, existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { damageSound, ffmpeg, makeMedia } from './clips.ts';
import { libraryOf, monitorFrame, openFilmStudio } from './film-studio.ts';
import { tempFolder } from './temp-folder.ts';

test.each([
  ['with sound', ['-c:a', 'aac']],
  ['without sound', ['-an']],
])("a phone's video %s is shown by way of a copy", async (_, sound) => {
  const folder = tempFolder();
  const { videos } = libraryOf(folder);
  const plain = makeMedia(join(folder, 'plain.mp4'), {
    picture: 'color=0x28c850:s=320x180:r=30',
    sound: 'sine=440:r=48000',
    seconds: 3,
  });
  const phone = join(videos, 'phone.mov');
  const camcorder = { picture: 'color=red:s=64x36', sound: 'sine=440:r=48000', seconds: 2 };
  makeMedia(join(videos, 'camcorder.mp4'), { ...camcorder, more: ['-c:a', 'ac3'] });
  copyFileSync(plain, join(videos, 'damaged.mp4'));
  damageSound(join(videos, 'damaged.mp4'));
  ffmpeg(
    '-i',
    plain,
    '-c:v',
    'libx265',
    '-x265-params',
    'log-level=error',
    '-tag:v',
    'hvc1',
    ...sound,
    phone,
  );
  copyFileSync(phone, join(videos, 'later.mov'));
  const film = { ratio: '16:9', ratioSet: true, clips: [{ name: 'phone.mov' }, { name: 'later.mov' }] };
  const { workspace, page, errors } = await openFilmStudio(folder, film);
  onTestFinished(() => workspace.stop());
  // The video's own view waits for the copy that the film's monitor has asked for.
  await page.locator('[data-name="phone.mov"]').first().click();
  const shownWidth = () =>
    page.locator('.vid-source').evaluate((player: HTMLVideoElement) => player.videoWidth);
  await expect.poll(shownWidth, { timeout: 240_000 }).toBe(320);
  await page.getByRole('button', { name: 'Back to the film' }).click();
  const near = async () => {
    const [r, g, b] = (await monitorFrame(page, join(folder, 'frame.png'))).at(0.5, 0.3);
    return Math.max(Math.abs(r - 40), Math.abs(g - 200), Math.abs(b - 80)) < 12;
  };
  await expect.poll(near, { timeout: 240_000 }).toBe(true);
  expect(await page.locator('.vid-no-preview:visible').count()).toBe(0);
  // The film's next clip has its copy before the playhead comes there.
  const copy = join(videos, '.posters', 'later.mov.play.mp4');
  await expect.poll(() => existsSync(copy), { timeout: 240_000 }).toBe(true);
  // The player ends at the damaged sound, and goes on with the copy.
  await page.locator('[data-name="damaged.mp4"]').first().click();
  const isPast = () =>
    page.locator('.vid-source').evaluate((player: HTMLVideoElement) => {
      if (player.paused) void player.play().catch(() => undefined);
      return player.currentTime > 1.5;
    });
  await expect.poll(isPast, { timeout: 240_000 }).toBe(true);
  // Its sound is one that no browser plays.
  await page.locator('[data-name="camcorder.mp4"]').first().click();
  const soundBytes = () =>
    page.locator('.vid-source').evaluate(async (player: HTMLVideoElement) => {
      await player.play().catch(() => undefined);
      return Reflect.get(player, 'webkitAudioDecodedByteCount');
    });
  await expect.poll(soundBytes, { timeout: 240_000 }).toBeGreaterThan(0);
  // Who has moved along the player's own bar goes on with the keys.
  const {
    left = 0,
    width = 0,
    bottom = 0,
  } = await page
    .locator('.vid-source')
    .evaluate((player) => player.getBoundingClientRect().toJSON() as DOMRect);
  await page.mouse.move(left + width / 2, bottom - 40);
  await page.mouse.click(left + width / 2, bottom - 22);
  await page.keyboard.press('i');
  await page.locator('.tl-source-bar', { hasText: /In 00:00:0/ }).waitFor();
  expect([readFileSync(join(videos, '.posters', '.gitignore'), 'utf8'), errors]).toEqual([
    '*\n.gitignore\n',
    [],
  ]);
});
