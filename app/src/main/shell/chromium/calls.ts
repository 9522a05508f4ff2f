import type { PageCall } from '../../core/shell-types.ts';
import type { Channels } from '../channels.ts';
import { codec } from './codec.ts';
import type { Contents, PageMessage } from './contents.ts';

/** The answer of an immediate channel, which takes no arguments. */
export function answerNow(channels: Channels, sender: Contents, channel: string): unknown {
  const event: PageCall = { sender };
  channels.tell(event, channel, []);
  return event.returnValue;
}

/** Hands a page's call to its channel, and the answer back. */
export async function receiveCall(channels: Channels, sender: Contents, message: PageMessage): Promise<void> {
  const event: PageCall = { sender };
  const args = codec.unpack(message.args) as unknown[];
  if (message.kind === 'send') return channels.tell(event, message.channel, args);
  const { id } = message;
  try {
    const value = codec.pack(await channels.ask(event, message.channel, args));
    sender.push({ kind: 'answer', id, value });
  } catch (error) {
    sender.push({
      kind: 'answer',
      id,
      error: codec.pack(error instanceof Error ? error : new Error(String(error))),
    });
  }
}
