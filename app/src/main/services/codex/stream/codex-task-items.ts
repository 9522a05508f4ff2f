import { textOf } from '../../../../shared/values.ts';
import { hash } from '../../../core/task-values.ts';
import type { Frame } from '../server/codex-frames.ts';
import type { Caller } from '../turn/codex-registry.ts';
import { commandOutcome, outcomeOf } from './codex-item-outcomes.ts';

/** The task's journal hears of the turn's own commands and patches, and its loop guard of what the agent says. */
export function observeItem({ turn, thread }: Caller, item: Frame, isCompleted: boolean): void {
  const { task } = turn;
  if (!task) return;
  if (item.type === 'agentMessage' && isCompleted) task.noteText(textOf(item.text));
  const isCommand = item.type === 'commandExecution';
  if (!textOf(item.id) || !(isCommand || item.type === 'fileChange')) return;
  const {
    command = null,
    cwd = null,
    changes = null,
    status = null,
    exitCode = null,
    aggregatedOutput = null,
  } = item;
  try {
    const actionRef = `native:${hash([thread.threadId, thread.turnId, item.id])}`;
    // An end alone opens no session, and never ties itself to the task of now.
    if (isCompleted) {
      const result = { status, exitCode, outputHash: hash(aggregatedOutput), changesHash: hash(changes) };
      task.recorder()?.finish(actionRef, isCommand ? commandOutcome(item) : outcomeOf(item), result);
    } else if (status === 'inProgress')
      task
        .openRecorder()
        ?.begin(actionRef, isCommand ? 'COMMAND' : 'FILE_CHANGE', isCommand ? { command, cwd } : { changes });
  } catch {
    task.recorder()?.markIncomplete();
  }
}
