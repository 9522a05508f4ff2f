// What the window would tell the agent with a message that was written there: of the chat's studio, its plan, and linked chats.
import { phoneBridge } from '../../../shared/channels/phone.ts';
import { listOf, textOf } from '../../../shared/values.ts';
import { serve } from '../../core/serve.ts';
import { createAsk } from './ask-window.ts';
import type { NewChatDeps } from './new-chat.ts';

/** The message goes without them rather than late. */
const WAIT_MS = 5000;

export function createWindowQuotes({ registry, getPage }: Pick<NewChatDeps, 'registry' | 'getPage'>) {
  const { ask, take } = createAsk(getPage, 'quotes', WAIT_MS);
  serve(registry, phoneBridge, { ovrelQuotesDone: (_event, answer: unknown) => take(answer) });

  return async (instanceId: string, chatId: string, text: string): Promise<string[]> => {
    const { quotes } = await ask(phoneBridge.onOvrelQuotes.channel, { instanceId, chatId, text });
    return listOf(quotes).map(textOf).filter(Boolean);
  };
}
