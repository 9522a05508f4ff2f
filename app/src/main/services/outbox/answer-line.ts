import type { ChatMessage, ChatSnapshot } from '../../../shared/chat-records.ts';
import { answerCid } from '../../../shared/turn-cid.ts';

/** The engine's own ids, from which the chat's next turn continues the same conversation. */
export interface NativeIds {
  claudeSessionId?: string;
  codexThreadId?: string;
  codexTurnId?: string;
  codexAcct?: string;
}

export type Cut = NonNullable<ChatMessage['cut']>;

/** The one form of an answer in the chat, whole or cut. */
export function answerLine(
  appTurnId: string,
  text: string,
  sourceQids: readonly string[],
  info: { native?: NativeIds | undefined },
  cut?: Cut | '',
): { msg: ChatMessage & { cid: string }; meta: ChatSnapshot } {
  const { claudeSessionId, codexThreadId, codexAcct } = info.native ?? {};
  return {
    msg: {
      role: 'bot',
      cid: answerCid(appTurnId),
      text,
      ts: Date.now(),
      rating: null,
      comment: null,
      appTurnId,
      sourceQids: [...sourceQids],
      ...(claudeSessionId && { sid: claudeSessionId }),
      ...(cut && { cut }),
    },
    // An id the engine didn't name leaves the chat's own in place.
    meta: {
      ...(claudeSessionId && { sessionId: claudeSessionId }),
      ...(codexThreadId && { threadId: codexThreadId }),
      ...(codexAcct && { acct: codexAcct }),
    },
  };
}
