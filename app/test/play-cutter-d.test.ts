/*
 * Fills a film with four generated three-second clips and opens a studio for it in the main page
 * and another in a page of its own. The two timelines are then clicked in turn, and after each
 * click the playhead and selection from the saved timeline file are logged beside the timecodes
 * that both show. The result is a log to read and compare: no step asserts these values. The log's
 * folder has to exist beforehand, since appending creates only the file.
 */
import { appendFileSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished, test } from 'vitest';
import { makeMedia } from './clips.ts';
import { libraryOf, openFilmStudio } from './film-studio.ts';
import { tempFolder } from './temp-folder.ts';
import { timelineHands } from './timeline-hands.ts';

const sleep = (ms: number) => new Promise((r) => setTimeout(r, ms));

test('play', async () => {
  const folder = tempFolder();
  const { videos } = libraryOf(folder);
  const names = ['p0.mp4', 'p1.mp4', 'p2.mp4', 'p3.mp4'];
  for (const name of names) makeMedia(join(videos, name), { picture: 'color=red:s=64x36:r=30', seconds: 3 });
  const film = { ratio: '16:9', ratioSet: true, res: '720p', clips: names.map((name) => ({ name })) };
  const { workspace, page, own } = await openFilmStudio(folder, film);
  onTestFinished(() => workspace.stop());
  await page.locator('.agent-toggle[data-agent="codex"]').click();
  await page.locator('.vt[data-screens="2"]').click();
  // Both events get the same object, so what the page stores at dragstart is still there at drop.
  const dataTransfer = await page.evaluateHandle(() => new DataTransfer());
  await page.locator('.chat-row').first().dispatchEvent('dragstart', { dataTransfer });
  await page.locator('.group').first().dispatchEvent('drop', { dataTransfer });
  await page.locator('[data-instance-id="claude-2"] .media-head-btn').dispatchEvent('click');
  const studios = page.locator('.plan-stage.is-studio');
  await studios.nth(1).locator('[data-section="video"]').click();
  // The wait starts before the click, or the new page could open unheard.
  const [separate] = await Promise.all([
    page.context().waitForEvent('page'),
    studios.nth(1).locator('.plan-detach').click(),
  ]);
  const one = timelineHands(page);
  const two = timelineHands(separate);
  await two.root.waitFor();
  const told = () => {
    const told = JSON.parse(readFileSync(join(own, 'Шкала/timeline.json'), 'utf8'));
    return [told.playhead, told.selected?.id];
  };
  const note = (value: unknown) => appendFileSync('/tmp/cutter/d.log', `${JSON.stringify(value)}\n`);
  // Each click comes from the other timeline than the one before, so every step moves away from
  // the place the other has just set.
  for (const [hands, at] of [
    [one, 4],
    [two, 10],
    [one, 4],
    [two, 10],
  ] as const) {
    await hands.click('v', at);
    await sleep(3000);
    note([at, told(), await one.timecode(), await two.timecode()]);
  }
});
