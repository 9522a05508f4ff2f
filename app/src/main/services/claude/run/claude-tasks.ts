// A run's side of its task tools.
import { textOf } from '../../../../shared/values.ts';
import type { TaskMcpHost } from '../../tasks/tools/task-mcp-host.ts';
import { blocksOf, type Frame } from '../claude-types.ts';
import { clearIdle, noteLife } from './claude-idle.ts';
import { send } from './claude-run-io.ts';
import { type ClaudeRun, isCurrent, isOver } from './claude-run-state.ts';

const tellIn = (run: ClaudeRun) => (event: Parameters<typeof send>[1]) => {
  send(run, event);
  return true;
};

export function bindTasks(run: ClaudeRun, host: TaskMcpHost): void {
  const { opts } = run.payload;
  const resumed = run.usedResume ? opts.sessionId : undefined;
  // The try before this one may have gone on with a conversation that was lost.
  if (!resumed) run.readMap.forget();
  run.task = host;
  host.setLifecycle({
    isAlive: () => !isOver(run) && isCurrent(run),
    suspendIdle() {
      run.permHold += 1;
      clearIdle(run);
    },
    resumeIdle() {
      run.permHold -= 1;
      noteLife(run);
    },
    tell: tellIn(run),
    readMap: run.readMap,
    conversation: () => run.sessionId || resumed || '',
    turnSteps: run.steps,
  });
}

/** The task's journal hears of the calls of the program's own tools, and its loop guard of what the agent says. */
export function observeTask(run: ClaudeRun, frame: Frame): void {
  const { task } = run;
  if (!task || isOver(run) || frame.session_id !== run.sessionId) return;
  if (frame.type !== 'assistant' && frame.type !== 'user') return;
  if (frame.type === 'assistant')
    for (const block of blocksOf(frame)) if (block.type === 'text') task.noteText(textOf(block.text));
  task.observe(frame, run.steps.wasRefused);
}

/** The line beside a final answer. */
export function reportTaskStatus(run: ClaudeRun): void {
  run.task?.reportStatus(run.task.captureStatus(), run.id, tellIn(run), () => isCurrent(run));
}
