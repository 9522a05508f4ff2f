import { isDeepStrictEqual } from 'node:util';
import type { StepOutcome } from '../../../../shared/turn-events.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import type { Frame } from '../server/codex-frames.ts';
import { outcomeOf } from '../stream/codex-item-outcomes.ts';
import type { CallTurn } from '../turn/codex-turn.ts';
import { type PendingCall, pendingCalls } from './codex-item-facts.ts';

const APPROVAL_QUESTION = 'mcp_tool_call_approval_';
const MAX_JUDGED = 256;

/** A call of an outside tool that the server asks about. */
export interface McpApproval {
  /** Null when it isn't exactly one call that the server announced. */
  readonly itemId: string | null;
  readonly server: string;
  readonly tool: string;
  readonly args: unknown;
  /** The answer on the wire. It never covers a later call. */
  reply(allow: boolean): object;
}

/** The workspace's answers, by the call they were given to. */
const judged = new WeakMap<object, Map<string, 'ALLOWED' | 'DECLINED'>>();

export function noteMcpAnswer(turn: CallTurn | undefined, itemId: string | null, allowed: boolean): void {
  if (!turn || itemId === null) return;
  const answers = judged.get(turn) ?? new Map();
  judged.set(turn, answers);
  answers.set(itemId, allowed ? 'ALLOWED' : 'DECLINED');
  if (answers.size <= MAX_JUDGED) return;
  // A call that still runs needs its answer, or it would look like one that nobody was asked about.
  const oldest = [...answers.keys()].find((id) => turn.toolDone.has(id));
  if (oldest !== undefined) answers.delete(oldest);
}

const isJudged = (turn: object, id: unknown) => judged.get(turn)?.has(textOf(id)) === true;

/** True for a call that ran although nobody asked the workspace. */
export const mcpCallPastDoor = (turn: object, { type, status, id }: Frame): boolean =>
  type === 'mcpToolCall' && (status === 'completed' || status === 'failed') && !isJudged(turn, id);

export function mcpToolOutcome(turn: object, item: Frame): StepOutcome | undefined {
  if (item.type !== 'mcpToolCall') return undefined;
  return judged.get(turn)?.get(textOf(item.id)) === 'DECLINED' ? 'DECLINED' : outcomeOf(item);
}

/**
 * An approval of an outside tool in either of its two forms; nothing for any other request. A tool's server can send
 * such a request itself, so what is judged comes from the announced call alone.
 */
export function mcpToolApproval(
  method: string,
  params: Frame,
  turn: CallTurn | undefined,
): McpApproval | undefined {
  const open = () => (turn ? pendingCalls(turn, params).filter(({ id }) => !isJudged(turn, id)) : []);
  if (method === 'mcpServer/elicitation/request') {
    const meta = recordOf(params._meta);
    if (params.mode !== 'form' || meta.codex_approval_kind !== 'mcp_tool_call') return undefined;
    const server = textOf(params.serverName);
    const args = meta.tool_params ?? null;
    const calls = open().filter((call) => call.server === server && isDeepStrictEqual(call.arguments, args));
    const reply = (allow: boolean) => (allow ? { action: 'accept', content: {} } : { action: 'decline' });
    return approvalOf(calls.length === 1 ? calls[0] : undefined, server, reply);
  }
  if (method !== 'item/tool/requestUserInput') return undefined;
  const [question, ...more] = listOf(params.questions).map(recordOf);
  const questionId = textOf(question?.id);
  if (more.length > 0 || !questionId.startsWith(APPROVAL_QUESTION)) return undefined;
  const callId = questionId.slice(APPROVAL_QUESTION.length);
  const isConsistent = (params.itemId ?? callId) === callId;
  const call = isConsistent ? open().find(({ id }) => id === callId) : undefined;
  return approvalOf(call, '', (allow) => ({
    answers: { [questionId]: { answers: [allow ? 'Allow' : 'Cancel'] } },
  }));
}

const approvalOf = (
  call: PendingCall | undefined,
  server: string,
  reply: McpApproval['reply'],
): McpApproval => ({
  itemId: call?.id ?? null,
  server: call?.server ?? server,
  tool: call?.tool ?? '',
  args: call?.arguments ?? null,
  reply,
});
