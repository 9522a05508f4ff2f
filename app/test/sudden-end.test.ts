/*
 * Ends the program abruptly or on a full disk, and checks what a new start on the same folders
 * still finds. In the first test each text must be readable in the storage files before browser
 * and workspace are killed. The second fills a disk of its own, types and remembers something,
 * stops, makes room and starts again. Both keep the workspace in a variable that the second start
 * overwrites, so the helpers and the clean-up reach whichever start is the latest.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { addProject, offerProject } from './add-project.ts';
import { canKillDisks } from './dead-disk.ts';
import { ownDisk } from './own-disk.ts';
import { browserOn } from './processes.ts';
import { tempFolder } from './temp-folder.ts';
import { openSettings, startWorkspace } from './workspace.ts';

test('a new project, a new task and unsent words outlive the death of every process', async () => {
  const home = tempFolder();
  const data = tempFolder();
  const project = tempFolder();
  const options = { home, data, env: { ...offerProject(project, {}), LANGUAGE: 'en' } };
  let workspace = await startWorkspace(options);
  onTestFinished(() => workspace.stop());
  /** The browser lets up to a minute pass between two writes, and after a full disk makes none. */
  const stored = join(data, 'window-storage');
  // Text found only in a .tmp file does not count as stored. While the folder is missing
  // readdirSync throws, which expect.poll takes as one more failed try.
  const isStored = (text: string) =>
    readdirSync(stored).some(
      (name) => !name.endsWith('.tmp') && readFileSync(join(stored, name)).includes(text),
    );

  await addProject(workspace.page);
  await expect.poll(() => isStored(project)).toBe(true);
  const field = () => workspace.page.locator('.agent-col .input');
  await field().fill('Half a thought');
  await expect.poll(() => isStored('Half a thought')).toBe(true);
  await openSettings(workspace.page, 'schedule');
  const press = (name: string) => workspace.page.getByRole('button', { name, exact: true }).click();
  await press('Add');
  await workspace.page.locator('.sched-form textarea').fill('Check the tests');
  await press('Save');
  await expect.poll(() => isStored('Check the tests')).toBe(true);

  // The browser first: it would save everything once it saw the workspace end.
  process.kill(Number(browserOn(data)), 'SIGKILL');
  await workspace.kill9();
  workspace = await startWorkspace(options);
  await workspace.page.locator('.proj').waitFor();
  expect(await field().inputValue()).toBe('Half a thought');
  await openSettings(workspace.page, 'schedule');
  await workspace.page.locator('.sched-list', { hasText: 'Check the tests' }).waitFor();
});

test.runIf(canKillDisks())(
  'what you typed and had remembered on a full disk outlives the end of the session',
  async () => {
    const folder = tempFolder();
    const disk = ownDisk(folder, '1G');
    // These hooks run in reverse order, so the workspace registered below stops before its disk is
    // removed.
    onTestFinished(() => disk?.remove());
    const options = { home: join(folder, 'home'), data: join(folder, 'data'), env: { LANGUAGE: 'en' } };
    let workspace = await startWorkspace(options);
    onTestFinished(() => workspace.stop());
    const field = () => workspace.page.locator('.agent-col .input').first();
    const room = join(options.data, 'paid-results/room');
    // The file must have its full 33,554,432 bytes before the disk is filled. Until it exists the
    // size is undefined and the poll goes on.
    await expect.poll(() => statSync(room, { throwIfNoEntry: false })?.size).toBe(32 * 2 ** 20);

    disk?.fill();
    const letter = 'One more sentence of a long letter. '.repeat(3000);
    await field().fill(letter);
    await workspace.page.getByText('The disk is full').first().waitFor();
    await workspace.page.evaluate(() => window.sundrel.memoryLearn('⟦ПАМЯТЬ: Allergic to nuts⟧', 'claude'));
    // Takes up whatever became free since the first fill, so that the stop meets a full disk too.
    disk?.fill();
    await workspace.stop();

    // Room comes only after the first session has ended, so that session cannot have used it to
    // save late.
    disk?.makeRoom();
    workspace = await startWorkspace(options);
    await expect.poll(() => field().inputValue()).toBe(letter);
    const { facts } = await workspace.page.evaluate(() => window.sundrel.memoryList());
    expect(facts).toMatchObject([{ text: 'Allergic to nuts' }]);
  },
);
