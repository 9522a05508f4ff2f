import { type ClaudeInst, type CodexInst, cInst, knownInst, xInst } from '../state/windows.ts';
import { colOf, colOfInstance } from '../windows/lookups.ts';
import { syncTabBusy } from '../windows/tabs.ts';
import { autoCompactXOnIdle } from './auto-compact.ts';
import { notifyTurnDone } from './notify-done.ts';
import { refreshSendState } from './send-button.ts';

/** A stopped turn holds its window until the engine tells of its end. */
export const isHeld = (inst: ClaudeInst | CodexInst): boolean =>
  inst.busy || ('stopping' in inst && inst.stopping === true);

/** Whether a new message in this window would wait. */
export function isSendBusy(col: HTMLElement): boolean {
  const { agent = '', instanceId = '' } = col.dataset;
  const inst = knownInst(agent, instanceId);
  return inst !== undefined && isHeld(inst);
}

export const anyAgentBusy = (): boolean =>
  [...document.querySelectorAll<HTMLElement>('.agent-col')].some(isSendBusy);

export function setClaudeBusy(instanceId: string, busy: boolean): void {
  setBusy(cInst(instanceId), colOfInstance(instanceId) ?? colOf('claude'), busy);
}

/** `reason` "answer": a clean answer set the window free. */
export function setCodexBusy(instanceId: string, busy: boolean, reason?: 'answer'): void {
  const inst = xInst(instanceId);
  const wasBusy = inst.busy;
  setBusy(inst, colOfInstance(instanceId), busy);
  if (wasBusy && !busy && reason) void autoCompactXOnIdle(instanceId);
}

function setBusy(inst: ClaudeInst | CodexInst, col: HTMLElement | null, busy: boolean): void {
  const wasBusy = inst.busy;
  inst.busy = busy;
  if (col) {
    col.classList.toggle('is-busy', busy);
    refreshSendState(col);
    syncTabBusy(col.dataset.instanceId ?? '');
  }
  // The one common point at which any engine's turn is over.
  if (wasBusy && !busy) notifyTurnDone();
}
