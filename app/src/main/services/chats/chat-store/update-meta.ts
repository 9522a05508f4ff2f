/*
 * Records a chat's changed fields in its journal and then in the index. The journal comes first:
 * when the line doesn't fit, the call ends before the index takes over the snapshot.
 */
import type { ChatWrite } from '../../../../shared/channels/chats.ts';
import { messageOf } from '../../../../shared/errors.ts';
import { warn } from '../../../core/log.ts';
import { metaChanged, metaForJournal, sanitizeMeta } from './chat-fields.ts';
import { loadIndex, reconcileEntry, saveChange, upsertIndexEntry } from './chat-index.ts';
import { appendControlLine } from './control-line.ts';
import { validAgent, validId } from './ids.ts';
import { BAD_REQUEST, CHAT_TOO_BIG, refuse, refuseMissing } from './refusals.ts';

/** Changes a chat's fields. A chat that isn't there is never made by it. */
export function updateMeta(agent: string, chatId: string, snapshot: unknown): ChatWrite {
  if (!validAgent(agent) || !validId(chatId)) return refuse(BAD_REQUEST);
  try {
    const index = loadIndex(agent);
    reconcileEntry(agent, index, chatId);
    const entry = index.chats.get(chatId);
    if (!entry) return refuseMissing('чата больше нет');
    const fields = sanitizeMeta(snapshot);
    const record = { __meta: metaForJournal(fields, snapshot) };
    // Fields that equal the entry's add no line, so sending the same snapshot again doesn't
    // lengthen the journal.
    if (metaChanged(entry, fields) && !appendControlLine(agent, entry, record)) return refuse(CHAT_TOO_BIG);
    // Read before the upsert on purpose: arguments are evaluated left to right, so
    // `entry.updatedAt` written in the call below would be read after the upsert had run.
    const { updatedAt = 0 } = entry;
    saveChange(agent, upsertIndexEntry(agent, chatId, snapshot), updatedAt);
    return { ok: true };
  } catch (error) {
    warn(`[chat-store] update-meta ${agent}/${chatId}:`, messageOf(error));
    return refuse(`не удалось сохранить данные чата: ${messageOf(error)}`);
  }
}
