import type { ChatMessage, ChatSnapshot } from '../../../../shared/chat-records.ts';
import { stripMemoryMarkers } from '../../../../shared/memory-marker.ts';
import { answerCid } from '../../../../shared/turn-cid.ts';
import { sliceUnicodeChunk } from '../../../core/text.ts';
import { MESSAGE_MAX_BYTES } from '../../chats/chat-store/index.ts';
import { type Said, workOfWords } from '../../chats/turn-words.ts';

/** The engine's own ids, from which the chat's next turn continues the same conversation. */
export interface NativeIds {
  claudeSessionId?: string;
  codexThreadId?: string;
  codexTurnId?: string;
  codexAcct?: string;
}

export type Cut = NonNullable<ChatMessage['cut']>;

/** The rest is left for the other fields of the line. */
const room = MESSAGE_MAX_BYTES - 64 * 1024;

const jsonBytes = (value: unknown): number => Buffer.byteLength(JSON.stringify(value));

/** The chat takes no longer message. The end of such an answer is kept: there stands what the work came to. */
function fitting(text: string): string {
  let kept = text;
  for (let bytes = jsonBytes(kept); bytes > room; bytes = jsonBytes(kept)) {
    const tooMany = Math.ceil(kept.length * (1 - room / bytes)) + 1;
    kept = `…${sliceUnicodeChunk(kept, tooMany + 1).content}`;
  }
  return kept;
}

/** The answer's words. Where its feed doesn't fit beside them, they take in what was said before. */
function wordsOf(text: string, said: Said | undefined): Pick<ChatMessage, 'text' | 'work'> {
  const work = said && workOfWords(text, said);
  if (!work) return { text: fitting(text) };
  if (jsonBytes({ text, work }) <= room) return { text, work };
  return { text: fitting([...said.earlier, text].join('\n\n')) };
}

/** The one form of an answer in the chat, whole or cut. */
export function answerLine(
  appTurnId: string,
  text: string,
  sourceQids: readonly string[],
  info: { readonly native?: NativeIds | undefined; readonly said?: Said | undefined },
  cut?: Cut | '',
): { msg: ChatMessage & { cid: string }; meta: ChatSnapshot } {
  const { claudeSessionId, codexThreadId, codexAcct } = info.native ?? {};
  const done = cut ? [...new Set(info.said?.steps?.flatMap((step) => step.done || []))] : [];
  return {
    msg: {
      role: 'bot',
      cid: answerCid(appTurnId),
      ...wordsOf(stripMemoryMarkers(text), info.said),
      ts: Date.now(),
      rating: null,
      comment: null,
      appTurnId,
      sourceQids: [...sourceQids],
      ...(claudeSessionId && { sid: claudeSessionId }),
      ...(cut && { cut }),
      ...(done.length > 0 && { done }),
    },
    // An id the engine didn't name leaves the chat's own in place.
    meta: {
      ...(claudeSessionId && { sessionId: claudeSessionId }),
      ...(codexThreadId && { threadId: codexThreadId }),
      ...(codexAcct && { acct: codexAcct }),
    },
  };
}
