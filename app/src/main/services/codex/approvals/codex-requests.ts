import { messageOf } from '../../../../shared/errors.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { warn } from '../../../core/log.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { refusal } from '../../tasks/tools/tool-advice.ts';
import type { CodexCore } from '../codex-core.ts';
import type { ServerRequest } from '../server/codex-server.ts';
import { PICTURE_TOOL, showPicture } from '../turn/codex-picture-tool.ts';
import { callerOf } from '../turn/codex-registry.ts';
import type { CallTurn } from '../turn/codex-turn.ts';
import { type Asker, askCommand, askFileChange, askMcpTool } from './codex-approvals.ts';
import { bindCommandApproval, bindFileChangeApproval } from './codex-item-facts.ts';
import { mcpToolApproval, noteMcpAnswer } from './codex-mcp-approvals.ts';
import { askQuestions, handleCall, toolReply } from './codex-task-requests.ts';

const ASK_IN_WORDS = 'The person was not asked this. Put the question into your answer instead.';
const NOT_ALLOWED = 'The workspace did not allow this.';

/** The server's words for yes and no, by the form it asked in. A yes covers the one request alone. */
const APPROVALS: Readonly<Record<string, { readonly ask: typeof askCommand; yes: object; no: object }>> = {
  'item/commandExecution/requestApproval': {
    ask: askCommand,
    yes: { decision: 'accept' },
    no: { decision: 'decline' },
  },
  'item/fileChange/requestApproval': {
    ask: askFileChange,
    yes: { decision: 'accept' },
    no: { decision: 'decline' },
  },
  execCommandApproval: {
    ask: askCommand,
    yes: { decision: 'approved' },
    no: { decision: { denied: { rejection: NOT_ALLOWED } } },
  },
  applyPatchApproval: {
    ask: askFileChange,
    yes: { decision: 'approved' },
    no: { decision: { denied: { rejection: NOT_ALLOWED } } },
  },
};

/** Every request of the server gets one answer: without it the turn would hang there. */
export function handleServerRequest(core: CodexCore, request: ServerRequest): void {
  try {
    answer(core, request);
  } catch (error) {
    warn('[codex] запрос сервера не проверен:', redactSecrets(messageOf(error)));
    decline(core, request);
  }
}

/** The method alone says what is asked for; what else a request carries never makes it a command. */
function answer(core: CodexCore, request: ServerRequest): void {
  const { id, method, params } = request;
  const { wire } = core;
  const caller = callerOf(core, params);
  const approval = Object.hasOwn(APPROVALS, method) ? APPROVALS[method] : undefined;
  if (approval) {
    const bind = approval.ask === askCommand ? bindCommandApproval : bindFileChangeApproval;
    const bound = caller && bind(caller.thread, params);
    const reply = (allowed: boolean) => wire.rpcReply(id, allowed ? approval.yes : approval.no);
    if (bound) approval.ask(core, method, bound, caller.turn, waiting(core, id, caller.thread, reply));
    else decline(core, request);
    return;
  }
  const { turn, thread } = caller ?? {};
  const call = mcpToolApproval(method, params, thread);
  if (!call) {
    if (method === 'item/tool/call' && turn && params.tool === PICTURE_TOOL.name)
      void showPicture(turn, params.arguments)
        .then((reply) => turn.finished || wire.rpcReply(id, reply))
        .catch(() => decline(core, request));
    else if (method === 'item/tool/call') handleCall(core, request, turn);
    else if (method === 'item/tool/requestUserInput' && turn?.task) askQuestions(core, request, turn.task);
    else decline(core, request);
    return;
  }
  const reply = (allowed: boolean) => {
    noteMcpAnswer(thread, call.itemId, allowed);
    wire.rpcReply(id, call.reply(allowed));
  };
  askMcpTool(core, call, turn, waiting(core, id, thread, reply));
}

function waiting(
  { openApprovals }: CodexCore,
  id: unknown,
  thread: CallTurn | undefined,
  reply: Asker['reply'],
): Asker {
  const withdrawn = new AbortController();
  openApprovals.set(id, withdrawn);
  return {
    thread,
    withdrawn: withdrawn.signal,
    reply(allowed) {
      // A restarted server counts its requests anew.
      if (openApprovals.get(id) === withdrawn) openApprovals.delete(id);
      reply(allowed);
    },
  };
}

function decline({ wire }: CodexCore, { id, method, params }: ServerRequest): void {
  const approval = Object.hasOwn(APPROVALS, method) ? APPROVALS[method] : undefined;
  if (approval) wire.rpcReply(id, approval.no);
  else if (method === 'mcpServer/elicitation/request') wire.rpcReply(id, { action: 'decline' });
  else if (method === 'item/permissions/requestApproval')
    wire.rpcReply(id, { permissions: {}, scope: 'turn' });
  else if (method === 'item/tool/requestUserInput')
    wire.rpcReply(id, { answers: unanswered(params.questions) });
  else if (method === 'item/tool/call') wire.rpcReply(id, toolReply(refusal('TASK_TOOL_UNBOUND')));
  else wire.rpcRefuse(id, NOT_ALLOWED);
}

const unanswered = (questions: unknown) =>
  Object.fromEntries(
    listOf(questions).map((each) => [textOf(recordOf(each).id), { answers: [ASK_IN_WORDS] }]),
  );
