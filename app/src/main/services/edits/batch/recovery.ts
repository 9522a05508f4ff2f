// Finds the batches that a crash or a failed rollback left unfinished, and rolls them back.
import { existsSync, readdirSync } from 'node:fs';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { codeOf } from '../../../../shared/errors.ts';
import { fail } from '../../../core/task-values.ts';
import {
  type ActionIdentity,
  type BatchIdentity,
  type CanWrite,
  type EditBatchRecord,
  type FileOperation,
  isFinished,
  isKnownFinished,
  isUuid,
  operationOf,
  readState,
  recordFile,
  transactionsDir,
} from './batch-record.ts';
import { CONFLICT, rollback } from './rollback.ts';

export interface RecoveryPlan {
  readonly id: string;
  readonly identity: BatchIdentity;
  /** Of the record as the person reviewed it. */
  readonly revision: string;
  readonly targets: readonly { readonly path: string; readonly operation: FileOperation }[];
}

const OWNER_FIELDS = ['taskId', 'contractHash', 'sourceId', 'engineId'] as const;

const restoreFirst = ({ entries }: EditBatchRecord) => ({
  at: 'path',
  rule: `An earlier change of these files was interrupted. Call varnolt_file_recover for ${entries[0]?.path}, then read the files and repeat this call.`,
});

function overlapping(backupDir: string, targets: readonly string[]): EditBatchRecord[] {
  const folder = transactionsDir(backupDir);
  const found: EditBatchRecord[] = [];
  for (const id of existsSync(folder) ? readdirSync(folder) : []) {
    // A folder without its record is of a batch that failed before any effect.
    if (!isUuid(id) || !existsSync(recordFile(backupDir, id)) || isKnownFinished(backupDir, id)) continue;
    const record = readState(backupDir, id);
    if (!isFinished(record) && record.entries.some(({ path }) => targets.includes(path))) found.push(record);
  }
  return found;
}

export function recoveryPlan(backupDir: string, target: string): RecoveryPlan | null {
  const [record, another] = overlapping(backupDir, [target]);
  if (another) fail('TASK_BATCH_RECOVERY_AMBIGUOUS');
  if (!record) return null;
  return {
    id: record.id,
    identity: record.identity,
    revision: sha256Hex(JSON.stringify(record)),
    targets: record.entries.map(({ path, kind, before }) => ({ path, operation: operationOf(kind, before) })),
  };
}

export async function recoverExact(asked: {
  backupDir: string;
  target: string;
  expected: RecoveryPlan;
  canWrite: CanWrite;
}) {
  const { backupDir, expected } = asked;
  const plan = recoveryPlan(backupDir, asked.target);
  if (plan?.id !== expected.id || plan.revision !== expected.revision) fail('TASK_BATCH_RECOVERY_CHANGED');
  await rollback(backupDir, readState(backupDir, plan.id), asked.canWrite, true);
  return { restored: true, recoveryRef: plan.id } as const;
}

/** Before a new batch. Another task's unfinished batch is never undone this way: it blocks its targets. */
export async function recoverOverlapping(asked: {
  backupDir: string;
  identity: ActionIdentity;
  targets: readonly string[];
  canWrite: CanWrite;
}): Promise<void> {
  for (const record of overlapping(asked.backupDir, asked.targets)) {
    if (OWNER_FIELDS.some((field) => record.identity[field] !== asked.identity[field]))
      fail('TASK_BATCH_RECOVERY_AUTHORITY_REQUIRED', restoreFirst(record));
    try {
      await rollback(asked.backupDir, record, asked.canWrite);
    } catch (error) {
      throw codeOf(error) === CONFLICT ? fail(CONFLICT, restoreFirst(record)) : error;
    }
  }
}
