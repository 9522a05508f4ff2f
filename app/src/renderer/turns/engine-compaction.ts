import { markRingCompacted } from '../composer/ring/feed-ring.ts';
import { applyCompaction } from '../feed/compaction-line.ts';
import type { FeedTurn } from '../feed/feed-turn.ts';

/** The engine makes room in its memory in the middle of a turn: a line tells of it, and the ring knows. */
export function applyContextCompaction(turn: FeedTurn, { phase }: { readonly phase: string }): void {
  applyCompaction(turn, phase);
  if (phase === 'done') markRingCompacted(turn);
}
