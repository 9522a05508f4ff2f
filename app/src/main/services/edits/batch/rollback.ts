// Undoes a batch's own effects, last first. What someone else wrote is never touched, even when the text is the same.
import { readFileSync, rmdirSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { codeOf, isNoSpace } from '../../../../shared/errors.ts';
import { breathe } from '../../../core/breathe.ts';
import { isFolder } from '../../../core/look-up.ts';
import { isThere } from '../../../core/safe/index.ts';
import { lstatSync, unlinkSync } from '../../../core/safe/patient-fs.ts';
import { fail } from '../../../core/task-values.ts';
import { fsyncDirSafe, fsyncDirs, prepareFile, temporaryStem, type WaitingFile } from '../../files/index.ts';
import {
  assertWritable,
  type BatchEntry,
  type CanWrite,
  type EditBatchRecord,
  finish,
  operationOf,
  writeState,
} from './batch-record.ts';
import { bytesOf, isSame, type Receipt, snapshot } from './observe.ts';

export const CONFLICT = 'TASK_BATCH_RECOVERY_CONFLICT';

/**
 * After a conflict the record stays unfinished, and a later try passes over what is already back. `isFinal`: the person
 * has agreed, so what someone else has changed since is left to them, and the record no longer blocks its targets.
 */
export async function rollback(
  backupDir: string,
  record: EditBatchRecord,
  canWrite: CanWrite,
  isFinal = false,
): Promise<void> {
  // On a full disk what has not changed is left as it is, which needs no room.
  await writeState(backupDir, record, 'ROLLING_BACK').catch((error) => {
    if (!isNoSpace(error)) throw error;
  });
  const failures: string[] = [];
  const undone: { readonly entry: BatchEntry; readonly old: WaitingFile | null }[] = [];
  try {
    for (const entry of record.entries.toReversed()) {
      await breathe();
      try {
        if (!isBack(entry, canWrite)) undone.push({ entry, old: stageOld(backupDir, entry) });
      } catch (error) {
        // Without room for one old text none is put back: the project would be a mix of old and new files.
        if (isNoSpace(error)) throw error;
        failures.push(codeOf(error));
      }
    }
    await Promise.all(undone.map(({ old }) => old?.flush()));
    // The receipts of all old texts are on the disk before the first gets its name.
    if (undone.some(({ old }) => old)) await writeState(backupDir, record);
    for (const { entry, old } of undone) {
      await breathe();
      try {
        putBack(entry, old, canWrite);
      } catch (error) {
        failures.push(codeOf(error));
      }
    }
  } finally {
    for (const { old } of undone) {
      await breathe();
      old?.close();
    }
  }
  await fsyncDirs(new Set(undone.map(({ entry }) => dirname(entry.path)).filter(isFolder)));
  if (failures.length === 0 || (isFinal && failures.every((code) => code === CONFLICT)))
    await finish(backupDir, record, 'ROLLED_BACK');
  // All is as it was, and the disk may be full.
  if (failures.length === 0)
    for (const { before } of record.entries)
      if (before?.keptAt) rmSync(join(backupDir, before.keptAt), { force: true });
  if (failures.length > 0) fail(CONFLICT);
}

/** Whether the target is as it was before the batch. */
function isBack(entry: BatchEntry, canWrite: CanWrite): boolean {
  const { path, kind, before, prepared, restored } = entry;
  if (!prepared) {
    // A folder that appeared without its receipt can't be told from someone else's.
    if (entry.creating && lstatSync(path, { throwIfNoEntry: false })) fail(CONFLICT);
    return true;
  }
  const operation = operationOf(kind, before);
  assertWritable(path, operation, canWrite, true);
  if (kind !== 'DIRECTORY') for (const receipt of [prepared, restored]) clearOwnedTemporary(path, receipt);
  assertWritable(path, operation, canWrite);
  const found = snapshot(path, kind);
  if (isSame(found, before) || (restored && isSame(found, restored))) return true;
  return isSame(found, prepared) ? false : fail(CONFLICT);
}

/** The person may have cleared away what lay among the replaced files. */
export const isKept = (backupDir: string, { before }: BatchEntry): boolean =>
  !before?.keptAt || isThere(join(backupDir, before.keptAt));

/** The old text of an edited file, which waits for its name; nothing for what the batch has made. */
function stageOld(backupDir: string, entry: BatchEntry): WaitingFile | null {
  const { path, before } = entry;
  if (!before) return null;
  // Without its old text nothing can be put back: the new file stays, like one that somebody has changed since.
  if (!isKept(backupDir, entry)) fail(CONFLICT);
  const bytes = before.keptAt ? readFileSync(join(backupDir, before.keptAt)) : bytesOf(before);
  if (sha256Hex(bytes) !== before.contentHash) fail(CONFLICT);
  const old = prepareFile(path, bytes, {
    mode: before.mode,
    checkParent: true,
    isFlushedLater: true,
  });
  entry.restored = old.receipt();
  return old;
}

function putBack(
  { path, kind, before, prepared, restored }: BatchEntry,
  old: WaitingFile | null,
  canWrite: CanWrite,
) {
  assertWritable(path, operationOf(kind, before), canWrite);
  if (!isSame(snapshot(path, kind), prepared)) fail(CONFLICT);
  if (old) old.publish();
  // A folder goes only when it is empty.
  else (kind === 'DIRECTORY' ? rmdirSync : unlinkSync)(path);
  if (!isSame(snapshot(path, kind), before && restored)) fail('TASK_BATCH_RECOVERY_UNCONFIRMED');
}

export function clearOwnedTemporary(path: string, receipt: Receipt | null): void {
  if (!receipt) return;
  const { temporaryPath = '' } = receipt;
  const stem = temporaryStem(path);
  const isOwnName =
    temporaryPath.startsWith(stem) && /^\.[0-9a-f]{12}\.tmp$/.test(temporaryPath.slice(stem.length));
  if (receipt.path !== path || !isOwnName) fail('TASK_BATCH_STORAGE_DAMAGED');
  const left = snapshot(temporaryPath, 'FILE', 2);
  if (!left) return;
  if (!isSame(left, receipt)) fail(CONFLICT);
  unlinkSync(temporaryPath);
  fsyncDirSafe(dirname(path));
}
