// What the person says about a document goes to the agent of the chat whose studio holds it.

import { commentField } from '../base/comment-field.ts';
import { openChatInWindow } from '../chats/window-chat.ts';
import { planChatOf } from '../plan/plan-stage.ts';
import { performSend } from '../send/perform-send.ts';
import { chatsOf } from '../state/chats.ts';
import type { StudioState } from './studio-state.ts';

/** The window may show another chat by now, which knows nothing of this studio. */
export function showStudioChat({ col, studio }: StudioState): void {
  const { agent, chat } = planChatOf(col);
  if (chat?.studio === studio) return;
  const own = chatsOf(agent).find((each) => each.studio === studio);
  if (own) openChatInWindow(agent, col.dataset.instanceId ?? '', own);
}

export function studioSend(S: StudioState, text: string, ...quotes: string[]): void {
  showStudioChat(S);
  void performSend(S.col, { text, atts: [], quotes: quotes.map((quote) => ({ text: quote })) });
}

/** A field whose text goes to the agent on Enter, with the place that it is about as a quote. */
export const studioCommentField = (S: StudioState, className: string, placeholder: string, quote: string) =>
  commentField(className, placeholder, (text) => studioSend(S, text, quote));
