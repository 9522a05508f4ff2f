import type { Page } from 'playwright-core';
import { expect } from 'vitest';

/**
 * Drops files there as they come from the desktop. Where the page is painted anew under the hand, the browser takes the
 * drop back, as at a place that accepts none: then they are dropped again.
 */
export async function dropFiles(page: Page, { x, y }: { x: number; y: number }, ...files: string[]) {
  const session = await page.context().newCDPSession(page);
  const data = { items: [], files, dragOperationsMask: 1 };
  await page.evaluate(() => {
    document.body.dataset.drop = 'pending';
    const note = () => document.body.removeAttribute('data-drop');
    addEventListener('drop', note, { capture: true, once: true });
  });
  async function isPending(): Promise<boolean> {
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
      await session.send('Input.dispatchDragEvent', { type, x, y, data });
    return page.evaluate(() => 'drop' in document.body.dataset);
  }
  await expect.poll(isPending).toBe(false);
  await session.detach();
}
