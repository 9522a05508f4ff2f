import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startWorkspace, type Workspace } from './workspace.ts';

const folder = mkdtempSync(join(tmpdir(), 'varnolt-shell-'));
const places = { home: join(folder, 'home'), data: join(folder, 'data') };
let workspace: Workspace;

beforeAll(async () => {
  workspace = await startWorkspace(places);
});
afterAll(async () => {
  await workspace.stop();
  rmSync(folder, { recursive: true, force: true });
});

test('the page has one frozen bridge that answers, and no raw channel', async () => {
  const seen = await workspace.page.evaluate(async () => ({
    answer: await window.sundrel.setUiLang('hy'),
    frozen: Object.isFrozen(window.sundrel),
    leaks: Object.getOwnPropertyNames(globalThis).filter((name) => name.startsWith('__')),
  }));
  expect(seen).toEqual({ answer: 'hy', frozen: true, leaks: [] });
});
