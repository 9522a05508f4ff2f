// The server's requests that belong to the task: calls of its function tools, and its own questions to the person.
import { hash } from '../../../core/task-values.ts';
import { normalizeQuestions, type ProtocolQuestion } from '../../permissions/agent-questions.ts';
import type { TaskToolResult } from '../../tasks/tools/task-tools.ts';
import { refusal } from '../../tasks/tools/tool-advice.ts';
import { isTaskTool } from '../../tasks/tools/tool-catalog.ts';
import type { TurnTools } from '../../tasks/tools/turn-tools.ts';
import type { CodexCore } from '../codex-core.ts';
import type { ServerRequest } from '../server/codex-server.ts';
import type { CodexTurn } from '../turn/codex-turn.ts';

const CALL_ID_MAX = 256;
const OPTION_TEXT_MAX = 200;
const ASKED =
  'The user sees this question on a card and has not answered yet. Go on with work that does not depend on it. Read the answer with varnolt_task_read, or by repeating this call of varnolt_task_question:';

export const toolReply = (result: TaskToolResult) => ({
  contentItems: [{ type: 'inputText', text: JSON.stringify(result) }],
  success: result.ok === true,
});

export function handleCall(
  { wire }: CodexCore,
  { id, params }: ServerRequest,
  turn: CodexTurn | undefined,
): void {
  const { callId, tool, namespace } = params;
  const isNamed = typeof callId === 'string' && callId !== '' && callId.length <= CALL_ID_MAX;
  if (
    !turn?.task?.isAlive() ||
    params.turnId !== turn.turnId ||
    !isNamed ||
    namespace != null ||
    !isTaskTool(tool)
  ) {
    wire.rpcReply(id, toolReply(refusal('TASK_TOOL_UNBOUND')));
    return;
  }
  // A server that was started anew counts its requests anew: no late answer may reach it.
  const { taskCalls } = turn;
  const ended = new AbortController();
  taskCalls.set(callId, ended);
  void turn.task.call(`call ${callId}`, tool, params.arguments, ended.signal).then((result) => {
    taskCalls.delete(callId);
    if (!turn.finished && !ended.signal.aborted) wire.rpcReply(id, toolReply(result));
  });
}

/** The server is answered at once, like any question of the task: the agent works on while the card is open. */
export function askQuestions({ wire }: CodexCore, { id, params }: ServerRequest, tasks: TurnTools): void {
  const answers = normalizeQuestions(params.questions).map((question) => {
    const asked = taskQuestion(`${params.itemId ?? id}`, question);
    tasks.askQuestion(asked);
    return [question.id, { answers: [`${ASKED} ${JSON.stringify(asked)}`] }];
  });
  wire.rpcReply(id, { answers: Object.fromEntries(answers) });
}

function taskQuestion(requestRef: string, { id, question, isSecret, options }: ProtocolQuestion) {
  const recommended = options.find(({ label }) => /recommended|рекоменду/i.test(label));
  return {
    id: hash([requestRef, id]),
    question,
    isSecret,
    recommendation: recommended?.description || null,
    options: options.slice(0, 3).map(({ label, description }) => ({
      label: label.slice(0, OPTION_TEXT_MAX),
      description: description || label.slice(0, OPTION_TEXT_MAX),
    })),
  };
}
