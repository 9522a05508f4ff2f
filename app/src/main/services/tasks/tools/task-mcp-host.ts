import { observeClaudeTaskActions } from '../../evidence/turn/claude-task-actions.ts';
import { serveTaskTools } from './task-endpoint.ts';
import { createTurnTools, type TurnBinding, type TurnToolsDeps } from './turn-tools.ts';

export type TaskMcpHost = ReturnType<typeof createTaskMcpHost>;

/** A turn's tools together with their endpoint, which starts in the background. */
export function createTaskMcpHost(binding: TurnBinding, deps: TurnToolsDeps) {
  const tools = createTurnTools(binding, deps);
  const endpoint = serveTaskTools(tools);
  let isClosed = false;
  return Object.freeze({
    ...tools,
    ready: endpoint.ready,
    isOwnTool: (name: string) => endpoint.toolNames.includes(name),

    /** Records the calls of the Claude program's own tools from its stream. */
    observe(event: Readonly<Record<string, unknown>>, heldAtDoor: (toolUseId: string) => boolean): void {
      if (!isClosed)
        observeClaudeTaskActions(tools.recorder(), event, endpoint.toolNames, tools.openRecorder, heldAtDoor);
    },
    stop(): void {
      endpoint.stop();
      tools.stop();
    },
    close(): void {
      isClosed = true;
      endpoint.close();
      tools.close();
    },
  });
}
