/*
 * Measures three actions in the design viewer of the built page: moving the hue, pressing a
 * stepper and changing the theme. The page gets canned answers for its chats and its file, the
 * viewer is opened on that file, and each action is timed beside a frame in which nothing happens.
 * The steps share one page, so each finds it as the last one left it.
 */
import { buildStarter } from '../src/main/services/design/design-starter.ts';
import { dsFileText } from '../src/shared/design/document.ts';
import { figure } from './figure.ts';
import { openPage } from './page.ts';

// The starter on the built page itself, in a real browser. A frame has 16.7 ms.
const name = 'Brand.design.json';
const content = dsFileText(buildStarter('Brand', '#3e63dd', ''));
const { page, close } = await openPage({
  chatsList: { ok: true, chats: [] },
  readFile: { ok: true, kind: 'text', name, content, mtimeMs: 1, truncated: false },
});
// The file name is handed over as an argument, because the function runs in the page and cannot
// see this module's constants.
await page.evaluate(async (file) => {
  const address = './calls.js';
  await (await import(address)).calls.openFileViewer({ path: `/${file}`, name: file, dir: false });
}, name);

/** Presses one after another of what the selector finds. */
async function costOfPress(selector: string): Promise<number> {
  // Scrolling comes before the timing, so its cost is not counted.
  await page.locator(selector).first().scrollIntoViewIfNeeded();
  // Even runs press the first match and odd runs the second. The selector must therefore find at
  // least two elements, or the odd runs would measure an empty action.
  return page.evaluate(
    (wanted) => window.costOf((run) => document.querySelectorAll<HTMLElement>(wanted)[run % 2]?.click()),
    selector,
  );
}

const idle = await page.evaluate(() => window.costOf(() => undefined));
await page.locator('[data-name="brand"] .swatch').first().click();
const move = await page.evaluate(() => {
  const hue = document.querySelector('.ds-hue') as HTMLInputElement;
  // Each run sets another hue, 0, 7, 14 and so on, so there is a change to draw.
  return window.costOf((run) => Object.assign(hue, { value: run * 7 }).dispatchEvent(new Event('input')));
});
// Closes the picker, so it cannot cover what is pressed next.
await page.keyboard.press('Escape');
figure('a move in the colour picker (bare: an idle frame)', move, idle);
figure(
  'a press on a stepper (bare: an idle frame)',
  await costOfPress('[data-name="space-4"] .ds-stepper button'),
  idle,
);
figure('a rebuild of the page (bare: an idle frame)', await costOfPress('.ds-themes .pick button'), idle);
await close();
