import { awakeLimit } from '../../../core/awake-limit.ts';
import type { CodexCore } from '../codex-core.ts';
import type { CodexTurn } from './codex-turn.ts';

export const TURN_IDLE_MS = 10 * 60_000;
export const COMMAND_IDLE_MS = 30 * 60_000;

/** A command or a sub-agent may work in silence for longer. */
export const turnIdleMs = ({ toolStarted, toolDone }: CodexTurn): number =>
  toolStarted.size > toolDone.size ? COMMAND_IDLE_MS : TURN_IDLE_MS;

export function clearTurnIdle(turn: CodexTurn): void {
  clearTimeout(turn.idleTimer);
  turn.idleTimer = undefined;
}

/** Counts the silence anew. A person who thinks over a card is no silent server. */
export function armTurnIdle(core: CodexCore, turn: CodexTurn): void {
  clearTurnIdle(turn);
  if (turn.finished || turn.permHold > 0) return;
  turn.idleTimer = awakeLimit(() => core.onTurnIdle(turn), turnIdleMs(turn)).unref();
}

export function holdTurnIdle(turn: CodexTurn): void {
  turn.permHold += 1;
  clearTurnIdle(turn);
}

export function releaseTurnIdle(core: CodexCore, turn: CodexTurn): void {
  turn.permHold = Math.max(0, turn.permHold - 1);
  armTurnIdle(core, turn);
}
