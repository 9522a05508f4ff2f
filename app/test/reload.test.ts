import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { startWorkspace, type Workspace } from './workspace.ts';

let folder: string;
let workspace: Workspace;
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'varnolt-reload-'));
  workspace = await startWorkspace({ home: join(folder, 'home'), data: join(folder, 'data') });
});
afterEach(async () => {
  await workspace.stop();
  rmSync(folder, { recursive: true, force: true });
});

test('a reload brings back the windows, their chats and the one in front', async () => {
  const { page } = workspace;
  const tabs = () => page.locator('.tab').allInnerTexts();
  const shown = page.locator('.agent-col:not(.is-bg, .is-closed)');
  await shown.locator('.input').fill('Count the files');
  await page.keyboard.press('Enter');
  await expect.poll(() => shown.locator('.queue-btns').count()).toBe(1);
  await page.locator('.agent-toggle[data-agent="codex"]').click();
  await expect.poll(tabs).toEqual(['Count the files', 'Codex']);

  await workspace.reload();
  await expect.poll(tabs).toEqual(['Count the files', 'Codex']);
  expect(await shown.getAttribute('data-agent')).toBe('codex');
  await page.locator('.tab').first().click();
  await expect.poll(() => shown.locator('.bubble-row.user').innerText()).toMatch(/^Count the files\n/);
});
