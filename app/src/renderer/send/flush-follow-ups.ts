import { t } from '../base/i18n.ts';
import { chatStoreUnloaded } from '../chats/chat-loading.ts';
import { type Chat, type FollowUp, xInst } from '../state/windows.ts';
import { colOfInstance, feedOf } from '../windows/lookups.ts';
import { addUserBubble } from '../windows/user-bubble.ts';
import { isSendBusy } from './busy.ts';
import { dropWaiting, keepWaiting, leftWaiting, type WaitingMessage } from './follow-up-store.ts';
import { cancelJobs, instFollowups, queueFollowup } from './follow-ups.ts';
import { performSend } from './perform-send.ts';
import { choiceTag, clearQueueTag, whenUnsent } from './queue-row.ts';
import { wayBack } from './way-back.ts';

const RESTORE_FLUSH_MS = 800;

/** Canceled while their chat was out of sight: the person finds their words when it is opened again. */
const unsentRows = new WeakMap<Chat, HTMLElement[]>();

/** The window became free: its earliest message goes. One written for another chat goes nowhere. */
export function flushFollowups(instanceId: string): void {
  const col = colOfInstance(instanceId);
  if (!col || isSendBusy(col)) return;
  const queue = instFollowups(instanceId);
  const { chat } = xInst(instanceId);
  const jobs = queue.splice(0);
  const isStray = (job: FollowUp) => job.chat !== null && job.chat !== chat;
  const strays = jobs.filter(isStray);
  cancelJobs(strays, 'queue.canceledSwitched');
  for (const job of strays)
    if (job.chat && job.row) unsentRows.set(job.chat, [...(unsentRows.get(job.chat) ?? []), job.row]);
  const [next, ...others] = jobs.filter((job) => !isStray(job));
  queue.push(...others);
  if (!next) return;
  if (next.row) clearQueueTag(next.row);
  void performSend(col, next.payload, { skipBubble: next.row !== null });
}

/** Brings back what waited in the window's chat: after a reload it goes by itself, after a restart the person decides. */
export function restoreFollowupQueue(agent: string, instanceId: string): void {
  const { chat } = xInst(instanceId);
  const col = colOfInstance(instanceId);
  const feed = feedOf(col);
  if (!chat || !col || !feed) return;
  const waiting = instFollowups(instanceId).flatMap((job) => (job.chat === chat && job.row) || []);
  feed.append(...(unsentRows.get(chat) ?? []), ...waiting);
  // The chat is opened again once its messages are here.
  if (chatStoreUnloaded(agent, chat)) return;
  // The end came between a question's way into the chat and this mark.
  dropWaiting(({ cid }) => chat.messages.some((message) => message.cid === cid));
  const left = leftWaiting(chat.id);
  for (const message of left) {
    const { cid, text, atts, extraProfiles } = message;
    const quotes = message.quotes.map((quote) => ({ text: quote }));
    const row = addUserBubble(feed, text, atts, quotes, { queued: true });
    row.dataset.waiting = cid;
    const payload = { cid, text, atts, quotes, extraProfiles };
    whenUnsent(row, wayBack(col, payload));
    if (message.goesOn) queueFollowup(instanceId, { payload, row, chat });
    else offerUnsent(row, message, () => void performSend(col, payload));
  }
  if (left.some(({ goesOn }) => goesOn))
    window.setTimeout(() => flushFollowups(instanceId), RESTORE_FLUSH_MS);
}

/** The chat may stand in several windows: the message leaves all of them. */
function offerUnsent(row: HTMLElement, message: WaitingMessage, send: () => void): void {
  const removeRows = () => {
    for (const shown of document.querySelectorAll(`[data-waiting="${CSS.escape(message.cid)}"]`))
      shown.remove();
  };
  choiceTag(row, t('queue.restartUnsent'), {
    [t('queue.sendAgain')]: () => {
      removeRows();
      keepWaiting(message);
      send();
    },
    [t('queue.discard')]: () => {
      removeRows();
      dropWaiting(({ cid }) => cid === message.cid);
    },
  });
}
