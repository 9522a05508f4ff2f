/*
 * Runs the media windows and a chat against local doubles of the paid services, then kills the
 * program in the middle of three jobs and starts it again on the same folders. The doubles record
 * what reaches them, so the test can compare the bill before the crash with what is sent after it.
 * They outlive both starts of the workspace and are reset before each part that counts.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { jsonAt, LIBRARY, put } from '../src/main/services/media/testing/studio.ts';
import { addProject, offerProject } from './add-project.ts';
import { makeMedia } from './clips.ts';
import { DOUBLE_KEY, startMediaService } from './doubles/media-service.ts';
import { startProviderService } from './doubles/provider-service.ts';
import { tempFolder } from './temp-folder.ts';
import { openSettings, startWorkspace } from './workspace.ts';

test('media windows answer, money is counted, and a crash at any step of a run sends nothing twice', async () => {
  const home = tempFolder();
  const data = tempFolder();
  const project = tempFolder();
  const media = await startMediaService();
  const chats = await startProviderService();
  for (const service of [media, chats]) service.pointAt(data);
  // Both starts use these same options, so the second finds the data that the killed one left
  // behind.
  const options = { home, data, env: { ...offerProject(project, {}), ...media.env } };
  let workspace = await startWorkspace(options);
  // Reads the variable when the test ends, so it stops whichever workspace is current by then.
  onTestFinished(async () => {
    await workspace.stop();
    media.close();
    chats.close();
  });
  const { page } = workspace;
  await page.evaluate(() => localStorage.setItem('ui:lang', 'en'));
  // The language was written to storage after the page had loaded, so it is loaded again to pick
  // it up.
  await workspace.reload();
  for (const id of ['wavespeed', 'fal', 'elevenlabs', 'deepseek'])
    await page.evaluate(
      ([provider = '', key = '']) => window.sundrel.saveProviderKey(provider, key),
      [id, DOUBLE_KEY],
    );

  /** The two media windows have no toggle, and the menu offers only agents that have one. */
  async function openWindow(agent: string, name: string): Promise<void> {
    // The second toggle is given the wanted agent's id, and the menu entry is then chosen by its
    // visible name.
    await page
      .locator('.agent-toggle')
      .nth(1)
      .evaluate((toggle, id) => toggle.setAttribute('data-agent', id), agent);
    await page.locator('.g-add').first().click();
    await page.getByRole('menuitem', { name }).click();
  }
  async function say(agent: string, text: string) {
    const col = page.locator(`.agent-col[data-agent="${agent}"]`);
    await col.locator('.input').fill(text);
    await col.locator('.input').press('Enter');
    return col;
  }
  await openWindow('elevenlabs', 'ElevenLabs');
  // Being in the document is enough here, as an audio element without controls is never visible.
  await (await say('elevenlabs', 'Добрый вечер')).locator('audio').waitFor({ state: 'attached' });
  await workspace.shot('media-window-speech');
  await openWindow('fal', 'fal');
  const fal = await say('fal', 'Кот на крыше');
  // An image has a natural width of 0 until it is loaded, so [768] means that one picture arrived
  // and was decoded.
  await expect
    .poll(() =>
      fal
        .locator('img[src^="data:"], img[src^="blob:"]')
        .evaluateAll((all) => all.map((img) => (img as HTMLImageElement).naturalWidth)),
    )
    .toEqual([768]);
  await page.evaluate(() => localStorage.setItem('fal:mode', 'video'));
  await say('fal', 'Кот идёт по крыше');
  await expect.poll(() => fal.textContent()).toMatch(/недоступн/);
  await workspace.shot('media-window-picture');

  await page.locator('.agent-toggle[data-agent="deepseek"]').click();
  await (await say('deepseek', 'Привет @@tokens 100000')).locator('.answer-foot').waitFor();
  await expect.poll(() => readFileSync(join(data, 'ai-spend.json'), 'utf8')).toContain('deepseek');
  await openSettings(page, 'ai');
  await page.locator('.agent-pick button', { hasText: 'DeepSeek' }).click();
  // The cents after $0.0 are left open, while both balances must match exactly.
  await expect
    .poll(() => page.locator('.agent-sections').innerText())
    .toMatch(/4\.20 USD · 10\.00 CNY\s+Spent here: \$0\.0\d+ today.*\s+Prices/);
  await workspace.shot('agent-money');
  await page.keyboard.press('Escape');

  // Three jobs, each caught at another step: in its download, after it was taken, and before its submit.
  await addProject(page);
  const dir = join(project, 'Студия', 'Чат');
  makeMedia(join(project, LIBRARY, 'a.png'), { picture: 'color=red:s=32x32' });
  // Each row holds the step to stop at, the method that runs the job and the job's file. `as
  // const` keeps the method names literal, so they can index window.sundrel.
  const runs = [
    ['download', 'soundRun', put(join(dir, 'Медиа/Звук/Задания/song.json'), { style: 'jazz' })],
    ['poll', 'mediaRun', put(join(dir, 'Медиа/Задания/cat.json'), { prompt: 'a cat' })],
    ['upload', 'mediaRun', put(join(dir, 'Медиа/Задания/cutout.json'), { kind: 'cutout', source: 'a.png' })],
  ] as const;
  media.reset();
  for (const [stage, method, jobPath] of runs) {
    // The hold is set before the run starts, so the run can't slip past that step.
    const { reached } = media.hold(stage);
    // The run isn't awaited inside the page: it is held at its step, and waiting for its end would
    // block the test.
    await page.evaluate((run) => void window.sundrel[run.method](run.stage, run.dir, {}, run), {
      stage,
      method,
      dir,
      jobPath,
    });
    // Each job must stand at its step before the next hold is set and before the kill.
    await reached;
  }
  // Closing the window would cut them off, and they are paid for.
  await page.close({ runBeforeUnload: true });
  const question = await workspace.dialog();
  expect(await question.getByRole('alertdialog').innerText()).toContain('A studio is still making a file');
  await question.getByRole('button', { name: 'Wait' }).click();
  await workspace.kill9();
  // The song and the cat had been taken, so two entries are billed. The cutout was stopped at its
  // upload and cost nothing, which leaves 0.15 for sound and 0.09 for photo.
  expect(media.bill).toHaveLength(2);
  expect(Object.values(jsonAt(join(data, 'media-spend.json')).days)).toEqual([{ sound: 0.15, photo: 0.09 }]);

  // Clears the record, so that whatever is counted below was sent by the second start.
  media.reset();
  workspace = await startWorkspace(options);
  // For each job, true means that it offers a retry which won't start by itself. A list that
  // failed gives false, and the poll goes on.
  const cards = () =>
    workspace.page.evaluate(async (studio) => {
      const lists = [await window.sundrel.soundList(studio), await window.sundrel.mediaList(studio)];
      return lists.map((list) => list.ok && list.jobs.map(({ retry, auto }) => retry && !auto));
    }, dir);
  await expect.poll(cards).toEqual([[true], [true, true]]);
  // Checked after all three jobs are back on their cards, so the restart has already dealt with
  // them and still sent nothing.
  expect([media.submits, media.uploads]).toEqual([[], []]);
});
