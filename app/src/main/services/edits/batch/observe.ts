// What lies at a target of a batch, told by its inode and its bytes.
import { type BigIntStats, constants } from 'node:fs';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { isMissing } from '../../../../shared/errors.ts';
import { resolveSafe, withExact } from '../../../core/safe/index.ts';
import { fstatSync, lstatSync, readFileSync } from '../../../core/safe/patient-fs.ts';
import { fail } from '../../../core/task-values.ts';
import { MADE_MAX_BYTES } from '../../files/index.ts';

export type EntryKind = 'FILE' | 'DIRECTORY';

export interface Mark {
  readonly device: string;
  readonly inode: string;
  readonly mode: number;
  /** Null for a folder. */
  readonly contentHash: string | null;
}

export interface TargetObservation extends Mark {
  /** Null for a folder, and for what has too many bytes for a record. */
  readonly content: string | null;
  /** Older records hold pictures and documents so. */
  readonly isBase64?: true;
  /** Where the bytes lie that aren't here, from the folder of backups: that may move. */
  keptAt?: string;
}

export const bytesOf = ({ content, isBase64 }: Pick<TargetObservation, 'content' | 'isBase64'>): Buffer =>
  Buffer.from(content ?? '', isBase64 ? 'base64' : 'utf8');

/** Names an effect before it is published; a file's has the writer's temporary name. */
export interface Receipt extends Mark {
  readonly path: string;
  readonly temporaryPath?: string;
}

/** Not by the device: after a power cut the system may number its disks anew. */
export const isSame = (one: Mark | null, other: Mark | null): boolean =>
  one && other
    ? one.mode === other.mode &&
      one.contentHash === other.contentHash &&
      (one.inode === other.inode || [one, other].some(({ inode }) => inode === ANY_INODE))
    : one === other;

/** For a file that is known again by its text and rights alone. */
const ANY_INODE = '';

/** For a stick or a share, which may number all its files anew when it comes back. */
export const withAnyInode = <Known extends Mark>(mark: Known | null): Known | null =>
  mark && { ...mark, inode: ANY_INODE };

const markOf = (stat: BigIntStats) => ({
  device: String(stat.dev),
  inode: String(stat.ino),
  mode: Number(stat.mode) & 0o777,
});
const lookAt = (path: string) => lstatSync(path, { bigint: true, throwIfNoEntry: false });

/** Null when nothing is there. `namesMax` is 2 for the writer's temporary file, while it is linked to the target. */
export function snapshot(target: string, kind: EntryKind = 'FILE', namesMax = 1): Mark | null {
  if (process.platform !== 'darwin' && process.platform !== 'linux')
    fail('TASK_WORKCOPY_PLATFORM_UNVERIFIED');
  if (resolveSafe(target) !== target) fail('TASK_BATCH_PATH_CHANGED');
  if (kind === 'DIRECTORY') return observeFolder(target);
  try {
    return withExact(target, constants.O_RDONLY, (fd) => observeFile(target, fd, namesMax));
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}

function observeFolder(target: string): Mark | null {
  const stat = lookAt(target);
  if (!stat) return null;
  if (!stat.isDirectory() || resolveSafe(target) !== target) fail('TASK_BATCH_TARGET_UNSAFE');
  return { ...markOf(stat), contentHash: null };
}

function observeFile(target: string, fd: number, namesMax: number): Mark {
  const stat = fstatSync(fd, { bigint: true });
  if (!stat.isFile() || stat.nlink > namesMax || stat.size > MADE_MAX_BYTES) fail('TASK_BATCH_TARGET_UNSAFE');
  const contentHash = sha256Hex(readFileSync(fd));
  const named = lookAt(target);
  const isSteady =
    fstatSync(fd, { bigint: true }).ctimeNs === stat.ctimeNs &&
    named?.dev === stat.dev &&
    named.ino === stat.ino;
  if (!isSteady) fail('TASK_BATCH_TARGET_CHANGED');
  return { ...markOf(stat), contentHash };
}

export const directoryReceipt = (path: string): Receipt =>
  Object.freeze({ path, ...(snapshot(path, 'DIRECTORY') ?? fail('TASK_BATCH_APPLY_UNCONFIRMED')) });
