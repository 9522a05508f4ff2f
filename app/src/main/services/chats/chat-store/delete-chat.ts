/*
 * Removes a chat in a fixed order: index entry, journal, attachments. A failure at the first step
 * leaves the chat whole, and one at the second is answered as `partial`.
 */
import { rmSync, unlinkSync } from 'node:fs';
import type { ChatWrite } from '../../../../shared/channels/chats.ts';
import { isMissing, messageOf } from '../../../../shared/errors.ts';
import { attempt } from '../../../core/attempt.ts';
import { t } from '../../../core/i18n.ts';
import { warn } from '../../../core/log.ts';
import { loadIndex, saveIndex } from './chat-index.ts';
import { validAgent, validId } from './ids.ts';
import { attDir, journalPath } from './places.ts';
import { BAD_REQUEST, refuse } from './refusals.ts';

/** Takes the chat out of the list before any file goes: the list never points at what is no longer there. */
export function deleteChat(agent: string, chatId: string): ChatWrite {
  if (!validAgent(agent) || !validId(chatId)) return refuse(BAD_REQUEST);
  const log = (error: unknown) => warn(`[chat-store] delete ${agent}/${chatId}:`, messageOf(error));
  const { chats } = loadIndex(agent);
  const entry = chats.get(chatId);
  if (entry) {
    chats.delete(chatId);
    try {
      saveIndex(agent);
    } catch (error) {
      // The file still names the chat, so memory must name it again too.
      chats.set(chatId, entry);
      log(error);
      return refuse(`не удалось удалить чат: ${messageOf(error)}`);
    }
  }
  // Runs even without an entry, so a repeated call can finish an earlier partial delete.
  try {
    unlinkSync(journalPath(agent, chatId));
  } catch (error) {
    // A missing journal is already the wanted result. One that stays is taken in again when the
    // index is next loaded from disk.
    if (!isMissing(error)) {
      log(error);
      return { ok: false, partial: true, error: t('main.chats.deletePartial', { reason: messageOf(error) }) };
    }
  }
  attempt(`[chat-store] уборка вложений ${agent}/${chatId}`, () =>
    rmSync(attDir(agent, chatId), { recursive: true, force: true }),
  );
  return { ok: true };
}
