import type { PlanItem } from '../../../../shared/turn-events.ts';
import { planItems } from '../../engines/plan-items.ts';

export interface Task {
  text: string;
  status: string;
}

/** The list that an agent keeps one task a call; it lives as long as the chat. `tasks` is what it held before. */
export function createTaskPlan(tasks = new Map<string, Task>()) {
  const items = () => planItems(tasks.values(), ({ text }) => text);

  return {
    add(id: string, subject: string): PlanItem[] {
      if (!id || !subject) return items();
      // A task after a finished plan starts a new plan: old check marks are not carried.
      if ([...tasks.values()].every(({ status }) => status === 'completed')) tasks.clear();
      tasks.set(id, { text: subject, status: 'pending' });
      return items();
    },

    update(input: { taskId?: unknown; status?: unknown; subject?: unknown }): PlanItem[] | undefined {
      const id = String(input.taskId);
      const task = tasks.get(id);
      if (!task) return undefined;
      if (input.status === 'deleted') tasks.delete(id);
      if (typeof input.status === 'string') task.status = input.status;
      if (typeof input.subject === 'string' && input.subject) task.text = input.subject;
      return items();
    },
  };
}

export type TaskPlan = ReturnType<typeof createTaskPlan>;

/** The id of a task just created: from the structured result, else the number after "#" in its text. */
export function createdTaskId(toolUseResult: unknown, content: unknown): string {
  const { task } = (toolUseResult ?? {}) as { task?: { id?: unknown } };
  if (task?.id !== undefined && task.id !== null) return String(task.id);
  const texts = Array.isArray(content) ? content.map((block) => block?.text ?? '').join(' ') : content;
  return /#(\d+)/.exec(typeof texts === 'string' ? texts : '')?.[1] ?? '';
}

/** Asks the agent to keep its plan visible; part of every turn's text. */
export const turnHint = (): string =>
  'For work of three or more steps, keep a task list with your task tools and mark each step as you finish it: the person follows it on the plan board. Skip it for short answers.';
