import { utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';

test('a list that somebody has sorted is looked into again also when the workspace was closed in between', async () => {
  const folder = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', folder);
  const path = join(folder, 'pay.xlsx');
  writeFileSync(path, 'sorted');
  const sortedAt = 2_000_000;
  utimesSync(path, sortedAt / 1000, sortedAt / 1000);
  const before = await import('./chat-looks.ts');
  for (const [chat, at] of [
    ['before', sortedAt - 1000],
    ['after', sortedAt + 1000],
  ] as const)
    before.noteLook(before.looksIn(chat, 'claude', folder), 'python3 -c "read(\'pay.xlsx\')"', at, new Map());

  vi.resetModules();
  const { looksIn } = await import('./chat-looks.ts');
  const { changedSinceLook } = await import('./changed-since-look.ts');
  const made = { at: '', hash: 'new', size: 9 };
  const change = { path, operation: 'edit_file', beforeRevision: 'old', content: '', made } as const;
  const told = ['before', 'after', 'another'].map((chat) =>
    changedSinceLook(looksIn(chat, 'claude', folder), [change]),
  );
  expect(told).toEqual([[path], [], []]);
});
