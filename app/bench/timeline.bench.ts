// The timeline of an hour's film in the real window: each step of the hand must fit a frame.
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { MEDIA_FOLDERS } from '../src/shared/media/names.ts';
import { makeClip, makeMedia } from '../test/clips.ts';
import { timelineHands } from '../test/timeline-hands.ts';
import { startWorkspace } from '../test/workspace.ts';
import { figure } from './figure.ts';
import { addCostOf } from './page.ts';

const { studio, shared, media, video, sound, timeline } = MEDIA_FOLDERS;
const many = (count: number, make: (n: number) => object) => Array.from({ length: count }, (_, n) => make(n));
const HOUR = {
  clips: many(300, () => ({ name: 'clip.mp4', to: 11.9 })),
  texts: many(200, (n) => ({ text: `Caption ${n}`, at: n * 17, dur: 4 })),
  voice: many(300, (n) => ({ name: 'voice.wav', at: n * 11.9, to: 10 })),
};

const folder = mkdtempSync(join(tmpdir(), 'timeline-'));
const studios = join(folder, 'project', studio);
makeClip(join(studios, shared, media, video, 'clip.mp4'), 15);
makeMedia(join(studios, shared, media, sound, 'voice.wav'), {
  sound: "aevalsrc='sin(900*t)*sin(3*t)'",
  seconds: 15,
});
writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho '${join(folder, 'project')}'\n`, { mode: 0o755 });
const env = { LANGUAGE: 'en', PATH: `${folder}:${process.env.PATH}` };
const workspace = await startWorkspace({ home: join(folder, 'home'), data: join(folder, 'data'), env });
const { page } = workspace;
const hands = timelineHands(page);
const click = (selector: string) => page.locator(selector).first().click();

/** A move of the pressed pointer, back and forth. */
const moves = (from: { x: number; y: number }) =>
  page.evaluate(({ x, y }) => {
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

async function dragCost(from: { x: number; y: number }): Promise<number> {
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  const cost = await moves(from);
  await page.keyboard.press('Escape');
  await page.mouse.up();
  return cost;
}

try {
  for (const step of [
    '#new-project',
    '.proj-ed-folder button',
    '.proj-ed .primary',
    '.proj',
    '.media-head-btn',
  ])
    await click(step);
  await page.locator('[data-section="video"]').waitFor();
  const own = join(
    studios,
    readdirSync(studios).find((name) => name !== shared) ?? '',
    media,
    video,
    timeline,
  );
  mkdirSync(own, { recursive: true });
  writeFileSync(join(own, 'montage.json'), JSON.stringify(HOUR));
  await click('[data-section="video"]');
  await hands.laneOf('v').locator('.tl-film + .waveform').first().waitFor();
  await page.evaluate(addCostOf);
  const bare = await page.evaluate(() => window.costOf(() => undefined));
  const show = (name: string, cost: number) => figure(`${name} (bare: an idle frame)`, cost, bare);
  for (const pps of [8, 240]) {
    await hands.root.locator('.slider').fill(String(pps));
    await hands.root
      .locator('.tl-scroll')
      .evaluate((lanes, left) => lanes.scrollTo(left, 0), pps > 8 ? 10 * pps : 0);
    show(`moving a clip, ${pps} px/s`, await dragCost(await hands.point('v', pps > 8 ? 13 : 18)));
    show(`trimming a clip, ${pps} px/s`, await dragCost(await hands.point('v', 11.9 + 4 / pps, 0.15)));
    show(`moving a sound, ${pps} px/s`, await dragCost(await hands.point('a1', pps > 8 ? 13 : 18)));
    show(`a playhead step, ${pps} px/s`, await dragCost(await hands.point('ruler', 13)));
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
