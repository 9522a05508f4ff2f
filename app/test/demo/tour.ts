// The pictures of the README: the demo's own lines, played in English.
import { mkdirSync, statSync } from 'node:fs';
import { expect, test } from 'vitest';
import { ffmpeg } from '../clips.ts';
import { WINDOW } from '../films/camera.ts';
import { visitDemo } from './visitor.ts';
import { WISHES } from './wishes.ts';

/**
 * Plays the suggested wishes in one visit and stops at chosen moments to turn the screen into a
 * WebP under `docs/tour`. The steps share one window, so their order counts: panels opened for one
 * picture are closed again before the next, and the studio must be open before the wishes that
 * write documents into it.
 */
const FOLDER = 'docs/tour';
const BYTES_MAX = 120_000;

test('tour', async () => {
  const { workspace, page, person, ask, send } = await visitDemo();
  const at = (selector: string, hasText = '') => page.locator(selector, { hasText }).first();
  async function picture(name: string): Promise<void> {
    // Parks the pointer at the top middle, so that no hover from the last click shows.
    await page.mouse.move(WINDOW.width / 2, 10);
    await page.waitForTimeout(2500);
    await workspace.shot(`tour/${name}`);
    const path = `${FOLDER}/${name}.webp`;
    ffmpeg('-i', `.shots/tour/${name}.png`, '-quality', '88', path);
    // Runs after each conversion, so a picture of 120,000 bytes or more stops the tour.
    expect(statSync(path).size).toBeLessThan(BYTES_MAX);
  }
  mkdirSync(FOLDER, { recursive: true });
  await page.setViewportSize(WINDOW);

  await at('#toggle-folders').click();
  await page.getByText('src', { exact: true }).click();
  // The visitor calls this after adding the card to `cards` and before pressing it, so the card is
  // still on the screen while the picture is taken.
  person.look = async ({ kind }) => {
    if (person.cards.length === 1) await picture('plan-card');
    if (kind === 'command') await picture('workspace');
  };
  await ask(WISHES.bug.line.en);
  // Otherwise a later command card would overwrite the `workspace` picture.
  person.look = async () => {};
  await at('#toggle-folders').click();

  await send('/studio');
  await page.locator('.plan-window .win-dot').last().click();
  await ask(WISHES.plan.line.en);
  await ask(WISHES.page.line.en);
  await picture('page');

  await ask(WISHES.house.line.en);
  await at('.studio-wide-btn').click();
  await page.getByRole('button', { name: 'Whole house', exact: true }).click();
  await picture('house');
  await at('.studio-wide-btn').click();

  await at('.sections [data-section="photo"]').click();
  await at('.photo-start textarea').fill('A glaze in all colours');
  await page.getByRole('button', { name: 'Create', exact: true }).click();
  // `nth` counts from zero: this waits for the second image.
  await page.locator('.photo-tile img').nth(1).waitFor({ timeout: 120_000 });
  await picture('photo');
});
