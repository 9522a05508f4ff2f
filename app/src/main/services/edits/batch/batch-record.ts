// The recovery record of a batch: the old bytes of every target, and the receipt of every effect.
import { lstatSync, readFileSync, rmSync } from 'node:fs';
import { dirname, isAbsolute, join } from 'node:path';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { isNoSpace } from '../../../../shared/errors.ts';
import { isRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { disk, resolveSafe } from '../../../core/safe/index.ts';
import { fail } from '../../../core/task-values.ts';
import { AI_FILE_MAX_BYTES, writeDenyReason, writeLargeFile } from '../../files/index.ts';
import { PENDING_MAX } from '../proposal-table.ts';
import { bytesOf, type EntryKind, type Receipt, type TargetObservation } from './observe.ts';

export const RECORD_MAX_BYTES = 32 * AI_FILE_MAX_BYTES;
const RECORD_NAME = 'state.json';
/** Room for all that stands before the entries. */
const HEAD_BYTES = 16_384;

export type FileOperation = 'edit_file' | 'create_file' | 'create_directory';
export type CanWrite = (path: string, operation: FileOperation) => boolean;

/** One prepared action of a task. No permission: only the task's recorder can consume it. */
export interface ActionIdentity {
  readonly taskId: string | null;
  readonly actionRef: string;
  readonly contractHash: string | null;
  readonly sourceId: string;
  readonly engineId: string;
  readonly kind: string;
  readonly inputHash: string;
}

export interface BatchIdentity extends ActionIdentity {
  /** Of a command's publication: the action key of each target. */
  readonly effectActionRefs?: readonly string[];
}

export interface BatchEntry {
  readonly path: string;
  readonly kind?: EntryKind;
  /** Null when the target did not exist. */
  readonly before: TargetObservation | null;
  /** A folder has no inode to record before it is made. */
  creating: boolean;
  prepared: Receipt | null;
  restored: Receipt | null;
}

export interface EditBatchRecord {
  readonly version: 1;
  readonly id: string;
  readonly identity: BatchIdentity;
  status: 'PREPARED' | 'COMMITTING' | 'COMMITTED' | 'ROLLING_BACK' | 'ROLLED_BACK' | 'RECOVERY_REQUIRED';
  readonly entries: readonly BatchEntry[];
}

export const isUuid = (id: unknown): boolean =>
  /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/.test(textOf(id));
export const isFinished = ({ status }: EditBatchRecord): boolean =>
  status === 'COMMITTED' || status === 'ROLLED_BACK';

export const isOneBatch = (paths: readonly unknown[]): boolean =>
  paths.length >= 1 && paths.length <= PENDING_MAX && new Set(paths).size === paths.length;

export const operationOf = (kind: EntryKind | undefined, before: unknown): FileOperation =>
  kind === 'DIRECTORY' ? 'create_directory' : before ? 'edit_file' : 'create_file';

/** `mayHaveTwoNames`: a crash between linking a new file and removing its temporary name leaves it with both. */
export function assertWritable(
  path: string,
  operation: FileOperation,
  canWrite: CanWrite,
  mayHaveTwoNames = false,
): void {
  const isPermitted = canWrite(path, operation) === true;
  const reason = writeDenyReason(path);
  const isInBelt = reason === '' || (mayHaveTwoNames && reason === 'main.files.writeManyNames');
  if (!isPermitted || !isInBelt || resolveSafe(path) !== path) fail('TASK_BATCH_RECOVERY_ACCESS_REQUIRED');
}

export const transactionsDir = (backupDir: string): string =>
  isAbsolute(textOf(backupDir)) ? join(backupDir, 'transactions') : fail('TASK_BATCH_STORAGE_REQUIRED');

export const recordFile = (backupDir: string, id: string): string =>
  isUuid(id) ? join(transactionsDir(backupDir), id, RECORD_NAME) : fail('TASK_BATCH_STORAGE_REQUIRED');

export async function writeState(
  backupDir: string,
  record: EditBatchRecord,
  status = record.status,
): Promise<void> {
  record.status = status;
  await writeLargeFile(recordFile(backupDir, record.id), piecesOf(record), 0o600);
}

/** Where a full disk doesn't take the last note the record goes: a finished one has nothing to undo. */
export async function finish(
  backupDir: string,
  record: EditBatchRecord,
  status: 'COMMITTED' | 'ROLLED_BACK',
): Promise<void> {
  try {
    await writeState(backupDir, record, status);
  } catch (error) {
    if (!isNoSpace(error)) throw error;
    dropRecord(backupDir, record);
  }
}

/** It may hold megabytes of old texts. */
export const dropRecord = (backupDir: string, { id }: EditBatchRecord): void =>
  rmSync(dirname(recordFile(backupDir, id)), { recursive: true, force: true });

/** The record as JSON, one entry after the other. */
function* piecesOf({ entries, ...head }: EditBatchRecord): Iterable<string> {
  yield `${JSON.stringify(head).slice(0, -1)},"entries":[`;
  for (const [index, entry] of entries.entries()) yield (index === 0 ? '' : ',') + JSON.stringify(entry);
  yield ']}';
}

/**
 * Whether a record is done with, told by its first bytes: there may be hundreds, each with megabytes of old texts.
 * A head that doesn't say so leaves it to `readState`.
 */
export function isKnownFinished(backupDir: string, id: string): boolean {
  const file = recordFile(backupDir, id);
  if (!lstatSync(file).isFile()) return false;
  const head = disk().head(file, HEAD_BYTES).toString();
  const end = head.indexOf(',"entries":');
  const record = orElse(() => JSON.parse(`${head.slice(0, end)}}`), null);
  return record?.version === 1 && record.id === id && isFinished(record);
}

export function readState(backupDir: string, id: string): EditBatchRecord {
  const file = recordFile(backupDir, id);
  const stat = lstatSync(file);
  if (!stat.isFile() || stat.size > RECORD_MAX_BYTES) fail('TASK_BATCH_STORAGE_DAMAGED');
  const record = JSON.parse(readFileSync(file, 'utf8'));
  const { version, id: ownId, identity, entries } = recordOf(record);
  const isSound =
    version === 1 &&
    ownId === id &&
    isRecord(identity) &&
    Array.isArray(entries) &&
    entries.every(isSoundEntry) &&
    isOneBatch(entries.map(({ path }) => path));
  return isSound ? record : fail('TASK_BATCH_STORAGE_DAMAGED');
}

function isSoundEntry(entry: unknown): boolean {
  const { path, kind = 'FILE', before } = recordOf(entry);
  if (!isAbsolute(textOf(path))) return false;
  if (before === null) return kind === 'FILE' || kind === 'DIRECTORY';
  const { content, contentHash, isBase64 } = recordOf(before);
  if (kind !== 'FILE') return false;
  // Its bytes are looked at when they are put back.
  if (content === null) return true;
  return (
    typeof content === 'string' &&
    sha256Hex(bytesOf({ content, ...(isBase64 === true && { isBase64 }) })) === contentHash
  );
}
