import { codexPending, isCompaction, type PendingClaude, pending } from '../state/turns.ts';

/** Ends the live lines of a turn. The block stays while it holds the digits of its helpers. */
export function dropThinking(turn: PendingClaude): void {
  window.clearInterval(turn.thinkingTimer);
  turn.thinkingTimer = undefined;
  turn.thinkingEl.remove();
  turn.liveDockEl.querySelector(':scope > .live-step')?.remove();
  if (turn.liveDockEl.childElementCount === 0) turn.liveDockEl.remove();
}

/** Stop was pressed: the window's lines end at once, whatever the engine does. */
export function dropThinkingInWindow(instanceId?: string | null): void {
  if (!instanceId) return;
  for (const turn of [...pending.values(), ...codexPending.values()]) {
    if (!isCompaction(turn) && turn.instanceId === instanceId) dropThinking(turn);
  }
}

/** Whole seconds since the turn began; null when nobody knows. */
export function turnSeconds(turn?: Pick<PendingClaude, 'turnStartedAt'> | null): number | null {
  const startedAt = turn?.turnStartedAt;
  return Number.isFinite(startedAt)
    ? Math.max(0, Math.floor((performance.now() - (startedAt as number)) / 1000))
    : null;
}
