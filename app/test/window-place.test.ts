/*
 * Starts the workspace three times on the same home and data folders, with screens described by a
 * browser switch, and compares the window's bounds as the page reports them. The place set in the
 * first run must survive into the second; the third run lacks the screen it was on.
 */
import { expect, test } from 'vitest';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace } from './workspace.ts';

const LAPTOP = '{1366x768 workAreaTop=28}';

test('the window is never larger than its screen, comes back where it was, and in sight where that is gone', async () => {
  const places = { home: tempFolder(), data: tempFolder() };
  async function openOn(screens: string) {
    const workspace = await startWorkspace({ ...places, switches: [`--screen-info=${screens}`] });
    const { page } = workspace;
    const bounds = () => page.evaluate(() => [screenX, screenY, outerWidth, outerHeight]);
    /** As the person's hand does it, behind the shell's back. */
    async function moveTo([left = 0, top = 0, width = 0, height = 0]: readonly number[]) {
      const session = await page.context().newCDPSession(page);
      const { windowId } = await session.send('Browser.getWindowForTarget');
      await session.send('Browser.setWindowBounds', { windowId, bounds: { left, top, width, height } });
      // Waits until the page itself sees the move, so that the stop that follows can't come before
      // it.
      await expect.poll(bounds).toEqual([left, top, width, height]);
    }
    return { workspace, bounds, moveTo };
  }

  // The laptop's work area starts at 28, which leaves 768 - 28 = 740 of height.
  const asLargeAsTheLaptop = [0, 28, 1366, 740];
  // A left edge of 1500 is past the laptop's 1366, so without the second screen this place is out
  // of sight.
  const onTheOther = [1500, 100, 1700, 900];
  const first = await openOn(`${LAPTOP}{1920x1080}`);
  await expect.poll(first.bounds).toEqual(asLargeAsTheLaptop);
  await first.moveTo(onTheOther);
  await first.workspace.stop();
  const second = await openOn(`${LAPTOP}{1920x1080}`);
  await expect.poll(second.bounds).toEqual(onTheOther);
  await second.workspace.stop();
  const last = await openOn(LAPTOP);
  await expect.poll(last.bounds).toEqual(asLargeAsTheLaptop);
  await last.workspace.stop();
});
