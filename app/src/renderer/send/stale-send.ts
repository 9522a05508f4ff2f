import { t } from '../base/i18n.ts';
import { calls } from '../state/calls/index.ts';
import { isCompaction, pendingOf } from '../state/turns.ts';
import { knownInst } from '../state/windows.ts';
import { setClaudeBusy, setCodexBusy } from './busy.ts';
import { cancelFollowups } from './follow-ups.ts';
import { setCodexStopping } from './stop-wait.ts';

/**
 * The last look before a turn leaves that the window prepared itself: the person may have stopped or closed it
 * meanwhile. True when nothing may be sent.
 */
export function cancelSendIfStale(col: HTMLElement, agent: string, instanceId: string, id: string): boolean {
  const inst = knownInst(agent, instanceId);
  const isOurs = inst?.currentId === id;
  if (isOurs && inst?.busy && col.isConnected) return false;

  const turns = pendingOf(agent);
  const turn = turns.get(id);
  turns.delete(id);
  if (turn && !isCompaction(turn)) {
    calls.dropThinking(turn);
    turn.onEnd?.(false);
    turn.answerEl.textContent = t('run.stopped');
  }
  // A newer turn of the window keeps its state.
  if (!isOurs) return true;
  if (agent === 'claude') setClaudeBusy(instanceId, false);
  else {
    setCodexStopping(instanceId, false);
    setCodexBusy(instanceId, false);
    if (agent !== 'codex') cancelFollowups(instanceId);
  }
  return true;
}
