/*
 * Measures how long the settings take from the shortcut to their first drawn card. They are opened
 * and closed once beforehand, so that the cost of a first opening stays out of the figure. An
 * empty change timed by the same function gives the yardstick.
 */
import { figure } from './figure.ts';
import { openPage } from './page.ts';

// The window opens with one tab built; the others cost nothing until they are shown.
const { page, close } = await openPage({});
await page.keyboard.press('Control+,');
await page.locator('.set-card').first().waitFor();
await page.keyboard.press('Escape');

const { opening, bare } = await page.evaluate(async () => {
  // Both modifiers are set, so the shortcut fits macOS as well as other systems.
  const shortcut = () =>
    document.body.dispatchEvent(
      new KeyboardEvent('keydown', { key: ',', ctrlKey: true, metaKey: true, bubbles: true }),
    );
  const frame = () => new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)));
  async function median(change: () => void, isDone: () => unknown): Promise<number> {
    const times: number[] = [];
    for (let run = 0; run < 21; run += 1) {
      document.querySelector<HTMLElement>('.settings-side-back')?.click();
      await frame();
      const start = performance.now();
      change();
      // At least one frame passes before the check, so the empty change costs exactly one.
      do await frame();
      while (!isDone());
      times.push(performance.now() - start);
    }
    return times.sort((a, b) => a - b)[10] ?? 0;
  }
  return {
    opening: await median(shortcut, () => document.querySelector('.settings-modal .set-card')),
    bare: await median(
      () => {},
      () => true,
    ),
  };
});
await close();
figure('the settings opened and drawn, beside one empty frame', opening, bare);
