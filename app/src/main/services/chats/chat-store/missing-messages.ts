import type { ChatMessage } from '../../../../shared/chat-records.ts';

const contentOf = ({ role, ts, text }: ChatMessage): string => JSON.stringify([role, ts, text]);

/**
 * What of `offered` the chat doesn't hold: by id, else by role, time and text.
 * Two messages that both have an id are the same only by it: a person may say "yes" twice.
 */
export function missingMessages(
  held: readonly ChatMessage[],
  offered: readonly ChatMessage[],
): readonly ChatMessage[] {
  const heldIds = new Set(held.map(({ cid }) => cid));
  const offeredIds = new Set(offered.map(({ cid }) => cid));
  const unpaired = new Map<string, ChatMessage[]>();
  for (const message of held) {
    if (message.cid && offeredIds.has(message.cid)) continue;
    const content = contentOf(message);
    const alike = unpaired.get(content);
    if (alike) alike.push(message);
    else unpaired.set(content, [message]);
  }
  return offered.filter((message) => {
    if (message.cid && heldIds.has(message.cid)) return false;
    const alike = unpaired.get(contentOf(message)) ?? [];
    const twin = alike.findIndex(({ cid }) => !(cid && message.cid));
    if (twin === -1) return true;
    alike.splice(twin, 1);
    return false;
  });
}
