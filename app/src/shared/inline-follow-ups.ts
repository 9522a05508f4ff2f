import type { ChatMessage } from './chat-records.ts';

/**
 * Questions that a running turn took in, by their ids: they are drawn inside the work of its answer. One that went back
 * to the queue was asked anew: it stands below that answer.
 */
export function inlineFollowups(messages: readonly ChatMessage[]): Map<string, ChatMessage> {
  const asked = new Map<string, ChatMessage>();
  const taken = new Map<string, ChatMessage>();
  for (const msg of messages) {
    if (msg.role === 'user' && msg.cid) asked.set(msg.cid, msg);
    for (const qid of joinedIn(msg)) {
      const question = asked.get(qid);
      if (question) taken.set(qid, question);
    }
  }
  return taken;
}

/** Those of them that stand in this answer. One that a later turn took in again stands there alone. */
export function inlineIn(
  answer: ChatMessage,
  messages: readonly ChatMessage[],
  inline: ReadonlyMap<string, ChatMessage>,
): Map<string, ChatMessage> {
  const found = joinedIn(answer).flatMap((qid) => inline.get(qid) ?? []);
  if (found.length === 0) return new Map();
  const at = messages.indexOf(answer);
  const before = messages.slice(0, at);
  const takenLater = new Set(messages.slice(at + 1).flatMap(joinedIn));
  const own = found.filter((msg) => before.includes(msg) && !takenLater.has(msg.cid ?? ''));
  return new Map(own.map((msg) => [msg.cid ?? '', msg]));
}

function joinedIn({ work }: ChatMessage): string[] {
  const items = (work?.items ?? []) as readonly ({ k?: string; qid?: string } | null)[];
  return items.flatMap((item) => (item?.k === 'user' && item.qid) || []);
}
