// The monitor of an hour's film in the real window: a played frame, a playhead move and an edit each fit a frame.
import { copyFileSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { makeMedia } from '../test/clips.ts';
import { addEar, libraryOf, openFilmStudio } from '../test/film-studio.ts';
import { timelineHands } from '../test/timeline-hands.ts';
import { figure } from './figure.ts';
import { addCostOf } from './page.ts';

/**
 * The pitch of the generated voice in hertz, and the one `soundAfterSpace` listens for; both must
 * use the same number.
 */
const TONE = 880;
const many = (count: number, make: (n: number) => object) => Array.from({ length: count }, (_, n) => make(n));

/**
 * Builds a film in a temporary folder, opens it and lends the page to `work`. The page is good
 * only until `work` settles, because the workspace is then stopped and the folder deleted, also
 * after an error. 300 clips of 11.9 seconds make 3570 seconds, about an hour; 3 make about 36
 * seconds.
 */
async function withFilm<Result>(pieces: number, work: (page: Page) => Promise<Result>): Promise<Result> {
  const folder = mkdtempSync(join(tmpdir(), 'monitor-'));
  const { videos, sounds } = libraryOf(folder);
  for (const n of [0, 1])
    makeMedia(join(videos, `${n}.mp4`), { picture: 'testsrc2=s=320x180:r=30', seconds: 12 });
  const voice = makeMedia(join(sounds, '0.wav'), { sound: `sine=${TONE}`, seconds: 10 });
  // One sound is generated and copied 19 times, so the voice lane draws on 20 separate files at
  // the price of one.
  for (let n = 1; n < 20; n++) copyFileSync(voice, join(sounds, `${n}.wav`));
  const { workspace, page } = await openFilmStudio(folder, {
    ratio: '16:9',
    ratioSet: true,
    clips: many(pieces, (n) => ({ name: `${n % 2}.mp4`, to: 11.9 })),
    texts: many(Math.ceil((pieces * 2) / 3), (n) => ({
      text: `Caption ${n}`,
      at: n * 17,
      dur: 9,
      anim: 'up',
    })),
    // Without a graphics card the colour canvas costs more than all the rest: only the edits meet it.
    over: [{ name: '0.mp4', at: 25, to: 10, fx: { tint: 10 } }],
    voice: many(pieces, (n) => ({ name: `${n % 20}.wav`, at: n * 11.9, to: 10 })),
  });
  try {
    // `openPage` is not used here, so `costOf` has to be put into the page that is already open.
    await page.evaluate(addCostOf);
    await page.evaluate(addEar);
    await page.locator('.vid-frame video[src]').first().waitFor();
    return await work(page);
  } finally {
    // The workspace stops first, so that it no longer works in the folder when the folder goes.
    await workspace.stop();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** From a press of Space to the first sound. The film is left playing. */
async function soundAfterSpace(page: Page): Promise<number> {
  await page.locator('.vid-bar [data-act="start"]').click();
  // This wait comes before the clock starts, so what follows the jump to the start is not counted.
  await page.waitForTimeout(2000);
  return page.evaluate(async (tone) => {
    // The clock, the key press and the listening all run in the page, which keeps round trips to
    // the browser out of the time.
    const start = performance.now();
    document.body.dispatchEvent(
      new KeyboardEvent('keydown', { code: 'Space', bubbles: true, cancelable: true }),
    );
    // Listens about every 4 ms, so the result is no finer than that. A missing level counts as
    // silence, and 20 seconds without sound end the bench with an error.
    while ((window.hear([tone])[0] ?? 0) < 0.005) {
      if (performance.now() - start > 20_000) throw new Error('No sound');
      await new Promise((over) => setTimeout(over, 4));
    }
    return performance.now() - start;
  }, TONE);
}

async function firstSound(page: Page): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < 5; run++) times.push(await soundAfterSpace(page));
  // Five times sorted: index 2 is the middle one.
  return times.sort((a, b) => a - b)[2] ?? 0;
}

/** The page's own work between two played frames, on average. */
async function playedFrame(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // With thread ticks the durations count the time the thread really ran, not the time it waited
  // for the next frame.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const worked = async () =>
    (await session.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')
      ?.value ?? 0;
  const before = await worked();
  await page.evaluate(async () => {
    for (let frame = 0; frame < 120; frame++) await new Promise(requestAnimationFrame);
  });
  // `TaskDuration` is a running total in seconds, so the difference is turned into milliseconds
  // and shared among 120 frames: 0.6 seconds of work would give 5 ms.
  return (1000 * ((await worked()) - before)) / 120;
}

/**
 * The order of the two matters: `firstSound` leaves the film playing, and `playedFrame` needs it
 * to play.
 */
const small = await withFilm(3, async (page) => ({
  sound: await firstSound(page),
  frame: await playedFrame(page),
}));
await withFilm(300, async (page) => {
  const hands = timelineHands(page);
  figure('first sound after Space, 300 pieces (bare: 3 pieces)', await firstSound(page), small.sound);
  figure('a played frame, 300 clips (bare: 3 clips)', await playedFrame(page), small.frame);
  // The film is still playing from the measurements above; this press is to pause it, so that the
  // idle frame is not a played one.
  await page.keyboard.press('Space');
  const idle = await page.evaluate(() => window.costOf(() => undefined));
  const step = () =>
    window.costOf(() => document.querySelector<HTMLElement>('[data-act="frameFwd"]')?.click());
  figure('a playhead move (bare: an idle frame)', await page.evaluate(step), idle);

  await hands.click('v', 5);
  const slide = () =>
    window.costOf((run) => {
      const slider = document.querySelector('.media-side .slider') as HTMLInputElement;
      // Goes one down and one up in turn, so 24 runs stay beside the starting value and do not
      // wander to the end of the range.
      slider.valueAsNumber += run % 2 ? 1 : -1;
      slider.dispatchEvent(new Event('input', { bubbles: true }));
    });
  figure('a slider move (bare: an idle frame)', await page.evaluate(slide), idle);

  // Second 30 lies within the tinted overlay, which runs from 25 to 35, so the colour canvas is
  // there for the edits.
  await hands.click('ruler', 30);
  await page.locator('.vid-prog-gl').waitFor();
  const [once = 0, after = 0, reloads = 0] = await page.evaluate(async () => {
    let emptied = 0;
    // `emptied` does not bubble, so the document can hear it from the players only while
    // capturing.
    document.addEventListener('emptied', () => emptied++, true);
    const edit = async () => {
      document.querySelector<HTMLElement>('.tl-head[data-lane="a2"] [data-act="duck"]')?.click();
      await new Promise(requestAnimationFrame);
      return document.querySelectorAll('.vid-prog video, .vid-prog-gl').length;
    };
    const counts = [await edit()];
    // The first count stays in `counts[0]` and this slot is overwritten by each later edit, so it
    // ends with the count after edit 200. Equal numbers mean that the edits left no extra players
    // behind.
    for (let n = 1; n < 200; n++) counts[1] = await edit();
    return [...counts, emptied];
  });
  figure('players and colour canvases after 200 edits (bare: 1)', after, once, 'of them');
  figure('files loaded anew by those edits', reloads, 0, 'files');
});
