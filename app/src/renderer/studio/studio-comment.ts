import { commentField } from '../base/comment-field.ts';
import { performSend } from '../send/perform-send.ts';
import type { StudioState } from './studio-state.ts';

/** A field whose text goes to the chat's agent on Enter, with the place that it is about as a quote. */
export const studioCommentField = (S: StudioState, className: string, placeholder: string, quote: string) =>
  commentField(className, placeholder, (text) =>
    performSend(S.col, { text, atts: [], quotes: [{ text: quote }] }),
  );
