// What a run copy and the check after a run both need to know of a project's files.
import { isUtf8 } from 'node:buffer';
import { createReadStream, type Dirent } from 'node:fs';
import { lstat, readdir, realpath } from 'node:fs/promises';
import { dirname, join, sep } from 'node:path';
import { codeOf } from '../../../../shared/errors.ts';
import { breathe } from '../../../core/breathe.ts';
import { hasSkippedSegment } from '../../files/index.ts';
import { runGit } from '../../git/git.ts';

export const KEPT_FILES_MAX = 20_000;
const WALK_FILES_MAX = 80_000;
export const CLONE_BYTES_MAX = 256 * 1024 * 1024;
const PARALLEL = 32;
const CHUNK_BYTES = 1024 * 1024;

export interface FileState {
  /** Changes with the file's size, times, permission bits and inode. */
  readonly signature: string;
  readonly size: number;
  readonly mode: number;
  readonly writtenNs: bigint;
}

/** Null where no regular file stands. A link is not followed. */
export async function fileState(path: string): Promise<FileState | null> {
  try {
    const stat = await lstat(path, { bigint: true });
    if (!stat.isFile()) return null;
    const signature = `${stat.size}:${stat.mtimeNs}:${stat.ctimeNs}:${stat.ino}`;
    return { signature, size: Number(stat.size), mode: Number(stat.mode) & 0o777, writtenNs: stat.mtimeNs };
  } catch (error) {
    if (['ENOENT', 'ENOTDIR'].includes(codeOf(error))) return null;
    throw error;
  }
}

export const isText = (bytes: Buffer): boolean => !bytes.includes(0) && isUtf8(bytes);

const LINE_FEED = 10;

export async function linesIn(bytes: Buffer): Promise<number> {
  let lines = bytes.length > 0 && bytes.at(-1) !== LINE_FEED ? 1 : 0;
  for (let at = 0; at < bytes.length; at += CHUNK_BYTES) {
    await breathe();
    for (const byte of bytes.subarray(at, at + CHUNK_BYTES)) if (byte === LINE_FEED) lines += 1;
  }
  return lines;
}

/** Whatever their size: a command may only have touched a film. */
export async function haveSameBytes(one: string, other: string): Promise<boolean> {
  const [ones, others] = [one, other].map((path) =>
    createReadStream(path, { highWaterMark: CHUNK_BYTES })[Symbol.asyncIterator](),
  );
  for (;;) {
    const [chunk, its] = await Promise.all([ones?.next(), others?.next()]);
    if (chunk?.done || its?.done) return chunk?.done === its?.done;
    if (!chunk?.value.equals(its?.value)) {
      await Promise.all([ones?.return?.(), others?.return?.()]);
      return false;
    }
  }
}

/** A failure is passed on only when its whole batch has ended: nothing writes into a folder that is being removed. */
export async function inBatches<Item>(
  items: readonly Item[],
  work: (item: Item) => Promise<void>,
): Promise<void> {
  for (let at = 0; at < items.length; at += PARALLEL) {
    for (const result of await Promise.allSettled(items.slice(at, at + PARALLEL).map(work))) {
      if (result.status === 'rejected') throw result.reason;
    }
  }
}

export const fromGitName = (name: string): string => name.replaceAll('/', sep);

/** The files that git tracks or would track, relative to the real root; null without git. */
export async function keptList(root: string): Promise<string[] | null> {
  const { code, stdout } = await runGit(
    ['ls-files', '-z', '--cached', '--others', '--exclude-standard'],
    root,
  );
  if (code !== 0) return null;
  // During a merge git lists a name once for each side.
  const names = [...new Set(stdout.split('\0'))]
    .map(fromGitName)
    .filter((name) => name && !hasSkippedSegment(name));
  // Git goes on listing the files of a folder that has become a link; they now lie somewhere else.
  const linked = new Set<string>();
  await inBatches([...new Set(names.map(dirname))], async (folder) => {
    const path = join(root, folder);
    if ((await realpath(path).catch(() => path)).toLowerCase() !== path.toLowerCase()) linked.add(folder);
  });
  return linked.size > 0 ? names.filter((name) => !linked.has(dirname(name))) : names;
}

/** The regular files below a folder, without service folders and links. */
export async function projectFiles(root: string): Promise<{ names: string[]; whole: boolean }> {
  const names: string[] = [];
  const folders = [''];
  for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
    const entries = await readdir(join(root, folder), { withFileTypes: true }).catch((): Dirent[] => []);
    for (const entry of entries) {
      if (hasSkippedSegment(entry.name)) continue;
      if (entry.isDirectory()) folders.push(join(folder, entry.name));
      else if (entry.isFile()) {
        if (names.length === WALK_FILES_MAX) return { names, whole: false };
        names.push(join(folder, entry.name));
      }
    }
  }
  return { names, whole: true };
}
