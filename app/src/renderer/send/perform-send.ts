import { calls } from '../state/calls.ts';
import { type Message, type SendOptions, submitToOutbox } from './submit.ts';

/** Sends a message from a window, whoever wrote it. */
export async function performSend(col: HTMLElement, message: Message, options?: SendOptions): Promise<void> {
  const { agent } = col.dataset;
  // The other agents' windows start their turns themselves.
  if (agent !== 'claude' && agent !== 'codex') return;
  const { text, quotes } = message;
  await submitToOutbox(
    col,
    {
      ...message,
      quotes: [...quotes, ...(calls.planSendQuotes?.(col, text) ?? [])],
      lateQuotes: calls.chatSendQuotes?.(text),
    },
    options,
  );
}
