import { awakeLimit } from '../../../core/awake-limit.ts';
import { t } from '../../../core/i18n.ts';
import { isSafeArg } from '../../../core/safe/index.ts';
import type { PageHandle } from '../../../core/shell-types.ts';
import type { CodexCore } from '../codex-core.ts';
import { RPC_TIMEOUT_MS } from '../server/codex-server.ts';
import { endCommands, interrupt } from '../server/codex-server-turns.ts';
import { haltSubAgents } from '../stream/codex-sub-agents.ts';
import { killCompactWaits } from './codex-compact.ts';
import { COMMAND_IDLE_MS, turnIdleMs } from './codex-idle.ts';
import { liveTurns, type Owner, remember } from './codex-registry.ts';
import type { CodexTurn } from './codex-turn.ts';
import { applyTurnStatus, cancelSteers, failTurn, stopNotConfirmed } from './codex-turn-end.ts';

/** A server that didn't answer a request within its limit will not answer later. */
const STOP_TERMINAL_MS = RPC_TIMEOUT_MS;

type Own = (owner: Owner) => boolean;

/** The one door of every stop. `nobodyWaits`: the turn's window or column is gone. */
export function requestTurnStop(core: CodexCore, turn: CodexTurn, nobodyWaits = false): void {
  if (turn.finished) return;
  turn.task?.stop();
  cancelSteers(core, turn);
  core.ports.permissions.cancelFor(turn.instanceId, 'stop');
  // The start is on its way; closed here, the turn would go on working on the server.
  if (!turn.turnId) {
    turn.stopNoWaiter ||= nobodyWaits;
    turn.pendingInterrupt = true;
    return;
  }
  if (turn.stopAsked) return;
  turn.stopAsked = true;
  turn.stopNoWaiter ||= nobodyWaits;
  haltSubAgents(core, turn);
  interrupt(core, turn)
    .catch(() => stopNotConfirmed(core, turn))
    .finally(() => endCommands(core, turn.threadId));
  if (turn.stopNoWaiter) applyTurnStatus(core, turn, { status: 'interrupted' });
  else turn.stopTimer = awakeLimit(() => stopNotConfirmed(core, turn), STOP_TERMINAL_MS).unref();
}

/** Nothing came from the server for the whole limit. */
export function onTurnIdle(core: CodexCore, turn: CodexTurn): void {
  if (turn.finished) return;
  if (turn.turnId)
    interrupt(core, turn)
      .catch(() => undefined)
      .finally(() => endCommands(core, turn.threadId));
  cancelSteers(core, turn);
  const wasWorking = turnIdleMs(turn) === COMMAND_IDLE_MS;
  failTurn(core, turn, { text: t(wasWorking ? 'main.codex.idleCommand' : 'main.codex.idleTurn') });
}

export function stopTurn(core: CodexCore, id: unknown): void {
  if (!isSafeArg(id)) return;
  const turn = core.codexTurns.get(id);
  if (turn && !turn.finished) {
    requestTurnStop(core, turn);
    return;
  }
  const steering = core.steerTurns.get(id);
  if (steering) steering.steersCancelled = true;
  remember(core.cancelledAsks, id);
  if (core.startingAsks.has(id)) core.pendingStops.add(id);
}

/** Stops whatever belongs to one address: nobody is left who would wait for it. */
export function stopTurnsBy(core: CodexCore, own: Own): void {
  for (const turn of liveTurns(core)) if (own(turn)) requestTurnStop(core, turn, true);
  for (const turn of core.steerTurns.values()) if (own(turn)) cancelSteers(core, turn);
  for (const [id, owner] of core.startingAsks) if (own(owner)) core.pendingStops.add(id);
  killCompactWaits(core, own);
  core.syncPower();
}

/** True when the column ran something. */
export function stopColumn(core: CodexCore, instanceId: unknown): boolean {
  if (!isSafeArg(instanceId)) return false;
  const own: Own = (owner) => owner.instanceId === instanceId;
  const wasBusy = isBusy(core, own);
  core.ports.permissions.cancelFor(instanceId, 'stop');
  stopTurnsBy(core, own);
  return wasBusy;
}

export function isBusy(core: CodexCore, own: Own): boolean {
  const owners: Owner[] = [
    ...liveTurns(core),
    ...core.startingAsks.values(),
    ...core.compactWaits.waits.values(),
  ];
  return owners.some(own);
}

export const ofWindow =
  (wc: PageHandle): Own =>
  (owner) =>
    owner.wc === wc;
