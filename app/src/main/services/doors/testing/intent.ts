/*
 * Builds the task state that tests start from, a plain object whose fields can be reassigned:
 * ready, with a current approval, and with each listed operation allowed on the project's root.
 */
import { hash } from '../../../core/task-values.ts';
import type { TaskIntentState } from '../../tasks/contract/task-contract.ts';

/** A confirmed task that may do everything in the project; a test changes what it needs. */
export function currentIntent(root: string): {
  -readonly [Key in keyof TaskIntentState]: TaskIntentState[Key];
} {
  const operations = ['edit_file', 'create_file', 'create_directory', 'move_file', 'command'] as const;
  // `scope` and `cardScope` below are this one object, so a test that narrows just one must assign
  // a new object there.
  const scope = { root, operations: [...operations], targets: [root], exclusions: [] };
  return {
    ...{
      taskId: 'task',
      contractHash: hash('plan'),
      sourceRevision: null,
      pending: 0,
      unreviewedSourceIds: [],
    },
    ...{
      ready: true,
      phase: 'ACTIVE',
      approval: 'CURRENT',
      commandRoute: true,
      commandTool: true,
      commandNetwork: false,
      documentLaw: null,
    },
    scope,
    cardScope: scope,
    ...{
      admittedRuns: ['TEST', 'BUILD'],
      budgetState: 'UNLIMITED',
      runBudgetState: 'UNLIMITED',
      paidPolicy: 'FORBIDDEN',
    },
  };
}
