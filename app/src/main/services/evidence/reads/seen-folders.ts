// What an agent has seen of folders in earlier turns of its chat. It needn't look again while they hold the same names.
import { dropOldest } from '../../../core/drop-oldest.ts';
import type { ReadMap } from './agent-read-map.ts';

const CHATS_MAX = 64;

/** By chat. A listing that its agent's memory lost in a compaction is in none. */
const seen = new Map<string, ReturnType<ReadMap['listings']>>();

export function keepSeenFolders(chatId: string, readMap: ReadMap | undefined): void {
  if (readMap) dropOldest(seen.set(chatId, readMap.listings()), CHATS_MAX);
}

export function recallSeenFolders(chatId: string, readMap: ReadMap | undefined): void {
  const listings = seen.get(chatId);
  if (listings) readMap?.recallListings(listings);
}
