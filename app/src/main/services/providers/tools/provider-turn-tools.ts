// Binds a provider's turn to the task memory and the doors, as the turns of the two agent programs are bound.
import { randomUUID } from 'node:crypto';
import { parseRecord, textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { inputOnDisk } from '../../../core/disk-names.ts';
import { isWithin, resolveSafe } from '../../../core/safe/index.ts';
import { shownIn } from '../../../core/shown-temp.ts';
import { chatFiles } from '../../engines/chat-files.ts';
import { skillsDir } from '../../engines/customizations.ts';
import { taskReaders } from '../../engines/turn-task.ts';
import { createReadMap } from '../../evidence/reads/agent-read-map.ts';
import { reachOf, stepKeys } from '../../evidence/turn/attempt-targets.ts';
import { createTurnSteps } from '../../evidence/turn/turn-steps.ts';
import { isAllowedPath, isInUploads } from '../../files/index.ts';
import { hearPerson } from '../../permissions/permissions.ts';
import { isTaskTool } from '../../tasks/tools/tool-catalog.ts';
import type { TurnTools } from '../../tasks/tools/turn-tools.ts';
import { estimateUsedTokens } from '../chat-messages.ts';
import type { ProviderPorts } from '../provider-ports.ts';
import type { ProviderTurn, Send } from '../turn/provider-turn.ts';
import { observeRead } from './observed-read.ts';
import { createToolRunner, TOOL_CALLS_PER_TURN } from './provider-tools.ts';
import { READ_TOOL_SPECS } from './read-tools.ts';
import { callTaskTool, commandText, held, taskToolName } from './task-tool-call.ts';
import type { FunctionTool, ToolInput, ToolResult } from './tool-types.ts';

/** Nothing for a turn without a stored message of the person, or without a project: it can change nothing. */
function bindTask(
  { createTurnTools }: ProviderPorts,
  turn: ProviderTurn,
  reachesModel: (result: object) => boolean,
): TurnTools | undefined {
  const { agent, providerId, userSource, instanceId, page } = turn;
  const projectRef = turn.project.folder;
  if (!userSource || !projectRef) return undefined;
  const mayWrite = turn.mode === 'write';
  return createTurnTools({
    ...{ projectRef, userSource, instanceId, wc: page },
    // The permission mode is kept under the agent's id, the doors' routes under the provider's.
    engineId: agent,
    routeProviderId: providerId,
    permissionAgent: 'codex',
    fileRead: true,
    fileTools: mayWrite,
    commandTools: mayWrite,
    commandNetwork: turn.isFullAccess,
    callLimit: TOOL_CALLS_PER_TURN,
    reachesModel,
  });
}

/**
 * The enabled folders, the files attached in this chat, the agent's own skills, whose instructions name their files, and
 * the copies of what the chat's commands left in /tmp.
 */
const beltOf = (agent: string, chatId: string) => (path: string) => {
  const open = isInUploads(path) ? chatFiles(agent, chatId) : [skillsDir(agent), shownIn(chatId)];
  return isAllowedPath(path) || open.some((place) => isWithin(resolveSafe(path), resolveSafe(place)));
};

/** The turn's runner and its task tools. They share one read map, so the change door knows what was read. */
export function makeReadRunner(ports: ProviderPorts, turn: ProviderTurn, ceiling: number) {
  const { providerId, signal, idle, readAnywhere } = turn;
  hearPerson(turn.instanceId);
  const readMap = createReadMap();
  const belt = beltOf(turn.agent, turn.userSource?.conversationRef ?? '');
  const steps = createTurnSteps({ belt, readAnywhere, readMap, reachOf });
  /** For the answer of the running call: the model makes one after the other. */
  let room = 0;
  const tools = bindTask(ports, turn, (result) => commandText(result).length <= room);
  const actionPrefix = `provider:${randomUUID()}:`;
  let actionSequence = 0;

  const stepFields = (name: string, input: ToolInput, kind = '') => ({
    ...{ providerId, steps, readMap, readAnywhere, inBoundary: belt, callName: name },
    requestId: `${actionPrefix}${kind}${actionSequence++}`,
    userText: turn.userSource?.text,
    ...taskReaders(tools, 'TOOL', { name, input }),
  });

  const taskTools = {
    specs: (): FunctionTool[] =>
      (tools?.specs() ?? []).map(({ name, description, inputSchema }) => ({
        type: 'function',
        function: { name, description, parameters: inputSchema },
      })),
    handles: (name: string): boolean => isTaskTool(taskToolName(name)),
    async run(name: string, input: ToolInput, maxChars: number): Promise<ToolResult> {
      room = maxChars;
      return tools
        ? callTaskTool(tools, signal, taskToolName(name), input, maxChars)
        : held('TASK_SOURCE_UNAVAILABLE');
    },
    outsideStep: (name: string, input: ToolInput) => stepFields(name, input, 'outside:'),
    beginOutside(requestId: string, name: string, input: ToolInput) {
      const recorder = tools?.openRecorder();
      recorder?.begin(requestId, 'TOOL', { name, input });
      return (ok: boolean): void => {
        steps.note(name, JSON.stringify(input), ok);
        try {
          recorder?.finish(requestId, ok ? 'SUCCEEDED' : 'FAILED', { ok });
        } catch {
          recorder?.markIncomplete();
        }
      };
    },
    ensureMessageTask: async (): Promise<void> => tools?.ensureMessageTask(),
    // Both open the session, so that an answer without any call still faces the confirmed task.
    completionState: () => tools?.completionState(),
    taskChangeCount: () => tools?.taskChangeCount(),
    undoneChanges: () => tools?.undoneChanges(),
    isChangeSettled: () => tools?.isChangeSettled() === true,
    reportStatus(requestId: string, send: Send, answer: string): void {
      tools?.noteText(answer);
      orElse(() => tools?.reportStatus(tools.captureStatus(), requestId, send, () => !signal.aborted), null);
    },
    stop: (): void => tools?.stop(),
    close(): void {
      signal.removeEventListener('abort', taskTools.stop);
      tools?.close();
    },
  };
  signal.addEventListener('abort', taskTools.stop);

  const runner = createToolRunner(
    { readMap, isAllowedPath: belt, readAnywhere, taskTools },
    { contextWindow: turn.capabilities.contextWindow, ceiling },
  );
  runner.setContextUsage({ used: estimateUsedTokens(turn.messages) });
  tools?.setLifecycle({
    isAlive: () => !signal.aborted,
    suspendIdle: idle.suspend,
    resumeIdle: idle.resume,
    tell: turn.send,
    readMap,
    // The answer is judged by the runner's trace, so it must hear what the step door hears.
    turnSteps: {
      ...steps,
      noteFact() {
        steps.noteFact();
        runner.noteFact();
      },
      notePublished(paths) {
        steps.notePublished(paths);
        runner.notePublished(paths);
      },
    },
  });

  const observed = {
    ...runner,
    work: steps.work,
    noteText(text: string): void {
      for (const listener of [runner, steps, tools]) listener?.noteText(text);
    },
    async run(name: string, given: string, toolId: string): Promise<ToolResult> {
      const input = parseRecord(given) ?? {};
      const shown = name === 'read_file' && tools?.showTemporary(textOf(input.path).trim(), belt);
      const onDisk = shown ? { ...input, path: shown } : inputOnDisk(input);
      const argsJson = onDisk === input ? given : JSON.stringify(onDisk);
      const execute = () => runner.run(name, argsJson, toolId);
      if (READ_TOOL_SPECS.some((spec) => spec.function.name === name))
        return observeRead({ tools, readMap, stepFields }, name, argsJson, execute);
      const result = await execute();
      // A change counts as progress for a read that failed before it.
      if (taskTools.handles(name) && result.ok)
        steps.note(name, argsJson, true, null, null, stepKeys(name, parseRecord(argsJson)));
      return result;
    },
  };
  return { runner: observed, taskTools };
}
