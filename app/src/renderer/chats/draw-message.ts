/*
 * Draws one saved message into a given element, as an answer or as a question. Both ways pass on a
 * callback that saves later changes to that message in its chat. An answer also takes its branch
 * action along, and the last answer of a chat may get a button to verify it.
 */
import type { ChatMessage } from '../../shared/chat-records.ts';
import { inlineIn } from '../../shared/inline-follow-ups.ts';
import { el } from '../base/el.ts';
import { lastQuestionOf, maybeAddVerifyButton } from '../feed/answer-verify.ts';
import { calls } from '../state/calls/index.ts';
import type { Chat } from '../state/chats.ts';
import { addUserBubble } from '../windows/user-bubble.ts';
import { botDisplayText } from './answer-text.ts';
import { persistMessagePatch } from './persist-chat.ts';

interface Branch {
  readonly run: () => void;
  readonly title?: string | undefined;
}

/** Draws a saved answer; `inline` are the questions that stand inside answers. */
export function drawAnswer(
  into: HTMLElement,
  agent: string,
  instanceId: string,
  chat: Chat,
  msg: ChatMessage,
  inline?: ReadonlyMap<string, ChatMessage>,
): void {
  const persist = (changed: ChatMessage) => persistMessagePatch(agent, chat, changed);
  const branch = branchOf(agent, instanceId, chat, msg);
  const own = inline && inlineIn(msg, chat.messages, inline);
  calls.addBotText(into, botDisplayText(msg), msg, persist, branch?.run, branch?.title, own);
  const bubble = into.lastElementChild?.querySelector<HTMLElement>('.bubble');
  // The comparison is by identity, so the message has to be the very object from `chat.messages`;
  // a copy would never count as the last answer. An answer that was cut gets no button either.
  if (!bubble || msg.cut || msg !== chat.messages.findLast(({ role }) => role === 'bot')) return;
  void maybeAddVerifyButton(bubble, { agent, task: lastQuestionOf(chat), getSolution: () => msg.text ?? '' });
}

export function drawQuestion(into: HTMLElement, agent: string, chat: Chat, msg: ChatMessage): void {
  const persist = (changed: ChatMessage) => persistMessagePatch(agent, chat, changed);
  // The single `quote` counts only where `quotes` is absent: a quote "a" alone gives one entry,
  // neither of them gives an empty list.
  const quotes = (msg.quotes ?? [msg.quote ?? '']).filter(Boolean).map((text) => ({ text }));
  addUserBubble(into, msg.text ?? '', msg.attachments ?? [], quotes, { msg, persist });
  // An empty string is still a refusal; the check is for the type, not for a text.
  if (typeof msg.refused !== 'string') return;
  const reason = el('div', 'turn-error', msg.refused);
  into.append(el('div', 'bubble-row bot', el('div', 'bubble', reason)));
}

/** The way from an answer to a new chat, where its engine has one. Codex forks a thread only at its end. */
export function branchOf(
  agent: string,
  instanceId: string,
  chat: Chat,
  msg: ChatMessage,
): Branch | undefined {
  // Here the message itself must carry an id, whereas for Codex it is enough that the chat has a
  // thread.
  if (agent === 'claude' && msg.sid) return { run: () => calls.branchClaudeChatFrom(instanceId, chat, msg) };
  if (agent === 'codex' && chat.threadId)
    return { run: () => calls.branchCodexChatFrom(instanceId, chat, msg), title: calls.codexBranchTitle() };
  return undefined;
}
