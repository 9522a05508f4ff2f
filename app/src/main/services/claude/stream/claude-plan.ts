import type { PlanItem } from '../../../../shared/turn-events.ts';
import { recordOf } from '../../../../shared/values.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { planItems } from '../../engines/plan-items.ts';
import type { Frame } from '../claude-types.ts';
import { send } from '../run/claude-run-io.ts';
import type { ClaudeRun } from '../run/claude-run-state.ts';
import { keptTasks, notePlanStart } from './kept-tasks.ts';
import { createdTaskId, createTaskPlan } from './plan-items.ts';

/** The agent's list goes to the window's plan board, whole, each time it changes. */
export function notePlanCall(run: ClaudeRun, { id, name, input }: Frame): void {
  const { todos, subject, ...change } = recordOf(input);
  if (name === 'TodoWrite' && Array.isArray(todos))
    show(
      run,
      planItems(todos.map(recordOf), ({ content }) => String(content ?? '')),
    );
  // The task gets its number with the result.
  if (name === 'TaskCreate' && typeof subject === 'string') run.newTasks.set(String(id), subject);
  if (name === 'TaskUpdate') show(run, taskPlan(run).plan.update({ ...change, subject }));
}

export function notePlanResult(run: ClaudeRun, block: Frame, structured: unknown): void {
  const toolId = String(block.tool_use_id);
  const subject = run.newTasks.get(toolId);
  if (!run.newTasks.delete(toolId) || !subject || block.is_error) return;
  const taskId = createdTaskId(structured, block.content);
  if (!taskId) return;
  const { listId, plan } = taskPlan(run, Number(taskId));
  const items = plan.add(taskId, subject);
  if (items.length === 1) notePlanStart(listId, taskId);
  show(run, items);
}

function show(run: ClaudeRun, items: readonly PlanItem[] | undefined): void {
  if (items)
    send(run, { type: 'todo', items: items.map((item) => ({ ...item, text: redactSecrets(item.text) })) });
}

/** The list belongs to the chat, whatever session it goes on in: another chat has a plan of its own. */
function taskPlan({ win, payload, sessionId }: ClaudeRun, newId?: number) {
  const listId = payload.opts.chatId || sessionId;
  if (win.taskPlan?.listId !== listId)
    win.taskPlan = { listId, plan: createTaskPlan(keptTasks(listId, newId)) };
  return win.taskPlan;
}
