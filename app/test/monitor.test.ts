// The monitor in the real window. A frame's colour and a tone tell the clip and its second.
import { readdirSync, rmSync, truncateSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { type Frame, ffmpeg, framesOf, makeMedia, type Rgb, soundOf } from './clips.ts';
import { addClock, addEar, libraryOf, monitorFrame, openFilmStudio } from './film-studio.ts';
import { tempFolder } from './temp-folder.ts';
import { timelineHands } from './timeline-hands.ts';

const CLIPS = ['a.mp4', 'b.mp4', 'c.mp4'];
const colourOf = (clip: number, second: number): Rgb => [40 + 80 * clip, 30 + 40 * second, 220 - 80 * clip];
const toneOf = (clip: number, second: number) => 3000 + 1000 * clip + 150 * second;
const VOICES = Array.from({ length: 12 }, (_, n) => 600 + 150 * n);
const MUSIC = 300;
const LOUD = 0.04;
/** The browser believes a small video's colours only when all of them are named. */
const TAGS = ['-color_primaries', 'bt709', '-color_trc', 'bt709', '-color_range', 'tv'];

/** a 0-5, b 4-9 behind a wipe, c 9-14. */
const MONTAGE = {
  ratio: '16:9',
  ratioSet: true,
  res: '720p',
  clips: [
    { name: 'a.mp4', to: 5, tr: { type: 'wipeleft', dur: 1 }, fx: { fadeIn: 1 } },
    { name: 'b.mp4', to: 5, fx: { pip: { name: 'cat.png', image: true, corner: 'bl', size: 25 } } },
    { name: 'c.mp4', to: 4, fx: { rev: true, hold: 1 } },
  ],
  over: [{ name: 'green.mp4', at: 6, to: 2, fx: { zoom: 50, key: { color: '#00ff00', sim: 30, soft: 0 } } }],
  texts: [{ text: 'Каждая ваза', at: 1, dur: 2, plate: true }],
  voice: VOICES.map((hertz, n) => ({ name: `${hertz}.wav`, at: 4 + n / 10, to: 4 })),
  music: [{ name: 'music.wav', to: 14, vol: 100 }],
  duck: true,
};

function makeFiles(folder: string): void {
  const { videos, sounds, photos } = libraryOf(folder);
  const tone = (hertz: string | number) => `aevalsrc='${LOUD}*sin(2*PI*(${hertz})*t)'`;
  for (const [clip, name] of CLIPS.entries()) {
    const [r, , b] = colourOf(clip, 0);
    const picture = `color=s=64x36:r=30,format=gbrp,geq=r=${r}:g='30+40*floor(T)':b=${b}`;
    const sound = tone(`${toneOf(clip, 0)}+150*floor(t)`);
    makeMedia(join(videos, name), { picture, sound, seconds: 5, more: TAGS });
  }
  const green = 'color=0x00ff00:s=160x90:r=30,drawbox=x=40:y=22:w=80:h=46:c=white:t=fill';
  makeMedia(join(videos, 'green.mp4'), { picture: green, seconds: 2 });
  makeMedia(join(photos, 'cat.png'), { picture: 'color=yellow:s=160x90' });
  makeMedia(join(sounds, 'music.wav'), { sound: tone(MUSIC), seconds: 14 });
  // All in one run: a start of ffmpeg costs more than a tone.
  ffmpeg(
    ...VOICES.flatMap((hertz) => ['-f', 'lavfi', '-i', tone(hertz)]),
    ...VOICES.flatMap((hertz, n) => ['-map', `${n}`, '-t', '12', join(sounds, `${hertz}.wav`)]),
  );
}

const distance = (one: Rgb, other: Rgb) =>
  Math.max(...one.map((value, i) => Math.abs(value - (other[i] ?? 0))));

function monitorHands(page: Page, folder: string) {
  const hands = timelineHands(page);
  const frame = () => monitorFrame(page, join(folder, 'frame.png'));
  const now = async () => {
    const [, , s = 0, f = 0] = (await page.locator('.vid-bar output').innerText()).split(':').map(Number);
    return s + f / 30;
  };
  return {
    ...hands,
    frame,
    now,
    isPlaying: () => page.locator('.vid-bar [data-act="pause"]').isVisible(),
    async goTo(second: number) {
      await hands.root.locator('.tl-code .timecode').first().click();
      await page.keyboard.type(`${Math.floor(second)}:${Math.round((second % 1) * 30)}`.replace(/^/, '0:'));
      await page.keyboard.press('Enter');
      await expect.poll(now).toBeCloseTo(second, 1);
    },
    shows: (colour: Rgb, x = 0.5, y = 0.1) =>
      expect
        .poll(async () => distance((await frame()).at(x, y), colour), { message: `${colour}` })
        .toBeLessThan(8),
    /** Drags from one place of the frame to another, both in shares of it. */
    async dragOnFrame([x0 = 0, y0 = 0]: number[], [x1 = 0, y1 = 0]: number[]) {
      const box = await page.locator('.vid-frame').boundingBox();
      const at = (x: number, y: number) => ({
        x: (box?.x ?? 0) + x * (box?.width ?? 0),
        y: (box?.y ?? 0) + y * (box?.height ?? 0),
      });
      await hands.dragPoints(at(x0, y0), at(x1, y1));
    },
  };
}

test('the monitor shows and plays the montage as the film will be', async () => {
  const folder = tempFolder();
  makeFiles(folder);
  const { workspace, page, errors, saved } = await openFilmStudio(folder, MONTAGE);
  onTestFinished(() => workspace.stop());
  await page.evaluate(addEar);
  await page.evaluate(addClock);
  const hands = monitorHands(page, folder);
  /** Waits until each tone sounds at that share of its file's loudness, all at once. */
  async function hears(tones: number[], share = 1): Promise<void> {
    // The players run on while the clock waits: a second that a busy machine has missed is played again.
    const again = () => share > 0 && page.evaluate(() => window.stallPlayers()).catch(() => undefined);
    const timer = setInterval(again, 5000);
    await page
      .waitForFunction(
        ([all, level]) => window.hear(all).every((heard) => Math.abs(heard - level) < 0.1 * level + 0.001),
        [tones, share * LOUD] as const,
        { polling: 50 },
      )
      .finally(() => clearInterval(timer));
  }
  const fallsSilent = () => hears([MUSIC, ...VOICES], 0);
  const allow = (seconds: number) => page.evaluate((more) => window.allowTime(more), seconds);
  const freeClock = () => allow(Number.POSITIVE_INFINITY);
  /** Plays from one second to another. There the film's clock waits, while the players sound on. */
  async function play(at: typeof hands, from: number, to: number): Promise<void> {
    await at.goTo(from);
    await allow(0);
    await at.root.page().keyboard.press('Space');
    await expect.poll(at.isPlaying).toBe(true);
    await allow(to - from);
    await expect.poll(at.now).toBeCloseTo(to, 1);
  }
  async function playsOnTo(end: number): Promise<void> {
    expect(await hands.isPlaying()).toBe(true);
    await freeClock();
    await expect.poll(hands.isPlaying, { timeout: 240_000 }).toBe(false);
    expect(await hands.now()).toBe(end);
  }

  // Five moments: the fade, a caption, the wipe, the keyed layer with the corner picture, the reversed clip.
  const seen = new Map<number, Frame>();
  for (const [second, colour] of [
    [0.5, [20, 15, 110]],
    [2.5, colourOf(0, 2)],
    [4.4, colourOf(0, 4)],
    [6.5, colourOf(1, 2)],
    [9.5, colourOf(2, 3)],
  ] as [number, Rgb][]) {
    await hands.goTo(second);
    await hands.shows(colour);
    if (second === 4.4) await hands.shows(colourOf(1, 0), 0.62);
    if (second === 6.5) {
      await hands.shows([255, 255, 255], 0.5, 0.5);
      await hands.shows(colour, 0.3, 0.3);
      await hands.shows([255, 255, 0], 0.1, 0.85);
      await workspace.shot('monitor-layers');
    }
    seen.set(second, await hands.frame());
  }
  await hands.goTo(13.5);
  await hands.shows(colourOf(2, 0));

  await hands.root.getByRole('button', { name: /^Build/ }).click();
  const { videos } = libraryOf(folder);
  const back = page.getByRole('button', { name: 'Back to the film' });
  await back.waitFor({ timeout: 600_000 });
  const built = readdirSync(videos).find((name) => /^[^.].{5,}\.mp4$/.test(name));
  for (const [second, shown] of seen) {
    const [filmed] = framesOf(join(videos, built ?? ''), `select=eq(n\\,${Math.round(30 * second)})`);
    const places = Array.from(
      { length: 1600 },
      (_, n) => [((n % 40) + 0.3) / 40, (Math.floor(n / 40) + 0.3) / 40] as const,
    );
    const apart = places.filter(
      (place) => distance(shown.at(...place), filmed?.at(...place) ?? [0, 0, 0]) > 8,
    );
    // Only edges and letters differ: the screenshot is smaller than the film.
    expect(apart.length / places.length, `at ${second} s`).toBeLessThan(0.03);
  }
  await back.click();

  // Space plays: all twelve voices sound at once, and the music ducks under them.
  await play(hands, 1, 2.1);
  await hears([MUSIC, toneOf(0, 2)]);
  await play(hands, 3, 5.5);
  await hears(VOICES);
  await hears([MUSIC], 0.3);
  await play(hands, 7, 8.1);
  await hears([toneOf(1, 4)]);
  await playsOnTo(14);
  await fallsSilent();

  // Dragging the ruler sounds the second under the hand.
  const hand = await hands.point('ruler', 2.1);
  await page.mouse.move(hand.x, hand.y);
  await page.mouse.down();
  const scrubbed = page.waitForFunction((tone) => (window.hear([tone])[0] ?? 0) > 0.01, toneOf(0, 2), {
    polling: 10,
  });
  for (let step = 0; !(await Promise.race([scrubbed, page.waitForTimeout(30)])); step++)
    await page.mouse.move(hand.x + 3 * (step % 12), hand.y);
  await page.mouse.up();
  await fallsSilent();

  // The shuttle: where each row of keys has brought the playhead one second later.
  await hands.goTo(1);
  await allow(0);
  for (const [keys, second] of [
    ['lll', 5],
    ['jj', 3],
    ['kl', 4],
  ] as const) {
    for (const key of keys) await page.keyboard.press(key);
    await allow(1);
    await expect.poll(hands.now, { message: keys }).toBeCloseTo(second, 1);
  }
  await page.keyboard.press('k');
  expect(await hands.isPlaying()).toBe(false);
  await freeClock();
  await Promise.all([page.locator('.toast', { hasText: 'Shuttle 2×' }).waitFor(), page.keyboard.type('ll')]);
  await expect.poll(hands.now, { timeout: 240_000 }).toBe(14);

  // While a joint is dragged, the frames on both sides of it stand side by side.
  const edge = await hands.middleOf(hands.laneOf('v').locator('[data-part="right"]').nth(1));
  const joint = { x: edge.x, y: (await hands.point('v', 0, 0.85)).y };
  await hands.dragPoints(joint, { ...joint, x: (await hands.point('v', 7.4)).x }, undefined, async () => {
    await hands.shows(colourOf(1, 3), 0.25, 0.5);
    await hands.shows(colourOf(2, 3), 0.75, 0.5);
    await workspace.shot('monitor-two-up');
  });
  await page.keyboard.press('Control+z');

  // Each drag on the frame is one step, and a locked lane refuses it.
  await hands.goTo(2);
  await hands.dragOnFrame([0.5, 0.82], [0.51, 0.3]);
  await expect.poll(() => saved().texts[0]).toMatchObject({ x: 0.5, y: expect.closeTo(0.3, 1) });
  await hands.click('v2', 7);
  await hands.goTo(7);
  await hands.dragOnFrame([0.5, 0.5], [0.625, 0.5]);
  await hands.dragOnFrame([0.872, 0.745], [0.749, 0.623]);
  const placed = () =>
    saved().over.map(({ fx }) => [fx.zoom, fx.px, fx.py].map((value) => Math.round(value / 5) * 5 + 0));
  await expect.poll(placed).toEqual([[25, 35, 0]]);
  await page.evaluate(() => document.documentElement.setAttribute('data-theme', 'light'));
  await workspace.shot('monitor-light');
  await page.keyboard.press('Control+z');
  await expect.poll(placed).toEqual([[50, 50, 0]]);
  await hands.goTo(2);
  await hands.headButton('t', 'lock').click();
  await Promise.all([
    page.locator('.toast', { hasText: /locked/i }).waitFor(),
    hands.dragOnFrame([0.5, 0.3], [0.5, 0.7]),
  ]);
  await expect.poll(() => saved().lock.t).toBe(true);
  expect(saved().texts[0]?.y).toBeCloseTo(0.3, 1);
  await hands.headButton('t', 'lock').click();

  // The timeline's edge is dragged, and a double click switches between the two sizes.
  const divider = page.locator('[data-split="tl"]');
  const tall = async () => (await hands.root.boundingBox())?.height;
  const grip = await hands.middleOf(divider);
  await hands.dragPoints(grip, { ...grip, y: grip.y + 50 });
  await expect.poll(tall).toBe(242);
  for (const height of [160, 292]) {
    await divider.dblclick();
    await expect.poll(tall).toBe(height);
  }
  await page.locator('[data-act="full"]').click();
  await page.locator(':fullscreen .vid-frame').waitFor();
  await page.evaluate(() => document.exitFullscreen());

  // Another section silences the film.
  await play(hands, 0, 0.5);
  await hears([MUSIC]);
  await page.locator('[data-section="photo"]').click();
  await fallsSilent();
  await freeClock();
  await page.locator('[data-section="video"]').click();

  // In a separate window it plays, and is dragged, as before.
  await hands.goTo(2.5);
  const [separate] = await Promise.all([
    page.context().waitForEvent('page'),
    page.locator('.plan-detach').click(),
  ]);
  const there = monitorHands(separate, folder);
  await there.shows(colourOf(0, 2));
  await there.dragOnFrame([0.5, 0.3], [0.5, 0.6]);
  await expect.poll(() => saved().texts[0]?.y).toBeCloseTo(0.6, 1);
  await play(there, 1, 2.1);
  await hears([MUSIC, toneOf(0, 2)]);
  await play(there, 3, 6.1);
  await hears([toneOf(1, 2)]);
  await there.goTo(6.5);
  await freeClock();
  await there.shows([255, 255, 255], 0.62, 0.5);
  await separate.screenshot({ path: '.shots/monitor-separate.png' });
  // It plays on while it moves back.
  await play(there, 5, 6.1);
  await separate.locator('.plan-detach').evaluate((back: HTMLElement) => void setTimeout(() => back.click()));
  await page.locator('.vid-frame').waitFor();
  await hears([toneOf(1, 2)]);
  await playsOnTo(14);

  // With the window's storage cleared the montage comes back from its file.
  await page.evaluate(() => localStorage.removeItem('vnt.videoPrefs'));
  await workspace.reload();
  await page.evaluate(addClock);
  const undecodable = ['-c:v', 'prores', '-pix_fmt', 'yuv422p10le', '-f', 'mov'];
  makeMedia(join(videos, 'a.mp4'), {
    picture: 'color=s=64x36',
    sound: 'sine',
    seconds: 5,
    more: undecodable,
  });
  await page.locator('.chat-row').click();
  await page.locator('.media-head-btn').first().click();
  await expect.poll(() => hands.lane('v')).toBe('0-5 4-9 9-14');
  await hands.goTo(2);
  await page.locator('.vid-caption-hit').waitFor();
  expect(saved().texts[0]?.y).toBeCloseTo(0.6, 1);
  // The player can't show that video, and gets a copy that it can.
  await page.waitForFunction(() =>
    [...document.querySelectorAll<HTMLVideoElement>('.is-v1:not([hidden]) video')].some(
      ({ videoWidth }) => videoWidth > 0,
    ),
  );

  // A file cut short and a file deleted while it plays: the clock runs on to the end.
  truncateSync(join(videos, 'green.mp4'), 200);
  await play(hands, 2, 2.5);
  rmSync(join(videos, 'c.mp4'));
  await page.locator('.is-missing').first().waitFor();
  expect(await hands.lane('v')).toBe('0-5 4-9 9-14');
  await playsOnTo(14);
  expect(errors).toEqual([]);
});

test('camera and screen are recorded at full length behind a minimised, busy window', async () => {
  const folder = tempFolder();
  const switches = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'];
  const { workspace, page, errors, saved } = await openFilmStudio(folder, {}, switches);
  onTestFinished(() => workspace.stop());
  const hands = timelineHands(page);
  const { videos } = libraryOf(folder);
  const session = await page.context().newCDPSession(page);
  const { windowId } = await session.send('Browser.getWindowForTarget');
  const setWindow = (windowState: 'minimized' | 'normal') =>
    session.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
  const reached = (seconds: number) =>
    expect
      .poll(async () => Number((await page.locator('.vid-shoot-label').textContent())?.split(':')[1]))
      .toBeGreaterThanOrEqual(seconds);
  const clips = (count: number) => expect.poll(() => saved().clips?.length, { timeout: 240_000 }).toBe(count);

  await hands.button('rec').click();
  await workspace.shot('monitor-record-menu');
  await hands.choose('Screen and camera');
  await reached(1);
  await workspace.shot('monitor-recording');
  await setWindow('minimized');
  await reached(3);
  await page.evaluate(() => {
    for (const until = performance.now() + 2500; performance.now() < until; );
  });
  await setWindow('normal');
  await page.locator('.vid-shoot .btn').click();
  await clips(1);
  const file = join(videos, saved().clips[0]?.name ?? '');
  expect(soundOf(file).seconds).toBeGreaterThan(5.3);
  expect((await hands.spans('v'))[0]?.[1]).toBeGreaterThan(5.3);

  // A camera that is unplugged ends its recording, which is kept, also behind another section.
  await hands.button('rec').click();
  await hands.choose(/^Camera/);
  await reached(2);
  const camera = await page
    .locator('.vid-shoot video')
    .evaluateHandle((live: HTMLVideoElement) => (live.srcObject as MediaStream).getVideoTracks()[0]);
  await page.locator('[data-section="photo"]').click();
  await camera.evaluate((track) => track?.dispatchEvent(new Event('ended')));
  await clips(2);
  expect(await camera.evaluate((track) => track?.readyState)).toBe('ended');
  expect(readdirSync(videos).filter((name) => name.endsWith('.webm'))).toEqual([]);
  expect(errors).toEqual([]);
});
