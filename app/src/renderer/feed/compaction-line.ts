import { t } from '../base/i18n.ts';
import { pinToBottom, timelineAppend } from '../turns/turn-place.ts';
import { feedRow, setRowText } from './feed-row.ts';
import type { FeedTurn } from './feed-turn.ts';
import { closeFeedFold } from './fold.ts';

/** One quiet line while the engine makes room in its memory; later phases change it in place. */
export function applyCompaction(turn: FeedTurn, phase: string): void {
  const text = t(`feed.compact.${phase === 'failed' || phase === 'done' ? phase : 'start'}`);
  if (turn._compactRow && turn.timelineEl.contains(turn._compactRow)) {
    setRowText(turn._compactRow, text);
    return;
  }
  pinToBottom(turn, () => {
    turn._compactRow = feedRow('feed-line', 'compact', text);
    timelineAppend(turn, turn._compactRow);
    closeFeedFold(turn);
  });
}
