/*
 * Stores a chat of 200 messages before the program starts, then opens it in the window and follows
 * what the feed draws and where it stands. The feed must first show the end with only some of the
 * messages, keep to the end through changes of size, and hold all 200 in order once scrolled to
 * the top. A last step checks that the reading place survives a second screen.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { replaceChat } from '../src/main/services/chats/chat-store/index.ts';
import { openStore } from '../src/main/services/chats/testing/chat-store-fixture.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace } from './workspace.ts';

test('a long chat opens at its end; the rest comes, whole and in order, as the person scrolls up', async () => {
  const folder = tempFolder();
  const data = join(folder, 'data');
  // Messages 0 to 149 are one short line; from 150 on each gets 180 characters more, so the
  // messages at the end are much the longer ones.
  const texts = Array.from({ length: 200 }, (_, n) => `message ${n}${' and more'.repeat(n < 150 ? 0 : 20)}`);
  // The store has to be open before replaceChat() writes to it, and both come before the start, so
  // that the program finds the chat already there.
  openStore({ data });
  replaceChat(
    'claude',
    'c1',
    texts.map((text) => ({ role: 'user', text })),
    { title: 'Long', updatedAt: 5 },
  );
  const workspace = await startWorkspace({ home: join(folder, 'home'), data });
  onTestFinished(() => workspace.stop());
  const { page } = workspace;
  const feed = page.locator('.agent-history');
  const drawn = () => feed.locator('.bubble-text').allTextContents();

  await page.locator('.chat-row').click();
  await expect.poll(async () => (await drawn()).at(-1)).toBe(texts[199]);
  expect((await drawn()).length).toBeLessThan(texts.length);

  // A window of another size still shows the end.
  const fromEnd = () =>
    feed.evaluate((one) => Math.round(one.scrollHeight - one.scrollTop - one.clientHeight));
  const widthOfPage = () => page.evaluate(() => document.documentElement.scrollWidth);
  // The first is what twice the usual text leaves of a small laptop.
  for (const [width, height] of [
    [683, 345],
    [900, 700],
    [1440, 700],
  ] as const) {
    await page.setViewportSize({ width, height });
    await expect.poll(fromEnd).toBe(0);
    // A wider scrollWidth would mean that something sticks out sideways.
    expect(await widthOfPage()).toBe(width);
  }
  const place = () => feed.last().evaluate(({ scrollTop }) => Math.round(scrollTop));
  await expect
    .poll(async () => {
      // Each try turns the wheel 2,000 pixels up and looks again. Reaching the top is not enough,
      // since older messages may still come in above: the full list and a scrollTop of 0 must hold
      // in the same try.
      await feed.hover();
      await page.mouse.wheel(0, -2_000);
      return [await drawn(), await place()];
    })
    .toEqual([texts, 0]);

  // A window that moves to another screen stays where it was read.
  await page.mouse.wheel(0, 500);
  // Away from both ends, a jump to the top or to the end would show as another number.
  await expect.poll(place).toBe(500);
  await page.locator('.agent-toggle[data-agent="codex"]').click();
  await page.locator('.vt[data-screens="2"]').click();
  expect(await place()).toBe(500);
});
