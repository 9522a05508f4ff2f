import { waitingRows, windowsOfChat } from '../send/queue-row.ts';
import type { PendingClaude } from '../state/turns.ts';
import { type Chat, xInst } from '../state/windows.ts';
import { feedOf } from '../windows/lookups.ts';
import { drawAnswer, drawQuestion } from './draw-message.ts';
import { persistMessagePatch } from './persist-chat.ts';
import { entriesOf } from './provider-history.ts';

// A chat of an agent by key may stand in several windows: what is said in one belongs to all of them.

/** The chat's newest line joins what the model remembers. The window of its own turn has drawn it already. */
export function shareLine(agent: string, drawnIn: string, chat: Chat): void {
  const msg = chat.messages.at(-1);
  if (!msg) return;
  for (const col of windowsOfChat(agent, chat.id)) {
    const { instanceId = '' } = col.dataset;
    xInst(instanceId).history.push(...entriesOf(msg, chat.messages.length - 1));
    const feed = feedOf(col);
    if (instanceId === drawnIn || !feed) continue;
    if (msg.role === 'user') drawQuestion(feed, agent, chat, msg);
    else drawAnswer(feed, agent, instanceId, chat, msg);
    feed.append(...waitingRows(feed));
  }
}

/**
 * The service refuses a question for what stands in it. With it in the model's memory every later message would be
 * refused, too, and so would be those before it that no answer has settled: they went along.
 */
export function forgetRefused({ agent = '', chat }: PendingClaude, reason: string): void {
  if (!chat) return;
  const from = chat.messages.findLastIndex(({ role, text }) => role !== 'user' && text) + 1;
  const questions = chat.messages.slice(from).filter(({ role }) => role === 'user');
  for (const question of questions) {
    question.refused = question === questions.at(-1) ? reason || true : true;
    persistMessagePatch(agent, chat, question);
  }
  for (const { dataset } of windowsOfChat(agent, chat.id)) {
    const inst = xInst(dataset.instanceId);
    inst.history = inst.history.filter(({ _chatIndex = -1 }) => !chat.messages[_chatIndex]?.refused);
  }
}
