/*
 * Changes a message by adding a control line to the journal, not by rewriting the message's own
 * line. The address is turned into a position and the patch is cleaned before the index is
 * touched; the line is appended before the entry changes, so a refused append leaves preview and
 * time as they were.
 */
import type { ChatWrite } from '../../../../shared/channels/chats.ts';
import { messageOf } from '../../../../shared/errors.ts';
import { isRecord } from '../../../../shared/values.ts';
import { warn } from '../../../core/log.ts';
import { loadIndex, reconcileEntry, saveChange } from './chat-index.ts';
import { lastAdded, positionOfCid } from './cid-positions.ts';
import { appendControlLine } from './control-line.ts';
import { validAgent, validCid, validId } from './ids.ts';
import { previewOf } from './index-entry.ts';
import { cleanPatch } from './patch-fields.ts';
import { BAD_REQUEST, CHAT_TOO_BIG, refuse, refuseMissing } from './refusals.ts';

/** Changes a stored message's own fields, by its `cid` or by its place in the journal. */
export function patchMessage(agent: string, chatId: string, address: unknown, set: unknown): ChatWrite {
  if (!validAgent(agent) || !validId(chatId)) return refuse(BAD_REQUEST);
  try {
    const cid = isRecord(address) && validCid(address.cid) ? address.cid : undefined;
    // Without a valid `cid` the address itself must be the position; an object then fails the
    // integer check below.
    const position = cid ? positionOfCid(agent, chatId, cid) : address;
    if (position === undefined && cid) return refuseMissing('нет такого сообщения');
    if (!Number.isSafeInteger(position) || (position as number) < 0) return refuse('неверный индекс');
    const clean = cleanPatch(set);
    if (!clean) return refuse('пустая правка');

    const index = loadIndex(agent);
    // Comes before `count` is read, because the bound and the test for the last message both rest
    // on it.
    reconcileEntry(agent, index, chatId);
    const entry = index.chats.get(chatId);
    if (!entry) return refuseMissing('чата больше нет');
    // Positions start at 0: with a count of 3, position 2 is the last message and 3 is refused.
    if ((position as number) >= entry.count) return refuseMissing('нет такого сообщения');
    if (!appendControlLine(agent, entry, { __patch: position, set: clean })) return refuse(CHAT_TOO_BIG);
    // Only the steps tell the answer from what was said between them, and they come after it.
    const answer = clean.work && position === entry.count - 1 ? lastAdded(agent, chatId) : undefined;
    // The patch lies over the stored answer, so its new steps win.
    const preview = answer && previewOf([{ ...answer, ...clean }]);
    if (preview) entry.preview = preview;
    saveChange(agent, entry, entry.updatedAt ?? 0);
    return { ok: true };
  } catch (error) {
    warn(`[chat-store] patch ${agent}/${chatId}:`, messageOf(error));
    return refuse(`не удалось сохранить оценку: ${messageOf(error)}`);
  }
}
