import { t } from '../base/i18n.ts';
import type { FeedTurn } from '../feed/feed-turn.ts';
import { pinToBottom } from './turn-place.ts';
import { appendWorkNote, setNoteText } from './work-notes.ts';

/** One line for each turn that waits for its background agents; every pulse rewrites it in place. */
export function applySubWait(
  turn: FeedTurn,
  data: { readonly waitedMs?: number; readonly live?: number },
): void {
  const min = Math.max(1, Math.round((Number(data.waitedMs) || 0) / 60_000));
  const text = t('chat.subWaitLive', { n: Number(data.live) || 0, min });
  pinToBottom(turn, () => {
    const line = turn.timelineEl.querySelector<HTMLElement>('[data-subwait]');
    if (line) setNoteText(line, text);
    else appendWorkNote(turn, text)?.setAttribute('data-subwait', '1');
  });
}
