import type { ChatMessage } from '../../shared/chat-records.ts';
import { textOf } from '../../shared/values.ts';
import type { WorkLog } from '../feed/work-log.ts';

/** All that was said in a chat. What the person answered on a card is kept with the answer that came after it. */
export const saidIn = (messages: readonly ChatMessage[]): ChatMessage[] =>
  messages.flatMap((message) => {
    const { items = [], from = 0 } = (message.work as WorkLog | undefined) ?? {};
    const answers = items.filter((item) => item?.p === 1);
    if (answers.length === 0) return [message];
    const text = textOf(message.text);
    return [
      { role: message.role, text: text.slice(0, from) },
      ...answers.map((answer) => ({ role: 'user', text: answer.text })),
      { ...message, text: text.slice(from) },
    ];
  });
