// The task tools of one turn. A new thread gets them as function tools, which it keeps. Its sub-agents and a resumed
// thread reach them over an endpoint of the turn, so both roads are answered in every turn.
import type { PageHandle } from '../../../core/shell-types.ts';
import { hash } from '../../../core/task-values.ts';
import { stepsOf } from '../../evidence/turn/turn-steps.ts';
import { readMapOf } from '../../evidence/turn/watched-turn.ts';
import { serveTaskTools, type TaskEndpoint } from '../../tasks/tools/task-endpoint.ts';
import { lastingSpecs } from '../../tasks/tools/tool-catalog.ts';
import type { CodexCore } from '../codex-core.ts';
import type { CodexAskRequest } from './codex-ask-types.ts';
import { holdTurnIdle, releaseTurnIdle } from './codex-idle.ts';
import { PICTURE_TOOL, showOverMcp } from './codex-picture-tool.ts';
import type { policyNow } from './codex-policy.ts';
import { type CodexTurn, send } from './codex-turn.ts';

export type StartingTasks = NonNullable<ReturnType<typeof bindTasks>>;

/** By the chat: each turn replaces the last endpoint, and the agent knows the tools under one name. */
const serverNameFor = (chatId: string): string => `varnolt_task_${hash(chatId).slice(0, 16)}`;

/** Made before the thread is opened, since the server lists the tools then. */
export function bindTasks(
  core: CodexCore,
  { id, agent, opts }: CodexAskRequest,
  wc: PageHandle,
  policy: ReturnType<typeof policyNow>,
  projectRef: string | undefined,
) {
  const { userSource, instanceId = '' } = opts;
  if (!userSource || !projectRef) return undefined;
  const mayEdit = agent === 'codex' && policy.sandbox !== 'read-only';
  const tools = core.ports.createTurnTools({
    ...{ engineId: agent, permissionAgent: 'codex', projectRef, userSource, wc, instanceId },
    fileRead: true,
    fileTools: mayEdit,
    commandTools: mayEdit,
    commandNetwork: policy.level === 'full',
    nativeShell: true,
  });
  let endpoint: TaskEndpoint | undefined;
  const taskServer = serverNameFor(userSource.conversationRef);
  let isTaken = false;
  let running: CodexTurn | undefined;
  tools.setLifecycle({ isAlive: () => !core.pendingStops.has(id), suspendIdle() {}, resumeIdle() {} });

  function close(): void {
    endpoint?.close();
    tools.close();
  }

  return {
    threadTools() {
      const lasting = agent === 'codex' ? lastingSpecs(tools.capabilities()) : tools.specs();
      return lasting.map((spec) => ({ type: 'function', ...spec }));
    },

    /** The setting that names the turn's endpoint to a thread. */
    async endpointSetting() {
      // For a thread that began without it, and for sub-agents.
      endpoint ??= serveTaskTools(tools, { ...PICTURE_TOOL, show: (input) => showOverMcp(running, input) });
      return { [`mcp_servers.${taskServer}`]: (await endpoint.ready).codexServer };
    },

    handTo(turn: CodexTurn): void {
      isTaken = true;
      running = turn;
      tools.setLifecycle({
        isAlive: () => !turn.finished,
        suspendIdle: () => holdTurnIdle(turn),
        resumeIdle: () => releaseTurnIdle(core, turn),
        tell: (event) => send(turn, event),
        readMap: readMapOf(turn),
        conversation: () => turn.threadId,
        turnSteps: stepsOf(turn),
      });
      const stop = () => {
        endpoint?.close();
        tools.stop();
      };
      turn.task = { ...tools, stop, close };
      turn.taskServer = taskServer;
    },

    closeUnlessTaken(): void {
      if (!isTaken) close();
    },
  };
}

/** The line beside a final answer. */
export function reportFinalStatus(turn: CodexTurn): void {
  const { task, ourId } = turn;
  task?.reportStatus(
    task.captureStatus(),
    ourId,
    (event) => send(turn, event),
    () => !turn.finished,
  );
}
