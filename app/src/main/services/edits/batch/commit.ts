// Applies up to 30 effects as one unit. The old bytes are on disk before the first, each receipt before its effect.
import { randomUUID } from 'node:crypto';
import { dirname, sep } from 'node:path';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { attempt } from '../../../core/attempt.ts';
import { fail } from '../../../core/task-values.ts';
import { mkdirsDurable } from '../../files/index.ts';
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
import { isSame, type Mark, type Receipt, snapshot } from './observe.ts';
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
  apply(
    index: number,
    beforeCommit: (receipt: Receipt) => boolean,
  ): { ok: boolean; status?: string; effect?: 'NONE' };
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
  try {
    writeState(backupDir, record, 'COMMITTING');
    for (const [index, entry] of record.entries.entries())
      applyEntry(batch, record, entry, entries[index] as BatchInput);
    writeState(backupDir, record, 'COMMITTED');
    return { ok: true, status: 'accepted' };
  } catch {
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

function applyEntry(batch: Batch, record: EditBatchRecord, entry: BatchEntry, input: BatchInput): void {
  const { path, kind, before } = entry;
  const isFolder = kind === 'DIRECTORY';
  const index = record.entries.indexOf(entry);
  const save = () => writeState(batch.backupDir, record);
  const assertStill = (expected: Mark | null) => {
    assertWritable(path, operationOf(kind, before), batch.canWrite);
    if (!isSame(snapshot(path, kind), expected)) fail('TASK_BATCH_TARGET_CHANGED');
  };

  batch.assertCurrent();
  for (const parent of record.entries.slice(0, index)) {
    const holdsIt = parent.kind === 'DIRECTORY' && path.startsWith(parent.path + sep);
    if (holdsIt && !isSame(snapshot(parent.path, 'DIRECTORY'), parent.prepared))
      fail('TASK_BATCH_PARENT_CHANGED');
  }
  assertStill(before);
  if (isFolder) {
    entry.creating = true;
    save();
  }
  const applied = batch.apply(index, (receipt) => {
    const contentHash = input.content === null ? null : sha256Hex(input.content);
    if (receipt.path !== path || receipt.contentHash !== contentHash) fail('TASK_BATCH_RECEIPT_CONFLICT');
    // A folder is already there by now: only with its receipt can the rollback take it away.
    if (isFolder) entry.prepared = receipt;
    batch.assertCurrent();
    entry.prepared = receipt;
    save();
    if (input.mode !== undefined && receipt.mode !== input.mode) fail('TASK_BATCH_MODE_CHANGED');
    assertStill(isFolder ? receipt : before);
    return true;
  });
  if (isFolder && applied.effect === 'NONE') {
    entry.creating = false;
    save();
  }
  const isConfirmed = applied.ok && applied.status === 'accepted' && entry.prepared;
  if (!isConfirmed || !isSame(snapshot(path, kind), entry.prepared)) fail('TASK_BATCH_APPLY_UNCONFIRMED');
}
