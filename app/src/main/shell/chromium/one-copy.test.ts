/*
 * A child process takes a fresh folder and then blocks its thread, so it can be killed while
 * `takeFolder` is calling it; the caller must then end up with the folder.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, onTestFinished, test } from 'vitest';
import { buildChild } from '../../../../test/child-program.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { takeFolder } from './one-copy.ts';

test.skipIf(process.platform !== 'linux')(
  'a start that calls a copy which dies before it hears takes the folder itself',
  async () => {
    const folder = tempFolder();
    const module = JSON.stringify(await buildChild(import.meta.dirname, 'one-copy.ts'));
    // Its thread is busy from then on, as at a start.
    const code = `import(${module}).then(async ({ takeFolder }) => {
      await takeFolder(${JSON.stringify(folder)}, () => {});
      require('node:fs').writeSync(1, 'taken');
      for (;;);
    });`;
    const other = spawn(process.execPath, ['-e', code], { stdio: ['ignore', 'pipe', 'inherit'] });
    onTestFinished(() => void other.kill('SIGKILL'));
    // The child writes only once it holds the folder, so the call below is sure to meet a taken
    // name.
    await once(other.stdout, 'data');

    // Up to its first wait `takeFolder` runs at once: it has found the child's name and begun to
    // connect before the kill.
    const taken = takeFolder(folder, () => undefined);
    other.kill('SIGKILL');
    const release = await taken;
    expect(release).toBeTypeOf('function');
    release?.();
  },
);
