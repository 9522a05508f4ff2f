import { execFileSync } from 'node:child_process';
import { constants, mkdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { canKillDisks, dyingShare } from '../../../test/dead-disk.ts';
import { tempFolder } from '../../../test/temp-folder.ts';
import { writeTree } from '../services/evidence/project/testing/project-folder.ts';
import { lookAtFolder } from './folder-looks.ts';
import { hasDiskDied, noticingDeadDisks } from './patient-looks.ts';
import { disk, isSilent, isThere, pathResolved, resolveSafe, withExact } from './safe/index.ts';
import {
  fstatSync,
  fsyncSync,
  mkdirSync as makeFolder,
  openSync,
  readdirSync,
  readFileSync,
} from './safe/patient-fs.ts';

async function openShare(answers: number) {
  const folder = tempFolder();
  writeTree(join(folder, 'server'), { 'src/cart.ts': 'cart' });
  symlinkSync('src/none.ts', join(folder, 'server/link'));
  const share = join(folder, 'share');
  mkdirSync(share);
  await dyingShare(share, join(folder, 'server'), answers);
  return share;
}

const lookAt = (share: string) => ({
  paths: ['', 'src/cart.ts', 'link', 'none/../src'].map((name) => resolveSafe(join(share, name))),
  there: [
    isThere(join(share, 'src')),
    isThere(join(share, 'none')),
    isThere(join(share, 'src/cart.ts/under')),
  ],
  isFolder: disk().stat(join(share, 'src'))?.isDirectory(),
});

test.runIf(canKillDisks())('a patient look at a network share sees what any look sees', async () => {
  const share = await openShare(1000);
  const before = lookAt(share);
  await lookAtFolder(share);
  expect(lookAt(share)).toEqual(before);
});

test.runIf(canKillDisks())('folders that a read-only disk refuses are not called missing', async () => {
  const share = await openShare(1000);
  execFileSync('mount', ['-i', '-o', 'remount,ro', share]);
  const make = () => makeFolder(join(share, 'new/folder'), { recursive: true });
  expect(make).toThrow('EROFS');
  await lookAtFolder(share);
  expect(make).toThrow('EROFS');
});

test.runIf(canKillDisks())('the late bell of one answer is not taken for the next one', async () => {
  const share = await openShare(1000);
  await lookAtFolder(share);
  const wait = vi.spyOn(Atomics, 'wait').mockReturnValueOnce('ok');
  onTestFinished(() => wait.mockRestore());
  expect(disk().readLink(join(share, 'link'))).toBe('src/none.ts');
  expect(disk().stat(join(share, 'src'))?.isDirectory()).toBe(true);
});

test.runIf(canKillDisks()).each([2, 5])(
  'a share that dies after %i answers, in the middle of the looks, lets the work end, and is silent from then on',
  async (answers) => {
    const share = await openShare(answers);
    const project = join(share, 'src');
    expect(await lookAtFolder(project)).toBe(project);
    const last = noticingDeadDisks(() => {
      // Some look for a repository above the project.
      for (let looks = 0; looks < 20; looks += 1) isThere(join(share, `.git ${looks}`));
      return { path: resolveSafe(project), hasDied: hasDiskDied() };
    });
    expect(last.hasDied).toBe(true);
    expect(pathResolved(last.path)).toBe(false);
    expect(isSilent(project)).toBe(true);
  },
);

test.runIf(canKillDisks())(
  'a share that dies while it is written ends the write, and nobody hangs',
  async () => {
    const share = await openShare(200);
    await lookAtFolder(share);
    const file = withExact(join(share, 'src/cart.ts'), constants.O_RDONLY, (fd) => ({
      isFile: fstatSync(fd, { bigint: true }).isFile(),
      text: readFileSync(fd).toString(),
    }));
    expect(file).toEqual({ isFile: true, text: 'cart' });
    const names = readdirSync(share, { withFileTypes: true });
    expect(names.map((entry) => [entry.name, entry.isDirectory(), entry.isSymbolicLink()]).sort()).toEqual([
      ['link', false, true],
      ['src', true, false],
    ]);
    expect(readdirSync(share).sort()).toEqual(['link', 'src']);
    expect(() => openSync(join(share, 'none'), 'r')).toThrow(expect.objectContaining({ code: 'ENOENT' }));
    const write = () => {
      for (let writes = 0; writes < 300; writes += 1) fsyncSync(openSync(share, 'r'));
    };
    expect(write).toThrow('The disk does not answer');
    expect(isSilent(share)).toBe(true);
  },
);
