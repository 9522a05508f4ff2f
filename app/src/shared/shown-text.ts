import type { ChatMessage } from './chat-records.ts';
import { countOf, listOf, recordOf, textOf } from './values.ts';

/**
 * What the desk shows of a message without a click: the words between the steps would leave no room for the answer.
 * Of a question that joined the turn it is what came after it.
 */
export function shownText({ text, work }: ChatMessage, qid?: string): string {
  const { items: stored, from } = recordOf(work);
  const items = listOf(stored).map(recordOf);
  const inSight = items
    .slice(qid ? items.findIndex((item) => item.k === 'user' && item.qid === qid) + 1 : 0)
    .filter(({ k, l, p }) => k === 'note' && l === 1 && p !== 1);
  const last = textOf(text).slice(countOf(from));
  const shown = [...inSight.map((note) => textOf(note.text)), last]
    .map((part) => part.trim())
    .filter(Boolean)
    .join('\n\n');
  return shown || textOf(text);
}
