import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace } from './workspace.ts';

test("the window speaks the system's language", async () => {
  const folder = tempFolder();
  const workspace = await startWorkspace({
    home: join(folder, 'home'),
    data: join(folder, 'data'),
    env: { LANGUAGE: '', LC_ALL: '', LC_MESSAGES: '', LANG: 'ru_RU.UTF-8' },
  });
  onTestFinished(() => workspace.stop());
  expect(await workspace.page.locator('.drawer-title').first().innerText()).toBe('Проекты');
});
