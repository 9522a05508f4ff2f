// Applies many effects as one unit. The old bytes are on disk before the first, each receipt before its effect.
import { randomUUID } from 'node:crypto';
import { dirname, sep } from 'node:path';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { codeOf } from '../../../../shared/errors.ts';
import { attempt } from '../../../core/attempt.ts';
import { fail } from '../../../core/task-values.ts';
import { fsyncDirSafe, mkdirsDurable, type WaitingFile } from '../../files/index.ts';
import {
  assertWritable,
  type BatchEntry,
  type BatchIdentity,
  type CanWrite,
  type EditBatchRecord,
  isOneBatch,
  operationOf,
  RECORD_MAX_BYTES,
  recordFile,
  writeState,
} from './batch-record.ts';
import { isSame, type Receipt, snapshot } from './observe.ts';
import { rollback } from './rollback.ts';

/** Room for the receipts that join the record later. */
const RECEIPTS_MAX_BYTES = 1_048_576;

export interface BatchInput {
  readonly path: string;
  /** Null for a target that must not exist yet. */
  readonly beforeRevision: string | null;
  /** Null for a folder. */
  readonly content: string | null;
  readonly mode?: number | undefined;
  readonly kind?: 'DIRECTORY';
}

interface Batch {
  readonly backupDir: string;
  readonly identity: BatchIdentity;
  readonly entries: readonly BatchInput[];
  /** Throws when the action may no longer go on. */
  assertCurrent(): void;
  readonly canWrite: CanWrite;
  /** Leaves the new text on disk, where it waits for its name. */
  stageFile(index: number): WaitingFile;
  /** Throws EEXIST when the name was taken. */
  makeFolder(index: number, record: (receipt: Receipt) => boolean): void;
}

export type BatchResult =
  | { readonly ok: true; readonly status: 'accepted' }
  | {
      readonly ok: false;
      readonly code: 'TASK_BATCH_ROLLED_BACK' | 'TASK_BATCH_RECOVERY_REQUIRED';
      readonly recoveryRef: string;
    };

/** Throws only while nothing has changed; every later failure ends in a rollback. */
export function commitBatch(batch: Batch): BatchResult {
  const { backupDir, entries, canWrite } = batch;
  const record = prepare(batch);
  const waiting = new Map<number, WaitingFile>();
  const closeAll = () => {
    for (const file of waiting.values()) file.close();
    waiting.clear();
  };
  try {
    // On disk with the first folder, or with the receipts of the files: before any effect.
    record.status = 'COMMITTING';
    for (const index of record.entries.keys()) {
      assertReady(batch, record, index);
      if (entries[index]?.kind === 'DIRECTORY') makeFolder(batch, record, index);
      else waiting.set(index, stageFile(batch, record, index));
    }
    publishFiles(batch, record, waiting);
    closeAll();
    writeState(backupDir, record, 'COMMITTED');
    return { ok: true, status: 'accepted' };
  } catch {
    closeAll();
    try {
      rollback(backupDir, record, canWrite);
      return { ok: false, code: 'TASK_BATCH_ROLLED_BACK', recoveryRef: record.id };
    } catch {
      attempt('[edit-batch] record not updated', () => writeState(backupDir, record, 'RECOVERY_REQUIRED'));
      return { ok: false, code: 'TASK_BATCH_RECOVERY_REQUIRED', recoveryRef: record.id };
    }
  }
}

function prepare({ backupDir, identity, entries, assertCurrent, canWrite }: Batch): EditBatchRecord {
  if (!isOneBatch(entries.map(({ path }) => path))) fail('TASK_BATCH_INVALID');
  const id = randomUUID();
  const file = recordFile(backupDir, id);
  assertCurrent();
  const pinned = entries.map(({ path, beforeRevision, ...input }): BatchEntry => {
    const kind = input.kind ?? 'FILE';
    assertWritable(path, operationOf(kind, beforeRevision), canWrite);
    const before = snapshot(path, kind);
    if (kind === 'DIRECTORY' ? before : (before?.contentHash ?? null) !== beforeRevision)
      fail('TASK_BATCH_TARGET_CHANGED');
    return { path, kind, before, creating: false, prepared: null, restored: null };
  });
  const record: EditBatchRecord = { version: 1, id, identity, status: 'PREPARED', entries: pinned };
  // A record too large to be read back would recover nothing, and stop every later batch.
  if (Buffer.byteLength(JSON.stringify(record)) > RECORD_MAX_BYTES - RECEIPTS_MAX_BYTES)
    fail('TASK_BATCH_INVALID');
  mkdirsDurable(dirname(file), 0o700);
  writeState(backupDir, record);
  return record;
}

const entryAt = ({ entries }: EditBatchRecord, index: number): BatchEntry =>
  entries[index] ?? fail('TASK_BATCH_INVALID');

/** The action may go on, and the target and the folders made for it are what the record says. */
function assertReady({ assertCurrent, canWrite }: Batch, record: EditBatchRecord, index: number): void {
  const { path, kind, before } = entryAt(record, index);
  assertCurrent();
  for (const parent of record.entries.slice(0, index)) {
    const holdsIt = parent.kind === 'DIRECTORY' && path.startsWith(parent.path + sep);
    if (holdsIt && !isSame(snapshot(parent.path, 'DIRECTORY'), parent.prepared))
      fail('TASK_BATCH_PARENT_CHANGED');
  }
  assertWritable(path, operationOf(kind, before), canWrite);
  if (!isSame(snapshot(path, kind), before)) fail('TASK_BATCH_TARGET_CHANGED');
}

function makeFolder(batch: Batch, record: EditBatchRecord, index: number): void {
  const entry = entryAt(record, index);
  entry.creating = true;
  writeState(batch.backupDir, record);
  try {
    batch.makeFolder(index, (receipt) => {
      // It is already there: only with its receipt can the rollback take it away.
      setReceipt(batch, record, index, receipt);
      batch.assertCurrent();
      writeState(batch.backupDir, record);
      return true;
    });
  } catch (error) {
    if (codeOf(error) === 'EEXIST') entry.creating = false;
    throw error;
  }
  if (!isSame(snapshot(entry.path, 'DIRECTORY'), entry.prepared)) fail('TASK_BATCH_APPLY_UNCONFIRMED');
}

function stageFile(batch: Batch, record: EditBatchRecord, index: number): WaitingFile {
  const file = batch.stageFile(index);
  try {
    setReceipt(batch, record, index, file.receipt());
    return file;
  } catch (error) {
    file.close();
    throw error;
  }
}

function setReceipt({ entries }: Batch, record: EditBatchRecord, index: number, receipt: Receipt): void {
  const entry = entryAt(record, index);
  const { content = null, mode } = entries[index] ?? {};
  const contentHash = content === null ? null : sha256Hex(content);
  if (receipt.path !== entry.path || receipt.contentHash !== contentHash) fail('TASK_BATCH_RECEIPT_CONFLICT');
  entry.prepared = receipt;
  if (mode !== undefined && receipt.mode !== mode) fail('TASK_BATCH_MODE_CHANGED');
}

/** All receipts go to the disk at once, and so do the new names: each flush holds up the whole workspace. */
function publishFiles(
  batch: Batch,
  record: EditBatchRecord,
  waiting: ReadonlyMap<number, WaitingFile>,
): void {
  if (waiting.size === 0) return;
  const folders = new Set([...waiting.keys()].map((index) => dirname(entryAt(record, index).path)));
  // Before any effect: a folder that can't be fixed on disk can't hold a durable file.
  for (const folder of folders) fsyncDirSafe(folder);
  writeState(batch.backupDir, record);
  for (const [index, file] of waiting) {
    const { path, prepared } = entryAt(record, index);
    assertReady(batch, record, index);
    file.publish();
    if (!isSame(snapshot(path), prepared)) fail('TASK_BATCH_APPLY_UNCONFIRMED');
  }
  for (const folder of folders) fsyncDirSafe(folder);
}
