/*
 * Quits an App whose program is a tiny script, and lets a second start call while the windows are
 * closing. The script's file proves that the program was started again.
 */
import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { App } from './app.ts';

test('a workspace that is quit while it starts comes back for a start that calls it meanwhile', async () => {
  // The signals of this process are no concern of the workspace's.
  const listening = vi.spyOn(process, 'on').mockReturnValue(process);
  onTestFinished(() => listening.mockRestore());
  const folder = tempFolder();
  const started = join(folder, 'started');
  writeFileSync(
    join(folder, 'main.mjs'),
    `import fs from 'node:fs'; fs.writeFileSync(${JSON.stringify(started)}, '');`,
  );
  const ended = new Promise<number>((endProcess) => {
    // Runs inside `exit`, when the app already counts as quitting, so the event leads to a
    // relaunch.
    const quit = async () => void app.emit('second-instance');
    const app = new App({
      dataFolder: folder,
      env: {},
      programFolder: folder,
      quit,
      releaseFolder: () => undefined,
      endProcess,
    });
    app.quit();
  });
  expect(await ended).toBe(0);
  // The new process is detached and outlives no wait of `exit`, so its file is polled for.
  await expect.poll(() => existsSync(started)).toBe(true);
});
