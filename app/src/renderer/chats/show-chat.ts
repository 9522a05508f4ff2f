import type { ChatMessage } from '../../shared/chat-records.ts';
import type { OutboxAgent } from '../../shared/outbox-events.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';
import { calls } from '../state/calls.ts';
import type { Chat } from '../state/chats.ts';
import { isCompaction, pendingOf } from '../state/turns.ts';
import { knownInst } from '../state/windows.ts';
import { addUserBubble } from '../windows/user-bubble.ts';
import { botDisplayText } from './answer-text.ts';
import { drawHistory } from './draw-history.ts';
import { inlineFollowups } from './inline-follow-ups.ts';
import { noteOrphanTurn } from './orphan-turn.ts';
import { persistMessagePatch } from './persist-chat.ts';

/** Fills a window's feed with a saved chat, and with the turn of it that runs in this window. */
export function showChat(agent: string, instanceId: string, chat: Chat, feed: HTMLElement): void {
  const inline = inlineFollowups(chat.messages);
  const own = chat.messages.filter(({ cid }) => !cid || !inline.has(cid));
  drawHistory(feed, own, (page, msg) => {
    const persist = (changed: ChatMessage) => persistMessagePatch(agent, chat, changed);
    if (msg.role === 'user') {
      const quotes = (msg.quotes ?? [msg.quote ?? '']).filter(Boolean).map((text) => ({ text }));
      addUserBubble(page, msg.text ?? '', msg.attachments ?? [], quotes, { msg, persist });
    } else {
      const branch = branchOf(agent, instanceId, chat, msg);
      const title = agent === 'codex' ? calls.codexBranchTitle?.() : undefined;
      calls.addBotText?.(page, botDisplayText(msg), msg, persist, branch, title, inline);
    }
  });
  reattachLiveBubble(agent, instanceId, chat, feed);
}

/** The window hears of the chat's queue and of its running turn. What they add below leaves the end in sight. */
export async function followChat(
  agent: OutboxAgent,
  instanceId: string,
  chat: Chat,
  feed: HTMLElement,
): Promise<void> {
  await Promise.all([
    calls.outboxAttachChat?.(agent, instanceId),
    noteOrphanTurn(agent, instanceId, chat, feed),
  ]);
  scrollDown(feed);
}

function branchOf(agent: string, instanceId: string, chat: Chat, msg: ChatMessage): (() => void) | undefined {
  const { branchClaudeChatFrom, branchCodexChatFrom } = calls;
  if (agent === 'claude' && msg.sid && branchClaudeChatFrom)
    return () => branchClaudeChatFrom(instanceId, chat, msg);
  if (agent === 'codex' && chat.threadId && branchCodexChatFrom)
    return () => branchCodexChatFrom(instanceId, chat, msg);
  return undefined;
}

/** A turn of this chat that runs in this window goes on in its own bubble, at the end of the feed. */
function reattachLiveBubble(agent: string, instanceId: string, chat: Chat, feed: HTMLElement): void {
  const inst = knownInst(agent, instanceId);
  const isLive = inst?.busy || (inst && 'stopping' in inst && inst.stopping);
  const turn = isLive && inst.currentId ? pendingOf(agent).get(inst.currentId) : undefined;
  if (!turn || isCompaction(turn) || turn.chat !== chat) return;
  const row = turn.bubble.closest('.bubble-row') ?? turn.bubble;
  if (!row.isConnected) feed.append(row);
  scrollDown(feed, true);
}
