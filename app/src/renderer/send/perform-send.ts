import { QUOTES_MAX, TEXT_MAX } from '../../shared/channels/outbox.ts';
import { hasQueue, isMediaAgent, isProviderChatAgent } from '../state/agents.ts';
import { calls } from '../state/calls/index.ts';
import { feedOf } from '../windows/lookups.ts';
import { addUserBubble } from '../windows/user-bubble.ts';
import { sendToMediaAgent } from './media-send.ts';
import { startProviderTurn, waitsForTurn } from './provider-send.ts';
import { cancelQueueTagOnRow, removeResent } from './queue-row.ts';
import { type Message, refuseSend, type SendOptions, submitToOutbox } from './submit.ts';
import { type UnsentBy, wayBack } from './way-back.ts';

/** Sends a message from a window, whoever wrote it. */
export async function performSend(col: HTMLElement, message: Message, how?: SendOptions): Promise<void> {
  const { agent = '' } = col.dataset;
  // Also a remark on a document or a plan, whose own field is gone. What a button "Continue" says is nobody's words.
  const options = message.goesOnWith ? how : { onRefused: wayBack(col, message), ...how };
  if (!options?.skipBubble) removeResent(feedOf(col), message.text);
  if (isMediaAgent(agent)) return sendToMediaAgent(col, message, options);
  if (!hasQueue(agent) && !isProviderChatAgent(agent)) return refuseSend(options);
  const { text, quotes } = message;
  if (!hasQueue(agent) && isTooLong(message)) return refuseTooLong(col, message, options);
  if (!hasQueue(agent) && waitsForTurn(col, message, options)) return;
  const send = hasQueue(agent) ? submitToOutbox : startProviderTurn;
  const { plans, late, takeBack } = quotesWith(col, text, message.atts);
  const onRefused = (press?: UnsentBy) => {
    takeBack();
    options?.onRefused?.(press);
  };
  await send(
    col,
    {
      ...message,
      quotes: [...quotes, ...plans],
      lateQuotes: late,
    },
    { ...options, onRefused },
  );
}

/** What the chat's plan and studio have to say with a message, and the chats to which it links. */
function quotesWith(col: HTMLElement, text: string, atts: Message['atts']) {
  const plans = calls.planSendQuotes(col, text);
  const studio = calls.studioSendQuotes(col, text, atts);
  const late = [calls.chatSendQuotes(text).catch(() => []), studio?.quotes];
  return {
    plans,
    late: Promise.all(late).then((lists) => lists.flatMap((list) => list ?? [])),
    takeBack() {
      studio?.onRefused();
      for (const plan of plans) plan.onRefused?.();
    },
  };
}

/** The same for a message that was written away from the desk and reaches the agent without a window. */
export async function quotesFromAway(col: HTMLElement, text: string): Promise<string[]> {
  const { plans, late } = quotesWith(col, text, []);
  return [...plans, ...(await late)].map((quote) => quote.text).filter(Boolean);
}

function isTooLong({ text, quotes }: Message): boolean {
  const length = quotes.reduce((sum, quote) => sum + quote.text.length, text.length);
  return length > TEXT_MAX || quotes.length > QUOTES_MAX;
}

/** As the queue of Claude and Codex does it: the words go back to their field. */
function refuseTooLong(
  col: HTMLElement,
  { text, atts, quotes }: Message,
  options: SendOptions | undefined,
): void {
  const feed = feedOf(col);
  if (feed) cancelQueueTagOnRow(addUserBubble(feed, text, atts, quotes), 'queue.submitTooLong');
  options?.onRefused?.();
}
