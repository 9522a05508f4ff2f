import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { addProject, offerProject } from './add-project.ts';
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
