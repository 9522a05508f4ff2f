import { chatStoreUnloaded } from '../chats/chat-loading.ts';
import { type Chat, xInst } from '../state/windows.ts';
import { colOfInstance, feedOf } from '../windows/lookups.ts';
import { addUserBubble } from '../windows/user-bubble.ts';
import { isSendBusy } from './busy.ts';
import { fuqTake } from './follow-up-store.ts';
import { instFollowups, markQueueCanceled, nextFollowupSeq, persistFollowupQueue } from './follow-ups.ts';
import { performSend } from './perform-send.ts';
import { clearQueueTag } from './queue-row.ts';

const RESTORE_FLUSH_MS = 800;

/** Canceled while their chat was out of sight: the person finds their words when it is opened again. */
const unsentRows = new WeakMap<Chat, HTMLElement[]>();

/** The window became free: its earliest message goes. One written for another chat goes nowhere. */
export function flushFollowups(agent: string, instanceId: string): void {
  const col = colOfInstance(instanceId);
  if (!col || isSendBusy(col)) return;
  const queue = instFollowups(instanceId);
  const { chat } = xInst(instanceId);
  const jobs = queue.splice(0);
  if (jobs.length === 0) return;
  const isStray = (job: (typeof jobs)[number]) => job.chat !== null && job.chat !== chat;
  const strays = jobs.filter(isStray);
  for (const job of strays) {
    markQueueCanceled(job, 'queue.canceledSwitched');
    if (job.chat && job.row) unsentRows.set(job.chat, [...(unsentRows.get(job.chat) ?? []), job.row]);
  }
  const [next, ...others] = jobs.filter((job) => !isStray(job));
  queue.push(...others);
  // Written down before it is sent: a reload must not send it twice.
  persistFollowupQueue(
    agent,
    instanceId,
    [...strays, next].map((job) => job?.chat?.id),
  );
  if (!next) return;
  if (next.row) clearQueueTag(next.row);
  void performSend(col, next.payload, { skipBubble: next.row !== null });
}

/** Brings back what waited in the window's chat when the page was reloaded. */
export function restoreFollowupQueue(agent: string, instanceId: string): void {
  const { chat } = xInst(instanceId);
  const feed = feedOf(colOfInstance(instanceId));
  if (!chat || !feed) return;
  const waiting = instFollowups(instanceId).flatMap((job) => (job.chat === chat && job.row) || []);
  feed.append(...(unsentRows.get(chat) ?? []), ...waiting);
  // The chat is opened again once its messages are here.
  if (chatStoreUnloaded(agent, chat)) return;
  const items = fuqTake(agent, chat.id);
  if (items.length === 0) return;
  for (const item of [...items].sort((a, b) => (a.seq ?? 0) - (b.seq ?? 0))) {
    const { text = '', atts = [], extraProfiles = [] } = item;
    const quotes = (item.quotes ?? []).map((quote) => ({ text: quote }));
    const row = addUserBubble(feed, text, atts, quotes, { queued: true });
    const payload = { text, atts, quotes, extraProfiles };
    instFollowups(instanceId).push({ payload, row, seq: nextFollowupSeq(), chat });
  }
  persistFollowupQueue(agent, instanceId);
  window.setTimeout(() => flushFollowups(agent, instanceId), RESTORE_FLUSH_MS);
}
