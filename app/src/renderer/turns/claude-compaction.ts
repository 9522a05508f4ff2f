import type { ClaudeStreamData } from '../../shared/claude-stream.ts';
import { t } from '../base/i18n.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';
import { sundrel } from '../base/sundrel.ts';
import { setClaudeBusy } from '../send/busy.ts';
import { type PendingCompaction, pending } from '../state/turns.ts';
import { cInst } from '../state/windows.ts';

/** A compaction that the person asked for has only a note in the feed, and an end. */
export function endClaudeCompaction(turn: PendingCompaction, data: ClaudeStreamData): void {
  if (data.type !== 'done' && data.type !== 'error') return;
  const failed = data.type === 'error' || data.compact?.ok !== true;
  turn.note.textContent = t(failed ? 'feed.compact.failed' : 'feed.compact.done');
  pending.delete(data.id);
  scrollDown(turn.history);
  // A late end of an earlier one leaves the window as it is.
  const { currentId, chat } = cInst(turn.instanceId);
  if (currentId !== data.id) return;
  setClaudeBusy(turn.instanceId, false);
  // It is no turn of the queue, whose messages waited for it all the same.
  if (chat) sundrel().outboxKick('claude', chat.id);
}
