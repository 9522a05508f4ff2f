import { type SpawnSyncOptionsWithStringEncoding, spawnSync } from 'node:child_process';
import {
  closeSync,
  lstatSync,
  openSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  readSync,
  realpathSync,
  type Stats,
  statSync,
} from 'node:fs';

/** Looks that the caller stands still for. */
export interface Disk {
  realPath(path: string): string;
  readLink(path: string): string;
  /** Nothing when the path isn't there. */
  stat(path: string): Stats | undefined;
  lstat(path: string): Stats | undefined;
  /** The names in a folder, and whether each is a folder itself. */
  list(folder: string): [name: string, isFolder: boolean][];
  bytes(file: string): Buffer;
  /** The first bytes of a file, or those from another place on. */
  head(file: string, bytes: number, from?: number): Buffer;
  /** What git prints in a folder; nothing when it fails. */
  git(folder: string, args: readonly string[], options: SpawnSyncOptionsWithStringEncoding): string;
}

export const NEAR_DISK: Disk = {
  realPath: (path) => realpathSync.native(path),
  readLink: (path) => readlinkSync(path),
  stat: (path) => statSync(path, { throwIfNoEntry: false }),
  lstat: (path) => lstatSync(path, { throwIfNoEntry: false }),
  list: (folder) =>
    readdirSync(folder, { withFileTypes: true }).map((entry) => [entry.name, entry.isDirectory()]),
  bytes: (file) => readFileSync(file),
  head: readHead,
  git: (folder, args, options) => spawnSync('git', ['-C', folder, ...args], options).stdout || '',
};

function readHead(file: string, bytes: number, from = 0): Buffer {
  const head = Buffer.alloc(bytes);
  const fd = openSync(file, 'r');
  try {
    let filled = 0;
    for (let taken = -1; taken !== 0 && filled < bytes; filled += taken)
      taken = readSync(fd, head, filled, bytes - filled, from + filled);
    return head.subarray(0, filled);
  } finally {
    closeSync(fd);
  }
}

let current = NEAR_DISK;

/** How to look at a path: another process may look for us. See `patient-looks.ts`. */
export const disk = (): Disk => current;
export function lookWith(other: Disk): void {
  current = other;
}

export function isThere(path: string): boolean {
  try {
    return current.stat(path) !== undefined;
  } catch {
    return false;
  }
}
