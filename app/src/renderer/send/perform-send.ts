import { isProviderChatAgent } from '../state/agents.ts';
import { calls } from '../state/calls.ts';
import { startProviderTurn, waitsForTurn } from './provider-send.ts';
import { type Message, type SendOptions, submitToOutbox } from './submit.ts';

/** Sends a message from a window, whoever wrote it. */
export async function performSend(col: HTMLElement, message: Message, options?: SendOptions): Promise<void> {
  const { agent = '' } = col.dataset;
  const hasQueue = agent === 'claude' || agent === 'codex';
  if (!hasQueue && (!isProviderChatAgent(agent) || waitsForTurn(col, message, options))) return;
  const { text, quotes } = message;
  const send = hasQueue ? submitToOutbox : startProviderTurn;
  await send(
    col,
    {
      ...message,
      quotes: [...quotes, ...(calls.planSendQuotes?.(col, text) ?? [])],
      lateQuotes: calls.chatSendQuotes?.(text),
    },
    options,
  );
}
