// The library's files on their way in and out. The belt judges real paths, so no link leads a read or a write astray.
import { randomBytes } from 'node:crypto';
import { constants } from 'node:fs';
import { dirname, join } from 'node:path';
import { messageOf } from '../../../shared/errors.ts';
import type { LibraryFile } from '../../../shared/media/runs.ts';
import { orElse } from '../../core/attempt.ts';
import { warn } from '../../core/log.ts';
import { isThere } from '../../core/safe/index.ts';
import {
  closeSync,
  fstatSync,
  openSync,
  readdirSync,
  readFileSync,
  statSync,
} from '../../core/safe/patient-fs.ts';
import { assertProjectThere, mkdirsDurable, writeDenyReason, writeFileAtomic } from '../files/index.ts';
import { stamp } from './media-util.ts';

export type FileBytes = Buffer | 'missing' | 'tooBig';

/** A regular file that the person chose, wherever it lies. A named pipe never makes it wait. */
export function readChosen(file: string, maxBytes: number): FileBytes {
  let fd: number | undefined;
  try {
    fd = openSync(file, constants.O_RDONLY | constants.O_NONBLOCK);
    const facts = fstatSync(fd);
    if (!facts.isFile()) return 'missing';
    return facts.size > maxBytes ? 'tooBig' : readFileSync(fd);
  } catch {
    return 'missing';
  } finally {
    if (fd !== undefined) closeSync(fd);
  }
}

/** A file of the library that is about to leave it, for a provider or the window. */
export const readInput = (file: string, maxBytes: number): FileBytes =>
  writeDenyReason(file) ? 'missing' : readChosen(file, maxBytes);

/** A path that no file has yet: `head`, a hyphen, four random digits, `tail`. */
export function newPath(folder: string, tail: string, head = stamp()): string {
  const path = join(folder, `${head}-${randomBytes(2).toString('hex')}${tail}`);
  return isThere(path) ? newPath(folder, tail, head) : path;
}

/** Whether the bytes are on disk under this path. Its folder is made. `onFailure` hears what the disk said. */
export function saveFile(
  file: string,
  bytes: Uint8Array | string,
  onFailure?: (error: unknown) => void,
): boolean {
  try {
    assertProjectThere(file);
    if (writeDenyReason(file)) return false;
    mkdirsDurable(dirname(file));
    writeFileAtomic(file, bytes);
    return true;
  } catch (error) {
    warn('[media] a file was not saved:', messageOf(error));
    onFailure?.(error);
    return false;
  }
}

/** Keeps what the workspace makes anew by itself out of the project's versions, and this note about it too. */
export function leaveOutOfGit(folder: string, names: string): void {
  const note = join(folder, '.gitignore');
  if (!isThere(note)) saveFile(note, `${names}\n.gitignore\n`);
}

/** The regular, visible files of one type, oldest first. */
export function listFiles(folder: string, type: RegExp): LibraryFile[] {
  const files: LibraryFile[] = [];
  for (const entry of orElse(() => readdirSync(folder, { withFileTypes: true }), [])) {
    const { name } = entry;
    if (!entry.isFile() || name.startsWith('.') || !type.test(name)) continue;
    const path = join(folder, name);
    const facts = orElse(() => statSync(path), undefined);
    if (facts) files.push({ name, path, mtimeMs: facts.mtimeMs, size: facts.size });
  }
  return files.sort((a, b) => a.mtimeMs - b.mtimeMs || a.name.localeCompare(b.name));
}
