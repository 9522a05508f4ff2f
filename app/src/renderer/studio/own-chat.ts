// A studio belongs to one chat. Its agent window may show another by now, which knows nothing of this studio.

import { commentField } from '../base/comment-field.ts';
import { openChatInWindow } from '../chats/window-chat.ts';
import { planChatOf } from '../plan/plan-stage.ts';
import { performSend } from '../send/perform-send.ts';
import { chatsOf } from '../state/chats.ts';
import { beginRequest, focusInput } from '../windows/lookups.ts';
import type { StudioState, StudioView } from './studio-state.ts';
import { openStudio, studioWide } from './studio-window.ts';

/** Brings the studio's chat back into the window. */
function showStudioChat({ col, folder }: StudioState): void {
  const { agent, chat } = planChatOf(col);
  if (chat?.studio === folder) return;
  const own = chatsOf(agent).find((each) => each.studio === folder);
  if (own) openChatInWindow(agent, col.dataset.instanceId ?? '', own);
}

/** Another document or view of this very studio. */
export function reopenStudio(studio: StudioState, at: string | null, view?: StudioView) {
  showStudioChat(studio);
  return openStudio(studio.col, at, view);
}

/** Tells the agent what the person says, with the places that it is about. */
export function studioSend(studio: StudioState, text: string, ...quotes: string[]): void {
  showStudioChat(studio);
  void performSend(studio.col, { text, atts: [], quotes: quotes.map((quote) => ({ text: quote })) });
}

/** Writes the beginning of a request into the chat's field. The person finishes it and sends it. */
export function studioBeginRequest(studio: StudioState, beginning: string): void {
  showStudioChat(studio);
  beginRequest(studio.col, beginning);
  // While the chat is folded away, its field lies under the studio.
  if (studio.wide) studioWide(studio, false);
  focusInput(studio.col);
  // In a separate window it is the field's copy that takes the typing.
  if (studio.stage._detach) focusInput(studio.stage);
}

/** A field whose text goes to the agent on Enter. */
export function studioCommentField(
  studio: StudioState,
  className: string,
  placeholder: string,
  quote: string,
): HTMLTextAreaElement {
  const field = commentField(className, placeholder, (text) => studioSend(studio, text, quote));
  field.dataset.place = quote;
  return field;
}
