import type { OutboxAgent } from '../../shared/outbox-events.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { calls } from '../state/calls.ts';
import { cInst, knownInst } from '../state/windows.ts';
import { feedOf } from '../windows/lookups.ts';
import { addSysNote } from '../windows/sys-note.ts';
import { setClaudeBusy } from './busy.ts';
import { liveTurnOf } from './submit.ts';

/** Stops what a window does, and what waits in its chat. */
export function stopColumn(col: HTMLElement): void {
  const { agent, instanceId = '' } = col.dataset;
  if (agent !== 'claude') return;
  const turn = liveTurnOf(agent, instanceId);
  // After a reload the engine still runs the turn under its former column.
  sundrel().stopClaude({ instanceId: turn?.engineIid || instanceId });
  if (turn) cInst(instanceId).justStopped = true;
  setClaudeBusy(instanceId, false);
  // The end of the turn may never come from a hung engine.
  calls.dropThinkingInWindow?.(instanceId);
  void cancelWaiting(col, agent, instanceId);
}

async function cancelWaiting(col: HTMLElement, agent: OutboxAgent, instanceId: string): Promise<void> {
  const chat = knownInst(agent, instanceId)?.chat;
  if (!chat) return;
  const { ok } = await sundrel()
    .outboxCancelChat(agent, chat.id, 'stopped')
    .catch(() => ({ ok: false }));
  const feed = feedOf(col);
  if (!ok && feed) addSysNote(feed, t('stop.cancelNotSaved'));
}
