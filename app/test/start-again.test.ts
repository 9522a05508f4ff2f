import { spawn } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace } from './workspace.ts';

test('a workspace that is started while it is still ending comes back', async () => {
  const folder = tempFolder();
  const [home, data] = [join(folder, 'home'), join(folder, 'data')];
  const about = (pid: string, what: string) => {
    try {
      return readFileSync(`/proc/${pid}/${what}`, 'utf8');
    } catch {
      return '';
    }
  };
  /** The browser's own process, the parent of all its others. */
  const browser = () =>
    readdirSync('/proc').find((pid) => {
      const line = about(pid, 'cmdline');
      return line.includes(`--user-data-dir=${join(data, 'browser')}`) && !line.includes('--type=');
    });

  const workspace = await startWorkspace({ home, data });
  const before = browser();
  // A browser that answers no more makes the end last.
  process.kill(Number(before), 'SIGSTOP');
  const ended = workspace.stop();
  const env = { ...process.env, HOME: home, VARNOLT_USER_DATA: data, VARNOLT_HEADLESS: '1' };
  spawn(process.execPath, ['dist/main.mjs'], { env, stdio: 'ignore' });
  await ended;
  await expect.poll(() => ![undefined, before].includes(browser())).toBe(true);

  const parent = /^PPid:\s(\d+)/m.exec(about(browser() ?? '', 'status'))?.[1];
  process.kill(Number(parent), 'SIGTERM');
  await expect.poll(browser).toBeUndefined();
});
