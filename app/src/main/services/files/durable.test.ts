/*
 * Runs the durable file helpers against a real temporary folder, new for each test. Failures come
 * from the system where it can be made to refuse, by a size limit, an append-only file or `/proc`,
 * and otherwise from a replaced file call. What counts is both the error thrown and what is left
 * on disk.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { callHere, callWith } from '../../core/safe/patient-fs.ts';
import { appendDurable, fsyncDir, mkdirsDurable } from './durable.ts';

let dir: string;
beforeEach(() => {
  dir = tempFolder();
});

const modeOf = (path: string) => statSync(path).mode & 0o777;

test('appends to a new, an empty and a filled file', () => {
  const file = join(dir, 'journal');
  expect(appendDurable(file, 'один\n')).toBe(true);
  expect(modeOf(file)).toBe(0o600);
  // The wider mode has no effect on a file that exists, as the check of the rights below shows.
  expect(appendDurable(file, Buffer.from('two\n'), 0o666)).toBe(false);
  expect(appendDurable(file, '')).toBe(false);
  expect(readFileSync(file, 'utf8')).toBe('один\ntwo\n');
  expect(modeOf(file)).toBe(0o600);

  writeFileSync(join(dir, 'empty'), '');
  expect(appendDurable(join(dir, 'empty'), 'x')).toBe(false);
  expect(() => appendDurable(join(dir, 'none', 'journal'), 'x')).toThrow('ENOENT');
});

/** A disk that takes no byte beyond `size` of a file. */
function withFullDisk(size: number, work: () => void): void {
  // The colon with nothing behind it changes only the soft limit, so the process can raise it
  // again afterwards. The limit holds for every file that this process writes, which is why the
  // tests check their results outside of `withFullDisk`.
  const limit = (value: string) =>
    execFileSync('prlimit', ['--pid', String(process.pid), `--fsize=${value}:`]);
  limit(String(size));
  try {
    work();
  } finally {
    limit('unlimited');
  }
}

function errorOf(work: () => void): unknown {
  try {
    work();
  } catch (error) {
    return error;
  }
  return undefined;
}

test.runIf(process.platform === 'linux')('a line that fits only in part leaves no trace', () => {
  const file = join(dir, 'journal');
  appendDurable(file, 'kept\n');
  let error: unknown;
  withFullDisk(8, () => {
    error = errorOf(() => appendDurable(file, 'refused\n'));
  });
  // Five bytes stand there and the limit is 8, so only "ref" fits before the next write fails. The
  // file is then cut back to 5.
  expect(error).toMatchObject({ code: 'EFBIG' });
  expect(error).not.toHaveProperty('tornTail');
  expect(readFileSync(file, 'utf8')).toBe('kept\n');
});

test.runIf(process.platform === 'linux')(
  'a line that cannot be cut off again is reported as torn',
  ({ skip }) => {
    const file = join(dir, 'journal');
    appendDurable(file, 'kept\n');
    // Such a file takes appends and refuses to shrink.
    const appendOnly = (sign: string) => execFileSync('chattr', [`${sign}a`, file], { stdio: 'ignore' });
    if (errorOf(() => appendOnly('+'))) skip('needs root and a file system with attributes');
    let error: unknown;
    withFullDisk(8, () => {
      error = errorOf(() => appendDurable(file, 'refused\n'));
    });
    // The attribute must go again, or the temporary folder could not be deleted.
    appendOnly('-');
    expect(error).toMatchObject({ code: 'EFBIG', tornTail: true });
    expect(readFileSync(file, 'utf8')).toBe('kept\nref');
  },
);

test('creates every missing folder with the mode', () => {
  const deep = join(dir, 'a', 'b', 'c');
  mkdirsDurable(deep, 0o700);
  // Nothing is missing the second time, so the other mode changes nothing.
  mkdirsDurable(deep, 0o755);
  expect([join(dir, 'a'), deep].map(modeOf)).toEqual([0o700, 0o700]);
});

test('a folder that was deleted and made again stays only when the disk has said so', () => {
  const deep = join(dir, 'versions');
  mkdirSync(deep);
  writeFileSync(join(deep, 'one'), '');
  // The file inside makes the folder count as staying, which the deletion must undo.
  mkdirsDurable(deep);
  rmSync(deep, { recursive: true });
  onTestFinished(() => callWith(callHere));
  callWith((name, given) => {
    if (name === 'fsyncSync') throw Object.assign(new Error('EIO'), { code: 'EIO' });
    return callHere(name, given);
  });
  // The first round creates the folder and fails to fix it. The second finds it there but empty,
  // and must try the fsync again instead of returning.
  for (let each = 0; each < 2; each += 1) expect(() => mkdirsDurable(deep)).toThrow('EIO');
});

test('a file or a dangling link in the way is no folder', () => {
  writeFileSync(join(dir, 'file'), '');
  symlinkSync(join(dir, 'none'), join(dir, 'link'));
  expect(() => mkdirsDurable(join(dir, 'file'))).toThrow('ENOTDIR');
  expect(() => mkdirsDurable(join(dir, 'file', 'sub'))).toThrow('ENOTDIR');
  // The link itself exists, so nothing is created through it, and reading it as a folder fails
  // even on the retry.
  expect(() => mkdirsDurable(join(dir, 'link'))).toThrow('ENOENT');
  expect(existsSync(join(dir, 'none'))).toBe(false);
});

test('what the platform cannot fix on disk is never passed off as done', () => {
  mkdirSync(join(dir, 'sub'));
  fsyncDir(join(dir, 'sub'));
  expect(() => fsyncDir(join(dir, 'none'))).toThrow('ENOENT');
  if (process.platform !== 'linux') return;
  // `/proc` can be opened but not fsynced; the system's EINVAL stays readable in the message.
  expect(errorOf(() => fsyncDir('/proc'))).toMatchObject({
    code: 'durabilityUnsupported',
    message: expect.stringContaining('(EINVAL)'),
  });
});
