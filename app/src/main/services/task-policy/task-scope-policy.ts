// The guard of value where the task memory refuses in its name: a declined plan, a wider one, the ceiling.
import { isAbsolute } from 'node:path';
import { ceilingSpent, fixedWalls } from '../../../control-adapters/checks/g12-step.ts';
import { SUMMARY_READS } from '../../../control-core/reports/attempt-report.ts';
import { routeForProviderPhase } from '../../../control-core/routes/route-catalog.ts';
import { listOf, recordOf } from '../../../shared/values.ts';
import { fail, hash } from '../../core/task-values.ts';
import { reasonSentence } from '../control/control-door-word.ts';
import type { TaskAggregate, TaskPlan } from '../tasks/contract/task-contract.ts';
import { realPlanPath } from './file-register.ts';
import { type GuardRefusal, guardIsOn, guardRefusal, NAMED_LIMIT } from './guard-refusal.ts';
import { scopeReader } from './plan-scope.ts';
import { readIntent, rememberHold, type StepFields } from './task-intent.ts';
import { type ConfirmedPlan, type ScopeExpansion, scopeExpansion } from './task-plan-diff.ts';

type CeilingState = 'UNLIMITED' | 'AVAILABLE' | 'SUMMARY_READS' | 'EXHAUSTED';

export const REASON = Object.freeze({
  CEILING_EXCEEDED: 'REASON-G12-APPROVED-CEILING-EXCEEDED',
  REJECTED_OPTION: 'REASON-G12-REJECTED-OPTION-SELECTED',
  SCOPE_EXPANSION: 'REASON-G12-SCOPE-EXPANSION-DECISION-REQUIRED',
});

const GUARD = 'G12_VALUE_SCOPE';
const CEILING_SPENT = 'TASK_ACTION_BUDGET_EXHAUSTED';
const REFUSALS = new Map<unknown, string>([
  ['TASK_PROPOSAL_REJECTED_OPTION', REASON.REJECTED_OPTION],
  ['TASK_PROPOSAL_EXPANSION_UNPRICED', REASON.SCOPE_EXPANSION],
  [CEILING_SPENT, REASON.CEILING_EXCEEDED],
]);
// Whether an exclusion that can't be placed applies is the task guard's question, not an expansion.
const COVERED = ['IN_SCOPE', 'EXCLUSION_UNREADABLE'];

/** Null for a code that is not this guard's. The added names go into the word only. */
export function scopeRefusal(code: unknown, fields?: unknown): GuardRefusal | null {
  const reason = REFUSALS.get(code);
  if (!reason) return null;
  const added = listOf(recordOf(fields).added).map((name) => `\`${name}\``);
  return guardRefusal(GUARD, reason, reasonSentence(reason, null, { added: added.join(', ') || '?' }));
}

/** A plan that differs in anything is a new option and goes to the person. */
export function assertNotRejectedOption(
  task: Pick<TaskAggregate, 'phase' | 'proposal'> | null | undefined,
  plan: TaskPlan,
): void {
  if (
    task?.phase === 'DECLINED' &&
    task.proposal &&
    guardIsOn(GUARD) &&
    hash(task.proposal.plan) === hash(plan)
  )
    fail('TASK_PROPOSAL_REJECTED_OPTION');
}

/** What the plan adds to the one confirmed last: operations, then targets. */
export function expansionOf(
  confirmedPlan: ConfirmedPlan,
  plan: TaskPlan,
  root: string | null | undefined,
): ScopeExpansion {
  const base = root ?? '';
  const stateOf = scopeReader({ ...confirmedPlan?.scope, root: base });
  const covered = (name: string) =>
    (isAbsolute(base) || isAbsolute(name)) && COVERED.includes(stateOf(realPlanPath(base, name)));
  return scopeExpansion(confirmedPlan, plan, covered);
}

export function assertExpansionPriced(
  confirmedPlan: ConfirmedPlan,
  plan: TaskPlan,
  root: string | null | undefined,
): void {
  const { operations, targets } = expansionOf(confirmedPlan, plan, root);
  const added = [...operations, ...targets].slice(0, NAMED_LIMIT);
  if (added.length === 0 || plan.expansion || !guardIsOn(GUARD)) return;
  fail('TASK_PROPOSAL_EXPANSION_UNPRICED', {
    at: 'plan.expansion',
    added,
    rule: `This plan adds to the plan the user confirmed: ${added.join(', ')}. Write plan.expansion { what, why, cost } — what you add, why it is needed and what it costs (time, calls, money); the user decides on the card.`,
  });
}

/** A ceiling of N admits N calls of any kind, then a few reads for the summary, then nothing. */
export function ceilingState(limit: number | null | undefined, used: number): CeilingState {
  if (typeof limit !== 'number' || !Number.isSafeInteger(limit)) return 'UNLIMITED';
  if (used < limit) return 'AVAILABLE';
  return used < limit + SUMMARY_READS ? 'SUMMARY_READS' : 'EXHAUSTED';
}

export function assertCeilingOpen(state: unknown, read: unknown): void {
  if (ceilingSpent(state, read !== true) && guardIsOn(GUARD)) fail(CEILING_SPENT);
}

export function assertWithinCeiling(limit: number | null | undefined, used: number, read: unknown): void {
  assertCeilingOpen(ceilingState(limit, used), read);
}

/** The word for a change by an agent's own tool past the ceiling; null when it may go on. */
export function holdChangePastCeiling(
  fields: StepFields,
  phase: 'EDIT_PROPOSAL' | 'CREATE_PROPOSAL',
): string | null {
  const spent = ceilingSpent(readIntent(fields.readTaskIntent)?.budgetState, true) && guardIsOn(GUARD);
  const refusal = spent ? scopeRefusal(CEILING_SPENT) : null;
  if (!refusal) return null;
  const { word, ...named } = refusal;
  rememberHold(fields, {
    phase,
    routeBindingId: routeOf(fields.providerId, phase),
    refusalCode: CEILING_SPENT,
    ...named,
  });
  return word;
}

function routeOf(providerId: string | undefined, phase: 'EDIT_PROPOSAL' | 'CREATE_PROPOSAL'): string | null {
  try {
    return routeForProviderPhase(providerId ?? '', phase).routeBindingId;
  } catch {
    return null;
  }
}

/** No card of a step opens these walls, so the person is not asked in vain. */
export const holdsBeforeCard = (
  run: Parameters<typeof fixedWalls>[0] | null | undefined,
  changes: boolean,
): boolean => fixedWalls(run ?? {}, changes).length > 0 && guardIsOn(GUARD);
