import type { ChatMessage } from '../../../../shared/chat-records.ts';
import { dropOldest } from '../../../core/drop-oldest.ts';
import { type Fingerprint, fingerprintOf, readJournal, sameFingerprint } from './journal.ts';
import { journalPath } from './places.ts';

const CHATS_KEPT = 32;

interface Known {
  /** The journal these positions were read from: any other has to be read again. */
  journal: Fingerprint;
  readonly positions: Map<string, number>;
  last?: ChatMessage;
}

// Without this, every message with an id would cost a reading of its whole chat. Least recently used first.
const known = new Map<string, Known>();

/** Where the first message with this id stands in the chat, or nothing when the journal doesn't hold it. */
export function positionOfCid(agent: string, chatId: string, cid: string): number | undefined {
  const path = journalPath(agent, chatId);
  const journal = fingerprintOf(path);
  const remembered = known.get(path);
  const current =
    remembered && sameFingerprint(remembered.journal, journal)
      ? remembered
      : { journal, positions: positionsIn(path) };
  known.delete(path);
  known.set(path, current);
  dropOldest(known, CHATS_KEPT);
  return current.positions.get(cid);
}

function positionsIn(path: string): Map<string, number> {
  const positions = new Map<string, number>();
  readJournal(path).messages.forEach(({ cid }, position) => {
    if (cid && !positions.has(cid)) positions.set(cid, position);
  });
  return positions;
}

/** Keeps the positions true across a write of the store's own, which took the journal from one state to the next. */
export function journalMoved(
  agent: string,
  chatId: string,
  from: Partial<Fingerprint> | undefined,
  to: Fingerprint,
  added?: { readonly message: ChatMessage; readonly position: number },
): void {
  const path = journalPath(agent, chatId);
  const current = known.get(path);
  if (!current) return;
  if (!sameFingerprint(from ?? { bytes: 0, mtimeMs: 0 }, current.journal)) {
    known.delete(path);
    return;
  }
  current.journal = to;
  if (!added) return;
  current.last = added.message;
  if (added.message.cid) current.positions.set(added.message.cid, added.position);
}

/** The message that this run added last, as long as it is still known. */
export const lastAdded = (agent: string, chatId: string): ChatMessage | undefined =>
  known.get(journalPath(agent, chatId))?.last;
