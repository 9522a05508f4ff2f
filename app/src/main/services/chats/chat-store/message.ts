import type { ChatMessage } from '../../../../shared/chat-records.ts';
import { isRecord } from '../../../../shared/values.ts';
import { warn } from '../../../core/log.ts';
import { validCid } from './ids.ts';
import { CHAT_MESSAGES_MAX, MESSAGE_MAX_BYTES, withinChatBytes } from './limits.ts';
import { CHAT_TOO_BIG, MESSAGE_TOO_BIG } from './refusals.ts';

const SOURCES_MAX = 50;

const validSource = (source: unknown): boolean =>
  isRecord(source) &&
  typeof source.url === 'string' &&
  source.url !== '' &&
  (!('title' in source) || typeof source.title === 'string');

const validSources = (value: unknown): boolean =>
  Array.isArray(value) && value.length <= SOURCES_MAX && value.every(validSource);

/** A message that looked like a control line would corrupt every later reading of its journal. */
export const validMessage = (value: unknown): value is ChatMessage =>
  isRecord(value) &&
  typeof value.role === 'string' &&
  !('__meta' in value) &&
  !('__patch' in value) &&
  (!('cid' in value) || validCid(value.cid)) &&
  (!('sources' in value) || validSources(value.sources));

/** The path beside a copy's name is worked out when a chat is loaded, so it never goes to disk. */
function stripDerivedAttPaths(message: ChatMessage): ChatMessage {
  const attachments: unknown = message.attachments;
  if (!Array.isArray(attachments)) return message;
  const derived = (item: unknown) => isRecord(item) && isFilled(item.att) && isFilled(item.path);
  if (!attachments.some(derived)) return message;
  const stored = attachments.map((item) => {
    if (!derived(item)) return item;
    const { path: _path, ...kept } = item;
    return kept;
  });
  return { ...message, attachments: stored };
}

const isFilled = (value: unknown): boolean => typeof value === 'string' && value !== '';

/** The message as a journal line without its line feed, or nothing when it can't be written. */
export function messageLine(message: ChatMessage): string | undefined {
  try {
    return JSON.stringify(stripDerivedAttPaths(message));
  } catch {
    return undefined;
  }
}

export const tooBig = (line: string): boolean => Buffer.byteLength(line) > MESSAGE_MAX_BYTES;

type Serialized =
  { readonly lines: readonly string[]; readonly kept: readonly ChatMessage[] } | { readonly error: string };

/**
 * The one check of whole writes. Dropping leaves out what is no message at all, never one that is only too large:
 * a person's message doesn't vanish without a word.
 */
export function serializeMessages(messages: readonly unknown[], dropBroken = false): Serialized {
  if (messages.length > CHAT_MESSAGES_MAX) return { error: 'слишком много сообщений в чате' };
  const lines: string[] = [];
  const kept: ChatMessage[] = [];
  let total = 0;
  for (const message of messages) {
    const line = validMessage(message) ? messageLine(message) : undefined;
    if (line === undefined) {
      if (!dropBroken) return { error: 'неверные сообщения' };
      const what = validMessage(message) ? 'несериализуемая' : 'структурно негодная';
      warn(`[chat-store] миграция: ${what} запись пропущена (сырец цел в backup-файле)`);
      continue;
    }
    if (tooBig(line)) return { error: MESSAGE_TOO_BIG };
    total += Buffer.byteLength(line);
    if (!withinChatBytes(total)) return { error: CHAT_TOO_BIG };
    lines.push(line);
    kept.push(message as ChatMessage);
  }
  return { lines, kept };
}
