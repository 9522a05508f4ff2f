import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import { devtoolsAddress } from '../src/main/shell/chromium/browser.ts';
import { t } from '../src/shared/t.ts';
import { setCurrentLang } from '../src/shared/ui-lang.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace } from './workspace.ts';

test('a mode that was weakened while the workspace was closed is put to the person first, and restored', async () => {
  const root = tempFolder();
  const places = { home: join(root, 'home'), data: join(root, 'data') };
  await (await startWorkspace(places)).stop();
  const policy = join(places.data, 'perm-policy.json');
  writeFileSync(policy, JSON.stringify({ version: 1, policy: { claude: 'auto' } }));

  // No window opens while the question stands, so the driver has to find the browser by itself.
  const profile = join(places.data, 'browser');
  rmSync(join(profile, 'DevToolsActivePort'), { force: true });
  const starting = startWorkspace({ ...places, env: { LANGUAGE: 'hy' } });
  const browser = await chromium.connectOverCDP(await vi.waitFor(() => devtoolsAddress(profile), 60_000));
  const pages = () => browser.contexts().flatMap((context) => context.pages());
  const dialog = await vi.waitUntil(() => pages().find((page) => page.url().includes('/.empty/')), 60_000);
  // No page has told the person's language yet, and no window is there to stand above.
  setCurrentLang('hy');
  await dialog.getByText(t('main.seal.filePerm')).waitFor();
  const besides = () => dialog.evaluate(() => [screenX, screen.availWidth - outerWidth - screenX]);
  await vi.waitFor(async () => expect(new Set(await besides()).size).toBe(1));
  expect(pages().some((page) => page.url().endsWith('/index.html'))).toBe(false);
  // The page goes with the click, which the driver may take for a failure.
  await dialog
    .getByRole('button', { name: t('main.seal.restore') })
    .click()
    .catch(() => undefined);

  const workspace = await starting;
  try {
    expect(await workspace.page.evaluate(() => window.sundrel.permGet('claude'))).toEqual({
      ok: true,
      value: 'ask',
    });
    expect(() => readFileSync(policy)).toThrow('ENOENT');
  } finally {
    await workspace.stop();
  }
});
