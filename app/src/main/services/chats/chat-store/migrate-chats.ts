import { createHash } from 'node:crypto';
import { join } from 'node:path';
import type { ChatWrite } from '../../../../shared/channels/chats.ts';
import type { ChatMessage } from '../../../../shared/chat-records.ts';
import { messageOf } from '../../../../shared/errors.ts';
import { isRecord, listOf } from '../../../../shared/values.ts';
import { warn } from '../../../core/log.ts';
import { writeFileAtomic } from '../../files/index.ts';
import { metaForJournal, sanitizeMeta } from './chat-fields.ts';
import { currentEntry, loadIndex, saveIndex, upsertIndexEntry } from './chat-index.ts';
import { backupName, type ChatAgent, validAgent, validId } from './ids.ts';
import { applyPreview } from './index-entry.ts';
import { appendLines, healJournalTail, readJournal, sizeOfLines } from './journal.ts';
import { CHAT_MESSAGES_MAX, MIGRATE_CHATS_MAX, withinChatBytes } from './limits.ts';
import { messageLine, serializeMessages } from './message.ts';
import { missingMessages } from './missing-messages.ts';
import { chatsRoot, ensureAgentDir, journalPath } from './places.ts';
import { BAD_REQUEST, CHAT_TOO_BIG, refuse, TOO_MANY_CHATS } from './refusals.ts';
import { wholeMetaLine, writeJournal } from './replace-chat.ts';

interface Incoming {
  readonly chatId: string;
  readonly fields: Record<string, unknown>;
  readonly messages: readonly ChatMessage[];
}

interface Merge extends Incoming {
  /** Messages the store already has for this chat; nothing for a chat it doesn't know. */
  readonly held: readonly ChatMessage[] | undefined;
  readonly lines: readonly string[];
}

/**
 * Takes over the chats that a window kept in its own storage. Called again, it adds what the store lacks
 * and removes nothing. Everything is checked before the first write; the backup comes first and the index last.
 */
export function migrateChats(agent: string, chats: unknown): ChatWrite {
  if (!validAgent(agent) || !Array.isArray(chats)) return refuse(BAD_REQUEST);
  if (chats.length > MIGRATE_CHATS_MAX) return TOO_MANY_CHATS;
  try {
    const merges: Merge[] = [];
    for (const incoming of collect(chats)) {
      const merge = planMerge(agent, incoming);
      if (merge === undefined) return refuse(CHAT_TOO_BIG);
      merges.push(merge);
    }
    ensureAgentDir(agent);
    writeFileAtomic(join(chatsRoot(), backupName(agent, new Date())), JSON.stringify(chats));
    for (const merge of merges) write(agent, merge);
    loadIndex(agent).migratedAt = Date.now();
    saveIndex(agent);
    return { ok: true };
  } catch (error) {
    warn(`[chat-store] migrate ${agent}:`, messageOf(error));
    return refuse(`не удалось перенести чаты: ${messageOf(error)}`);
  }
}

/** The chats received, by a usable id; one id named twice is one chat. */
function collect(chats: readonly unknown[]): Iterable<Incoming> {
  const collected = new Map<string, Incoming>();
  for (const chat of chats) {
    if (!isRecord(chat)) {
      warn('[chat-store] миграция: структурно негодная запись пропущена (сырец цел в backup-файле)');
      continue;
    }
    const serialized = serializeMessages(listOf(chat.messages), true);
    if ('error' in serialized) throw new Error(serialized.error);
    const chatId = usableId(chat);
    const earlier = collected.get(chatId)?.messages ?? [];
    const messages = [...earlier, ...missingMessages(earlier, serialized.kept)];
    collected.set(chatId, { chatId, fields: chat, messages });
  }
  return collected.values();
}

/** An id the store can't use gives the same new one each time, so that a repeated call finds the chat. */
function usableId(chat: Record<string, unknown>): string {
  const id = typeof chat.id === 'number' ? String(chat.id) : chat.id;
  if (validId(id)) return id;
  const known = JSON.stringify(id ?? [chat.createdAt, Array.isArray(chat.messages) && chat.messages[0]]);
  return `m${createHash('sha256').update(known).digest('hex').slice(0, 24)}`;
}

/** Nothing when the chat would grow over its caps. */
function planMerge(agent: ChatAgent, incoming: Incoming): Merge | undefined {
  const { chatId, messages } = incoming;
  const journal = currentEntry(agent, chatId) && readJournal(journalPath(agent, chatId));
  const held = journal?.messages;
  const added = held ? missingMessages(held, messages) : messages;
  const lines = added.map((message) => messageLine(message) ?? '');
  const bytes =
    (journal?.bytes ?? 0) + sizeOfLines([wholeMetaLine(agent, chatId, incoming.fields), ...lines]);
  if ((held?.length ?? 0) + lines.length > CHAT_MESSAGES_MAX || !withinChatBytes(bytes)) return undefined;
  return { ...incoming, messages: added, held, lines };
}

function write(agent: ChatAgent, { chatId, fields, messages, held, lines }: Merge): void {
  if (!held) {
    const all = [wholeMetaLine(agent, chatId, fields), ...lines];
    writeJournal(agent, chatId, all, messages, fields);
    return;
  }
  const clean = sanitizeMeta(fields);
  // As new counts as newer: a window's copy of an unconfirmed change may carry the time of the last message.
  const isNewer = (clean.updatedAt ?? 0) >= (loadIndex(agent).chats.get(chatId)?.updatedAt ?? 0);
  const meta = isNewer ? [JSON.stringify({ __meta: metaForJournal(clean, fields) })] : [];
  if (meta.length + lines.length === 0) return;
  const written = appendLines(
    agent,
    chatId,
    [...meta, ...lines],
    healJournalTail(journalPath(agent, chatId)),
  );
  const entry = upsertIndexEntry(agent, chatId, isNewer ? fields : {});
  Object.assign(entry, written, { count: held.length + messages.length });
  applyPreview(entry, [...held, ...messages]);
}
