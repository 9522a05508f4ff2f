import { waitingRows, windowsOfChat } from '../send/queue-row.ts';
import type { PendingClaude } from '../state/turns.ts';
import { type Chat, xInst } from '../state/windows.ts';
import { feedOf } from '../windows/lookups.ts';
import { drawAnswer, drawQuestion } from './draw-message.ts';
import { entryOf } from './provider-history.ts';

// A chat of an agent by key may stand in several windows: what is said in one belongs to all of them.

/** The chat's newest line joins what the model remembers. The window of its own turn has drawn it already. */
export function shareLine(agent: string, drawnIn: string, chat: Chat): void {
  const msg = chat.messages.at(-1);
  if (!msg) return;
  for (const col of windowsOfChat(agent, chat.id)) {
    const { instanceId = '' } = col.dataset;
    xInst(instanceId).history.push(entryOf(msg, chat.messages.length - 1));
    const feed = feedOf(col);
    if (instanceId === drawnIn || !feed) continue;
    if (msg.role === 'user') drawQuestion(feed, agent, chat, msg);
    else drawAnswer(feed, agent, instanceId, chat, msg);
    feed.append(...waitingRows(feed));
  }
}

/** A question that failed is no part of what the model knows. */
export function forgetQuestion({ agent = '', chat, userSource }: PendingClaude): void {
  if (!chat || !userSource) return;
  for (const { dataset } of windowsOfChat(agent, chat.id)) {
    const { history } = xInst(dataset.instanceId);
    const asked = chat.messages[history.at(-1)?._chatIndex ?? -1];
    if (asked?.cid === userSource.messageRef) history.pop();
  }
}
