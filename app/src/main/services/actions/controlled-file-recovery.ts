// Undoes an interrupted batch: its own task does so when it goes on, any other one on the person's word for its targets.
// The interrupted action is never repeated.
import { randomUUID } from 'node:crypto';
import { fail, frozen, hash } from '../../core/task-values.ts';
import type { CanWrite, Owner, RecoveryPlan } from '../edits/provider-edit-batch.ts';
import { recoverExact, recoverOwn, recoveryPlan, unfinishedOf } from '../edits/provider-edits.ts';
import { noteWritten } from '../evidence/project/project-snapshot.ts';
import { writeDenyReason } from '../files/index.ts';
import {
  type ActionPort,
  type ConsentRequest,
  createControlledExecutor,
  type Dispatched,
} from './controlled-executor.ts';
import type { FileActionResult } from './controlled-file-actions.ts';
import type { FileAccess } from './file-access.ts';
import { isOneCard } from './sweep.ts';

export type { RecoveryPlan };

interface Recovery extends Pick<FileAccess, 'authorize'> {
  readonly target: string;
  actionsFor(plan: RecoveryPlan): ActionPort;
  isAlive(): boolean;
  readonly signal: AbortSignal;
  /** Awaited once there is something to restore. */
  ensureTask?(): Promise<void>;
  /** Throws unless the current task may restore this plan. */
  validate(plan: RecoveryPlan): void;
}

/** A crash may leave a new file with its temporary name as a second one. The rollback clears that, then asks the whole belt. */
export const mayRestore = (path: string): boolean =>
  ['', 'main.files.writeManyNames'].includes(writeDenyReason(path));

/** Before a task's first change in a turn. Throws a word for the agent when there was something to take back. */
export async function recoverOwnFiles(owner: Owner, isInPlan: CanWrite): Promise<void> {
  const looked = new Set<string>();
  try {
    await recoverOwn(owner, (path, operation) => {
      looked.add(path);
      return isInPlan(path, operation);
    });
  } finally {
    for (const path of looked) noteWritten(path);
  }
}

/** The actions on these messages whose change still stands half done. */
export const halfDoneActions = async (sourceIds: readonly string[]): Promise<string[]> =>
  (await unfinishedOf(sourceIds)).map(({ identity }) => identity.actionRef);

export async function recoverFile({
  target,
  actionsFor,
  authorize,
  isAlive,
  signal,
  ensureTask,
  validate,
}: Recovery): Promise<FileActionResult> {
  const found = recoveryPlan(target);
  if (!found)
    return { ok: true, started: false, value: { restored: false, code: 'TASK_RECOVERY_NOT_REQUIRED' } };
  const plan = frozen(found);
  await ensureTask?.();
  const isOpen = () => !signal.aborted && isAlive() === true;

  /** The person reviews exactly this set of effects. */
  function stillStands(): true {
    if (!isOpen()) fail('TASK_TURN_CLOSED');
    validate(plan);
    if (hash(recoveryPlan(target)) !== hash(plan)) fail('TASK_BATCH_RECOVERY_CHANGED');
    return plan.targets.every(({ path }) => mayRestore(path)) || fail('TASK_BATCH_RECOVERY_ACCESS_REQUIRED');
  }

  /** For each target by itself, unless there are so many that the change itself was on one card. */
  async function askForEach(request: ConsentRequest<unknown>): Promise<boolean> {
    const isTogether = isOneCard(plan.targets);
    const together = isTogether && { together: plan.targets.map(({ path }) => path) };
    for (const { path, operation } of plan.targets.slice(0, isTogether ? 1 : undefined)) {
      stillStands();
      const input = { path, restoreCreated: operation !== 'edit_file' };
      if ((await authorize({ ...request, ...together, input, recovery: true })) !== true) return false;
    }
    return true;
  }

  async function dispatch(): Promise<Dispatched> {
    // Checked right before. A stop then comes too late: half of the files would stay as they are.
    const restored = new Set(plan.targets.map(({ path }) => path));
    const canWrite = (file: string) => restored.has(file) && mayRestore(file);
    try {
      const result = await recoverExact(target, plan, canWrite);
      return { outcome: 'SUCCEEDED', value: { ...result, rereadRequired: true }, summary: result };
    } finally {
      // A restore that fails at one file has brought back the others.
      for (const { path } of plan.targets) noteWritten(path);
    }
  }

  const normalize = () => ({ path: target, recoveryRef: plan.id, recoveryRevision: plan.revision });
  const operations = {
    recover_file: { kind: 'FILE_CHANGE', normalize, check: stillStands, dispatch },
  } as const;
  const actions = actionsFor(plan);
  return createControlledExecutor({ actions, operations, authorize: askForEach, isAlive, signal }).execute(
    `recovery:${randomUUID()}`,
    'recover_file',
    {},
  );
}
