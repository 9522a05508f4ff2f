// The update window against the real updater, whose system tools are stand-ins.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Window } from 'happy-dom';
import { expect, onTestFinished, test, vi } from 'vitest';
import { setBusy } from '../src/main/services/settings/power.ts';
import * as fixture from '../src/main/services/updates/testing/updates-fixture.ts';
import { register } from '../src/main/services/updates/updater.ts';
import { t } from '../src/renderer/base/i18n.ts';
import { openUpdateCheck } from '../src/renderer/frame/update-window.ts';
import { updatesBridge } from '../src/shared/channels/updates.ts';
import { tempFolder } from './temp-folder.ts';

/** An installed 0.1.0 with its updater behind the page's bridge. The page has a DOM only: the network stays Node's. */
async function installed(home: string) {
  vi.stubEnv('HOME', home);
  vi.stubEnv('VARNOLT_USER_DATA', home);
  vi.stubEnv('PATH', `${fixture.installTools(home)}:${process.env.PATH}`);
  const host = await fixture.serveFolder(join(home, 'mac'));
  const running = fixture.runningWorkspace();
  writeFileSync(
    join(home, 'services.json'),
    JSON.stringify({ updateHost: host.address, updateBundleId: fixture.BUNDLE_ID }),
  );
  const executable = join(fixture.makeBundle(join(home, 'Applications'), '0.1.0'), 'Contents/MacOS/VARNOLT');
  const answers = new Map<string, (event: string, mode?: string) => unknown>();
  const listeners = new Set<(progress: unknown) => void>();
  const send = (channel: string, news: unknown) => {
    if (channel === updatesBridge.onUpdateProgress.channel) for (const listen of listeners) listen(news);
  };
  const { stop } = register<string>(
    {
      handle: (channel, answer) => answers.set(channel, answer as never),
      on() {},
      validateSender: () => true,
    },
    {
      app: { isPackaged: true, getVersion: () => '0.1.0', quit: running.quit },
      getMainWindow: () => ({ isDestroyed: () => false, webContents: { send } }),
      machine: { platform: 'darwin', executable, pid: running.pid, runTool: fixture.runTool },
    },
  );
  for (const end of [stop, running.quit, host.close, () => setBusy('claude', 0)])
    onTestFinished(() => void end());
  const page = Object.assign(new Window(), {
    sundrel: {
      updateCheck: async () => answers.get(updatesBridge.updateCheck.channel)?.('page'),
      updateInstall: async (mode?: string) =>
        answers.get(updatesBridge.updateInstall.channel)?.('page', mode),
      onUpdateProgress: (listen: (progress: unknown) => void) =>
        listeners.add(listen) && (() => listeners.delete(listen)),
    },
  });
  page.localStorage.setItem('ui:lang', 'en');
  vi.stubGlobal('window', page);
  for (const name of ['document', 'localStorage', 'HTMLElement', 'Element', 'getComputedStyle'] as const)
    vi.stubGlobal(name, page[name]);
}

test('a damaged download is said and may be tried again; the second try installs, although an agent works', async () => {
  const home = tempFolder();
  mkdirSync(join(home, 'mac'));
  await installed(home);
  const file = 'VARNOLT-0.2.0-mac-arm64.zip';
  const path = join(home, 'mac', file);
  await fixture.runTool('ditto', [
    '-c',
    '-k',
    '--sequesterRsrc',
    '--keepParent',
    fixture.makeBundle(join(home, 'new'), '0.2.0'),
    path,
  ]);
  const zip = readFileSync(path);
  const feed = { version: '0.2.0', file, sha256: fixture.sha256(zip), size: zip.length, notes: ['Faster'] };
  writeFileSync(join(home, 'mac/latest.json'), JSON.stringify(feed));
  writeFileSync(path, Buffer.alloc(zip.length));
  const status = () => document.querySelector('.update-status')?.textContent;
  const press = (look: string) => document.querySelector<HTMLElement>(`.update-actions .${look}`)?.click();

  await openUpdateCheck();
  expect(document.querySelector('.modal')?.textContent).toMatch(/0\.2\.0.*0\.1\.0.*Faster/);
  press('primary');
  await expect.poll(status).toBe(t('update.err.sha256'));
  writeFileSync(path, zip);
  setBusy('claude', 1);
  press('primary');
  await expect.poll(status).toBe(t('update.agentsBusy'));
  press('danger');
  await expect.poll(() => readFileSync(join(home, 'opened'), 'utf8')).toBe('0.2.0');
  expect([status(), document.querySelector('.modal button:not(:disabled)')]).toEqual([
    t('update.stage.restart'),
    null,
  ]);
});
