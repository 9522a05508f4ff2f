import { warn } from '../../core/log.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import type { CodexCore } from './codex-core.ts';
import { messageOf } from './codex-frames.ts';
import { mcpToolApproval, noteMcpAnswer } from './codex-mcp-approvals.ts';
import { liveTurns } from './codex-registry.ts';
import type { ServerRequest } from './codex-server.ts';
import type { CodexTurn } from './codex-turn.ts';

const NOT_NOW = 'The workspace did not allow this.';

/** The server's own word for no, by the form it asked in; nothing for a request that nobody here answers. */
const DECLINES: Readonly<Record<string, object>> = {
  'item/commandExecution/requestApproval': { decision: 'decline' },
  'item/fileChange/requestApproval': { decision: 'decline' },
  execCommandApproval: { decision: { denied: { rejection: NOT_NOW } } },
  applyPatchApproval: { decision: { denied: { rejection: NOT_NOW } } },
  'item/permissions/requestApproval': { permissions: {}, scope: 'turn' },
  'mcpServer/elicitation/request': { action: 'decline' },
  'item/tool/requestUserInput': { answers: {} },
  'item/tool/call': {
    contentItems: [{ type: 'inputText', text: JSON.stringify({ ok: false, code: 'TASK_TOOL_UNBOUND' }) }],
    success: false,
  },
};

/** Every request gets one answer: without it the turn would hang on the server. */
export function handleServerRequest(core: CodexCore, request: ServerRequest): void {
  const { id, method, params } = request;
  try {
    const turn = requestTurn(core, request);
    const outside = mcpToolApproval(method, params, turn);
    if (outside) {
      noteMcpAnswer(turn, outside.itemId, false);
      core.wire.rpcReply(id, outside.reply(false));
      return;
    }
  } catch (error) {
    warn('[codex] запрос сервера не проверен:', redactSecrets(messageOf(error)));
  }
  decline(core, request);
}

function decline({ wire }: CodexCore, { id, method }: ServerRequest): void {
  const answer = Object.hasOwn(DECLINES, method) ? DECLINES[method] : undefined;
  if (answer) wire.rpcReply(id, answer);
  else wire.rpcRefuse(id, NOT_NOW);
}

/** The live turn that a request names. */
function requestTurn(core: CodexCore, { params }: ServerRequest): CodexTurn | undefined {
  const threadId = params.threadId ?? params.conversationId;
  const turns = liveTurns(core).filter((turn) => turn.threadId === threadId);
  return params.turnId ? turns.find(({ turnId }) => turnId === params.turnId) : turns[0];
}
