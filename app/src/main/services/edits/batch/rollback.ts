// Undoes a batch's own effects, last first. What someone else wrote is never touched, even when the text is the same.
import { rmdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { codeOf } from '../../../../shared/errors.ts';
import { lstatSync, unlinkSync } from '../../../core/safe/patient-fs.ts';
import { fail } from '../../../core/task-values.ts';
import { fsyncDirSafe, temporaryStem, writeFileAtomic } from '../../files/index.ts';
import {
  assertWritable,
  type BatchEntry,
  type CanWrite,
  type EditBatchRecord,
  operationOf,
  writeState,
} from './batch-record.ts';
import { isSame, type Receipt, snapshot } from './observe.ts';

export const CONFLICT = 'TASK_BATCH_RECOVERY_CONFLICT';

/**
 * After a conflict the record stays unfinished, and a later try passes over what is already back. `isFinal`: the person
 * has agreed, so what someone else has changed since is left to them, and the record no longer blocks its targets.
 */
export function rollback(
  backupDir: string,
  record: EditBatchRecord,
  canWrite: CanWrite,
  isFinal = false,
): void {
  writeState(backupDir, record, 'ROLLING_BACK');
  const failures: string[] = [];
  for (const entry of record.entries.toReversed()) {
    try {
      undo(entry, canWrite, () => writeState(backupDir, record));
    } catch (error) {
      failures.push(codeOf(error));
    }
  }
  if (failures.length === 0 || (isFinal && failures.every((code) => code === CONFLICT)))
    writeState(backupDir, record, 'ROLLED_BACK');
  if (failures.length > 0) fail(CONFLICT);
}

function undo(entry: BatchEntry, canWrite: CanWrite, save: () => void): void {
  const { path, kind, before, prepared } = entry;
  if (!prepared) {
    // A folder that appeared without its receipt can't be told from someone else's.
    if (entry.creating && lstatSync(path, { throwIfNoEntry: false })) fail(CONFLICT);
    return;
  }
  const operation = operationOf(kind, before);
  const now = () => snapshot(path, kind);
  const assertOwn = () => {
    assertWritable(path, operation, canWrite);
    if (!isSame(now(), prepared)) fail(CONFLICT);
  };
  assertWritable(path, operation, canWrite, true);
  if (kind !== 'DIRECTORY')
    for (const receipt of [prepared, entry.restored]) clearOwnedTemporary(path, receipt);
  assertWritable(path, operation, canWrite);
  const found = now();
  if (isSame(found, before) || (entry.restored && isSame(found, entry.restored))) return;

  assertOwn();
  if (before) {
    writeFileAtomic(path, before.content ?? '', {
      mode: before.mode,
      checkParent: true,
      beforeCommit(receipt) {
        assertOwn();
        entry.restored = receipt;
        save();
        assertOwn();
        return true;
      },
    });
  } else {
    // A folder goes only when it is empty.
    (kind === 'DIRECTORY' ? rmdirSync : unlinkSync)(path);
    fsyncDirSafe(dirname(path));
  }
  if (!isSame(now(), before && entry.restored)) fail('TASK_BATCH_RECOVERY_UNCONFIRMED');
}

function clearOwnedTemporary(path: string, receipt: Receipt | null): void {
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
