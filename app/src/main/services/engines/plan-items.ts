import type { PlanItem } from '../../../shared/turn-events.ts';

const STATUS: Readonly<Record<string, PlanItem['status']>> = {
  completed: 'done',
  in_progress: 'doing',
  inProgress: 'doing',
};

/** Tasks or plan steps of an agent as the window's plan items. */
export function planItems<T extends { readonly status?: unknown }>(
  list: Iterable<T>,
  textOf: (entry: T) => string,
): PlanItem[] {
  return [...list].map((entry) => ({ text: textOf(entry), status: STATUS[String(entry.status)] ?? 'todo' }));
}
