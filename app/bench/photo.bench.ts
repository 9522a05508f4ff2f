/*
 * Measures the photo view of the built page with 500 pictures listed: how many thumbnails it
 * loads, and what a brush move and a press on a tile cost. The steps share one page and run in
 * order, since the picture must be in place before the brush is pressed on it. The idle frame
 * measured first is the yardstick for both times.
 */
import type {} from '../src/renderer/base/sundrel.ts';
import { ffmpeg } from '../test/clips.ts';
import { figure } from './figure.ts';
import { openPage } from './page.ts';

const jpeg = (size: string) =>
  `data:image/jpeg;base64,${ffmpeg('-f', 'lavfi', '-i', `testsrc2=s=${size}`, '-frames:v', '1', '-f', 'mjpeg', '-').toString('base64')}`;
const items = Array.from({ length: 500 }, (_, n) => ({
  name: `${n}.jpg`,
  path: `/lib/${n}.jpg`,
  mtimeMs: n,
  meta: null,
}));

// On the built page itself, in a real browser.
const { page, close } = await openPage({
  chatsList: { ok: true, chats: [] },
  mediaList: { ok: true, items, refs: [], jobs: [], photo: { models: [], tools: {} } },
  mediaThumb: { url: jpeg('360x540') },
  readFile: { ok: true, kind: 'image', dataUrl: jpeg('3840x2160') },
});
await page.evaluate(async () => {
  // With the path in a variable TypeScript does not try to resolve the import; the browser does so
  // at run time.
  const address = './calls.js';
  const { calls } = await import(address);
  calls.ensureClaudeChat('claude-1').studio = '/project/Студия/Chat';
});
await page.locator('.media-head-btn').click();
await page.locator('.photo-view.is-placed').waitFor();
const bare = await page.evaluate(() => window.costOf(() => undefined));
const shown = await page.locator('.photo-tile img').count();
figure('thumbnails asked for among 500 (bare: those in sight)', shown, 8, 'tiles');

await page.locator('[data-focus="brush"]').click();
await page.locator('.photo-view').hover();
// The button stays down while the moves below are measured, so that they belong to one stroke.
await page.mouse.down();
const stroke = await page.evaluate(() => {
  const layer = document.querySelector('.photo-brush') as HTMLElement;
  const { x, y } = layer.getBoundingClientRect();
  return window.costOf((run) =>
    layer.dispatchEvent(new PointerEvent('pointermove', { clientX: x + 50 + run * 5, clientY: y + 90 })),
  );
});
await page.mouse.up();
figure('a move of the brush on a 4K picture (bare: an idle frame)', stroke, bare);

const tile = await page.evaluate(() => {
  const tiles = document.querySelectorAll<HTMLElement>('.photo-tile');
  // Presses go round the first six tiles, so each one picks another tile than the press before.
  return window.costOf((run) => tiles[run % 6]?.click());
});
figure('a press on a tile among 500 (bare: an idle frame)', tile, bare);
await close();
