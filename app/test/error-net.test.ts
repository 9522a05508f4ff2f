import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace } from './workspace.ts';

test('an uncaught error asks the person, and no new work begins before the answer', async () => {
  const folder = tempFolder();
  const data = join(folder, 'data');
  // A fault that no service has: it throws inside the running main process when the test says so.
  const fault = `process.on('SIGUSR2', () => { throw new Error('fault') })`;
  const env = { NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(fault)}` };
  const workspace = await startWorkspace({ home: join(folder, 'home'), data, env });
  try {
    const submit = () =>
      workspace.page.evaluate(() =>
        window.sundrel.submitMessage('r1', { agent: 'claude', chatId: '', instanceId: 'i', text: 'x' }),
      );
    const before = await submit();
    expect(before).not.toEqual({ ok: false, error: 'crashHold' });

    process.kill(workspace.pid, 'SIGUSR2');
    const question = await workspace.dialog();
    expect(await submit()).toEqual({ ok: false, error: 'crashHold' });
    // The box may be gone before the driver hears that its press arrived.
    await question
      .getByRole('button')
      .first()
      .click()
      .catch(() => undefined);
    await expect.poll(submit).toEqual(before);

    const reports = join(data, 'crash-reports');
    expect(readFileSync(join(reports, readdirSync(reports)[0] ?? ''), 'utf8')).toContain('Error: fault');
  } finally {
    await workspace.stop();
  }
});
