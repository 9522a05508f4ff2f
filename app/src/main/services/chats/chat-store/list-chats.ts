/*
 * Serves one agent's chat list from its index, which is first reconciled and then saved if that
 * changed anything.
 */
import type { ChatList } from '../../../../shared/channels/chats.ts';
import { messageOf } from '../../../../shared/errors.ts';
import { warn } from '../../../core/log.ts';
import { loadIndex, reconcileAll, saveIndex } from './chat-index.ts';
import { validAgent } from './ids.ts';
import { refuse } from './refusals.ts';

/** An agent's chats, newest first, without reading a journal that hasn't changed. */
export function listChats(agent: string): ChatList {
  if (!validAgent(agent)) return refuse('неизвестный агент');
  const index = loadIndex(agent);
  try {
    if (reconcileAll(agent, index)) saveIndex(agent);
  } catch (error) {
    // A failed repair or save doesn't fail the call: the list still comes from the index in
    // memory.
    warn(`[chat-store] починка index ${agent}:`, messageOf(error));
  }
  // A chat without updatedAt counts as 0 and sorts last.
  const chats = [...index.chats.values()].sort((a, b) => (b.updatedAt ?? 0) - (a.updatedAt ?? 0));
  return { ok: true, chats, migrated: index.migratedAt !== null };
}
