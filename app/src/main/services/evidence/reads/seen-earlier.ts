// What an agent has read in earlier turns of its chat, as long as it is as it was: it needn't read that again.
import { dropOldest } from '../../../core/drop-oldest.ts';
import type { ReadMap } from './agent-read-map.ts';

const CHATS_MAX = 64;
/** These go on with all that their tools have told them. A chat model gets only the words of earlier turns. */
const REMEMBERS_FILES = ['claude', 'codex'];

/** By chat. What its agent's memory lost in a compaction is in none. */
const seen = new Map<string, ReturnType<ReadMap['seenFiles']>>();

export function keepSeen(chatId: string, readMap: ReadMap | undefined): void {
  if (readMap) dropOldest(seen.set(chatId, readMap.seenFiles()), CHATS_MAX);
}

export function recallSeen(chatId: string, agent: string, readMap: ReadMap | undefined): void {
  const earlier = seen.get(chatId);
  if (earlier && REMEMBERS_FILES.includes(agent)) readMap?.recallFiles(earlier);
}
