/*
 * Appends one message to a chat's journal and then brings the chat's index entry into line with
 * it. Everything that can be refused is settled before the write: ids, message shape, duplicates
 * and limits. The journal goes first and the index follows from what was written, so a failed
 * append doesn't raise the count. Errors thrown on the way are logged and returned as a refusal.
 */
import type { ChatWrite } from '../../../../shared/channels/chats.ts';
import { messageOf } from '../../../../shared/errors.ts';
import { warn } from '../../../core/log.ts';
import { metaChanged, metaForJournal, sanitizeMeta } from './chat-fields.ts';
import { currentEntry, loadIndex, saveChange, upsertIndexEntry } from './chat-index.ts';
import { journalMoved, positionOfCid } from './cid-positions.ts';
import { validAgent, validId } from './ids.ts';
import { previewOf } from './index-entry.ts';
import { appendLines, healJournalTail, sizeOfLines } from './journal.ts';
import { CHAT_MESSAGES_MAX, CHATS_PER_AGENT_MAX, withinChatBytes } from './limits.ts';
import { messageLine, tooBig, validMessage } from './message.ts';
import { journalPath } from './places.ts';
import { BAD_REQUEST, CHAT_TOO_BIG, MESSAGE_TOO_BIG, refuse, TOO_MANY_CHATS } from './refusals.ts';
import { maybeWarnSpace } from './space-warning.ts';

/** Adds one message. A message whose `cid` the journal already holds is never added again. */
export function appendMessage(
  agent: string,
  chatId: string,
  message: unknown,
  snapshot?: unknown,
): ChatWrite {
  if (!validAgent(agent) || !validId(chatId)) return refuse(BAD_REQUEST);
  if (!validMessage(message)) return refuse('неверное сообщение');
  const line = messageLine(message);
  if (line === undefined || tooBig(line)) return refuse(MESSAGE_TOO_BIG);
  try {
    // First of all: a line that a failed write left in a new chat must put the chat into the list.
    const entry = currentEntry(agent, chatId);
    const { cid } = message;
    // A repeat counts as success. It is checked before the limits, so resending a stored message
    // works in a full chat too.
    if (cid && positionOfCid(agent, chatId, cid) !== undefined) return { ok: true, duplicate: true };
    // This limit concerns new chats only; those already listed can go on growing.
    if (!entry && loadIndex(agent).chats.size >= CHATS_PER_AGENT_MAX) return TOO_MANY_CHATS;
    // Positions start at zero: with five messages stored, the new one gets position 5 and the
    // count becomes 6.
    const position = entry?.count ?? 0;
    if (position + 1 > CHAT_MESSAGES_MAX) return refuse('в чате слишком много сообщений');

    const fields = sanitizeMeta(snapshot);
    const meta = JSON.stringify({ __meta: metaForJournal(fields, snapshot) });
    // The fields go before the message, and only for a new chat or when they changed.
    const lines = !entry || metaChanged(entry, fields) ? [meta, line] : [line];
    // The tail is healed before measuring, since the new lines are added to the healed size.
    const healed = healJournalTail(journalPath(agent, chatId));
    if (!withinChatBytes(healed + sizeOfLines(lines))) return refuse(CHAT_TOO_BIG);

    // Taken before the append, because the entry's size and time are overwritten below.
    const before = { bytes: entry?.bytes ?? 0, mtimeMs: entry?.mtimeMs ?? 0 };
    const written = appendLines(agent, chatId, lines, healed);
    journalMoved(agent, chatId, before, written, { message, position });
    const preview = previewOf([message]);
    // Undefined for a new chat. Otherwise the later time wins, so a message with an older `ts`
    // can't move the chat back.
    const known = entry && Math.max(entry.updatedAt ?? 0, message.ts ?? 0);
    const updated = upsertIndexEntry(agent, chatId, snapshot);
    // A message that yields no preview leaves the earlier one standing.
    Object.assign(updated, written, { count: position + 1, ...(preview && { preview }) });
    saveChange(agent, updated, known);
    maybeWarnSpace();
    return { ok: true };
  } catch (error) {
    warn(`[chat-store] append ${agent}/${chatId}:`, messageOf(error));
    return refuse(`не удалось сохранить сообщение: ${messageOf(error)}`);
  }
}
