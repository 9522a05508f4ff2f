import { t } from '../base/i18n.ts';
import { codexPending, isCompaction, pending } from '../state/turns.ts';
import { colOfInstance, feedOf } from '../windows/lookups.ts';
import { addSysNote } from '../windows/sys-note.ts';
import { pinToBottom } from './turn-place.ts';
import { appendWorkNote } from './work-notes.ts';

interface SubAgentEvent {
  readonly id: string;
  readonly status: 'running' | 'done' | 'failed' | 'stopped';
  readonly label: string;
  readonly reason?: string;
  readonly instanceId: string;
}

/** Tells of a helper that failed or was stopped, and of one that finished after its turn. */
export function renderSubAgentStatus(data: SubAgentEvent): void {
  if (data.status === 'running') return;
  const line = t(`subagent.${data.status}`, { label: data.label }) + (data.reason ? ` (${data.reason})` : '');
  const turn = pending.get(data.id) ?? codexPending.get(data.id);
  if (turn && !isCompaction(turn)) {
    // The close of its step tells of a good end.
    if (data.status !== 'done') pinToBottom(turn, () => void appendWorkNote(turn, line));
    return;
  }
  const feed = feedOf(colOfInstance(data.instanceId));
  if (feed) addSysNote(feed, line);
}
