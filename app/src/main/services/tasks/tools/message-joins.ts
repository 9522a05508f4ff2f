// The person's further messages join the task once the agent has them. What a full disk refuses then is made up for later.
import { attempt } from '../../../core/attempt.ts';
import { taskCodeOf } from '../contract/task-contract.ts';
import type { TaskToolResult } from './task-tools.ts';
import { refusal } from './tool-advice.ts';

export function messageJoins(reconcile: () => void) {
  /** The code of what has kept them from the task. */
  let failure: string | undefined;

  function join(): void {
    failure = undefined;
    attempt('[tasks] second messages not reconciled', () => {
      try {
        reconcile();
      } catch (error) {
        failure = taskCodeOf(error);
        throw error;
      }
    });
  }

  return {
    join,
    async before(call: () => Promise<TaskToolResult>): Promise<TaskToolResult> {
      if (failure) join();
      const answer = await call();
      return failure && answer.code === 'TASK_SOURCE_RECEIPTS_PENDING' ? refusal(failure) : answer;
    },
  };
}
