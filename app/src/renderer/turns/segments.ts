import { stripMemoryMarkers, stripTrailingMemoryMarker } from '../../shared/memory-marker.ts';
import type { FeedTurn } from '../feed/feed-turn.ts';
import { stopTyping } from './type-answer.ts';
import { appendLiftedNote, appendWorkNote, setNoteText } from './work-notes.ts';

/**
 * Cuts the answer where an action or a message of the person begins. The first piece stands above the feed, later ones
 * in it; `lifted` keeps a piece in sight above the message that cut it.
 */
export function closeAnswerSegment(turn: FeedTurn, lifted = false): void {
  stopTyping(turn);
  const written = turn.hadTool ? turn.finalRaw : turn.preRaw;
  const segment = stripMemoryMarkers(stripTrailingMemoryMarker(written));
  if (segment.trim()) {
    turn.lastNote = undefined;
    if (lifted) appendLiftedNote(turn, segment);
    else if (turn.hadTool) turn.lastNote = appendWorkNote(turn, segment, { modelProse: true });
    else setNoteText(turn.preambleEl, segment);
  }
  turn.hadTool = true;
  turn.finalRaw = '';
  turn.liveRaw = '';
  turn._typed = 0;
  turn.answerEl.replaceChildren();
}
