import { createHash, type Hash, randomBytes } from 'node:crypto';
import { basename, dirname, join } from 'node:path';
import { codeOf } from '../../../shared/errors.ts';
import { breathe } from '../../core/breathe.ts';
import { crashHold } from '../../core/crash-hold.ts';
import { t } from '../../core/i18n.ts';
import { resolveSafe } from '../../core/safe/index.ts';
import {
  fstatSync,
  fsyncSync,
  linkSync,
  lstatSync,
  openSync,
  renameSync,
  rmSync,
} from '../../core/safe/patient-fs.ts';
import {
  closeQuietly,
  flushed,
  fsyncDir,
  fsyncDirs,
  isUnknownToDisk,
  removeQuietly,
  setMode,
  writeAll,
} from './durable.ts';
import { isAllowedPath } from './path-belt.ts';
import { safeName } from './safe-name.ts';
import { forgetTemporary, noteTakenName, noteTemporary } from './unfinished-writes.ts';

/** Identifies the file before it takes its name: device and inode stay the same after publication. */
export interface CommitReceipt {
  readonly path: string;
  readonly temporaryPath: string;
  readonly device: string;
  readonly inode: string;
  readonly mode: number;
  readonly contentHash: string;
}

export interface AtomicWriteOptions {
  /** Exactly these permission bits, whatever the umask. Else the old file's mode is lost. */
  mode?: number | undefined;
  /** A write into a project: its folder must be enabled and no crash may be held. A function tests another place. */
  checkParent?: boolean | ((folder: string) => boolean);
  /** Never replaces an existing file: EEXIST. */
  createOnly?: boolean;
  /** Records the receipt durably and answers true, or nothing is published. */
  beforeCommit?: (receipt: CommitReceipt) => boolean;
}

/** A whole new content that still waits for its name. */
export interface WaitingFile {
  readonly mtimeMs: number;
  /** Adds many megabytes, while everything else goes on. */
  fill(bytes: Uint8Array): Promise<void>;
  /** With `isFlushedLater` the content is on disk only after this. */
  flush(): Promise<void>;
  receipt(): CommitReceipt;
  /** The name isn't fixed on disk by that: `fsyncDirSafe` does it. */
  publish(): void;
  /** Always comes last. Takes away what has got no name. */
  close(): void;
}

/**
 * Leaves the whole new content under the name, on disk, or fails. The folder must exist.
 * Answers when this content was written: asked of the name, another program's change could pass for it.
 */
export function writeFileAtomic(
  file: string,
  data: string | Uint8Array,
  options: AtomicWriteOptions = {},
): number {
  const { beforeCommit } = options;
  if (beforeCommit !== undefined && typeof beforeCommit !== 'function') {
    throw new TypeError('FILE_COMMIT_RECEIPT_REQUIRED');
  }
  const folder = dirname(file);
  const written = prepareFile(file, data, options);
  try {
    // Before any effect: a folder that can't be fixed on disk can't hold a durable file.
    fsyncDirSafe(folder);
    if (beforeCommit && beforeCommit(written.receipt()) !== true) throw new Error('FILE_COMMIT_NOT_RECORDED');
    written.publish();
    fsyncDirSafe(folder);
    return written.mtimeMs;
  } finally {
    written.close();
  }
}

/** The same for many megabytes: they go to the disk while everything else goes on. */
export async function writeLargeFile(
  file: string,
  pieces: Iterable<string | Uint8Array>,
  mode: number,
): Promise<void> {
  const temporary = createTemporary(file, mode);
  try {
    for (const piece of pieces) {
      writeAll(temporary.fd, typeof piece === 'string' ? Buffer.from(piece) : piece);
      await breathe();
    }
    await flushed(file, temporary.fd);
    renameSync(temporary.path, file);
    await fsyncDirs([dirname(file)]);
  } catch (error) {
    removeQuietly(temporary.path);
    throw error;
  } finally {
    closeQuietly(temporary.fd);
    forgetTemporary(temporary.path);
  }
}

const PIECE_BYTES = 4 * 1024 * 1024;

export function* inPieces(bytes: Uint8Array): Iterable<Uint8Array> {
  for (let at = 0; at < bytes.length; at += PIECE_BYTES) yield bytes.subarray(at, at + PIECE_BYTES);
}

/** The first half of an atomic write, for whoever publishes several files together. */
export function prepareFile(
  file: string,
  data: string | Uint8Array,
  options: Omit<AtomicWriteOptions, 'beforeCommit'> & { isFlushedLater?: boolean },
): WaitingFile {
  const folder = dirname(file);
  const realFolder = resolveSafe(folder);
  refuseOutside(folder, options);
  if (options.checkParent && crashHold()) {
    throw Object.assign(new Error(t('main.errnet.hold')), { code: 'CRASH_HOLD' });
  }
  const mode = options.mode === undefined ? undefined : options.mode & 0o777;
  const digest = createHash('sha256');
  const temporary = createTemporary(file, mode ?? 0o666);
  let isPublished = false;
  function close(): void {
    if (!isPublished) removeQuietly(temporary.path);
    closeQuietly(temporary.fd);
    forgetTemporary(temporary.path);
  }
  function publish(): void {
    if (resolveSafe(folder) !== realFolder) throw new Error(t('main.files.destOutside'));
    refuseOutside(folder, options);
    if (!isFileOf(temporary.fd, temporary.path)) throw new Error(t('main.files.tmpSwapped'));
    if (options.createOnly === true) nameNew(temporary.path, file);
    else renameSync(temporary.path, file);
    isPublished = true;
    if (isFileOf(temporary.fd, file)) return;
    removeForeignEntry(file);
    throw new Error(t('main.files.fileSwapped'));
  }
  function add(bytes: Uint8Array): void {
    writeAll(temporary.fd, bytes);
    digest.update(bytes);
  }
  async function fill(bytes: Uint8Array): Promise<void> {
    for (const piece of inPieces(bytes)) {
      await breathe();
      add(piece);
    }
  }
  try {
    add(typeof data === 'string' ? Buffer.from(data) : data);
    if (mode !== undefined) setMode(temporary.fd, mode);
    if (!options.isFlushedLater) fsyncSync(temporary.fd);
    const { mtimeMs } = fstatSync(temporary.fd);
    const flush = () => flushed(file, temporary.fd);
    return { mtimeMs, fill, flush, receipt: () => receiptOf(file, temporary, digest), publish, close };
  } catch (error) {
    close();
    throw error;
  }
}

/** Proves that a folder can be fixed on disk, or fixes what was changed in it. */
export function fsyncDirSafe(folder: string): void {
  fsyncDir(folder);
}

/** What a folder takes for a name, less the temporary ending. */
const STEM_MAX_BYTES = 255 - '.0123456789ab.tmp'.length;

/** The temporary path without its ending: the file's own, or a shorter one where the ending would not fit. */
export function temporaryStem(file: string): string {
  const name = basename(file);
  return Buffer.byteLength(name) > STEM_MAX_BYTES ? join(dirname(file), safeName(name)) : file;
}

interface Temporary {
  readonly fd: number;
  readonly path: string;
}

function refuseOutside(folder: string, { checkParent }: AtomicWriteOptions): void {
  if (!checkParent) return;
  const isInside = typeof checkParent === 'function' ? checkParent : isAllowedPath;
  if (!isInside(folder)) throw new Error(t('main.files.destOutside'));
}

function createTemporary(file: string, mode: number): Temporary {
  const stem = temporaryStem(file);
  for (let attempt = 1; ; attempt += 1) {
    const path = `${stem}.${randomBytes(6).toString('hex')}.tmp`;
    noteTemporary(path);
    try {
      return { fd: openSync(path, 'wx', mode), path };
    } catch (error) {
      forgetTemporary(path);
      if (codeOf(error) !== 'EEXIST') throw error;
      if (attempt === 2) throw new Error(t('main.files.tmpBusy'));
    }
  }
}

function receiptOf(path: string, temporary: Temporary, digest: Hash): CommitReceipt {
  const stat = fstatSync(temporary.fd, { bigint: true });
  return Object.freeze({
    path,
    temporaryPath: temporary.path,
    device: String(stat.dev),
    inode: String(stat.ino),
    mode: Number(stat.mode) & 0o777,
    contentHash: digest.copy().digest('hex'),
  });
}

/** Never takes a name that another file has. */
function nameNew(temporary: string, file: string): void {
  try {
    linkSync(temporary, file);
  } catch (error) {
    if (!isUnknownToDisk(error)) throw error;
    return void nameByRename(temporary, file);
  }
  rmSync(temporary);
}

/** An empty file takes the name first: that fails where there is one. */
function nameByRename(temporary: string, file: string): void {
  // One that is there already is somebody's own, also when it is empty.
  if (!lstatSync(file, { throwIfNoEntry: false })) noteTakenName(temporary, file);
  closeQuietly(openSync(file, 'wx'));
  try {
    renameSync(temporary, file);
  } catch (error) {
    removeQuietly(file);
    throw error;
  }
}

/** Looks at the name itself: a link there is never followed, and a FIFO can't hang the process. */
function isFileOf(fd: number, path: string): boolean {
  const own = fstatSync(fd, { bigint: true });
  const named = lstatSync(path, { bigint: true, throwIfNoEntry: false });
  return named?.isFile() === true && named.dev === own.dev && named.ino === own.ino;
}

/** A link or a FIFO put in the new file's place goes; another program's file stays. */
function removeForeignEntry(path: string): void {
  if (lstatSync(path, { throwIfNoEntry: false })?.isFile() === false) removeQuietly(path);
}
