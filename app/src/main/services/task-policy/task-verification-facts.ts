// What the doors know of a run before it happens: its class, its cost, and the confirmed plan's word on both.
import { isWordList } from '../../../control-core/commands/command-input.ts';
import {
  type RunClass,
  type RunSignals,
  readArgvRunSignals,
  readStepRunSignals,
} from '../../../control-core/commands/verification-run-signals.ts';
import type { VerificationPlanSignals } from '../../../control-core/reports/verification-plan-report.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import type { TaskPlan } from '../tasks/contract/task-plan-types.ts';
import { type CostClass, paidClassOf } from './paid-call-facts.ts';
import { effectOf } from './run-kind.ts';
import { type IntentReader, readIntent, type StepFields } from './task-intent.ts';
import { ceilingState } from './task-scope-policy.ts';
import { taskStateFactsOf } from './task-state-facts.ts';

export { lineOnlyRuns, type RunKind, runKindOf } from './run-kind.ts';
export { type ShellPart, shellParts } from './shell-parts.ts';

/** The door adds the person's exact word when it seals the report. */
export type RunFacts = Omit<VerificationPlanSignals, 'exactPermission'>;

const NO_PLAN = {
  runAdmission: 'NOT_APPLICABLE',
  budgetState: 'NOT_APPLICABLE',
  runBudgetState: 'NOT_APPLICABLE',
  paidPolicy: 'NOT_APPLICABLE',
} as const;

/** The words of a confirmed plan, given the calls made and the runs started under it. */
export function planRunWords({ scope }: Pick<TaskPlan, 'scope'>, used: number, runsUsed: number) {
  const runs = ceilingState(scope.maxVerificationRuns, runsUsed);
  return Object.freeze({
    admittedRuns: Object.freeze([...(scope.verificationRuns ?? [])]),
    budgetState: ceilingState(scope.maxToolCalls, used),
    // The budget of runs keeps no reserve.
    runBudgetState: runs === 'SUMMARY_READS' ? ('EXHAUSTED' as const) : runs,
    paidPolicy: scope.paidAllowed === true ? ('ALLOWED' as const) : ('FORBIDDEN' as const),
  });
}

/** For a step of a terminal agent; null when the task can't be read. */
export function stepVerificationFacts(fields: StepFields): RunFacts | null {
  const text = textOf(fields.command);
  const effect = fields.readOnlyTool === true ? 'READ_ONLY' : effectOf(fields.effectCommand ?? text);
  const costClass = paidClassOf(text, effect === 'REACHES_OUTSIDE' || effect === 'UNKNOWN');
  return factsOf(readStepRunSignals(text), fields, costClass);
}

/** For the workspace's own command. Its cost is weighed before the card, where its network is open. */
export const commandVerificationFacts = (words: unknown, readTaskIntent: IntentReader): RunFacts | null =>
  factsOf(readArgvRunSignals(isWordList(words) ? words : []), { readTaskIntent }, 'NONE');

function factsOf(
  { runClass, verificationSigns }: RunSignals,
  fields: StepFields,
  costClass: CostClass,
): RunFacts | null {
  const planState = taskStateFactsOf({ readTaskIntent: fields.readTaskIntent })?.taskState;
  if (!planState) return null;
  const step = { runClass, verificationSigns, costClass, planState };
  if (planState !== 'CONFIRMED') return Object.freeze({ ...step, ...NO_PLAN });
  const { admittedRuns, budgetState, runBudgetState, paidPolicy } = readIntent(fields.readTaskIntent) ?? {};
  if (!admittedRuns || !budgetState || !runBudgetState || !paidPolicy) return null;
  const runAdmission = admittedRuns.some((admitted) => admitted === runClass) ? 'ADMITTED' : 'NOT_ADMITTED';
  return Object.freeze({ ...step, runAdmission, budgetState, runBudgetState, paidPolicy });
}

/** What an action of the task counts as in its budget of runs; null for one that is no run. */
export function runClassOfAction(kind: string, input: unknown): Exclude<RunClass, 'NONE'> | null {
  if (kind !== 'COMMAND') return null;
  const action = recordOf(input);
  const { executable, argv, command } =
    action.operation === 'command' || action.name === 'Bash' ? recordOf(action.input) : action;
  const { runClass } =
    typeof executable === 'string' && isWordList(argv)
      ? readArgvRunSignals([executable, ...argv])
      : readStepRunSignals(textOf(command));
  return runClass === 'NONE' ? null : runClass;
}
