/*
 * Notes looks of three chats around a file's change time, loads the modules anew, and asks from
 * the stored record which chats still have to hear of the change.
 */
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
  const look = (chat: string, at: number, line = 'python3 -c "read(\'pay.xlsx\')"') =>
    before.noteLook(before.looksIn(chat, 'claude', folder), line, at, new Map());
  for (const chat of ['before', 'after', 'by a pattern']) look(chat, sortedAt - 1000);
  look('after', sortedAt + 1000);
  look('by a pattern', sortedAt + 1000, 'python3 -c "for path in glob(\'lists/p*.xlsx\'): read(path)"');
  // `*.csv` does not fit `pay.xlsx`, and the `*` of the product has no word character, so this
  // chat's last look stays at 1,999,000, before 2,000,000.
  look('before', sortedAt + 1000, 'python3 -c "for path in glob(\'*.csv\'): print(2 * read(path))"');

  // Fresh modules start with an empty `chats`, so the looks have to come from the disk.
  vi.resetModules();
  const { looksIn } = await import('./chat-looks.ts');
  const { changedSinceLook } = await import('./changed-since-look.ts');
  const made = { at: '', hash: 'new', size: 9 };
  const change = { path, operation: 'edit_file', beforeRevision: 'old', content: '', made } as const;
  const told = ['before', 'after', 'by a pattern', 'another'].map((chat) =>
    changedSinceLook(looksIn(chat, 'claude', folder), [change]),
  );
  // `another` has no looks: its `seenAt` is 0, which tells nothing.
  expect(told).toEqual([[path], [], [], []]);
});
