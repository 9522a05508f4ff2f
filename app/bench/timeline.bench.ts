// The timeline of an hour's film in the real window: each step of the hand must fit a frame.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { makeClip, makeMedia } from '../test/clips.ts';
import { libraryOf, openFilmStudio } from '../test/film-studio.ts';
import { timelineHands } from '../test/timeline-hands.ts';
import { figure } from './figure.ts';
import { addCostOf } from './page.ts';

const many = (count: number, make: (n: number) => object) => Array.from({ length: count }, (_, n) => make(n));
/**
 * Three hundred clips of 11.9 s make 3,570 s. Each voice starts with its clip, and the last
 * caption ends at 3,387 s, so all three kinds run along nearly the whole film.
 */
const HOUR = {
  clips: many(300, () => ({ name: 'clip.mp4', to: 11.9 })),
  texts: many(200, (n) => ({ text: `Caption ${n}`, at: n * 17, dur: 4 })),
  voice: many(300, (n) => ({ name: 'voice.wav', at: n * 11.9, to: 10 })),
};

const folder = mkdtempSync(join(tmpdir(), 'timeline-'));
const { videos, sounds } = libraryOf(folder);
makeClip(join(videos, 'clip.mp4'), 15);
makeMedia(join(sounds, 'voice.wav'), { sound: "aevalsrc='sin(900*t)*sin(3*t)'", seconds: 15 });
const { workspace, page } = await openFilmStudio(folder, HOUR);
const hands = timelineHands(page);

/** A move of the pressed pointer, back and forth. */
const moves = (from: { x: number; y: number }) =>
  page.evaluate(({ x, y }) => {
    // The pointer goes 4 to 12 px left of the press, one pixel further each run, then jumps back.
    // No two runs in a row have the same place, so each move is a change.
    const at = (run: number) => ({
      pointerId: 1,
      buttons: 1,
      bubbles: true,
      clientX: x - 4 - (run % 9),
      clientY: y,
    });
    return window.costOf((run) =>
      document.querySelector('.tl-lanes')?.dispatchEvent(new PointerEvent('pointermove', at(run))),
    );
  }, from);

/**
 * The press is a real one, and only the moves are made inside the page. Escape comes while the
 * button is still down: later measures aim at the cut at 11.9 s again, so they count on the film
 * being as it was.
 */
async function dragCost(from: { x: number; y: number }): Promise<number> {
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  const cost = await moves(from);
  await page.keyboard.press('Escape');
  await page.mouse.up();
  return cost;
}

try {
  // The hour opens fitted to the window, where its clips are too narrow for pictures.
  await hands.root.locator('.slider').fill('8');
  await hands.laneOf('v').locator('.tl-film + .waveform').first().waitFor();
  // This has to run before the first call of costOf in the page.
  await page.evaluate(addCostOf);
  const bare = await page.evaluate(() => window.costOf(() => undefined));
  const show = (name: string, cost: number) => figure(`${name} (bare: an idle frame)`, cost, bare);
  for (const pps of [8, 240]) {
    await hands.root.locator('.slider').fill(String(pps));
    await hands.root
      .locator('.tl-scroll')
      .evaluate((lanes, left) => lanes.scrollTo(left, 0), pps > 8 ? 10 * pps : 0);
    // Both points lie in the second clip, from 11.9 to 23.8 s. At 8 px/s second 13 is only 9 px
    // from the cut, so 18 is taken; at 240 the lanes are scrolled to second 10, and 13 stands 720
    // px into the view.
    show(`moving a clip, ${pps} px/s`, await dragCost(await hands.point('v', pps > 8 ? 13 : 18)));
    // Dividing by the scale keeps the press 4 px right of the cut at both zooms: 0.5 s at 8 px/s,
    // a sixtieth of a second at 240.
    show(`trimming a clip, ${pps} px/s`, await dragCost(await hands.point('v', 11.9 + 4 / pps, 0.15)));
    show(`moving a sound, ${pps} px/s`, await dragCost(await hands.point('a1', pps > 8 ? 13 : 18)));
    show(`a playhead step, ${pps} px/s`, await dragCost(await hands.point('ruler', 13)));
    // Steps in and out take turns, so the scale stays near where it began. The function runs in
    // the page and can use only its argument and the page's globals.
    const zoomStep = (out: number) =>
      window.costOf((run) => {
        const turn = { ctrlKey: true, cancelable: true, clientX: 700, deltaY: run % 2 ? -out : out };
        document.querySelector('.tl-scroll')?.dispatchEvent(new WheelEvent('wheel', turn));
      });
    show(`a zoom step, ${pps} px/s`, await page.evaluate(zoomStep, pps > 8 ? 10 : -10));
    await workspace.shot(`timeline-hour-${pps}`);
  }
} finally {
  await workspace.stop();
  rmSync(folder, { recursive: true, force: true });
}
