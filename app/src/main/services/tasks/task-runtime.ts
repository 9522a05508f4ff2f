// The task memory of the workspace, and the ways in which a turn of any engine is bound to it.

import { isWholePath } from '../../../shared/done-work.ts';
import { createTaskAggregateStore, type TaskStoreOptions } from './memory/task-aggregate-store.ts';
import { type ChatReaders, servedMessage } from './session/go-on.ts';
import type { TaskTurnBinding } from './session/session-types.ts';
import { openTaskTurn } from './session/task-session.ts';
import { createTaskMcpHost } from './tools/task-mcp-host.ts';
import type { SpecialistLibrary } from './tools/task-tools.ts';
import { createTurnTools, type TurnBinding, type TurnToolsDeps } from './tools/turn-tools.ts';

export type TaskRuntime = ReturnType<typeof createTaskRuntime>;

interface TaskRuntimeOptions extends TaskStoreOptions, ChatReaders, Pick<TurnToolsDeps, 'attachedFiles'> {
  readonly specialists?: SpecialistLibrary;
}

/** Nothing is read before the first turn. */
export function createTaskRuntime(options: TaskRuntimeOptions) {
  const store = createTaskAggregateStore(options);
  const { specialists, attachedFiles } = options;
  function openTurn(binding: TaskTurnBinding) {
    const served = servedMessage(store, binding, options);
    const { doneBefore = [] } = served;
    // "`week.py` writes “Collect” now" is true also where a crash lies between the change and the answer.
    if (doneBefore.length > 0) binding.notePublished?.(doneBefore.filter(isWholePath));
    return openTaskTurn(store, { ...binding, ...served });
  }
  const deps = { openSession: openTurn, readMemory: store.loadInPieces, specialists, attachedFiles };
  return {
    /** For an engine that hands the calls over itself. */
    createTurnTools: (binding: TurnBinding) => createTurnTools(binding, deps),
    /** For a program that calls over MCP. */
    createHost: (binding: TurnBinding) => createTaskMcpHost(binding, deps),
  };
}
