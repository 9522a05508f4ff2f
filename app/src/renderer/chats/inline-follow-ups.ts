import type { ChatMessage } from '../../shared/chat-records.ts';

/**
 * Questions that a running turn took in, by their ids: they are drawn inside the work of its answer. One that the
 * answer doesn't settle went back to the queue and got an answer of its own.
 */
export function inlineFollowups(messages: readonly ChatMessage[]): Map<string, ChatMessage> {
  const taken = new Set(messages.flatMap(questionsTakenBy));
  return new Map(
    messages.flatMap((msg) => (msg.role === 'user' && msg.cid && taken.has(msg.cid) ? [[msg.cid, msg]] : [])),
  );
}

function questionsTakenBy({ work, sourceQids }: ChatMessage): string[] {
  const items = (work?.items ?? []) as readonly ({ k?: string; qid?: string } | null)[];
  return items.flatMap((item) => {
    const qid = item?.k === 'user' && item.qid;
    return qid && (sourceQids?.includes(qid) ?? true) ? [qid] : [];
  });
}
