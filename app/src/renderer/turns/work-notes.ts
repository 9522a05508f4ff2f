import { el } from '../base/el.ts';
import { setMd } from '../base/set-md.ts';
import type { FeedTurn } from '../feed/feed-turn.ts';
import { closeFeedFold } from '../feed/fold.ts';
import { timelineAppend } from './turn-place.ts';

/** The agent's words between its actions. They end the fold before them, so that the feed reads prose, fold, prose. */
export function appendWorkNote(turn: FeedTurn, text: string): HTMLElement | undefined {
  if (!text.trim()) return undefined;
  closeFeedFold(turn);
  const note = el('div', 'work-note');
  setMd(note, text.trim());
  timelineAppend(turn, note);
  return note;
}

/** Code or a table: most likely the very thing the person asked for. */
export const isContentNote = (note: Element): boolean =>
  !!note.querySelector('pre.code-block, .md-table-wrap');
