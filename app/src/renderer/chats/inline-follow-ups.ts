import type { ChatMessage } from '../../shared/chat-records.ts';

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

/** Those of them that stand in this answer. One that it lost and a later turn took in stands there alone. */
export function inlineIn(
  answer: ChatMessage,
  messages: readonly ChatMessage[],
  inline: ReadonlyMap<string, ChatMessage>,
): Map<string, ChatMessage> {
  const found = joinedIn(answer).flatMap((qid) => inline.get(qid) ?? []);
  const before = found.length > 0 ? messages.slice(0, messages.indexOf(answer)) : [];
  return new Map(found.filter((msg) => before.includes(msg)).map((msg) => [msg.cid ?? '', msg]));
}

function joinedIn({ work }: ChatMessage): string[] {
  const items = (work?.items ?? []) as readonly ({ k?: string; qid?: string } | null)[];
  return items.flatMap((item) => (item?.k === 'user' && item.qid) || []);
}
