import type { ChatMessage, ChatSnapshot } from '../../../shared/chat-records.ts';
import { answerCid } from '../../../shared/turn-cid.ts';
import { sliceUnicodeChunk } from '../../core/text.ts';
import { MESSAGE_MAX_BYTES } from '../chats/chat-store/index.ts';

/** The engine's own ids, from which the chat's next turn continues the same conversation. */
export interface NativeIds {
  claudeSessionId?: string;
  codexThreadId?: string;
  codexTurnId?: string;
  codexAcct?: string;
}

export type Cut = NonNullable<ChatMessage['cut']>;

/** Left for the other fields of the line. */
const FIELDS_BYTES = 64 * 1024;

const jsonBytes = (text: string): number => Buffer.byteLength(JSON.stringify(text));

/** The chat takes no longer message. The end of such an answer is kept: there stands what the work came to. */
function fitting(text: string): string {
  const room = MESSAGE_MAX_BYTES - FIELDS_BYTES;
  let kept = text;
  for (let bytes = jsonBytes(kept); bytes > room; bytes = jsonBytes(kept)) {
    const tooMany = Math.ceil(kept.length * (1 - room / bytes)) + 1;
    kept = `…${sliceUnicodeChunk(kept, tooMany + 1).content}`;
  }
  return kept;
}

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
      text: fitting(text),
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
