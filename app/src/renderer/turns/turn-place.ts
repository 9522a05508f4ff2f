import { scrollDown, stickToBottom } from '../base/stick-to-bottom.ts';
import type { PendingClaude } from '../state/turns.ts';

type Placed = Pick<PendingClaude, 'bubble' | 'history' | 'timelineEl'>;

/**
 * The one way a running turn changes its bubble. Whether the feed follows its end is decided before the change,
 * which would widen the gap; a chat that the window doesn't show is never scrolled.
 */
export function pinToBottom(turn: Pick<Placed, 'bubble' | 'history'>, mutate: () => void): void {
  const follows = turn.bubble.isConnected && stickToBottom(turn.history);
  mutate();
  if (follows) scrollDown(turn.history, true);
}

/** Adds to the turn's feed. Messages that the person sent meanwhile stay where they are. */
export const timelineAppend = (turn: Pick<Placed, 'timelineEl'>, element: HTMLElement): void =>
  turn.timelineEl.append(element);
