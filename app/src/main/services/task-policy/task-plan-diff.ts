// What changed between the plan that the person confirmed last and one proposed after it.
import type { PlanOperation, Requirement, TaskPlan } from '../tasks/contract/task-plan-types.ts';

interface RequirementChanges {
  readonly changed: readonly { readonly before: Requirement; readonly after: Requirement }[];
  readonly removed: readonly Requirement[];
}

export interface ScopeExpansion {
  readonly operations: readonly PlanOperation[];
  readonly targets: readonly string[];
}

export type ConfirmedPlan = TaskPlan | null | undefined;

/** Only the text and the criterion count, letter for letter: they are what the person read. */
export function requirementChanges(confirmed: ConfirmedPlan, proposed: TaskPlan): RequirementChanges {
  const known = confirmed?.requirements ?? [];
  const byId = new Map(proposed.requirements.map((requirement) => [requirement.id, requirement]));
  const changed = known.flatMap((before) => {
    const after = byId.get(before.id);
    return after && (after.text !== before.text || after.acceptance !== before.acceptance)
      ? [{ before, after }]
      : [];
  });
  const removed = known.filter(({ id }) => !byId.has(id));
  return Object.freeze({ changed: Object.freeze(changed), removed: Object.freeze(removed) });
}

/** The first plan is the assignment itself and widens nothing. `covered`: a name lies inside the confirmed bounds. */
export function scopeExpansion(
  confirmed: ConfirmedPlan,
  proposed: TaskPlan,
  covered: (name: string) => boolean,
): ScopeExpansion {
  const known = confirmed?.scope ?? proposed.scope;
  const { operations, targets } = proposed.scope;
  return Object.freeze({
    operations: Object.freeze(operations.filter((operation) => !known.operations.includes(operation))),
    targets: Object.freeze(targets.filter((name) => !known.targets.includes(name) && covered(name) !== true)),
  });
}
