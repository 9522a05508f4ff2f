// The guard of requirements at the door of the task: what the person confirmed is not changed in silence.

import { fail } from '../../core/task-values.ts';
import { doorText } from '../control/words/sentences.ts';
import type { TaskPlan, TaskSource } from '../tasks/contract/task-contract.ts';
import { type GuardRefusal, guardIsOn, guardRefusal, NAMED_LIMIT } from './guard-refusal.ts';
import { unservedSources } from './task-mutation-facts.ts';
import { type ConfirmedPlan, requirementChanges } from './task-plan-diff.ts';

const GUARD = 'G02_REQUIREMENTS';
const FORM = { reason: 'REASON-G02-REQUIREMENT-MEANING-UNCLEAR', key: 'requirementForm' } as const;
const CHANGED = { reason: 'REASON-G02-REQUIREMENT-MISSING', key: 'requirementChanged' } as const;
const REFUSALS = new Map<unknown, typeof FORM | typeof CHANGED>([
  ['TASK_REQUIREMENT_SOURCE', FORM],
  ['TASK_REQUIREMENT_UNVERIFIABLE', FORM],
  ['TASK_REQUIREMENT_CHANGED_WITHOUT_NOTE', CHANGED],
]);

export function assertRequirementNotes(confirmedPlan: ConfirmedPlan, plan: TaskPlan): void {
  const noted = (plan.removedRequirements ?? []).map(({ id }) => id);
  const { changed, removed } = requirementChanges(confirmedPlan, plan);
  const removedIds = removed.map(({ id }) => id);
  // A fault of the plan's form, so it holds with the guard switched off too.
  if (noted.some((id) => !removedIds.includes(id))) {
    fail('TASK_REQUIREMENT_REMOVAL_INVALID', {
      at: 'plan.removedRequirements',
      rule: 'List only requirements of the plan the user confirmed that this plan no longer names.',
    });
  }
  const silent = [
    // The note of the confirmed version does not explain a new change.
    ...changed
      .filter(({ before, after }) => !after.note || after.note === before.note)
      .map(({ after }) => after.id),
    ...removedIds.filter((id) => !noted.includes(id)),
  ];
  if (silent.length === 0 || !guardIsOn(GUARD)) return;
  fail('TASK_REQUIREMENT_CHANGED_WITHOUT_NOTE', {
    at: 'plan.requirements',
    rule: `Changed or removed without a note: ${silent.slice(0, NAMED_LIMIT).join(', ')}. Keep the user's confirmed word as it is, or give each changed requirement a new note (why, and what you propose instead) and list each removed one in plan.removedRequirements with a note; then propose again.`,
  });
}

/** Else the person would agree to a plan under which the door of changes holds every step. */
export function assertMessagesServed(plan: TaskPlan, sources: readonly TaskSource[]): void {
  const unserved = unservedSources(plan, sources).map(({ sourceId }) => sourceId);
  if (unserved.length === 0 || !guardIsOn(GUARD)) return;
  fail('TASK_REQUIREMENT_SOURCE', {
    at: 'plan.requirements',
    rule: `Messages of the user that no requirement serves: ${unserved.slice(0, NAMED_LIMIT).join(', ')}. Name each in the sourceRefs of a requirement.`,
  });
}

/** Null for a code that is not this guard's. */
export function requirementRefusal(code: unknown): GuardRefusal | null {
  const refusal = REFUSALS.get(code);
  return refusal ? guardRefusal(GUARD, refusal.reason, doorText(refusal.key)) : null;
}
