/*
 * Reads a chat's journal and returns the requested stretch of its messages, correcting the chat's
 * index entry on the way when it no longer matches the file. The read is asynchronous, so the
 * journal may change before the entry is compared; the repair checks for that.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { LoadedChat, LoadOptions } from '../../../../shared/channels/chats.ts';
import type { ChatMessage } from '../../../../shared/chat-records.ts';
import { isMissing, messageOf } from '../../../../shared/errors.ts';
import { warn } from '../../../core/log.ts';
import { loadIndex, saveIndex, setEntry } from './chat-index.ts';
import { validAgent, validAttachmentName, validId } from './ids.ts';
import { entryFromData } from './index-entry.ts';
import { fingerprintOf, type Journal, parseJournal, sameFingerprint } from './journal.ts';
import { attDir, journalPath } from './places.ts';
import { BAD_REQUEST, refuse } from './refusals.ts';

/** A chat's messages in order, each stored copy with its path. A chat without a journal is an empty one. */
export async function loadChat(agent: string, chatId: string, options?: LoadOptions): Promise<LoadedChat> {
  if (!validAgent(agent) || !validId(chatId)) return refuse(BAD_REQUEST);
  let bytes: Buffer;
  try {
    bytes = await readFile(journalPath(agent, chatId));
  } catch (error) {
    if (isMissing(error)) return { ok: true, messages: [], total: 0 };
    warn(`[chat-store] чтение чата ${agent}/${chatId}:`, messageOf(error));
    return refuse(`не удалось прочитать чат: ${messageOf(error)}`);
  }
  const journal = parseJournal(bytes.toString(), `${chatId}.jsonl`, bytes.length);
  // Comes before the slicing, since the entry's count and preview must reflect the whole journal.
  repairEntry(agent, chatId, journal);
  const offset = wholeOr(options?.offset, 0);
  // With 10 messages, offset 4 and limit 3 return indexes 4 to 6, while total stays 10. Without a
  // limit the slice runs to the end.
  const messages = journal.messages.slice(offset, offset + wholeOr(options?.limit, Number.POSITIVE_INFINITY));
  for (const message of messages) addPaths(message, attDir(agent, chatId));
  return { ok: true, messages, total: journal.messages.length };
}

/**
 * Negative numbers, NaN and other types fall back to the default; 2.7 becomes 2.
 */
const wholeOr = (value: unknown, otherwise: number): number =>
  typeof value === 'number' && value >= 0 ? Math.floor(value) : otherwise;

/** Only while the journal is as long as what was read: a write in between would leave a stale count for good. */
function repairEntry(agent: string, chatId: string, journal: Journal): void {
  try {
    const index = loadIndex(agent);
    const entry = index.chats.get(chatId);
    const now = fingerprintOf(journalPath(agent, chatId));
    if (!entry || now.bytes !== journal.bytes || sameFingerprint(entry, now)) return;
    setEntry(index, chatId, entryFromData(agent, chatId, journal, entry));
    saveIndex(agent);
  } catch (error) {
    // The messages are already read, so a failed repair is only logged and the load still
    // succeeds.
    warn(`[chat-store] сверка index ${agent}/${chatId}:`, messageOf(error));
  }
}

function addPaths(message: ChatMessage, folder: string): void {
  if (!Array.isArray(message.attachments)) return;
  // Only a valid attachment name is joined to the folder, and an item that already has a path
  // keeps it.
  message.attachments = message.attachments.map((item) =>
    validAttachmentName(item?.att) && !item.path ? { ...item, path: join(folder, item.att) } : item,
  );
}
