import { randomUUID } from 'node:crypto';
import {
  type ControlledActionResult,
  createControlledExecutor,
  type ExecutorAdapter,
} from '../../actions/controlled-executor.ts';
import { fail, record } from '../contract/task-contract.ts';
import { ACTION_OUTCOME_OF, type Observation } from '../proof/evidence-types.ts';
import { actionInput, definition, inspect } from '../proof/task-verifier.ts';
import type { SessionCore } from './session-core.ts';

/** Runs one verifier of the confirmed plan as a read-only action, and records what it saw. */
export async function verifyRequirement(
  core: SessionCore,
  args: unknown,
  signal?: AbortSignal,
): Promise<ControlledActionResult> {
  const { store, actions, isAlive } = core;
  core.assertReadAccess();
  const joined = core.signalFor(signal);
  record(args, ['checkRef']);
  const task = core.selected() ?? fail('TASK_CONFIRMATION_REQUIRED');
  const verifier = definition(task, args.checkRef as string);
  const { operation, input } = actionInput(verifier);
  core.state.acted = true;

  const adapter: ExecutorAdapter<unknown> = {
    kind: 'TOOL',
    readOnly: true,
    normalize: (given) => given,
    check() {
      core.assertReadAccess();
      const now = core.selected();
      if (now?.taskId !== task.taskId || now.proposal?.hash !== task.proposal?.hash) return false;
      const last = store.latestVerification(task.taskId, verifier.checkRef);
      if (last?.outcome === 'FAIL' && inspect(task, verifier).targetRevision === last.targetRevision)
        fail('TASK_VERIFIER_UNCHANGED_FAILURE');
      return true;
    },
    dispatch() {
      core.assertReadAccess();
      const observation = inspect(task, verifier);
      return { outcome: ACTION_OUTCOME_OF[observation.outcome], value: observation, summary: observation };
    },
  };
  // The person confirmed this criterion: reading it asks for no second yes.
  const executor = createControlledExecutor({
    actions,
    isAlive,
    signal: joined,
    authorize: () => true,
    operations: { [operation]: adapter },
  });
  const actionRef = `ACTION-CHECK-${randomUUID().toUpperCase()}`;
  const result = await executor.execute(actionRef, operation, input);
  core.assertLive();
  core.signalFor(signal);
  if (result.recorded && result.value)
    store.recordVerification(task.taskId, actionRef, result.value as Observation);
  return result;
}
