/*
 * Works the screens and tab rows of the window with mouse and keyboard: dragging a tab, moving the
 * divider, going round with Tab, and handling a row that is too narrow for its tabs. Each test
 * starts from a fresh workspace with two screens, one holding Codex and the other Claude. The
 * checks read positions and text from the page itself.
 */
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace, type Workspace } from './workspace.ts';

declare global {
  interface Window {
    /** What the Tab key has reached. */
    reached: Set<Element | null>;
  }
}

let workspace: Workspace;
beforeEach(async () => {
  const folder = tempFolder();
  const places = { home: join(folder, 'home'), data: join(folder, 'data') };
  workspace = await startWorkspace({ ...places, env: { LANGUAGE: 'en' } });
  const { page } = workspace;
  await page.locator('.agent-toggle[data-agent="codex"]').click();
  // This is the last press before each test, so the focus begins here. The round with the Tab key
  // counts on it.
  await page.locator('.vt[data-screens="2"]').click();
});
afterEach(async () => {
  await workspace.stop();
});

/**
 * The text of a row runs together, with the ✕ of each tab's close button after its name.
 */
const tabs = () =>
  workspace.page
    .locator('.group')
    .evaluateAll((all) => all.map((one) => one.querySelector('.tabs')?.textContent));
const widths = () =>
  workspace.page
    .locator('.group')
    .evaluateAll((all) => all.map((one) => Math.round(one.getBoundingClientRect().width)));

test('a tab is dragged to another screen, and the divider shifts the width between two', async () => {
  const { page } = workspace;
  await page.locator('.agent-toggle[data-agent="gpt"]').click();
  await page.locator('.tab', { hasText: 'GPT' }).dragTo(page.locator('.group').nth(1));
  await expect.poll(tabs).toEqual(['Codex 1✕', 'Claude 1✕GPT 1✕']);

  const [left = 0, right = 0] = await widths();
  const divider = (await page.locator('.divider').boundingBox()) ?? { x: 0, y: 0 };
  // The pointer takes hold 4 pixels inside the divider, so the move to 104 shifts it by exactly
  // 100.
  await page.mouse.move(divider.x + 4, divider.y + 100);
  await page.mouse.down();
  await page.mouse.move(divider.x + 104, divider.y + 100);
  // Checked with the button still down: the widths follow the pointer and do not wait for its
  // release.
  await expect.poll(widths).toEqual([left + 100, right - 100]);
  await page.mouse.move(0, divider.y);
  await page.mouse.up();
  // At the edge the left screen stops at 40 pixels, and the right one gets the rest, so the sum
  // stays the same.
  await expect.poll(widths).toEqual([40, left + right - 40]);
  await page.locator('.divider').press('ArrowRight');
  await expect.poll(async () => (await widths())[0]).toBeGreaterThan(40);
});

test('everything that can be pressed is reached with the Tab key', async () => {
  const { page } = workspace;
  // The handle keeps the elements themselves in the page, so they can be compared later with those
  // that had the focus.
  const pressable = await page.evaluateHandle(() => {
    const all = document.querySelectorAll(
      'button:not(:disabled), textarea, [role="tab"], [role="separator"]',
    );
    window.reached = new Set();
    document.addEventListener('focusin', ({ target }) => window.reached.add(target as Element));
    return [...all].filter((element) => element.checkVisibility({ visibilityProperty: true }));
  });
  // Without a lower bound, a selector that finds nothing would let the test pass.
  expect(await pressable.evaluate((all) => all.length)).toBeGreaterThan(15);
  // Once around, however much comes and goes meanwhile: the button that was pressed last is where the key begins.
  const start = page.locator('.vt[data-screens="2"]');
  while (!(await start.evaluate((button) => window.reached.has(button)))) await page.keyboard.press('Tab');
  // What was disabled or hidden during the round could not be reached and does not count as
  // missed.
  const missed = await pressable.evaluate((all) =>
    all
      .filter((element) => !window.reached.has(element) && !element.matches(':disabled'))
      .filter((element) => element.checkVisibility({ visibilityProperty: true }))
      .map(({ className }) => className),
  );
  expect(missed).toEqual([]);
});

test('a new window shows its tab also in a full row, and the others are reached', async () => {
  const { page } = workspace;
  // Home takes the first entry of the menu and End the last. Five and three windows are opened, so
  // the last of them is "Ollama 3".
  for (const last of ['Home', 'Home', 'Home', 'Home', 'Home', 'End', 'End', 'End']) {
    await page.locator('.g-add').first().press('Enter');
    await page.keyboard.press(last);
    await page.keyboard.press('Enter');
  }
  const active = page.locator('.group').first().locator('.tab.active');
  expect(await active.innerText()).toContain('Ollama 3');
  const isInSight = active.evaluate((tab) => {
    const [own, row] = [tab, tab.parentElement as Element].map((one) => one.getBoundingClientRect());
    // One pixel is allowed at the right edge, since positions can be fractions.
    return (own?.left ?? 0) >= (row?.left ?? 0) && (own?.right ?? 0) <= (row?.right ?? 0) + 1;
  });
  expect(await isInSight).toBe(true);

  // Of a tab beyond the edge only the cross is left.
  const row = page.locator('.group').first().locator('.tabs');
  const names = await row.innerText();
  const [x, y] = await row.evaluate((tabs) => {
    // A function, because the place has to be measured again after the scrolling.
    const cross = () => tabs.children[2]?.querySelector('.t-x')?.getBoundingClientRect() ?? new DOMRect();
    // Scrolls until the cross stands at the left edge of the row. With the cross at 300 and the
    // row at 20, 280 is added, and the tab's name disappears to the left.
    tabs.scrollLeft += cross().left - tabs.getBoundingClientRect().left;
    return [cross().x + cross().width / 2, cross().y + cross().height / 2] as const;
  });
  await page.mouse.click(x, y);
  // A press on the cross of a half hidden tab selects it; the unchanged names below show that
  // nothing was closed.
  expect(await row.locator('.tab').nth(2).getAttribute('aria-selected')).toBe('true');
  expect(await row.innerText()).toBe(names);
  // The pointer still rests on the row, where the upright wheel has to move the tabs sideways.
  await page.mouse.wheel(0, 5000);
  await expect
    .poll(() => row.evaluate((tabs) => tabs.scrollLeft + tabs.clientWidth + 1 >= tabs.scrollWidth))
    .toBe(true);
});
