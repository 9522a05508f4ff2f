/*
 * Runs `writeFileAtomic` against a real temporary folder and checks what stands under the name
 * afterwards, and that no temporary file is left beside it. `beforeCommit` is the main lever: it
 * runs when the content is complete but not yet published, so tests use it to stage a kill, swap
 * files or look at the receipt. `behaveAsStick` covers disks where a new name has to be taken in
 * another way.
 */
import { createHash } from 'node:crypto';
import {
  linkSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { setCrashHold } from '../../core/crash-hold.ts';
import { t } from '../../core/i18n.ts';
import type { FileCall } from '../../core/safe/patient-fs.ts';
import { type CommitReceipt, writeFileAtomic } from './atomic-write.ts';
import { configurePlaces } from './places.ts';
import { behaveAsStick } from './testing/stick.ts';
import { clearUnfinishedWrites } from './unfinished-writes.ts';

let dir: string;
let file: string;
beforeEach(() => {
  dir = tempFolder();
  mkdirSync(join(dir, 'project'));
  file = join(dir, 'project', 'notes.md');
  // Only "project" is enabled, so `dir` itself serves as a place outside the projects.
  configurePlaces({ getEnabledRoots: () => [join(dir, 'project')] });
});
afterEach(() => {
  // The hold outlives a single test, and would make later project writes fail.
  setCrashHold(false);
});

/**
 * Sorted, so "notes.md" comes before "notes.md.<hex>.tmp".
 */
const names = () => readdirSync(join(dir, 'project')).sort();

test('replaces the whole file; the old one lives on under its other name', () => {
  writeFileAtomic(file, 'old');
  // A hard link shares the old file's inode. Writing in place would change both names; a rename
  // changes only one.
  linkSync(file, join(dir, 'second'));
  // The mode is given as `stat` reports it, with the file type bits; only the lower 0o777 may be
  // applied.
  writeFileAtomic(file, Buffer.from('новый'), { mode: 0o100777 });
  expect(readFileSync(file, 'utf8')).toBe('новый');
  expect(statSync(file).mode & 0o777).toBe(0o777);
  expect(readFileSync(join(dir, 'second'), 'utf8')).toBe('old');
  expect(names()).toEqual(['notes.md']);
});

test.each([
  ['a disk', () => undefined],
  ['a stick', behaveAsStick],
  ['a share of the desktop', () => behaveAsStick('ENOTSUP')],
])('on %s a create-only write leaves what is there, and an edit lands', (_place, prepare) => {
  prepare();
  writeFileAtomic(file, 'first', { createOnly: true });
  expect(() => writeFileAtomic(file, 'second', { createOnly: true })).toThrow('EEXIST');
  expect(readFileSync(file, 'utf8')).toBe('first');
  // The text shows the mode in decimal: 0o664 gives "edited 436", 0o600 "edited 384".
  for (const mode of [0o664, 0o600]) {
    writeFileAtomic(file, `edited ${mode}`, { mode });
    expect(readFileSync(file, 'utf8')).toBe(`edited ${mode}`);
  }
  expect(names()).toEqual(['notes.md']);
});

test('the next start removes the temporary file of a write that a kill cut short, and nothing else', () => {
  // Looks just like a temporary file of ours, but was never noted as one, so the clean-up must
  // leave it.
  const theirs = 'notes.md.0123456789ab.tmp';
  writeFileSync(join(dir, 'project', theirs), '');
  clearUnfinishedWrites(dir);
  let found: string[][] = [];
  function beforeCommit(): boolean {
    // A whole write inside another: noting and forgetting its own temporary file must not lose the
    // outer one.
    writeFileAtomic(join(dir, 'receipt.json'), '{}');
    const atTheKill = names();
    clearUnfinishedWrites(dir);
    found = [atTheKill, names()];
    return false;
  }
  expect(() => writeFileAtomic(file, 'text', { beforeCommit })).toThrow('FILE_COMMIT_NOT_RECORDED');
  // At the kill both temporary files lie there; after the clean-up only the foreign one does.
  expect(found).toEqual([[expect.any(String), expect.any(String)], [theirs]]);

  // Even a list that names a finished file must not get it deleted, as it lacks the temporary
  // ending.
  writeFileSync(join(dir, 'unfinished-writes'), JSON.stringify(join(dir, 'receipt.json')));
  clearUnfinishedWrites(dir);
  expect(readFileSync(join(dir, 'receipt.json'), 'utf8')).toBe('{}');
});

test.each<[string, FileCall, string[]]>([
  ['a new file that has no content yet', 'renameSync', []],
  ["somebody's own empty file", 'rmSync', ['notes.md']],
])('after a kill on a stick, the next start leaves of %s: %j', (_file, killedAt, left) => {
  clearUnfinishedWrites(dir);
  if (left.length > 0) writeFileSync(file, '');
  let found: string[][] | undefined;
  // In the first case the kill falls after the empty file took the name and before the rename. In
  // the second the name was taken already, so it falls where the temporary file is being removed.
  behaveAsStick('EPERM', (name) => {
    if (name !== killedAt || found) return;
    const atTheKill = names();
    clearUnfinishedWrites(dir);
    found = [atTheKill, names()];
  });
  expect(() => writeFileAtomic(file, 'text', { createOnly: true })).toThrow();
  expect(found).toEqual([['notes.md', expect.stringMatching(/tmp$/)], left]);
});

test('the receipt names the file that is published', () => {
  let receipt: CommitReceipt | undefined;
  const beforeCommit = (given: CommitReceipt) => {
    receipt = given;
    // True only while the name is still free, so the write succeeds only if the receipt comes
    // before publication.
    return !lstatSync(file, { throwIfNoEntry: false });
  };
  writeFileAtomic(file, 'text', { beforeCommit, mode: 0o640 });
  // Compared as bigint, since an inode number can be too large for an exact ordinary number.
  const stat = statSync(file, { bigint: true });
  expect(receipt).toMatchObject({ path: file, device: `${stat.dev}`, inode: `${stat.ino}`, mode: 0o640 });
  expect(receipt?.contentHash).toBe(createHash('sha256').update('text').digest('hex'));
  expect(receipt?.temporaryPath).toMatch(/notes\.md\.[0-9a-f]{12}\.tmp$/);
});

// Each tampering runs between preparing and publishing. The first answers 1, which is truthy but
// not `true`, and must not count as recorded.
test.each<[string, (receipt: CommitReceipt) => unknown, string]>([
  ['is not recorded', () => 1, 'FILE_COMMIT_NOT_RECORDED'],
  [
    'finds a link in its place',
    ({ temporaryPath }) => {
      rmSync(temporaryPath);
      // The check looks at the name itself, so the link is refused, not followed.
      symlinkSync('/etc/passwd', temporaryPath);
      return true;
    },
    'main.files.tmpSwapped',
  ],
  [
    'finds its folder moved away',
    () => {
      renameSync(join(dir, 'project'), join(dir, 'moved'));
      // The path still leads to a folder, but no longer to the one that was resolved at the start.
      symlinkSync(tmpdir(), join(dir, 'project'));
      return true;
    },
    'main.files.destOutside',
  ],
])('a write that %s changes nothing', (_name, tamper, message) => {
  writeFileSync(file, 'old');
  const beforeCommit = tamper as () => boolean;
  expect(() => writeFileAtomic(file, 'new', { beforeCommit })).toThrow(t(message));
  // In the last case the old file has to be looked for where its folder went.
  const folder = message.endsWith('Outside') ? 'moved' : 'project';
  expect(readFileSync(join(dir, folder, 'notes.md'), 'utf8')).toBe('old');
});

test('a project write stays inside the projects and waits out a crash', () => {
  const outside = join(dir, 'state.json');
  expect(() => writeFileAtomic(outside, '{}', { checkParent: true })).toThrow(t('main.files.destOutside'));
  // A function replaces the test for enabled projects, so the same path is now accepted.
  writeFileAtomic(outside, '{}', { checkParent: (folder) => folder === dir });
  writeFileAtomic(file, 'text', { checkParent: true });
  setCrashHold(true);
  expect(() => writeFileAtomic(file, 'more', { checkParent: true })).toThrow(
    expect.objectContaining({ code: 'CRASH_HOLD' }),
  );
  // The hold stops only writes with `checkParent`; the app's own state can still be saved.
  writeFileAtomic(outside, '[]');
  expect([file, outside].map((path) => readFileSync(path, 'utf8'))).toEqual(['text', '[]']);
});

test('a missing folder is not created', () => {
  expect(() => writeFileAtomic(join(dir, 'none', 'x'), '')).toThrow('ENOENT');
  expect(readdirSync(dir)).toEqual(['project']);
});
