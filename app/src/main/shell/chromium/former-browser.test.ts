/*
 * Plays one crash per script name with plain Node processes. A small program takes the workspace's
 * part and starts a detached child whose command line carries the profile option, as a browser's
 * would. The cleanup runs twice: first while the parent lives, then after it was killed.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { formerBrowserGone, OpenElsewhere } from './former-browser.ts';

test.skipIf(process.platform !== 'linux').each(['main.mjs', 'start.mjs'])(
  'a start ends the browser that a dead workspace (%s) left over, and never that of a living one',
  async (script) => {
    const profile = tempFolder();
    const program = join(profile, script);
    const browser = `console.log('open ' + process.pid); setTimeout(() => {}, 60_000)`;
    const args = JSON.stringify(['-e', browser, '--', `--user-data-dir=${profile}`]);
    writeFileSync(
      program,
      `import { spawn } from 'node:child_process';
      spawn(process.execPath, ${args}, { detached: true, stdio: ['ignore', 'inherit', 'ignore'] });`,
    );
    const workspace = spawn(process.execPath, [program], { stdio: ['ignore', 'pipe', 'ignore'] });
    onTestFinished(() => void workspace.kill('SIGKILL'));
    // The child inherits the workspace's output, so its own line with its process id arrives here.
    const [line] = await once(workspace.stdout, 'data');
    const pid = Number(/\d+/.exec(String(line))?.[0]);

    await expect(formerBrowserGone(profile, 0)).rejects.toThrow(OpenElsewhere);
    // Signal 0 ends nothing: it throws if the process no longer exists.
    expect(process.kill(pid, 0)).toBe(true);

    // `close` comes only once the child has let go of the shared output too, so it proves that
    // both ended. Listening starts before the kill, or the event could be missed.
    const bothEnded = once(workspace, 'close');
    workspace.kill('SIGKILL');
    await once(workspace, 'exit');
    await formerBrowserGone(profile, 0);
    await bothEnded;
  },
);
