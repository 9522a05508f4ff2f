// How opened chats and running turns move the ring of their window.
import { ctxRingBase, ringOf } from '../../state/ctx-rings.ts';
import type { PendingClaude } from '../../state/turns.ts';
import { type Chat, type ContextUsage, knownInst } from '../../state/windows.ts';
import { windowModelId } from '../window-model.ts';
import { CTX_BASE_TOKENS, estimateChatUsage, estimateTokensFromChars } from './ctx-estimate.ts';
import { knownThreadUsage, rememberThreadUsage, threadKeyOf } from './ctx-memory.ts';

const LIVE_RING_MS = 400;

const lastTicks = new WeakMap<PendingClaude, number>();

/** What was last measured in the chat, else a guess from the texts that its model will read. */
export function showChatFill(
  agent: string,
  instanceId: string,
  chat: Chat,
  texts: Parameters<typeof estimateChatUsage>[1] = chat.messages,
): void {
  const ring = ringOf(agent, instanceId);
  const known = knownThreadUsage(threadKeyOf(agent, chat));
  // Messages that aren't loaded yet bring the chat here once more.
  if (!known) ring?.({ ...estimateChatUsage(agent, texts), window: 0 });
  else if (agent === 'claude' || known.model === windowModelId(agent, instanceId)) ring?.(known);
  else ring?.({ used: known.used, window: 0, estimate: true });
}

const agentOf = ({ agent = 'claude' }: PendingClaude): string => agent;

/** The window may show another chat by now. */
const isShown = (turn: PendingClaude): boolean =>
  knownInst(agentOf(turn), turn.instanceId)?.chat === turn.chat;

/** An engine's own count. Of a chat that is out of sight it is kept for its next opening. */
export function reportTurnUsage(turn: PendingClaude, usage: ContextUsage): void {
  const agent = agentOf(turn);
  if (isShown(turn)) ringOf(agent, turn.instanceId)?.(usage);
  else if (!usage.overflow) rememberThreadUsage(threadKeyOf(agent, turn.chat), usage);
}

/** While the answer comes the ring grows by a guess, until the engine names the exact fill. */
export function liveRingTick(turn: PendingClaude): void {
  const now = Date.now();
  if (turn.lastUsage !== undefined || now - (lastTicks.get(turn) ?? 0) < LIVE_RING_MS || !isShown(turn))
    return;
  lastTicks.set(turn, now);
  const agent = agentOf(turn);
  const base = ctxRingBase.get(turn.instanceId);
  const before = Math.max(base?.used ?? 0, CTX_BASE_TOKENS[agent] ?? 0);
  const used = before + estimateTokensFromChars(turn.raw?.length ?? 0);
  ringOf(agent, turn.instanceId)?.({ used, window: base?.window ?? 0, estimate: true, live: true });
}

/** The engine made room by itself: what was measured before is only a guess now. */
export function markRingCompacted(turn: PendingClaude): void {
  const base = ctxRingBase.get(turn.instanceId);
  if (!base || !isShown(turn)) return;
  const guess = { ...base, estimate: true };
  reportTurnUsage(turn, guess);
  rememberThreadUsage(threadKeyOf(agentOf(turn), turn.chat), guess);
}
