import { QUOTES_MAX, TEXT_MAX } from '../../shared/channels/outbox.ts';
import { hasQueue, isMediaAgent, isProviderChatAgent } from '../state/agents.ts';
import { calls } from '../state/calls/index.ts';
import { feedOf } from '../windows/lookups.ts';
import { addUserBubble } from '../windows/user-bubble.ts';
import { sendToMediaAgent } from './media-send.ts';
import { startProviderTurn, waitsForTurn } from './provider-send.ts';
import { cancelQueueTagOnRow } from './queue-row.ts';
import { type Message, refuseSend, type SendOptions, submitToOutbox } from './submit.ts';
import { type UnsentBy, wayBack } from './way-back.ts';

/** Sends a message from a window, whoever wrote it. */
export async function performSend(col: HTMLElement, message: Message, how?: SendOptions): Promise<void> {
  const { agent = '' } = col.dataset;
  // Also a remark on a document or a plan, whose own field is gone. What a button "Continue" says is nobody's words.
  const options = message.goesOnWith ? how : { onRefused: wayBack(col, message), ...how };
  if (isMediaAgent(agent)) return sendToMediaAgent(col, message, options);
  if (!hasQueue(agent) && !isProviderChatAgent(agent)) return refuseSend(options);
  const { text, quotes } = message;
  if (!hasQueue(agent) && isTooLong(message)) return refuseTooLong(col, message, options);
  if (!hasQueue(agent) && waitsForTurn(col, message, options)) return;
  const send = hasQueue(agent) ? submitToOutbox : startProviderTurn;
  const plans = calls.planSendQuotes(col, text);
  const studio = calls.studioSendQuotes(col, text, message.atts);
  const late = [calls.chatSendQuotes(text).catch(() => []), studio?.quotes];
  const onRefused = (press?: UnsentBy) => {
    studio?.onRefused();
    for (const plan of plans) plan.onRefused?.();
    options?.onRefused?.(press);
  };
  await send(
    col,
    {
      ...message,
      quotes: [...quotes, ...plans],
      lateQuotes: Promise.all(late).then((lists) => lists.flatMap((list) => list ?? [])),
    },
    { ...options, onRefused },
  );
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
