import type { ChatWrite } from '../../../../shared/channels/chats.ts';
import type { ChatMessage } from '../../../../shared/chat-records.ts';
import { messageOf } from '../../../../shared/errors.ts';
import { warn } from '../../../core/log.ts';
import { writeFileAtomic } from '../../files/index.ts';
import { adoptAttachments } from './attachments.ts';
import { applySnapshot, metaForJournal, sanitizeMeta } from './chat-fields.ts';
import { currentEntry, loadIndex, saveIndex, upsertIndexEntry } from './chat-index.ts';
import { validAgent, validId } from './ids.ts';
import { applyPreview } from './index-entry.ts';
import { fingerprintOf, sizeOfLines } from './journal.ts';
import { CHATS_PER_AGENT_MAX, withinChatBytes } from './limits.ts';
import { serializeMessages } from './message.ts';
import { ensureAgentDir, journalPath } from './places.ts';
import { BAD_REQUEST, CHAT_TOO_BIG, refuse, TOO_MANY_CHATS } from './refusals.ts';

/** Writes a chat anew, whole. Costs what the whole chat costs: an ordinary turn never does it. */
export function replaceChat(agent: string, chatId: string, messages: unknown, snapshot?: unknown): ChatWrite {
  if (!validAgent(agent) || !validId(chatId)) return refuse(BAD_REQUEST);
  if (!Array.isArray(messages)) return refuse('неверные сообщения');
  const serialized = serializeMessages(messages);
  if ('error' in serialized) return refuse(serialized.error);
  try {
    const isNew = !currentEntry(agent, chatId);
    if (isNew && loadIndex(agent).chats.size >= CHATS_PER_AGENT_MAX) return TOO_MANY_CHATS;
    const lines = [wholeMetaLine(agent, chatId, snapshot), ...serialized.lines];
    if (!withinChatBytes(sizeOfLines(lines))) return refuse(CHAT_TOO_BIG);
    adoptAttachments(agent, chatId, serialized.kept);
    writeJournal(agent, chatId, lines, serialized.kept, snapshot);
    saveIndex(agent);
    return { ok: true };
  } catch (error) {
    warn(`[chat-store] replace ${agent}/${chatId}:`, messageOf(error));
    return refuse(`не удалось перезаписать чат: ${messageOf(error)}`);
  }
}

/** The old journal's meta lines go with it, so the new line carries what the chat knew, the snapshot laid over it. */
export function wholeMetaLine(agent: string, chatId: string, snapshot: unknown): string {
  const fields = sanitizeMeta(loadIndex(agent).chats.get(chatId));
  applySnapshot(fields, snapshot);
  return JSON.stringify({ __meta: metaForJournal(fields, snapshot) });
}

/** Puts a whole journal in place at once and its entry into the index in memory. */
export function writeJournal(
  agent: string,
  chatId: string,
  lines: readonly string[],
  messages: readonly ChatMessage[],
  snapshot: unknown,
): void {
  ensureAgentDir(agent);
  const path = journalPath(agent, chatId);
  writeFileAtomic(path, `${lines.join('\n')}\n`);
  const entry = upsertIndexEntry(agent, chatId, snapshot);
  Object.assign(entry, fingerprintOf(path), { count: messages.length });
  applyPreview(entry, messages);
}
