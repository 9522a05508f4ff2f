import type { ChatMessage } from '../../shared/chat-records.ts';
import { listOf, recordOf, textOf } from '../../shared/values.ts';
import type { WorkItem, WorkLog } from '../feed/work-log.ts';

/** A question with the option that was chosen, as the feed notes them. */
const CHOSEN = /^(?:(?<question>.*)\n\n)?→ (?<answer>.+)$/s;

/** What the person answered on a card; nothing for the agent's own words, which the message's text holds too. */
function answerIn(item: WorkItem, text: string): { question?: string; answer?: string } {
  if (item.p === 1) return { answer: item.text };
  const chosen = item.k === 'note' ? CHOSEN.exec(item.text)?.groups : undefined;
  return chosen && !text.includes(item.text) ? chosen : {};
}

/** All that was said in a chat. What the person answered on cards is kept with the answer that came after it. */
export const saidIn = (messages: readonly ChatMessage[]): ChatMessage[] => messages.flatMap(partsOf);

function partsOf(message: ChatMessage): ChatMessage[] {
  const { role } = message;
  const text = textOf(message.text);
  const { items, from = 0 } = (message.work as WorkLog | undefined) ?? {};
  const parts: ChatMessage[] = [];
  let told = 0;
  let end = 0;
  for (const item of listOf(items).map(recordOf) as unknown as WorkItem[]) {
    const { question = '', answer } = answerIn(item, text);
    const at = item.k === 'note' && !answer ? text.indexOf(item.text, end) : -1;
    if (at >= 0) end = at + item.text.length;
    if (!answer) continue;
    // Notes with bold words or links are kept as they were shown, and not found in the text.
    end ||= from;
    const before = [text.slice(told, end).trim(), question].filter(Boolean).join('\n\n');
    parts.push({ role, text: before }, { role: 'user', text: answer });
    told = end;
  }
  return parts.length > 0 ? [...parts, { ...message, text: text.slice(told).trim() }] : [message];
}
