// Finds the batches that a crash or a failed rollback left unfinished, and rolls them back.
import { existsSync, readdirSync, statSync, utimesSync } from 'node:fs';
import { dirname } from 'node:path';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { codeOf } from '../../../../shared/errors.ts';
import { breathe } from '../../../core/breathe.ts';
import { warn } from '../../../core/log.ts';
import { isFolder } from '../../../core/look-up.ts';
import { lstatSync } from '../../../core/safe/patient-fs.ts';
import { fail } from '../../../core/task-values.ts';
import { inNewPlace, isAllowedPath, placeAfterMove } from '../../files/index.ts';
import {
  type ActionIdentity,
  type BatchEntry,
  type BatchIdentity,
  type CanWrite,
  type EditBatchRecord,
  type FileOperation,
  finish,
  isFinished,
  isKnownFinished,
  isUuid,
  operationOf,
  readState,
  recordFile,
  transactionsDir,
  writeState,
} from './batch-record.ts';
import { isSame, type Receipt, snapshot, withAnyInode } from './observe.ts';
import { CONFLICT, clearOwnedTemporary, isKept, rollback } from './rollback.ts';
import { isWorkedSince } from './worked-since.ts';

export interface RecoveryPlan {
  readonly id: string;
  readonly identity: BatchIdentity;
  /** Of the record as the person reviewed it. */
  readonly revision: string;
  readonly targets: readonly { readonly path: string; readonly operation: FileOperation }[];
}

/** More files than this were changed at one go, and nobody has to know each of them. */
const NAMED_MAX = 30;
const OWNER_FIELDS = ['taskId', 'contractHash', 'sourceId', 'engineId'] as const;
/** Whose work a batch is. */
export type Owner = Pick<ActionIdentity, (typeof OWNER_FIELDS)[number]>;

const restoreFirst = ({ entries }: EditBatchRecord) => ({
  at: 'path',
  rule: `An earlier change of these files was interrupted. Call varnolt_file_recover for ${entries[0]?.path}, then read the files and repeat this call.`,
});

function unfinishedIds(backupDir: string): string[] {
  const folder = transactionsDir(backupDir);
  const names = existsSync(folder) ? readdirSync(folder) : [];
  // A folder without its record is of a batch that failed before any effect.
  return names.filter(
    (id) => isUuid(id) && existsSync(recordFile(backupDir, id)) && !isKnownFinished(backupDir, id),
  );
}

const overlapping = (backupDir: string, targets: readonly string[]): EditBatchRecord[] =>
  unfinishedIds(backupDir)
    .map((id) => readState(backupDir, id))
    .filter((record) => !isFinished(record) && record.entries.some(({ path }) => targets.includes(path)));

/**
 * Once its project is open, and before anybody changes a file there: what a crash cut off halfway is undone, so that no
 * project stays a mix of old and new files. What was already being undone goes on. Answers the files of each such change.
 */
export async function settleInterrupted(backupDir: string): Promise<string[][]> {
  const undone: string[][] = [];
  for (const id of unfinishedIds(backupDir)) {
    try {
      const record = readState(backupDir, id);
      if (!isFinished(record) && isInReach(record) && (await settle(backupDir, record)))
        undone.push(pathsOf(record));
    } catch (error) {
      warn('[edit-batch] an interrupted change stays as it is:', codeOf(error));
    }
  }
  return undone;
}

/** The person has found the project in another folder. Its files are as old as before, and so is the record. */
export async function followProject(backupDir: string, from: string, to: string): Promise<void> {
  const placeOf = placeAfterMove(from, to);
  const moved = (receipt: Receipt | null) => receipt && inNewPlace(receipt, from, to);
  for (const id of unfinishedIds(backupDir)) {
    try {
      const record = readState(backupDir, id);
      if (isFinished(record) || pathsOf(record).every((path) => placeOf(path) === path)) continue;
      const { atime, mtime } = statSync(recordFile(backupDir, id));
      const entries = record.entries.map((entry) => ({
        ...{ ...entry, path: placeOf(entry.path) },
        ...{ prepared: moved(entry.prepared), restored: moved(entry.restored) },
      }));
      await writeState(backupDir, { ...record, entries });
      utimesSync(recordFile(backupDir, id), atime, mtime);
    } catch (error) {
      warn('[edit-batch] an interrupted change is known by its old place:', codeOf(error));
    }
  }
}

const pathsOf = ({ entries }: EditBatchRecord): string[] => entries.map(({ path }) => path);

/** Not while the project is closed or its disk unplugged. A folder that the batch itself made may be gone. */
function isInReach({ entries }: EditBatchRecord): boolean {
  const made = new Set(entries.flatMap(({ kind, path }) => (kind === 'DIRECTORY' ? path : [])));
  return entries.every(
    ({ path }) => isAllowedPath(path) && (made.has(dirname(path)) || isFolder(dirname(path))),
  );
}

/**
 * Answers whether files were put back. Where somebody has worked in the project since, they may have built on what they
 * found there: the person decides.
 */
async function settle(backupDir: string, found: EditBatchRecord): Promise<boolean> {
  const record = isNumberedAnew(found) ? { ...found, entries: found.entries.map(byText) } : found;
  let landed = 0;
  let old = 0;
  for (const { path, kind, before, prepared } of record.entries) {
    await breathe();
    // A power cut may have left it as a second name of a new file.
    if (kind !== 'DIRECTORY') clearOwnedTemporary(path, prepared);
    const there = prepared && snapshot(path, kind);
    if (prepared && isSame(there, prepared)) landed += 1;
    else if (!prepared || isSame(there, before)) old += 1;
  }
  const { length } = record.entries;
  if (landed === length && record.status === 'COMMITTING') {
    await finish(backupDir, record, 'COMMITTED');
    return false;
  }
  const wasBegun = record.status === 'ROLLING_BACK';
  const isTheirs =
    landed + old < length ||
    !record.entries.every((entry) => isKept(backupDir, entry)) ||
    (landed > 0 && (await isBuiltOn(backupDir, record)));
  if (landed > 0 && !wasBegun && isTheirs) return false;
  await rollback(backupDir, record, () => true, true);
  return landed > 0 || wasBegun;
}

/** Whether the disk knows none of the files by the number that it had. */
const isNumberedAnew = ({ entries }: EditBatchRecord): boolean =>
  entries.every(({ path, before, prepared, restored }) => {
    const inode = lstatSync(path, { bigint: true, throwIfNoEntry: false })?.ino;
    return [before, prepared, restored].every((mark) => mark?.inode !== String(inode));
  });

const byText = (entry: BatchEntry): BatchEntry => ({
  ...entry,
  before: withAnyInode(entry.before),
  prepared: withAnyInode(entry.prepared),
  restored: withAnyInode(entry.restored),
});

/** The record was last written right before the files. */
const isBuiltOn = (backupDir: string, record: EditBatchRecord): Promise<boolean> =>
  isWorkedSince(statSync(recordFile(backupDir, record.id)).mtimeMs, pathsOf(record));

export function recoveryPlan(backupDir: string, target: string): RecoveryPlan | null {
  const [record, another] = overlapping(backupDir, [target]);
  if (another) fail('TASK_BATCH_RECOVERY_AMBIGUOUS');
  return record ? planOf(record) : null;
}

const planOf = (record: EditBatchRecord): RecoveryPlan => ({
  id: record.id,
  identity: record.identity,
  revision: sha256Hex(JSON.stringify(record)),
  targets: record.entries.map(({ path, kind, before }) => ({ path, operation: operationOf(kind, before) })),
});

/** What is still half done of the work on these messages. Since the start the person may have put everything back by hand. */
export async function unfinishedOf(backupDir: string, sourceIds: readonly string[]): Promise<RecoveryPlan[]> {
  const left = () =>
    unfinishedIds(backupDir)
      .map((id) => readState(backupDir, id))
      .filter(
        (record) => !isFinished(record) && sourceIds.includes(record.identity.sourceId) && isInReach(record),
      );
  for (const record of left()) await settle(backupDir, record).catch(() => undefined);
  return left().map(planOf);
}

/** The person wants it as it stands: nobody is asked about it again, and it no longer blocks its targets. */
export async function leaveAsIs(backupDir: string, { id }: RecoveryPlan): Promise<void> {
  const record = readState(backupDir, id);
  if (!isFinished(record)) await finish(backupDir, record, 'COMMITTED');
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

const isOwn = (record: EditBatchRecord, identity: Owner): boolean =>
  OWNER_FIELDS.every((field) => record.identity[field] === identity[field]);

/** Before a new batch. Another task's unfinished batch is never undone this way: it blocks its targets. */
export async function recoverOverlapping(asked: {
  backupDir: string;
  identity: Owner;
  targets: readonly string[];
  canWrite: CanWrite;
}): Promise<void> {
  for (const record of overlapping(asked.backupDir, asked.targets)) {
    if (!isOwn(record, asked.identity)) fail('TASK_BATCH_RECOVERY_AUTHORITY_REQUIRED', restoreFirst(record));
    await rollbackOwn(asked.backupDir, record, asked.canWrite);
  }
}

/**
 * Before a task goes on after a crash. It may have read the mix of old and new files, and a command would build on that:
 * so it hears which ones were put back.
 */
export async function recoverOwn(backupDir: string, identity: Owner, canWrite: CanWrite): Promise<void> {
  const records = unfinishedIds(backupDir).map((id) => readState(backupDir, id));
  const own = records.filter((record) => !isFinished(record) && isOwn(record, identity) && isInReach(record));
  for (const record of own) await rollbackOwn(backupDir, record, canWrite);
  const paths = own.flatMap(({ entries }) => entries.map(({ path }) => `\`${path}\``));
  if (paths.length === 0) return;
  const named = paths.slice(0, NAMED_MAX).join(', ');
  const more = paths.length > NAMED_MAX ? ` and ${paths.length - NAMED_MAX} more` : '';
  fail('TASK_BATCH_ROLLED_BACK', {
    at: 'path',
    rule: `Your change of ${named}${more} was cut off halfway, so all of it was taken back. Read these files again, then repeat this call.`,
  });
}

async function rollbackOwn(backupDir: string, record: EditBatchRecord, canWrite: CanWrite): Promise<void> {
  try {
    await rollback(backupDir, record, canWrite);
  } catch (error) {
    throw codeOf(error) === CONFLICT ? fail(CONFLICT, restoreFirst(record)) : error;
  }
}
