import type { TaskPlan } from '../tasks/contract/task-plan-types.ts';

/** The confirmed plan's part of the brief of an area. */
export interface AreaPlan {
  readonly entries: readonly {
    readonly target: string;
    readonly owner: string;
    readonly related: readonly string[];
  }[];
  readonly exclusions: readonly { readonly name: string; readonly real: string | null }[];
}

/** `locate` gives the real path of a name in the plan; an entry that it can't place is left out. */
export function areaPlanOf(
  plan: Pick<TaskPlan, 'impact' | 'scope'>,
  locate: (name: string) => string | null,
): AreaPlan {
  return {
    entries: plan.impact.flatMap((entry) => {
      const target = locate(entry.target);
      return target === null ? [] : [{ target, owner: entry.owner, related: [...entry.relatedTargets] }];
    }),
    exclusions: plan.scope.exclusions.map((name) => ({ name, real: locate(name) })),
  };
}
