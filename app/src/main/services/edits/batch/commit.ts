// Applies many effects as one unit. The old bytes are on disk before the first, each receipt before its effect.
import { randomUUID } from 'node:crypto';
import { constants, mkdirSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { codeOf, isNoSpace } from '../../../../shared/errors.ts';
import { breathe } from '../../../core/breathe.ts';
import { agent } from '../../../core/i18n.ts';
import { warn } from '../../../core/log.ts';
import { lstatSync } from '../../../core/safe/patient-fs.ts';
import { fail } from '../../../core/task-values.ts';
import type { MadeFile } from '../../evidence/runs/native-run-check.ts';
import { fsyncDirs, type WaitingFile } from '../../files/index.ts';
import { notWritten, readCurrent, whatToMend } from '../write-belt.ts';
import {
  assertWritable,
  type BatchEntry,
  type BatchIdentity,
  type CanWrite,
  dropRecord,
  type EditBatchRecord,
  finish,
  isOneBatch,
  operationOf,
  RECORD_MAX_BYTES,
  recordFile,
  transactionsDir,
  writeState,
} from './batch-record.ts';
import { isSame, type Mark, type Receipt, snapshot } from './observe.ts';
import { rollback } from './rollback.ts';

/** For what else is written meanwhile. */
const SPARE_MB = 10;
/** Room for the receipts that join the record later. */
const RECEIPTS_MAX_BYTES = 1_048_576;

export interface BatchInput {
  readonly path: string;
  /** Null for a target that must not exist yet. */
  readonly beforeRevision: string | null;
  /** Null for a folder. */
  readonly content: string | null;
  /** What has no text, or too long a one: its bytes go from file to file, past the record. */
  readonly made?: Pick<MadeFile, 'at' | 'hash'>;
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
  /** Of a made file: where its old bytes go. The record names the place first, or a crash would leave copies that nobody knows. */
  placeForOld(index: number): string;
  keepOld(index: number, place: string): Promise<void>;
  /** Writes the new text, which then waits for its flush and its name. */
  stageFile(index: number): WaitingFile;
  /** Throws EEXIST when the name was taken. */
  makeFolder(index: number): Receipt;
}

export type BatchResult =
  | { readonly ok: true; readonly status: 'accepted' }
  | {
      readonly ok: false;
      readonly code: 'TASK_BATCH_ROLLED_BACK' | 'TASK_BATCH_RECOVERY_REQUIRED';
      readonly recoveryRef: string;
      /** What can be done, as about a full disk: the code doesn't tell it. */
      readonly error?: string;
    };

/**
 * Throws only while nothing has changed; every later failure ends in a rollback. There may be thousands of files, so
 * others have their turn meanwhile: each target is looked at once more right before its own effect.
 */
export async function commitBatch(batch: Batch): Promise<BatchResult> {
  const { backupDir } = batch;
  const record = await prepare(batch);
  // It holds all old texts: on a full disk it may be the first that finds no room.
  const unwritten = await writeFirst(backupDir, record).catch((error) => {
    if (isNoSpace(error)) return error;
    throw error;
  });
  const waiting = new Map<number, WaitingFile>();
  const closeAll = async () => {
    for (const file of waiting.values()) {
      await breathe();
      file.close();
    }
  };
  try {
    if (unwritten) throw unwritten;
    // On disk with the first folder, or with the receipts of the files: before any effect.
    record.status = 'COMMITTING';
    await makeFolders(batch, record);
    await stageFiles(batch, record, waiting);
    await publishFiles(batch, record, waiting);
    await closeAll();
    await finish(backupDir, record, 'COMMITTED');
    return { ok: true, status: 'accepted' };
  } catch (failure) {
    await closeAll();
    try {
      // What it has just made it may take back, also when the person has stopped it.
      await rollback(backupDir, record, () => true);
      if (isNoSpace(failure)) dropRecord(backupDir, record);
      return {
        ok: false,
        code: 'TASK_BATCH_ROLLED_BACK',
        recoveryRef: record.id,
        ...(whatToMend(failure) && { error: notWritten(failure).error + roomNeeded(failure, batch) }),
      };
    } catch {
      await writeState(backupDir, record, 'RECOVERY_REQUIRED').catch((error) =>
        warn('[edit-batch] record not updated:', codeOf(error)),
      );
      return { ok: false, code: 'TASK_BATCH_RECOVERY_REQUIRED', recoveryRef: record.id };
    }
  }
}

const sizeAt = (path: string): number => lstatSync(path, { throwIfNoEntry: false })?.size ?? 0;

/**
 * The disk has its room back by now, so nobody could tell how much to free. An old text lies in its backup, in the record and in
 * the next state of that; the old bytes of a made file only in their copy.
 */
function roomNeeded(failure: unknown, { entries }: Batch): string {
  if (!isNoSpace(failure)) return '';
  const sizes = entries.map(({ path, content, made }) =>
    made ? sizeAt(path) + sizeAt(made.at) : 3 * sizeAt(path) + Buffer.byteLength(content ?? ''),
  );
  const bytes = sizes.reduce((sum, size) => sum + size, 0);
  return ` ${agent('main.pe.roomNeeded', { mb: SPARE_MB + Math.ceil(bytes / 1024 / 1024) })}`;
}

async function prepare(batch: Batch): Promise<EditBatchRecord> {
  const { identity, entries } = batch;
  if (!isOneBatch(entries.map(({ path }) => path))) fail('TASK_BATCH_INVALID');
  const id = randomUUID();
  batch.assertCurrent();
  const pinned: BatchEntry[] = [];
  let bytes = 0;
  for (const [index, { path, beforeRevision, made, kind = 'FILE' }] of entries.entries()) {
    await breathe();
    assertWritable(path, operationOf(kind, beforeRevision), batch.canWrite);
    const found = snapshot(path, kind);
    if (kind === 'DIRECTORY' ? found : (found?.contentHash ?? null) !== beforeRevision)
      fail('TASK_BATCH_TARGET_CHANGED');
    const old = made
      ? { content: null, keptAt: relative(batch.backupDir, batch.placeForOld(index)) }
      : { content: found && textOf(path, found) };
    const before = found && { ...found, ...old };
    const entry: BatchEntry = { path, kind, before, creating: false, prepared: null, restored: null };
    pinned.push(entry);
    bytes += Buffer.byteLength(JSON.stringify(entry));
  }
  // A record too large to be read back would recover nothing, and stop every later batch.
  if (bytes > RECORD_MAX_BYTES - RECEIPTS_MAX_BYTES) fail('TASK_BATCH_INVALID');
  return { version: 1, id, identity, status: 'PREPARED', entries: pinned };
}

async function writeFirst(backupDir: string, record: EditBatchRecord): Promise<void> {
  mkdirSync(dirname(recordFile(backupDir, record.id)), { recursive: true, mode: 0o700 });
  await fsyncDirs([transactionsDir(backupDir), backupDir]);
  await writeState(backupDir, record);
}

/** A command could have left a link or a pipe there. */
const readMade = (at: string): Promise<Buffer> =>
  readFile(at, { flag: constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK });

function textOf(path: string, { contentHash }: Mark): string {
  const now = readCurrent(path);
  return now.ok && now.hash === contentHash ? now.content : fail('TASK_BATCH_TARGET_CHANGED');
}

const entryAt = ({ entries }: EditBatchRecord, index: number): BatchEntry =>
  entries[index] ?? fail('TASK_BATCH_INVALID');

const foldersOf = ({ entries }: EditBatchRecord) =>
  new Map(entries.filter(({ kind }) => kind === 'DIRECTORY').map((entry) => [entry.path, entry]));

/** The action may go on, and the target and the folders made for it are what the record says. */
function assertReady(
  batch: Batch,
  { path, kind, before }: BatchEntry,
  folders: ReturnType<typeof foldersOf>,
) {
  batch.assertCurrent();
  for (let parent = folders.get(dirname(path)); parent; parent = folders.get(dirname(parent.path)))
    if (!isSame(snapshot(parent.path, 'DIRECTORY'), parent.prepared)) fail('TASK_BATCH_PARENT_CHANGED');
  assertWritable(path, operationOf(kind, before), batch.canWrite);
  if (!isSame(snapshot(path, kind), before)) fail('TASK_BATCH_TARGET_CHANGED');
}

/** A folder gets its receipt only once it is there: without one the rollback can't tell it from somebody else's. */
async function makeFolders(batch: Batch, record: EditBatchRecord): Promise<void> {
  const folders = foldersOf(record);
  if (folders.size === 0) return;
  for (const folder of folders.values()) folder.creating = true;
  await writeState(batch.backupDir, record);
  for (const [index, entry] of record.entries.entries()) {
    if (entry.kind !== 'DIRECTORY') continue;
    assertReady(batch, entry, folders);
    try {
      setReceipt(batch, record, index, batch.makeFolder(index));
    } catch (error) {
      if (codeOf(error) === 'EEXIST') entry.creating = false;
      throw error;
    }
  }
  await writeState(batch.backupDir, record);
  await fsyncDirs(new Set([...folders.keys()].map((path) => dirname(path))));
}

async function stageFiles(
  batch: Batch,
  record: EditBatchRecord,
  waiting: Map<number, WaitingFile>,
): Promise<void> {
  const folders = foldersOf(record);
  for (const [index, entry] of record.entries.entries()) {
    if (entry.kind === 'DIRECTORY') continue;
    await breathe();
    assertReady(batch, entry, folders);
    const { made } = batch.entries[index] ?? {};
    if (entry.before?.keptAt) await batch.keepOld(index, join(batch.backupDir, entry.before.keptAt));
    const file = batch.stageFile(index);
    waiting.set(index, file);
    if (made) await file.fill(await readMade(made.at));
    setReceipt(batch, record, index, file.receipt());
  }
  // Together, for the disk then has to settle only once.
  await Promise.all([...waiting.values()].map((file) => file.flush()));
}

function setReceipt({ entries }: Batch, record: EditBatchRecord, index: number, receipt: Receipt): void {
  const entry = entryAt(record, index);
  const { content = null, made } = entries[index] ?? {};
  const contentHash = made?.hash ?? (content === null ? null : sha256Hex(content));
  if (receipt.path !== entry.path || receipt.contentHash !== contentHash) fail('TASK_BATCH_RECEIPT_CONFLICT');
  // Its mode may be another than was asked for: a stick gives all its files the same.
  entry.prepared = receipt;
}

/** All receipts go to the disk at once, and so do the new names. */
async function publishFiles(
  batch: Batch,
  record: EditBatchRecord,
  waiting: ReadonlyMap<number, WaitingFile>,
): Promise<void> {
  if (waiting.size === 0) return;
  const folders = foldersOf(record);
  const places = new Set([...waiting.keys()].map((index) => dirname(entryAt(record, index).path)));
  // Before any effect: a folder that can't be fixed on disk can't hold a durable file.
  await fsyncDirs(places);
  await writeState(batch.backupDir, record);
  for (const [index, file] of waiting) {
    await breathe();
    const entry = entryAt(record, index);
    assertReady(batch, entry, folders);
    file.publish();
    if (!isSame(snapshot(entry.path), entry.prepared)) fail('TASK_BATCH_APPLY_UNCONFIRMED');
  }
  await fsyncDirs(places);
}
