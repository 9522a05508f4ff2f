import { spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { browserOn } from './processes.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace } from './workspace.ts';

test('a workspace that is started while it is still ending comes back', async () => {
  const folder = tempFolder();
  const [home, data] = [join(folder, 'home'), join(folder, 'data')];
  const browser = () => browserOn(join(data, 'browser'));

  const workspace = await startWorkspace({ home, data });
  const before = browser();
  // A browser that answers no more makes the end last.
  process.kill(Number(before), 'SIGSTOP');
  const ended = workspace.stop();
  const env = { ...process.env, HOME: home, VARNOLT_USER_DATA: data, VARNOLT_HEADLESS: '1' };
  spawn(process.execPath, ['dist/main.mjs'], { env, stdio: 'ignore' });
  await ended;
  await expect.poll(() => ![undefined, before].includes(browser())).toBe(true);

  const parent = /^PPid:\s(\d+)/m.exec(readFileSync(`/proc/${browser()}/status`, 'utf8'))?.[1];
  process.kill(Number(parent), 'SIGTERM');
  await expect.poll(browser).toBeUndefined();
});
