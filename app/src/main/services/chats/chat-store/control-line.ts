import type { ChatIndexEntry } from '../../../../shared/chat-records.ts';
import { journalMoved } from './cid-positions.ts';
import { appendLines, healJournalTail, sizeOfLines } from './journal.ts';
import { withinChatBytes } from './limits.ts';
import { journalPath } from './places.ts';

/** Appends a line that is no message to a chat the index holds. False when the chat would grow too big. */
export function appendControlLine(agent: string, entry: ChatIndexEntry, record: object): boolean {
  const lines = [JSON.stringify(record)];
  const healed = healJournalTail(journalPath(agent, entry.id));
  if (!withinChatBytes(healed + sizeOfLines(lines))) return false;
  const written = appendLines(agent, entry.id, lines, healed);
  journalMoved(agent, entry.id, entry, written);
  Object.assign(entry, written);
  return true;
}
