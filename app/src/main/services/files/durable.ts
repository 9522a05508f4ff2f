import { copyFileSync, fsync } from 'node:fs';
import { dirname, resolve } from 'node:path';
import { promisify } from 'node:util';
import { codeOf, isMissing } from '../../../shared/errors.ts';
import { farDiskOf } from '../../core/folder-looks.ts';
import { t } from '../../core/i18n.ts';
import {
  chmodSync,
  closeSync,
  fchmodSync,
  fstatSync,
  fsyncSync,
  ftruncateSync,
  lstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  rmSync,
  statSync,
  writeSync,
} from '../../core/safe/patient-fs.ts';

/** Set on an append's error when the file may still hold bytes of the refused line: the journal needs quarantine. */
interface TornTail {
  tornTail?: true;
}

/** These say that a folder can't be fsynced here. EACCES, EPERM and EBADF are real refusals and stay as they are. */
const UNSUPPORTED = ['EINVAL', 'ENOTSUP', 'EOPNOTSUPP', 'ENOSYS'];

/** Sticks and many shares know no second name of a file, and let nobody set its rights. */
export const isUnknownToDisk = (error: unknown): boolean => ['EPERM', ...UNSUPPORTED].includes(codeOf(error));

/** Where nobody can set who may use a new file, it stays as it is, unless it must be closed to others and is open to them. */
export function setMode(fd: number, mode: number): void {
  try {
    fchmodSync(fd, mode);
  } catch (error) {
    const isTooOpen = (mode & 0o077) === 0 && (fstatSync(fd).mode & 0o077) !== 0;
    if (isTooOpen || !isUnknownToDisk(error)) throw error;
  }
}

/** Fixes on disk which names the folder holds. */
export function fsyncDir(dir: string): void {
  if (process.platform === 'win32') throw unsupported();
  let fd: number | undefined;
  try {
    fd = openSync(dir, 'r');
    fsyncSync(fd);
  } catch (error) {
    throw whyNotFixed(error);
  } finally {
    if (fd !== undefined) closeQuietly(fd);
  }
}

/** The same for many folders, while everything else goes on. */
export async function fsyncDirs(dirs: Iterable<string>): Promise<void> {
  const fixed = async (dir: string) => {
    const fd = openSync(dir, 'r');
    await flushed(dir, fd).finally(() => closeQuietly(fd));
  };
  await Promise.all([...dirs].map(fixed)).catch((error) => {
    throw whyNotFixed(error);
  });
}

/** An open file's content is on disk. That takes as long as all that the disk has to do just then. */
export async function flushed(path: string, fd: number): Promise<void> {
  // On a disk of the network another process holds the file open.
  if (farDiskOf(path)) fsyncSync(fd);
  else await promisify(fsync)(fd);
}

const whyNotFixed = (error: unknown) =>
  UNSUPPORTED.includes(codeOf(error)) ? unsupported(codeOf(error)) : error;

/** Folders that surely stay. With thousands of files in one, a look into it for each new file would take minutes. */
const staying = new Set<string>();

/** Creates every missing folder of the path and fixes each in its parent. */
export function mkdirsDurable(dir: string, mode?: number, retried = false): void {
  const missing = missingLevels(resolve(dir));
  if (missing.length > 0) staying.delete(dir);
  for (const level of missing) {
    try {
      mkdirSync(level, { mode });
    } catch (error) {
      if (codeOf(error) !== 'EEXIST') throw error;
    }
    fsyncDir(dirname(level));
  }
  if (missing.length > 0 || staying.has(dir)) return;
  try {
    // An empty folder may be left from a call whose fsync failed: that it is there doesn't prove it will stay.
    if (readdirSync(dir).length > 0) return void staying.add(dir);
  } catch (error) {
    if (!isMissing(error) || retried) throw error;
    mkdirsDurable(dir, mode, true);
    return;
  }
  fsyncDir(dirname(resolve(dir)));
}

/** Appends to the last byte and fsyncs. True when the file is new. A failed append is cut off again. */
export function appendDurable(file: string, data: string | Uint8Array, mode = 0o600): boolean {
  const size = sizeOf(file);
  const isNew = size === undefined;
  if (!size) fixEmptyFile(file, isNew, mode);
  const fd = openSync(file, 'a', mode);
  try {
    appendOrCutBack(fd, typeof data === 'string' ? Buffer.from(data) : data);
  } finally {
    closeQuietly(fd);
  }
  return isNew;
}

/** Takes away what stands behind the first `size` bytes. */
export function cutDurable(file: string, size: number): void {
  const fd = openSync(file, 'r+');
  try {
    ftruncateSync(fd, size);
    fsyncSync(fd);
  } finally {
    closeQuietly(fd);
  }
}

/** A copy for this user alone, its content on disk. The caller fixes its name there with `fsyncDir`. */
export function copyDurable(source: string, target: string): void {
  copyFileSync(source, target);
  chmodSync(target, 0o600);
  const fd = openSync(target, 'r+');
  try {
    fsyncSync(fd);
  } finally {
    closeQuietly(fd);
  }
}

export function writeAll(fd: number, bytes: Uint8Array): void {
  for (let done = 0; done < bytes.length; ) {
    const taken = writeSync(fd, bytes, done, bytes.length - done);
    if (!taken) throw new Error(t('main.dur.shortWrite'));
    done += taken;
  }
}

export function closeQuietly(fd: number): void {
  try {
    closeSync(fd);
  } catch {
    // The fsync before it has already answered.
  }
}

function unsupported(osCode?: string): Error {
  const text = t('main.dur.unsupported');
  return Object.assign(new Error(osCode ? `${text} (${osCode})` : text), { code: 'durabilityUnsupported' });
}

function missingLevels(dir: string): string[] {
  const missing: string[] = [];
  for (let level = dir; !exists(level); level = dirname(level)) {
    missing.unshift(level);
    if (dirname(level) === level) break;
  }
  return missing;
}

/** A dangling link exists: else creating over it would pass for success. */
function exists(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false }) !== undefined;
}

function sizeOf(file: string): number | undefined {
  return statSync(file, { throwIfNoEntry: false })?.size;
}

/** The name must be on disk before a byte that matters stands under it. */
function fixEmptyFile(file: string, isNew: boolean, mode: number): void {
  const fd = openSync(file, 'a', mode);
  try {
    try {
      fsyncSync(fd);
    } finally {
      closeQuietly(fd);
    }
    fsyncDir(dirname(file));
  } catch (error) {
    if (isNew) removeQuietly(file);
    throw error;
  }
}

function appendOrCutBack(fd: number, bytes: Uint8Array): void {
  let before: number | undefined;
  try {
    before = fstatSync(fd).size;
    writeAll(fd, bytes);
    fsyncSync(fd);
  } catch (error) {
    if (before === undefined || !cutBack(fd, before)) (error as TornTail).tornTail = true;
    throw error;
  }
}

function cutBack(fd: number, size: number): boolean {
  try {
    ftruncateSync(fd, size);
    fsyncSync(fd);
    return true;
  } catch {
    return false;
  }
}

export function removeQuietly(file: string): void {
  try {
    rmSync(file);
  } catch {
    // The next attempt meets an empty file and fixes it again.
  }
}
