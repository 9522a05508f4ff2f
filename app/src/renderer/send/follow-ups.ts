import { newCid } from '../state/chat-record.ts';
import { codexInstances, type FollowUp, xInst } from '../state/windows.ts';
import { dropWaiting, keepWaiting } from './follow-up-store.ts';
import { cancelUnsent } from './queue-row.ts';

// Windows that run their turns themselves keep the messages written meanwhile: each is sent by itself, in order.

export function instFollowups(instanceId: string): FollowUp[] {
  const inst = xInst(instanceId);
  inst.followups ??= [];
  return inst.followups;
}

export function queueFollowup(instanceId: string, { payload, row, chat }: FollowUp): void {
  const { cid = newCid(), text, quotes, atts, extraProfiles = [] } = payload;
  instFollowups(instanceId).push({ payload: { ...payload, cid }, row, chat });
  if (!chat) return;
  const quoted = quotes.map((quote) => quote.text).filter(Boolean);
  keepWaiting({ cid, chatId: chat.id, text, quotes: quoted, atts, extraProfiles });
}

/** Nobody has read it yet, and the person writes it anew. */
export function takeFollowupBack(row: Element | null): FollowUp['payload'] | undefined {
  for (const { followups = [] } of codexInstances.values()) {
    const at = followups.findIndex((job) => row && job.row === row);
    const [job] = at < 0 ? [] : followups.splice(at, 1);
    if (!job) continue;
    job.row?.remove();
    dropWaiting(({ cid }) => cid === job.payload.cid);
    job.payload.onEnd?.(false);
    return job.payload;
  }
  return undefined;
}

/** These are never sent. Without a reason it was the person's Stop. */
export function cancelJobs(jobs: readonly FollowUp[], key?: string): void {
  for (const { row, payload } of jobs) {
    cancelUnsent(row, 'stop', key);
    payload.onEnd?.(false);
  }
  if (jobs.length > 0) dropWaiting(({ cid }) => jobs.some(({ payload }) => payload.cid === cid));
}

/** Stop was pressed: nothing that waits is sent. */
export const cancelFollowups = (instanceId: string): void =>
  cancelJobs(codexInstances.get(instanceId)?.followups?.splice(0) ?? []);
