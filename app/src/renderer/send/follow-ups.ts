import { codexInstances, type FollowUp, xInst } from '../state/windows.ts';
import { fuqPut, type StoredFollowUp } from './follow-up-store.ts';
import { cancelQueueTagOnRow } from './queue-row.ts';

// Windows that run their turns themselves keep the messages written meanwhile: each is sent by itself, in order.

let followupSeq = 0;

export function nextFollowupSeq(): number {
  followupSeq += 1;
  return followupSeq;
}

export function instFollowups(instanceId: string): FollowUp[] {
  const inst = xInst(instanceId);
  inst.followups ??= [];
  return inst.followups;
}

export function queueFollowup(agent: string, instanceId: string, job: Omit<FollowUp, 'seq'>): void {
  instFollowups(instanceId).push({ ...job, seq: nextFollowupSeq() });
  persistFollowupQueue(agent, instanceId);
}

/** Writes the window's queue down; `chatIds` are chats that it may just have emptied. */
export function persistFollowupQueue(
  agent: string,
  instanceId: string,
  chatIds: readonly (string | undefined)[] = [],
): void {
  const shown = codexInstances.get(instanceId)?.chat?.id;
  const queues = new Map<string, StoredFollowUp[]>();
  for (const id of [...chatIds, shown]) if (id) queues.set(id, []);
  for (const { chat, seq, payload } of instFollowups(instanceId)) {
    if (!chat) continue;
    const { text, quotes, atts, extraProfiles = [] } = payload;
    const stored = {
      seq,
      text,
      quotes: quotes.map((quote) => quote.text).filter(Boolean),
      atts,
      extraProfiles,
    };
    queues.set(chat.id, [...(queues.get(chat.id) ?? []), stored]);
  }
  fuqPut(agent, queues);
}

export function markQueueCanceled(job: FollowUp | undefined, key: string): void {
  cancelQueueTagOnRow(job?.row ?? null, key);
  job?.payload.onEnd?.(false);
}

/** Stop was pressed: nothing that waits is sent. */
export function cancelFollowups(agent: string, instanceId: string): void {
  const jobs = codexInstances.get(instanceId)?.followups?.splice(0) ?? [];
  if (jobs.length === 0) return;
  for (const job of jobs) markQueueCanceled(job, 'queue.canceledUnsent');
  persistFollowupQueue(
    agent,
    instanceId,
    jobs.map(({ chat }) => chat?.id),
  );
}
