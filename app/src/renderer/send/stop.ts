import type { OutboxAgent } from '../../shared/outbox-events.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { clearRunning } from '../chats/running-turns.ts';
import { hasQueue, runsOnCodex } from '../state/agents.ts';
import { calls } from '../state/calls/index.ts';
import { cInst, codexInstances, knownInst } from '../state/windows.ts';
import { feedOf } from '../windows/lookups.ts';
import { addSysNote } from '../windows/sys-note.ts';
import { setClaudeBusy, setCodexBusy } from './busy.ts';
import { cancelFollowups } from './follow-ups.ts';
import { windowsOfChat } from './queue-row.ts';
import { setCodexStopping } from './stop-wait.ts';
import { liveTurnOf } from './submit.ts';

/** Stops what a window does, and what waits in its chat. */
export function stopColumn(col: HTMLElement): void {
  const { agent = '', instanceId = '' } = col.dataset;
  const turn = liveTurnOf(agent, instanceId);
  const running = turn?.chat;
  // GPT may have been switched to the other login since its turn began.
  const isOnCodex = agent === 'gpt' && turn ? turn.viaCodexEngine : runsOnCodex(agent);
  if (agent === 'claude') stopClaudeWindow(instanceId);
  else if (isOnCodex) stopCodexWindow(instanceId);
  else stopProviderWindow(instanceId);
  // The end of the turn may never come from a hung engine.
  calls.dropThinkingInWindow(instanceId);
  if (hasQueue(agent)) {
    const chat = knownInst(agent, instanceId)?.chat;
    // What another window waits for is not this one's to cancel.
    const isElsewhere = chat && chat !== running && windowsOfChat(agent, chat.id).length > 1;
    if (chat && !isElsewhere) void cancelWaiting(col, agent, chat.id);
  } else {
    cancelFollowups(instanceId);
    // Stopped by the person: it never goes on by itself.
    if (running) clearRunning(running.id);
  }
}

function stopClaudeWindow(instanceId: string): void {
  const turn = liveTurnOf('claude', instanceId);
  // After a reload the engine still runs the turn under its former column.
  sundrel().stopClaude({ instanceId: turn?.engineIid || instanceId });
  if (turn) cInst(instanceId).justStopped = true;
  setClaudeBusy(instanceId, false);
}

function stopCodexWindow(instanceId: string): void {
  const inst = codexInstances.get(instanceId);
  const isRunning = Boolean(inst?.busy && inst.currentId);
  // By its id first: that is a stop, which waits for the server; by the window alone it is a close.
  if (isRunning) sundrel().stopCodex({ id: inst?.currentId as string });
  sundrel().stopCodexWin({ instanceId });
  if (isRunning) setCodexStopping(instanceId, true);
  setCodexBusy(instanceId, false);
}

function stopProviderWindow(instanceId: string): void {
  const { stopProvider, stopProviderWin } = sundrel();
  const { currentId, busy } = codexInstances.get(instanceId) ?? {};
  if (busy && currentId) stopProvider(currentId);
  stopProviderWin({ instanceId });
  setCodexBusy(instanceId, false);
}

async function cancelWaiting(col: HTMLElement, agent: OutboxAgent, chatId: string): Promise<void> {
  const { ok } = await sundrel()
    .outboxCancelChat(agent, chatId, 'stopped')
    .catch(() => ({ ok: false }));
  const feed = feedOf(col);
  if (!ok && feed) addSysNote(feed, t('stop.cancelNotSaved'));
}
