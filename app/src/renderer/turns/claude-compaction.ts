import type { ClaudeStreamData } from '../../shared/turn-events.ts';
import { t } from '../base/i18n.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';
import { sundrel } from '../base/sundrel.ts';
import { compactRingUsage } from '../composer/ring/ctx-estimate.ts';
import { setClaudeBusy } from '../send/busy.ts';
import { ctxRingBase } from '../state/ctx-rings.ts';
import { type PendingCompaction, pending } from '../state/turns.ts';
import { cInst } from '../state/windows.ts';

type Terminal = Extract<ClaudeStreamData, { type: 'done' | 'error' }>;

/** A compaction that the person asked for has only a note in the feed, and an end. */
export function endClaudeCompaction(turn: PendingCompaction, data: ClaudeStreamData): void {
  if (data.type !== 'done' && data.type !== 'error') return;
  turn.note.textContent = endOf(data);
  pending.delete(data.id);
  scrollDown(turn.history);
  // A late end of an earlier one leaves the window as it is.
  const { currentId, chat, ringUpdate } = cInst(turn.instanceId);
  if (currentId !== data.id) return;
  // The note leaves the feed when another chat is opened, whose ring this isn't.
  if (data.type === 'done' && data.compact?.ok && turn.history.contains(turn.note)) {
    const usage = compactRingUsage('claude', data.compact, data.usage, ctxRingBase.get(turn.instanceId));
    if (usage) ringUpdate?.(usage);
  }
  setClaudeBusy(turn.instanceId, false);
  // It is no turn of the queue, whose messages waited for it all the same.
  if (chat) sundrel().outboxKick('claude', chat.id);
}

function endOf(data: Terminal): string {
  const failed = (err?: string) => t('compact.failed', { err: err || t('common.error') });
  if (data.type === 'error') return failed(data.text);
  if (!data.compact) return t('compact.stopped');
  return data.compact.ok ? t('feed.compact.done') : failed(data.compact.error);
}
